/** Timers, delays and loops of a thermostat's relay and of its emergency stop, and the way to its temperature schedule. */
import type { RouteName } from '../../../navigation/routes';
import type { Screen } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { Schedules } from '../../kit/schedules/Schedules';
import { deviceClassOf, type DeviceRecord } from '../../record';
import { labelText, type Label } from '../link/models';
import type { ThermostatLink } from '../link/ThermostatLink';

export interface TimerOptions {
  schedule?: { route: RouteName; title: Label };
  /** The relay's timer and delay lists get their channel as a number. */
  listsGetChannelAsIs?: boolean;
}

export class Timers {
  readonly relay: Schedules;
  readonly stop: Schedules;

  constructor(
    private readonly screen: Screen,
    private readonly device: DeviceRecord,
    private readonly link: ThermostatLink,
    private readonly options: TimerOptions = {},
  ) {
    const { businessId, macAddress } = device;
    // Only the emergency stop's commands depend on the class.
    this.relay = new Schedules(screen, { businessId, macAddress }, { fenLu: 1 }, options);
    this.stop = new Schedules(screen, device, { fenLu: 3 });
  }

  get scheduleTitle(): string {
    return labelText(this.options.schedule?.title ?? 'FENDUANWENKONG');
  }

  open(): void {
    for (const channel of [this.relay, this.stop]) {
      void channel.getAllXunHuan();
      void channel.getAllDingShi();
      void channel.getAllYanShi();
      channel.reloadOnChanges();
    }
  }

  /** Versions are compared as texts: V1.0.10 is older than V1.0.7. */
  isFenDuanWenKongVersion(): boolean {
    return (
      this.link.state.guJianVersion >= (deviceClassOf(this.device) === 'thermostatV2ClassId' ? 'V1.0.7' : 'V1.3.3')
    );
  }

  openSchedule(): void {
    if (!this.relay.state.xunHuanBusinessId) return this.screen.toast(t('SC100087'));
    const { flags, status } = this.link.state;
    this.screen.navigation.navigate(this.options.schedule?.route ?? 'FenDuanWenKongScreen', {
      macAddress: this.device.macAddress,
      isNewVersion: flags.isNewVersion ?? false,
      isGaoWen: flags.isGaoWen ?? false,
      unit: status?.unit,
      isCurrentVersion: this.isFenDuanWenKongVersion(),
    });
  }
}
