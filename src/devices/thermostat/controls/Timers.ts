/** Timers, delays and loops of a thermostat's relay and of its emergency stop, and the way to its temperature schedule. */
import type { Screen } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { Schedules } from '../../kit/binding/deviceRest';
import { classOf, type DeviceRecord } from '../../record';
import type { ThermostatLine } from '../line/ThermostatLine';

export class Timers {
  readonly relay: Schedules;
  readonly stop: Schedules;

  constructor(
    private readonly screen: Screen,
    private readonly device: DeviceRecord,
    private readonly line: ThermostatLine,
  ) {
    // Only the emergency stop's commands depend on the class.
    this.relay = new Schedules(screen, { businessId: device.businessId, macAddress: device.macAddress }, { fenLu: 1 });
    this.stop = new Schedules(screen, device, { fenLu: 3 });
  }

  open(): void {
    for (const channel of [this.relay, this.stop]) {
      void channel.getAllXunHuan();
      void channel.getAllDingShi();
      void channel.getAllYanShi();
      channel.follow();
    }
  }

  /** Versions are compared as texts: V1.0.10 is older than V1.0.7. */
  isFenDuanWenKongVersion(): boolean {
    return this.line.state.guJianVersion >= (classOf(this.device) === 'thermostatV2ClassId' ? 'V1.0.7' : 'V1.3.3');
  }

  openSchedule(): void {
    if (!this.relay.state.xunHuanBusinessId) return this.screen.toast(t('SC100087'));
    const { flags, status } = this.line.state;
    this.screen.place.navigate('FenDuanWenKongScreen', {
      macAddress: this.device.macAddress,
      isNewVersion: flags.isNewVersion ?? false,
      isGaoWen: flags.isGaoWen ?? false,
      unit: status?.unit,
      isCurrentVersion: this.isFenDuanWenKongVersion(),
    });
  }
}
