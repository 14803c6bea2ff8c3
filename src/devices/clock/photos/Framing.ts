/** A photo behind a fixed frame: one finger moves it, two zoom it, and it always comes to cover the frame. */
import { observableState } from '../../../navigation/Screen';
import type { Area, Size } from '../../../platform/camera/photos';
import { clamp } from '../../../shell/clamp';
import type { Point } from '../../../widgets/charts/smoothCurve';

const margin = 24;
const maxZoom = 3;

export class Framing {
  readonly state = observableState({
    stage: undefined as Size | undefined,
    zoom: 1,
    /** Of the photo, from the middle. */
    shift: { x: 0, y: 0 },
  });
  private pinch?: { distance: number; zoom: number };
  private pan?: { finger: Point; shift: Point };

  constructor(
    private readonly photo: Size,
    private readonly output: Size,
  ) {}

  /** A stage of another size starts the framing over. */
  setStageSize({ width, height }: Size): void {
    if (width === this.state.stage?.width && height === this.state.stage.height) return;
    Object.assign(this.state, { stage: { width, height }, zoom: 1, shift: { x: 0, y: 0 } });
  }

  /** It has the output's shape, and is never larger than that. */
  get frame(): Size {
    const { stage = { width: 0, height: 0 } } = this.state;
    const scaleToFit = (side: keyof Size) => Math.max(1, stage[side] - 2 * margin) / this.output[side];
    const scale = Math.min(scaleToFit('width'), scaleToFit('height'), 1);
    return { width: Math.round(this.output.width * scale), height: Math.round(this.output.height * scale) };
  }

  get ready(): boolean {
    return this.state.stage !== undefined && this.scale > 0;
  }

  private get scale(): number {
    const { frame, photo } = this;
    return Math.max(frame.width / photo.width, frame.height / photo.height) * this.state.zoom;
  }

  /** The photo as it is drawn. */
  get drawnSize(): Size {
    return { width: this.photo.width * this.scale, height: this.photo.height * this.scale };
  }

  /** How far the photo reaches beyond each side of the frame while it lies in the middle. */
  private get maxShift(): Point {
    const { drawnSize, frame } = this;
    return {
      x: Math.max(0, (drawnSize.width - frame.width) / 2),
      y: Math.max(0, (drawnSize.height - frame.height) / 2),
    };
  }

  private shiftTo({ x, y }: Point): void {
    const { maxShift } = this;
    this.state.shift = { x: clamp(x, -maxShift.x, maxShift.x), y: clamp(y, -maxShift.y, maxShift.y) };
  }

  zoomTo(zoom: number): void {
    this.state.zoom = clamp(zoom, 1, maxZoom);
  }

  /** At a touch's start and at each move. A finger more or less begins a new gesture from where things stand. */
  handleTouches([first, second]: readonly Point[]): void {
    if (first && second) {
      const distance = Math.hypot(first.x - second.x, first.y - second.y);
      this.pan = undefined;
      if (this.pinch?.distance) this.zoomTo((this.pinch.zoom * distance) / this.pinch.distance);
      else this.pinch = { distance, zoom: this.state.zoom };
    } else if (first) {
      const { pan } = this;
      this.pinch = undefined;
      if (pan) this.shiftTo({ x: pan.shift.x + first.x - pan.finger.x, y: pan.shift.y + first.y - pan.finger.y });
      else this.pan = { finger: first, shift: this.state.shift };
    }
  }

  release(): void {
    this.pinch = this.pan = undefined;
    this.shiftTo(this.state.shift);
  }

  /** What lies in the frame, in the photo's own pixels. */
  get framedArea(): Area {
    const { maxShift, scale, frame, photo } = this;
    const x = Math.max(0, Math.round((maxShift.x - this.state.shift.x) / scale));
    const y = Math.max(0, Math.round((maxShift.y - this.state.shift.y) / scale));
    const width = Math.min(Math.round(frame.width / scale), photo.width - x);
    const height = Math.min(Math.round(frame.height / scale), photo.height - y);
    return { x, y, width, height };
  }
}
