/** Inching of a thermostat's relay. Unlike others it takes 0 seconds, and says nothing of the result. */
import type { Screen } from '../../../navigation/Screen';
import { Inching } from '../../kit/entry/Inching';
import type { ThermostatLine } from '../line/ThermostatLine';

export class ThermostatInching extends Inching {
  constructor(
    screen: Screen,
    private readonly line: ThermostatLine,
  ) {
    super(screen, () => line.tellModule('{"method":"rself","commandContent":"0"}'));
  }

  /** A setting that was never read is not written over. */
  jiDianQiZiSuoUpdate(): void {
    const { form, setting } = this;
    const isRead = form.shown.jiDianQiZiSuoZhuangTai !== undefined;
    this.close();
    if (isRead) this.line.tellModule(`{"method":"wself","param":[${setting.mode},${setting.seconds}]}`);
  }
}
