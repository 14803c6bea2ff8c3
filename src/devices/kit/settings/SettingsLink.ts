/** The line of a settings page whose device listens on "APPWT": five topics, the cover, and the blocks that they feed. */
import type { Screen } from '../../../navigation/Screen';
import type { Report } from '../../../shell/links/report';
import { escapeJson } from '../../../shell/backEnd/rest';
import { asOptionalText } from '../../../shell/backEnd/records';
import { wifiUpgradeResult } from '../firmware/firmware';
import { commandText, wifiModuleMac } from '../link/commandTexts';
import { BusyOverlay } from '../link/BusyOverlay';
import { DeviceLink } from '../link/DeviceLink';
import type { SettingsParams } from './params';
import type { ProductInfo } from './ProductInfo';
import { Upgrades } from './Upgrades';
import { WifiModule } from './WifiModule';

export interface SettingsLineOptions {
  /** The first queries; they go out again after a command that had to wait for the broker. */
  requestSettings(): void;
  /** Whether their answer has not come. */
  needsData(): boolean;
  /** A message of "PROWT" that carries a list. All of that topic lower the cover. */
  onReport(param: unknown[], method: unknown): void;
  /** The cover's time-out says nothing. */
  withoutTimeoutToast?: boolean;
  /** Only its result ends a Wi-Fi upgrade, not the module's being online. */
  waitsForResult?: boolean;
}

export class SettingsLink {
  readonly busy: BusyOverlay;
  readonly upgrades: Upgrades;
  readonly module: WifiModule;
  private readonly deviceLink: DeviceLink;
  private readonly mac: string;

  constructor(
    screen: Screen<SettingsParams>,
    info: ProductInfo,
    private readonly options: SettingsLineOptions,
  ) {
    const mac = (this.mac = screen.params.macAddress ?? '');
    const onlineTopic = `returnisonline${wifiModuleMac(mac)}`;
    this.busy = new BusyOverlay(
      screen,
      options.withoutTimeoutToast ? { singleTimeout: 'anew' } : { singleTimeout: 'anew', toast: true },
    );
    this.deviceLink = new DeviceLink(screen, {
      connectQjMqtt: () => {
        for (const topic of [`PROWT${mac}`, onlineTopic, `returnupdate${mac}`, `ClientProducerToServer${mac}`])
          this.deviceLink.subscribe(topic, 1);
        this.deviceLink.subscribe(`wifimodulereturn${mac}`, 0);
        options.requestSettings();
      },
      needsData: options.needsData,
      reportHandlers: {
        [`PROWT${mac}`]: report => this.applyStatusReport(report),
        [onlineTopic]: ({ isOnLine, version }) => {
          info.state.guJianVersion = asOptionalText(version) ?? '';
          if (isOnLine === true && !options.waitsForResult) this.upgrades.wifi.onModuleOnline();
        },
        [`returnupdate${mac}`]: report => this.upgrades.applyWifiResult(report),
        [`ClientProducerToServer${mac}`]: {
          iap: report => this.upgrades.applyProgress(report),
          upload: ({ param }) => {
            this.busy.hide();
            screen.toast(wifiUpgradeResult(param));
          },
        },
        [`wifimodulereturn${mac}`]: report => this.module.applyReport(report),
      },
      listHandlers: { [`PROWT${mac}`]: () => this.busy.hide() },
    });
    this.upgrades = new Upgrades(screen, info, this.deviceLink, options.requestSettings);
    this.module = new WifiModule(screen, this.deviceLink, this.busy);
  }

  open(): void {
    this.deviceLink.open();
  }

  private applyStatusReport({ param, method }: Report): void {
    if (Array.isArray(param)) this.options.onReport(param, method);
    this.busy.hide();
  }

  /** Now or never, without a cover. A text goes in quotes and a number bare: devices differ in which they take. */
  publishCommand(method: string, value: string | number): void {
    const param = typeof value === 'string' ? `"${escapeJson(value)}"` : value;
    this.deviceLink.publish(`APPWT${this.mac}`, commandText(method, param));
  }

  /** A setting, under the cover from the tap on. */
  wenDuSheBeiSet(method: string, value: string | number): void {
    this.busy.caoZuoZhongEnable();
    this.commonSingleMessage(method, value);
  }

  /** A setting, under the cover once it goes out. */
  commonSingleMessage(method: string, value: string | number): void {
    this.busy.commandThenShow(this.deviceLink, () => this.publishCommand(method, value));
  }
}
