/**
 * Connects the settings page of a classic supply or an AC meter to the Wi-Fi module. The firmware upgrades of the
 * module and of the product run on the page itself, not on a separate screen.
 */
import { type Screen, observableState } from '../../../navigation/Screen';
import { keepChinese } from '../../../shell/i18n';
import type { Report } from '../../../shell/links/report';
import { formatCommand } from '../../kit/link/commandTexts';
import { BusyOverlay } from '../../kit/link/BusyOverlay';
import { BrokerLink } from '../../kit/link/BrokerLink';
import { parseNumber } from '../../kit/readings/parseNumber';
import { itemAt } from '../../kit/readings/readings';
import { registers } from '../../kit/readings/registers';
import type { ProductInfo } from '../../kit/settings/ProductInfo';
import { isTimezoneIndex } from '../../kit/settings/timezones';
import { Upgrades } from '../../kit/settings/Upgrades';
import { WifiModule } from '../../kit/settings/WifiModule';
import {
  getLocalizedCityName,
  createCityRow,
  getDefaultCityName,
  createTimezoneRow,
} from '../../kit/settings/timezoneAndCityRows';
import type { SettingsPageParams } from '../params';

/** The differences between a classic supply and an AC meter. */
export interface ModuleLinkOptions {
  /**
   * Runs for each report on "ClientProducerToServer". Returns the progress of the product's firmware upgrade, or
   * `false` if the report is about something else.
   */
  getProgressReport(report: Report): Report | false;
  /** The module sends no status during its firmware upgrade, so the next status means that the upgrade has ended. */
  statusEndsUpgrade?: true;
}

export class ModuleSettingsLink {
  /** Both values change only when a reply contains a city. `zone` is an index of `timezones`. */
  readonly state = observableState({ zone: undefined as number | undefined, cityName: keepChinese('暂不支持') });
  readonly busy: BusyOverlay;
  readonly upgrades: Upgrades;
  readonly module: WifiModule;
  private readonly link: BrokerLink;
  private readonly mac: string;

  constructor(
    private readonly page: Screen<SettingsPageParams> & { info: ProductInfo },
    private readonly options: ModuleLinkOptions,
  ) {
    const mac = page.params.macAddress ?? '';
    this.mac = mac;
    this.busy = new BusyOverlay(page);
    this.link = new BrokerLink(page, {
      connectQjMqtt: () => this.connectQjDyMqtt(),
      needsData: () => this.module.state.shiQuValue === '--',
      reportHandlers: {
        [`PowerRead${mac}`]: report => this.applyStatusReport(report),
        [`returnversion${mac}`]: report => page.info.applyVersionReport(report),
        [`returnisonline${mac}`]: report => page.info.applyOnlineReport(report),
        [`returnupdate${mac}`]: report => this.upgrades.applyWifiResult(report),
        [`ClientProducerToServer${mac}`]: report => {
          const progress = options.getProgressReport(report);
          if (progress) this.upgrades.applyProgress(progress);
        },
        [`wifimodulereturn${mac}`]: report => this.applySettingsReport(report),
      },
    });
    this.upgrades = new Upgrades(page, page.info, this.link);
    this.module = new WifiModule(page, this.link, this.busy);
  }

  open(): void {
    this.link.open();
  }

  /** Subscribes to the device's topics and queries the module's settings. */
  private connectQjDyMqtt(): void {
    const { link, mac } = this;
    link.subscribe(`PowerRead${mac}`, 1);
    link.subscribe(`returnversion${mac}`, 1);
    link.subscribe(`returnisonline${mac}`, 1);
    link.subscribe(`returnupdate${mac}`, 1);
    link.subscribe(`ClientProducerToServer${mac}`, 1);
    link.subscribe(`wifimodulereturn${mac}`, 0);
    this.module.queryState();
  }

  private applyStatusReport({ param }: Report): void {
    this.page.info.applyFirmwareCode(itemAt(param, registers.version.position));
    if (this.options.statusEndsUpgrade) this.upgrades.wifi.onModuleMessage();
  }

  /** Handles a "wifimodulereturn" report. */
  private applySettingsReport(report: Report): void {
    const { UTC, wechat, city } = report;
    this.module.applyReport(report);
    // Without a flag in the report, notices count as on. `WifiModule` would keep the previous value.
    this.module.state.wechatValue = parseNumber(wechat);
    const cityName = itemAt(city, 0);
    const hasCity = cityName !== undefined && cityName !== null;
    if (!hasCity || !isTimezoneIndex(UTC)) return;
    Object.assign(this.state, { zone: parseNumber(UTC), cityName: getLocalizedCityName(city) || getDefaultCityName() });
  }

  /** Changes a setting of the module. Shows the overlay when the command is sent. */
  private commonSingleMessage(method: string, value: number): void {
    const send = () => this.link.publish(`wifimodulewrite${this.mac}`, formatCommand(method, value));
    this.busy.sendWithOverlay(this.link, send);
  }

  createTimezoneRow() {
    return createTimezoneRow(this.state.zone, index => this.commonSingleMessage('UTC', index));
  }

  createCityRow() {
    return createCityRow(this.page, this.state.cityName, { topic: 'wifimodulewrite' });
  }
}
