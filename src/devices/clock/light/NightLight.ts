/** Controls the clock's night light: on and off, color, brightness and effect. */
import { Screen, observableState } from '../../../navigation/Screen';
import { rollBackIfLost } from '../../../shell/links/optimisticUpdates';
import { toggleOptimistically, applyReport } from '../../kit/link/setOptimistically';
import { type ClockSubpageParams, ClockLink } from '../ClockLink';
import { asOptionalList } from '../listItems';
import type { Hsv } from '../../../widgets/color/colors';
import { type LightState, parseLight } from './lightState';

export interface NightLightParams extends ClockSubpageParams {
  /** The last report about the light that the main screen has received, or `unknownLight`. */
  lightParams: unknown;
}

/**
 * The shortest time between two colors that are sent, in ms. Of the colors that the user selects meanwhile, only the
 * last one is sent.
 */
const minSendInterval = 1000;

/** Returns `undefined` if the clock hasn't reported its light yet: then the main screen passes a list of zeros. */
function parseInitialLight(lightParams: unknown): LightState | undefined {
  const isReported = asOptionalList(lightParams)?.some(Boolean);
  return isReported ? parseLight(lightParams) : undefined;
}

const isSameColor = (a: Hsv, b: Hsv | undefined) => a.h === b?.h && a.s === b.s && a.v === b.v;

export class NightLight extends Screen<NightLightParams> {
  private readonly initialLight = parseInitialLight(this.params.lightParams);
  readonly state = observableState({
    /** The light effect. `undefined` until the clock reports it. */
    mode: this.initialLight?.mode,
    lightOpen: this.initialLight?.isOn,
    /** The color that the picker shows. It also changes while the user drags. */
    color: this.initialLight?.color ?? { h: 0, s: 0, v: 100 },
  });
  /**
   * "Color in whole numbers": the last color that the clock has reported or the user has selected. `undefined` until
   * the clock reports its color.
   */
  private colorZheng = this.initialLight?.color;
  /** Whether a color was sent within the last `minSendInterval`. */
  private colorChanging = false;
  /** The color that will be sent at the end of `minSendInterval`. */
  private pendingColor?: Hsv;

  readonly link: ClockLink = new ClockLink(this, this.params.params!.shebeiValue!.macAddress, {
    subscriptions: { PROWT: 1 },
    sendInitialQueries: () => this.link.sendQueries('light'),
    needsData: () => this.state.mode === undefined,
    reportHandlers: { light: ({ param }) => this.applyLight(param) },
  });

  protected override onOpen() {
    this.link.open();
  }

  private applyLight(param: unknown) {
    const light = parseLight(param);
    if (!light) return;
    applyReport(this.state, { mode: light.mode, lightOpen: light.isOn });
    this.link.busy.hide();
    // Only update the picker if the clock's color has changed, because the user may be dragging. Don't send a color in
    // return: if two phones show this screen, one would undo the other's change.
    const hasColorChanged = !isSameColor(light.color, this.colorZheng);
    if (hasColorChanged && !this.pendingColor) this.showColor(light.color);
  }

  private showColor(color: Hsv) {
    this.colorZheng = color;
    this.state.color = color;
  }

  setMode(mode: number) {
    this.link.commonSingleMessage('moonmode', mode);
  }

  /** Shows a color that the user has selected. Sends it now, or at the end of `minSendInterval`. */
  setColor(color: Hsv) {
    const previousColor = this.colorZheng;
    // Until the clock reports its color, the user can't change it.
    if (!previousColor) return;
    this.state.color = color;
    const positiveHue = color.h < 0 ? color.h + 360 : color.h;
    const newColor = { h: Math.trunc(positiveHue), s: Math.trunc(color.s), v: Math.trunc(color.v) };
    this.colorZheng = newColor;
    if (this.colorChanging) this.pendingColor = newColor;
    else this.sendColor(newColor, previousColor);
  }

  /** Sends a color, and then the last one that the user has selected within `minSendInterval`, if any. */
  private sendColor(color: Hsv, previousColor: Hsv) {
    const { h, s, v } = color;
    this.colorChanging = true;
    this.delayCommandEvenIfClosed(minSendInterval, () => {
      const { pendingColor } = this;
      this.colorChanging = false;
      this.pendingColor = undefined;
      if (pendingColor) this.sendColor(pendingColor, color);
    });
    rollBackIfLost({
      send: () => this.link.sendWithOverlay(() => this.link.publishValue('lightcolor', `[${h},${s},${v}]`)),
      onLost: () => this.showColor(previousColor),
    });
  }

  /** Turns the light on or off. */
  onKaiguanPress() {
    toggleOptimistically(this, this.state, 'lightOpen', newValue => this.link.commonSingleMessage('lightsw', newValue));
  }
}
