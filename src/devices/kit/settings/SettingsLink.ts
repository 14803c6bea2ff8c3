/**
 * The broker connection of a settings page, for devices that take commands on the topic "APPWT". It subscribes to five
 * topics, passes their reports on, and shows an overlay while a command runs.
 */
import type { Screen } from '../../../navigation/Screen';
import type { Report } from '../../../shell/links/report';
import { escapeJson } from '../../../shell/backEnd/rest';
import { asOptionalText } from '../../../shell/backEnd/records';
import { wifiUpgradeResultText } from '../firmware/firmware';
import { formatCommand, wifiModuleMac } from '../link/commandTexts';
import { BusyOverlay } from '../link/BusyOverlay';
import { BrokerLink } from '../link/BrokerLink';
import type { SettingsParams } from './params';
import type { ProductInfo } from './ProductInfo';
import { Upgrades } from './Upgrades';
import { WifiModule } from './WifiModule';

export interface SettingsLinkOptions {
  /** Sends the queries that fill the page. Runs when the page opens and after each reconnection to the broker. */
  requestSettings(): void;
  /**
   * Whether replies to the queries of `requestSettings` are missing. The queries are then repeated when the device
   * comes online.
   */
  needsData(): boolean;
  /** Handles a "PROWT" report whose `param` is an array. Every "PROWT" report hides the overlay. */
  onReport(param: unknown[], method: unknown): void;
  /**
   * Set if an upgrade of the Wi-Fi module ends only when the module reports the result, not when the module comes
   * online.
   */
  waitsForResult?: boolean;
}

export class SettingsLink {
  readonly busy: BusyOverlay;
  readonly upgrades: Upgrades;
  readonly module: WifiModule;
  private readonly link: BrokerLink;
  private readonly mac: string;

  constructor(
    screen: Screen<SettingsParams>,
    info: ProductInfo,
    private readonly options: SettingsLinkOptions,
  ) {
    const mac = screen.params.macAddress ?? '';
    this.mac = mac;
    const onlineTopic = `returnisonline${wifiModuleMac(mac)}`;
    this.busy = new BusyOverlay(screen);
    this.link = new BrokerLink(screen, {
      connectQjMqtt: () => {
        for (const topic of [`PROWT${mac}`, onlineTopic, `returnupdate${mac}`, `ClientProducerToServer${mac}`])
          this.link.subscribe(topic, 1);
        this.link.subscribe(`wifimodulereturn${mac}`, 0);
        options.requestSettings();
      },
      needsData: options.needsData,
      reportHandlers: {
        [`PROWT${mac}`]: report => this.applyStatusReport(report),
        [onlineTopic]: ({ isOnLine, version }) => {
          // Most modules leave out the version when they go offline.
          if (isOnLine === true || version) info.state.guJianVersion = asOptionalText(version) ?? '';
          if (isOnLine === true && !options.waitsForResult) this.upgrades.wifi.onModuleOnline();
        },
        [`returnupdate${mac}`]: report => this.upgrades.applyWifiResult(report),
        [`ClientProducerToServer${mac}`]: {
          iap: report => this.upgrades.applyProgress(report),
          upload: ({ param }) => {
            this.busy.hide();
            screen.toast(wifiUpgradeResultText(param));
          },
        },
        [`wifimodulereturn${mac}`]: report => this.module.applyReport(report),
      },
      listHandlers: { [`PROWT${mac}`]: () => this.busy.hide() },
    });
    this.upgrades = new Upgrades(screen, info, this.link, options.requestSettings);
    this.module = new WifiModule(screen, this.link, this.busy);
  }

  /** Call this when the page opens. */
  open(): void {
    this.link.open();
  }

  private applyStatusReport({ param, method }: Report): void {
    if (Array.isArray(param)) this.options.onReport(param, method);
    this.busy.hide();
  }

  /**
   * Sends a command without an overlay. The command is lost if the broker is disconnected. Pass the value as a string
   * or a number, as the device expects it: a string is sent with quotes, and a number without.
   */
  publishCommand(method: string, value: string | number): void {
    const param = typeof value === 'string' ? `"${escapeJson(value)}"` : value;
    this.link.publish(`APPWT${this.mac}`, formatCommand(method, param));
  }

  /** Changes a setting of the device. Shows the overlay at once. */
  wenDuSheBeiSet(method: string, value: string | number): void {
    this.busy.caoZuoZhongEnable();
    this.commonSingleMessage(method, value);
  }

  /** Changes a setting of the device. Shows the overlay when the command is sent, which may be after a reconnection. */
  commonSingleMessage(method: string, value: string | number): void {
    this.busy.sendWithOverlay(this.link, () => this.publishCommand(method, value));
  }
}
