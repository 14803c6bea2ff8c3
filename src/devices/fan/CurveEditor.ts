/** Edits a copy of the fans' curve. Nothing saves it: leaving the page drops the edits. */
import { Screen, observableState } from '../../navigation/Screen';
import { type CurvePoint, leadingNumber } from './curve';

export interface CurveEditorParams {
  title: string;
  pts: readonly CurvePoint[];
  /** Below the first point the fans keep turning, at the duty `minRpm`. */
  minRpmEn: boolean;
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

  updatePt(index: number, field: keyof CurvePoint, text: string) {
    this.state.pts = this.state.pts.map((point, n) =>
      n === index ? { ...point, [field]: leadingNumber(text) } : point,
    );
  }

  setMinRpm(text: string) {
    this.state.minRpm = leadingNumber(text);
  }
}
