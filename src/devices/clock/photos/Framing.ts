/**
 * Position and zoom of a photo behind a fixed crop frame. The user moves the photo with one finger and zooms with two.
 * After each gesture, the photo covers the whole frame again.
 */
import { observableState } from '../../../navigation/Screen';
import type { Area, Size } from '../../../platform/camera/photos';
import { clamp } from '../../../shell/clamp';
import type { Point } from '../../../widgets/charts/smoothCurve';

/** Minimum distance between the frame and the edges of the stage. */
const margin = 24;
const maxZoom = 3;

export class Framing {
  readonly state = observableState({
    /** Size of the area that shows the photo and the frame. `undefined` until its first layout. */
    stage: undefined as Size | undefined,
    /** At 1, the photo just covers the frame. */
    zoom: 1,
    /** Distance between the center of the photo and the center of the stage. */
    shift: { x: 0, y: 0 },
  });
  /** The distance of the fingers and the zoom at the start of a gesture with two fingers. */
  private pinchStart?: { distance: number; zoom: number };
  /** The position of the finger and of the photo at the start of a gesture with one finger. */
  private panStart?: { finger: Point; shift: Point };

  constructor(
    private readonly photoSize: Size,
    private readonly outputSize: Size,
  ) {}

  /** Resets position and zoom if the size has changed. */
  setStageSize({ width, height }: Size): void {
    const { stage } = this.state;
    const hasChanged = width !== stage?.width || height !== stage.height;
    if (hasChanged) Object.assign(this.state, { stage: { width, height }, zoom: 1, shift: { x: 0, y: 0 } });
  }

  /** The frame has the aspect ratio of the output and is never larger than it. */
  get frameSize(): Size {
    const { stage = { width: 0, height: 0 } } = this.state;
    const scaleToFit = (side: keyof Size) => Math.max(1, stage[side] - 2 * margin) / this.outputSize[side];
    const scale = Math.min(scaleToFit('width'), scaleToFit('height'), 1);
    return { width: Math.round(this.outputSize.width * scale), height: Math.round(this.outputSize.height * scale) };
  }

  /** Whether the size of the stage is known, so that the photo can be shown. */
  get isReady(): boolean {
    return this.state.stage !== undefined && this.scale > 0;
  }

  /** Size of a photo pixel on the screen. */
  private get scale(): number {
    const { frameSize, photoSize } = this;
    return Math.max(frameSize.width / photoSize.width, frameSize.height / photoSize.height) * this.state.zoom;
  }

  /** Size of the photo on the screen. */
  get drawnSize(): Size {
    return { width: this.photoSize.width * this.scale, height: this.photoSize.height * this.scale };
  }

  /** How far the photo can be moved from the center in each direction and still cover the frame. */
  private get maxShift(): Point {
    const { drawnSize, frameSize } = this;
    return {
      x: Math.max(0, (drawnSize.width - frameSize.width) / 2),
      y: Math.max(0, (drawnSize.height - frameSize.height) / 2),
    };
  }

  private movePhotoTo({ x, y }: Point): void {
    const { maxShift } = this;
    this.state.shift = { x: clamp(x, -maxShift.x, maxShift.x), y: clamp(y, -maxShift.y, maxShift.y) };
  }

  zoomTo(zoom: number): void {
    this.state.zoom = clamp(zoom, 1, maxZoom);
  }

  /**
   * Call this when a touch starts or moves, with the positions of all fingers. When the number of fingers changes, a
   * new gesture starts from the current position and zoom.
   */
  handleTouches([first, second]: readonly Point[]): void {
    if (first && second) this.pinch(first, second);
    else if (first) this.pan(first);
  }

  private pinch(first: Point, second: Point): void {
    const { pinchStart } = this;
    const distance = Math.hypot(first.x - second.x, first.y - second.y);
    this.panStart = undefined;
    if (pinchStart?.distance) this.zoomTo((pinchStart.zoom * distance) / pinchStart.distance);
    else this.pinchStart = { distance, zoom: this.state.zoom };
  }

  private pan(finger: Point): void {
    const { panStart } = this;
    this.pinchStart = undefined;
    if (panStart) {
      const x = panStart.shift.x + finger.x - panStart.finger.x;
      const y = panStart.shift.y + finger.y - panStart.finger.y;
      this.movePhotoTo({ x, y });
    } else {
      this.panStart = { finger, shift: this.state.shift };
    }
  }

  /** Moves the photo back if it doesn't cover the frame. */
  endGesture(): void {
    this.panStart = undefined;
    this.pinchStart = undefined;
    this.movePhotoTo(this.state.shift);
  }

  /** The part of the photo inside the frame, in pixels of the photo. */
  get framedArea(): Area {
    const { maxShift, scale, frameSize, photoSize } = this;
    const x = Math.max(0, Math.round((maxShift.x - this.state.shift.x) / scale));
    const y = Math.max(0, Math.round((maxShift.y - this.state.shift.y) / scale));
    const width = Math.min(Math.round(frameSize.width / scale), photoSize.width - x);
    const height = Math.min(Math.round(frameSize.height / scale), photoSize.height - y);
    return { x, y, width, height };
  }
}
