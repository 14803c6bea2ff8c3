/** Inching of a thermostat's relay. Unlike others it takes 0 seconds, and says nothing of the result. */
import type { Screen } from '../../../navigation/Screen';
import { Inching } from '../../kit/entry/Inching';
import type { ThermostatLink } from '../link/ThermostatLink';

export class ThermostatInching extends Inching {
  constructor(
    screen: Screen,
    private readonly link: ThermostatLink,
  ) {
    super(screen, () => link.sendToModule('{"method":"rself","commandContent":"0"}'));
  }

  /** A setting that was never read is not written over. */
  jiDianQiZiSuoUpdate(): void {
    const { form, setting } = this;
    const isKnown = form.values.jiDianQiZiSuoZhuangTai !== undefined;
    this.close();
    if (isKnown) this.link.sendToModule(`{"method":"wself","param":[${setting.mode},${setting.seconds}]}`);
  }
}
