/** The line of a settings page whose device listens on "APPWT": five topics, the cover, and the blocks that they feed. */
import type { Screen } from '../../../navigation/Screen';
import type { Report } from '../../../shell/links/report';
import { escaped } from '../../../shell/backEnd/rest';
import { maybeText } from '../../../shell/backEnd/records';
import { wifiUpgradeResult } from '../firmware/firmware';
import { commandText, moduleAddress } from '../line/texts';
import { Busy } from '../line/Busy';
import { DeviceLink } from '../line/DeviceLink';
import type { SettingsParams } from './params';
import type { ProductInfo } from './ProductInfo';
import { Upgrades } from './Upgrades';
import { WifiModule } from './WifiModule';

export interface SettingsPlan {
  /** The first queries; they go out again after a command that had to wait for the broker. */
  ask(): void;
  /** Whether their answer has not come. */
  lacks(): boolean;
  /** A message of "PROWT" that carries a list. All of that topic lower the cover. */
  reported(param: unknown[], method: unknown): void;
  /** The cover's time-out says nothing. */
  silent?: boolean;
  /** Only its result ends a Wi-Fi upgrade, not the module's being online. */
  waitsForResult?: boolean;
}

export class SettingsLine {
  readonly busy: Busy;
  readonly upgrades: Upgrades;
  readonly module: WifiModule;
  private readonly link: DeviceLink;
  private readonly mac: string;

  constructor(
    screen: Screen<SettingsParams>,
    info: ProductInfo,
    private readonly plan: SettingsPlan,
  ) {
    const mac = (this.mac = screen.params.macAddress ?? '');
    const presence = `returnisonline${moduleAddress(mac)}`;
    this.busy = new Busy(screen, plan.silent ? { oneTimer: 'anew' } : { oneTimer: 'anew', toast: true });
    this.link = new DeviceLink(screen, {
      connectQjMqtt: () => {
        for (const topic of [`PROWT${mac}`, presence, `returnupdate${mac}`, `ClientProducerToServer${mac}`])
          this.link.subscribe(topic, 1);
        this.link.subscribe(`wifimodulereturn${mac}`, 0);
        plan.ask();
      },
      lacks: plan.lacks,
      reports: {
        [`PROWT${mac}`]: report => this.reported(report),
        [presence]: ({ isOnLine, version }) => {
          info.state.guJianVersion = maybeText(version) ?? '';
          if (isOnLine === true && !plan.waitsForResult) this.upgrades.wifi.online();
        },
        [`returnupdate${mac}`]: report => this.upgrades.wifiEnded(report),
        [`ClientProducerToServer${mac}`]: {
          iap: report => this.upgrades.progressed(report),
          upload: ({ param }) => {
            this.busy.answered();
            screen.toast(wifiUpgradeResult(param));
          },
        },
        [`wifimodulereturn${mac}`]: report => this.module.reported(report),
      },
      lists: { [`PROWT${mac}`]: () => this.busy.answered() },
    });
    this.upgrades = new Upgrades(screen, info, this.link, plan.ask);
    this.module = new WifiModule(screen, this.link, this.busy);
  }

  open(): void {
    this.link.open();
  }

  private reported({ param, method }: Report): void {
    if (Array.isArray(param)) this.plan.reported(param, method);
    this.busy.answered();
  }

  /** Now or never, without a cover. A text goes in quotes and a number bare: devices differ in which they take. */
  tell(method: string, value: string | number): void {
    const param = typeof value === 'string' ? `"${escaped(value)}"` : value;
    this.link.publish(`APPWT${this.mac}`, commandText(method, param));
  }

  /** A setting, under the cover from the tap on. */
  wenDuSheBeiSet(method: string, value: string | number): void {
    this.busy.caoZuoZhongEnable();
    this.commonSingleMessage(method, value);
  }

  /** A setting, under the cover once it goes out. */
  commonSingleMessage(method: string, value: string | number): void {
    this.busy.commandThenCover(this.link, () => this.tell(method, value));
  }
}
