/**
 * The inching setting of a thermostat's relay. Unlike the relays of other devices, it accepts a hold time of 0 seconds,
 * and there is no toast when the device has stored the setting.
 */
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

  /**
   * Closes the dialog and sends the setting. Sends nothing if it is still unknown whether inching is on, or if the hold
   * time is invalid.
   */
  jiDianQiZiSuoUpdate(): void {
    const { form, setting } = this;
    const isKnown = form.values.jiDianQiZiSuoZhuangTai !== undefined;
    if (isKnown && Number.isNaN(setting.seconds)) return this.rejectHoldTime();
    this.close();
    if (!isKnown) return;
    this.waitUntilStored(this.link.busy, setting);
    this.link.sendToModule(`{"method":"wself","param":[${setting.mode},${setting.seconds}]}`);
    // Not all thermostats reply to the command itself.
    this.getJiDianQiZiSuo();
  }

  protected override onSaved(): void {}
}
