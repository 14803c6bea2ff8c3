/** What the upgrade pages share: who the device is, the question before the command, and the one button below. */
import { Screen, watched } from '../../navigation/Screen';
import { t, type TextKey } from '../../shell/i18n';
import type { Report } from '../../shell/links/report';
import { askFirst } from '../kit/entry/askFirst';
import { DeviceLink } from '../kit/line/DeviceLink';
import { failureText, isUpToDate } from '../kit/firmware/firmware';
import type { Firmware } from '../kit/firmware/Upgrade';
import type { UpgradeRun } from './UpgradeRun';

/** A version or a name that is not known is "--". */
export interface UpgradeParams {
  macAddress: string;
  nickName: string;
  /** The Wi-Fi module's firmware: on the device, the latest, and where to load it from. */
  guJianVersion: string;
  guJianBanBen: string;
  guJianDownLoadUrl: string;
  /** The same of the product's own chip, and the code of its model. */
  chanPinGuJianVersion: string;
  lastGuJianBanBen: string;
  xiaZaiDiZhi: string;
  chanPinXingHao: number;
}

export abstract class UpgradeScreen extends Screen<UpgradeParams> {
  readonly macAddress = this.params.macAddress ?? '';
  readonly nickName = this.params.nickName ?? '--';
  abstract readonly run: UpgradeRun;
  /** Versions on the device and at the back end. */
  abstract readonly current: string;
  abstract readonly latest: string;
  protected abstract readonly question: TextKey;
  /** Which of the device's reports are about this upgrade. */
  protected abstract readonly method: 'update' | 'iap';

  /** What the device has said of its version since the page opened. The screens beneath have subscribed such reports. */
  private readonly heard = watched({ version: undefined as string | undefined });
  private readonly hearVersion = (report: Report) =>
    void (this.heard.version = this.versionIn(report) ?? this.heard.version);
  protected readonly firmware: Firmware = {
    version: () => this.heard.version ?? this.current,
    latest: () => this.latest,
    ask: () => this.askVersion(),
  };

  protected readonly link = new DeviceLink(this, {
    connectQjMqtt: () => this.connectQjMqtt(),
    reports: {
      [`ClientProducerToServer${this.macAddress}`]: report => {
        if (report.method !== this.method) return;
        this.run.heard();
        this.reported(report);
      },
      ...Object.fromEntries(
        ['returnisonline', 'returnversion', 'PROWT'].map(topic => [topic + this.macAddress, this.hearVersion]),
      ),
    },
  });

  /** The text that starts the upgrade; none while anything of it is missing. */
  protected abstract command(): string | undefined;
  protected abstract reported(report: Report): void;
  /** The version of this firmware, if the report tells it. */
  protected abstract versionIn(report: Report): string | undefined;
  protected abstract askVersion(): void;

  protected get nothingNew(): boolean {
    return isUpToDate(this.current, this.latest);
  }

  protected override open(): void {
    if (this.nothingNew) this.run.state.uiState = 'latest';
    if (this.macAddress) this.link.open();
  }

  protected connectQjMqtt(): void {
    this.link.subscribe(`ClientProducerToServer${this.macAddress}`, 1);
  }

  /** The button below. */
  handleMainPress(): void {
    const { uiState } = this.run.state;
    if (uiState === 'idle') this.startUpgrade();
    else if (uiState === 'fail') this.sendUpgrade();
    else if (uiState === 'done') this.run.leave();
  }

  startUpgrade(): void {
    if (!this.command()) return this.refuse();
    askFirst(this, t(this.question), () => {
      // Meanwhile the device may have told of an upgrade that was started elsewhere.
      if (this.run.state.uiState !== 'idle') return;
      if (isUpToDate(this.current, this.latest)) this.toast(t('SC1000350'));
      else this.sendUpgrade();
    });
  }

  /** `again` is what a connect that has to come first leads to. */
  protected sendUpgrade(again = () => this.sendUpgrade()): void {
    const text = this.command();
    if (!text) return this.refuse();
    this.link.command(() => {
      // Pressed more than once while the connection was down: it goes out once.
      if (this.run.state.uiState === 'running') return;
      this.run.start(() => this.link.publish(`ServerProducerToClient${this.macAddress}`, text));
    }, again);
  }

  private refuse(): void {
    this.toast(failureText(undefined));
  }
}
