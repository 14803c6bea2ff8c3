/** The line of the classic supply's and the meter's settings: their Wi-Fi module, and both upgrades run on the page. */
import { type Screen, watched } from '../../../navigation/Screen';
import { chinese } from '../../../shell/i18n';
import type { Report } from '../../../shell/links/report';
import { commandText } from '../../kit/line/texts';
import { Busy } from '../../kit/line/Busy';
import { DeviceLink } from '../../kit/line/DeviceLink';
import { numberOf } from '../../kit/readings/numberOf';
import { at } from '../../kit/readings/readings';
import { registers } from '../../kit/readings/registers';
import type { ProductInfo } from '../../kit/settings/ProductInfo';
import { isTimezone } from '../../kit/settings/timezones';
import { Upgrades } from '../../kit/settings/Upgrades';
import { WifiModule } from '../../kit/settings/WifiModule';
import { cityNameOf, cityRow, defaultCityName, timezoneRow } from '../../kit/settings/zoneAndCity';
import type { SettingsPageParams } from '../params';

/** How a page reads its reports. */
export interface ModuleReports {
  /** The module's version is also taken from "returnisonline". */
  hearsOnline?: true;
  /** Of a report on "ClientProducerToServer": what it says of the product's upgrade, if anything. */
  progress(report: Report): Report | false;
  /** The module falls silent while it loads, so its next status is the sign that it is done. */
  statusEndsUpgrade?: true;
}

export class ModuleLine {
  /** Both move together, and only with a reply that names a city. */
  readonly state = watched({ zone: undefined as number | undefined, cityName: chinese('暂不支持') });
  readonly busy: Busy;
  readonly upgrades: Upgrades;
  readonly module: WifiModule;
  private readonly link: DeviceLink;
  private readonly mac: string;

  constructor(
    private readonly page: Screen<SettingsPageParams> & { info: ProductInfo },
    private readonly plan: ModuleReports,
  ) {
    const mac = (this.mac = page.params.macAddress ?? '');
    this.busy = new Busy(page, { oneTimer: 'anew' });
    this.link = new DeviceLink(page, {
      connectQjMqtt: () => this.connectQjDyMqtt(),
      lacks: () => this.module.state.shiQuValue === '--',
      reports: {
        [`PowerRead${mac}`]: report => this.takeStatus(report),
        [`returnversion${mac}`]: report => page.info.versionReported(report),
        [`returnisonline${mac}`]: report => plan.hearsOnline && page.info.onlineReported(report),
        [`returnupdate${mac}`]: report => this.upgrades.wifiEnded(report),
        [`ClientProducerToServer${mac}`]: report => {
          const progress = plan.progress(report);
          if (progress) this.upgrades.progressed(progress);
        },
        [`wifimodulereturn${mac}`]: report => this.takeSettings(report),
      },
    });
    this.upgrades = new Upgrades(page, page.info, this.link);
    this.module = new WifiModule(page, this.link, this.busy);
  }

  open(): void {
    this.link.open();
  }

  private connectQjDyMqtt(): void {
    const online = this.plan.hearsOnline ? ['returnisonline'] : [];
    for (const topic of ['PowerRead', 'returnversion', ...online, 'returnupdate', 'ClientProducerToServer'])
      this.link.subscribe(topic + this.mac, 1);
    this.link.subscribe(`wifimodulereturn${this.mac}`, 0);
    this.module.read();
  }

  private takeStatus({ param }: Report): void {
    this.page.info.firmwareReported(at(param, registers.version.at));
    if (this.plan.statusEndsUpgrade) this.upgrades.wifi.spoke();
  }

  private takeSettings(report: Report): void {
    const { UTC, wechat, city } = report;
    this.module.reported(report);
    // Here a reply without the flag says "on".
    this.module.state.wechatValue = numberOf(wechat);
    if ((at(city, 0) ?? null) === null || !isTimezone(UTC)) return;
    Object.assign(this.state, { zone: numberOf(UTC), cityName: cityNameOf(city) || defaultCityName() });
  }

  private commonSingleMessage(method: string, value: number): void {
    const send = () => this.link.publish(`wifimodulewrite${this.mac}`, commandText(method, value));
    this.busy.commandThenCover(this.link, send);
  }

  zoneRow() {
    return timezoneRow(this.state.zone, index => this.commonSingleMessage('UTC', index));
  }

  cityRow() {
    return cityRow(this.page, this.state.cityName, { topic: 'wifimodulewrite' });
  }
}
