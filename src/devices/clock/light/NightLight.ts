/** The clock's night light: its effect, its colour and brightness, on and off. */
import { Screen, observableState } from '../../../navigation/Screen';
import { rollBackIfLost } from '../../../shell/links/optimistic';
import { toggleOptimistically, applyReport } from '../../kit/link/setOptimistically';
import { type ClockSubpageParams, ClockLink } from '../ClockLink';
import { asOptionalList } from '../listItems';
import type { Hsv } from '../../../widgets/color/colors';
import { parseLight } from './lightState';

export interface NightLightParams extends ClockSubpageParams {
  /** The last report that the main screen has had. */
  lightParams: unknown;
}

/** At most one colour leaves in this time. Those in between are dropped. */
const sendWindow = 1000;

export class NightLight extends Screen<NightLightParams> {
  private readonly initialLight = asOptionalList(this.params.lightParams)?.some(Boolean)
    ? parseLight(this.params.lightParams)
    : undefined;
  readonly state = observableState({
    mode: this.initialLight?.mode,
    lightOpen: this.initialLight?.isOn,
    /** What the picker shows. */
    color: this.initialLight?.color ?? { h: 0, s: 0, v: 100 },
  });
  /** The last completed colour, in whole numbers; none while the clock's is unknown. */
  private colorZheng = this.initialLight?.color;
  private colorChanging = false;

  readonly link: ClockLink = new ClockLink(this, this.params.params!.shebeiValue.macAddress, {
    subscriptions: { PROWT: 1 },
    sendQueries: () => this.link.query('light'),
    needsData: () => this.state.mode === undefined,
    reportHandlers: { light: ({ param }) => this.applyLight(param) },
  });

  protected override onOpen() {
    this.link.open();
  }

  private applyLight(param: unknown) {
    const light = parseLight(param);
    if (!light) return;
    const { h, s, v } = light.color;
    applyReport(this.state, { mode: light.mode, lightOpen: light.isOn });
    this.link.busy.hide();
    // The finger on the picker is left alone. Nothing is sent back: of two phones the slower would undo the other's choice.
    if (h !== this.colorZheng?.h || s !== this.colorZheng.s || v !== this.colorZheng.v)
      this.state.color = this.colorZheng = light.color;
  }

  setMode(mode: number) {
    this.link.commonSingleMessage('moonmode', mode);
  }

  setColor(color: Hsv) {
    if (!this.colorZheng) return;
    const previousColor = this.colorZheng;
    this.state.color = color;
    const [h = 0, s = 0, v = 0] = [color.h < 0 ? color.h + 360 : color.h, color.s, color.v].map(Math.trunc);
    this.colorZheng = { h, s, v };
    if (this.colorChanging) return;
    this.colorChanging = true;
    this.runAfter(sendWindow, () => (this.colorChanging = false));
    rollBackIfLost(
      () => (this.state.color = this.colorZheng = previousColor),
      () => this.link.command(() => this.link.publishValue('lightcolor', `[${h},${s},${v}]`)),
    );
  }

  onKaiguanPress() {
    toggleOptimistically(this, this.state, 'lightOpen', newValue => this.link.commonSingleMessage('lightsw', newValue));
  }
}
