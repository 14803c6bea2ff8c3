/** The clock's night light: its effect, its colour and brightness, on and off. */
import { Screen, watched } from '../../../navigation/Screen';
import { ifLost } from '../../../shell/links/early';
import { flip, takeIn } from '../../kit/line/turn';
import { type BelowClock, ClockLine } from '../ClockLine';
import { listOf } from '../lists';
import type { Hsv } from '../../../widgets/color/colors';
import { lightOf } from './lightState';

export interface NightLightParams extends BelowClock {
  /** The last report that the main screen has had. */
  lightParams: unknown;
}

/** At most one colour leaves in this time. Those in between are dropped. */
const sendWindow = 1000;

export class NightLight extends Screen<NightLightParams> {
  private readonly handedOver = listOf(this.params.lightParams)?.some(Boolean)
    ? lightOf(this.params.lightParams)
    : undefined;
  readonly state = watched({
    mode: this.handedOver?.mode,
    lightOpen: this.handedOver?.on,
    /** What the picker shows. */
    color: this.handedOver?.color ?? { h: 0, s: 0, v: 100 },
  });
  /** The last completed colour, in whole numbers; none while the clock's is unknown. */
  private colorZheng = this.handedOver?.color;
  private colorChanging = false;

  readonly line: ClockLine = new ClockLine(this, this.params.params!.shebeiValue.macAddress, {
    subscribes: { PROWT: 1 },
    asks: () => this.line.ask('light'),
    lacks: () => this.state.mode === undefined,
    reports: { light: ({ param }) => this.take(param) },
  });

  protected override open() {
    this.line.open();
  }

  private take(param: unknown) {
    const light = lightOf(param);
    if (!light) return;
    const { h, s, v } = light.color;
    takeIn(this.state, { mode: light.mode, lightOpen: light.on });
    this.line.busy.answered();
    // The finger on the picker is left alone. Nothing is sent back: of two phones the slower would undo the other's choice.
    if (h !== this.colorZheng?.h || s !== this.colorZheng.s || v !== this.colorZheng.v)
      this.state.color = this.colorZheng = light.color;
  }

  chooseMode(mode: number) {
    this.line.commonSingleMessage('moonmode', mode);
  }

  completeColor(color: Hsv) {
    if (!this.colorZheng) return;
    const before = this.colorZheng;
    this.state.color = color;
    const [h = 0, s = 0, v = 0] = [color.h < 0 ? color.h + 360 : color.h, color.s, color.v].map(Math.trunc);
    this.colorZheng = { h, s, v };
    if (this.colorChanging) return;
    this.colorChanging = true;
    this.later(sendWindow, () => (this.colorChanging = false));
    ifLost(
      () => (this.state.color = this.colorZheng = before),
      () => this.line.command(() => this.line.set('lightcolor', `[${h},${s},${v}]`)),
    );
  }

  onKaiguanPress() {
    flip(this, this.state, 'lightOpen', to => this.line.commonSingleMessage('lightsw', to));
  }
}
