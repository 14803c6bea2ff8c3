/**
 * The timers, delays and loops for a thermostat's relay and emergency stop. Also opens the screen of the temperature
 * schedule.
 */
import type { RouteName } from '../../../navigation/routes';
import type { Screen } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { isAtLeastVersion } from '../../kit/firmware/firmware';
import { Schedules } from '../../kit/schedules/Schedules';
import { findDeviceClass, type DeviceRecord } from '../../record';
import { labelText, type Label } from '../link/models';
import type { ThermostatLink } from '../link/ThermostatLink';

export interface TimerOptions {
  /** The screen of the temperature schedule, and its title. By default, the screen and the title for thermostats. */
  schedule?: { route: RouteName; title: Label };
  /**
   * Whether the screens with the relay's timers and delays get its channel as a number. By default, they get a string.
   */
  passesChannelUnchanged?: boolean;
}

/** The back end's numbers (`fenLu`) for the two parts of a thermostat that have timers, delays and a loop. */
const channels = { relay: 1, emergencyStop: 3 };

export class Timers {
  readonly relaySchedules: Schedules;
  readonly emergencyStopSchedules: Schedules;

  constructor(
    private readonly screen: Screen,
    private readonly device: DeviceRecord,
    private readonly link: ThermostatLink,
    private readonly options: TimerOptions = {},
  ) {
    const { businessId, macAddress } = device;
    // Leave out the product class, because only the commands for the emergency stop depend on it.
    this.relaySchedules = new Schedules(screen, { businessId, macAddress }, { fenLu: channels.relay }, options);
    this.emergencyStopSchedules = new Schedules(screen, device, { fenLu: channels.emergencyStop });
  }

  get scheduleTitle(): string {
    return labelText(this.options.schedule?.title ?? 'FENDUANWENKONG');
  }

  load(): void {
    for (const schedules of [this.relaySchedules, this.emergencyStopSchedules]) {
      void schedules.getAllXunHuan();
      void schedules.getAllDingShi();
      void schedules.getAllYanShi();
      schedules.reloadOnChanges();
    }
  }

  /** Whether the firmware of the Wi-Fi module supports the temperature schedule. */
  isFenDuanWenKongVersion(): boolean {
    const firstVersion = findDeviceClass(this.device) === 'thermostatV2ClassId' ? 'V1.0.7' : 'V1.3.3';
    return isAtLeastVersion(this.link.state.guJianVersion, firstVersion);
  }

  /** Opens the screen of the temperature schedule. If the relay's loop hasn't been loaded yet, only shows a toast. */
  openTemperatureSchedule(): void {
    if (!this.relaySchedules.state.xunHuanBusinessId) return this.screen.toast(t('SC100087'));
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
