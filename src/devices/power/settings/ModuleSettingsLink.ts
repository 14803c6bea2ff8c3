/** The line of the classic supply's and the meter's settings: their Wi-Fi module, and both upgrades run on the page. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { keepChinese } from '../../../shell/i18n';
import type { Report } from '../../../shell/links/report';
import { commandText } from '../../kit/link/commandTexts';
import { BusyOverlay } from '../../kit/link/BusyOverlay';
import { DeviceLink } from '../../kit/link/DeviceLink';
import { numberOf } from '../../kit/readings/numberOf';
import { itemAt } from '../../kit/readings/readings';
import { registers } from '../../kit/readings/registers';
import type { ProductInfo } from '../../kit/settings/ProductInfo';
import { isTimezone } from '../../kit/settings/timezones';
import { Upgrades } from '../../kit/settings/Upgrades';
import { WifiModule } from '../../kit/settings/WifiModule';
import { localizedCityName, cityRow, defaultCityName, timezoneRow } from '../../kit/settings/zoneAndCity';
import type { SettingsPageParams } from '../params';

/** How a page reads its reports. */
export interface ModuleLinkOptions {
  /** The module's version is also taken from "returnisonline". */
  usesOnlineReport?: true;
  /** Of a report on "ClientProducerToServer": what it says of the product's upgrade, if anything. */
  parseProgress(report: Report): Report | false;
  /** The module falls silent while it loads, so its next status is the sign that it is done. */
  statusEndsUpgrade?: true;
}

export class ModuleSettingsLink {
  /** Both move together, and only with a reply that names a city. */
  readonly state = observableState({ zone: undefined as number | undefined, cityName: keepChinese('暂不支持') });
  readonly busy: BusyOverlay;
  readonly upgrades: Upgrades;
  readonly module: WifiModule;
  private readonly link: DeviceLink;
  private readonly mac: string;

  constructor(
    private readonly page: Screen<SettingsPageParams> & { info: ProductInfo },
    private readonly options: ModuleLinkOptions,
  ) {
    const mac = (this.mac = page.params.macAddress ?? '');
    this.busy = new BusyOverlay(page, { singleTimeout: 'anew' });
    this.link = new DeviceLink(page, {
      connectQjMqtt: () => this.connectQjDyMqtt(),
      needsData: () => this.module.state.shiQuValue === '--',
      reportHandlers: {
        [`PowerRead${mac}`]: report => this.applyStatus(report),
        [`returnversion${mac}`]: report => page.info.applyVersionReport(report),
        [`returnisonline${mac}`]: report => options.usesOnlineReport && page.info.applyOnlineReport(report),
        [`returnupdate${mac}`]: report => this.upgrades.applyWifiResult(report),
        [`ClientProducerToServer${mac}`]: report => {
          const progress = options.parseProgress(report);
          if (progress) this.upgrades.applyProgress(progress);
        },
        [`wifimodulereturn${mac}`]: report => this.applySettings(report),
      },
    });
    this.upgrades = new Upgrades(page, page.info, this.link);
    this.module = new WifiModule(page, this.link, this.busy);
  }

  open(): void {
    this.link.open();
  }

  private connectQjDyMqtt(): void {
    const onlineTopics = this.options.usesOnlineReport ? ['returnisonline'] : [];
    for (const topic of ['PowerRead', 'returnversion', ...onlineTopics, 'returnupdate', 'ClientProducerToServer'])
      this.link.subscribe(topic + this.mac, 1);
    this.link.subscribe(`wifimodulereturn${this.mac}`, 0);
    this.module.queryState();
  }

  private applyStatus({ param }: Report): void {
    this.page.info.applyFirmwareCode(itemAt(param, registers.version.at));
    if (this.options.statusEndsUpgrade) this.upgrades.wifi.onModuleMessage();
  }

  private applySettings(report: Report): void {
    const { UTC, wechat, city } = report;
    this.module.applyReport(report);
    // Here a reply without the flag says "on".
    this.module.state.wechatValue = numberOf(wechat);
    if ((itemAt(city, 0) ?? null) === null || !isTimezone(UTC)) return;
    Object.assign(this.state, { zone: numberOf(UTC), cityName: localizedCityName(city) || defaultCityName() });
  }

  private commonSingleMessage(method: string, value: number): void {
    const send = () => this.link.publish(`wifimodulewrite${this.mac}`, commandText(method, value));
    this.busy.commandThenShow(this.link, send);
  }

  zoneRow() {
    return timezoneRow(this.state.zone, index => this.commonSingleMessage('UTC', index));
  }

  cityRow() {
    return cityRow(this.page, this.state.cityName, { topic: 'wifimodulewrite' });
  }
}
