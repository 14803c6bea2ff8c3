/**
 * The editor for the fans' curve. It is only a demo: `Fan` doesn't pass its own curve, so the editor starts with
 * `defaultCurve`, and the changes are lost when the screen closes.
 */
import { Screen, observableState } from '../../navigation/Screen';
import type { CurvePoint } from './curve';

export interface CurveEditorParams {
  title: string;
  /** The points of the curve. */
  pts: readonly CurvePoint[];
  /** Whether the fans keep running below the temperature of the first point. */
  minRpmEn: boolean;
  /** The duty cycle for `minRpmEn`, in %. */
  minRpm: number;
}

const defaultCurve: readonly CurvePoint[] = [
  { temp: 30, duty: 20 },
  { temp: 45, duty: 70 },
  { temp: 60, duty: 80 },
  { temp: 75, duty: 100 },
];

export class CurveEditor extends Screen<CurveEditorParams> {
  readonly state = observableState({
    pts: this.params.pts?.length === 4 ? this.params.pts : defaultCurve,
    minRpmEn: this.params.minRpmEn ?? false,
    minRpm: this.params.minRpm ?? 20,
  });

  /** Changes the temperature or the duty cycle of one point. */
  updatePt(index: number, field: keyof CurvePoint, number: number) {
    this.state.pts = this.state.pts.map((point, n) => (n === index ? { ...point, [field]: number } : point));
  }
}
