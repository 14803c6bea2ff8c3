/** What the upgrade pages share: who the device is, the question before the command, and the one button below. */
import { Screen, observableState } from '../../navigation/Screen';
import { t, type TextKey } from '../../shell/i18n';
import type { Report } from '../../shell/links/report';
import { askToConfirm } from '../kit/entry/askToConfirm';
import { DeviceLink } from '../kit/link/DeviceLink';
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
  abstract readonly currentVersion: string;
  abstract readonly latestVersion: string;
  protected abstract readonly confirmationText: TextKey;
  /** Which of the device's reports are about this upgrade. */
  protected abstract readonly reportMethod: 'update' | 'iap';

  /** What the device has said of its version since the page opened. The screens beneath have subscribed such reports. */
  private readonly reported = observableState({ version: undefined as string | undefined });
  private readonly applyVersion = (report: Report) =>
    void (this.reported.version = this.parseVersion(report) ?? this.reported.version);
  protected readonly firmware: Firmware = {
    version: () => this.reported.version ?? this.currentVersion,
    latest: () => this.latestVersion,
    queryVersion: () => this.queryVersion(),
  };

  protected readonly link = new DeviceLink(this, {
    connectQjMqtt: () => this.connectQjMqtt(),
    reportHandlers: {
      [`ClientProducerToServer${this.macAddress}`]: report => {
        if (report.method !== this.reportMethod) return;
        this.run.onReport();
        this.applyReport(report);
      },
      ...Object.fromEntries(
        ['returnisonline', 'returnversion', 'PROWT'].map(topic => [topic + this.macAddress, this.applyVersion]),
      ),
    },
  });

  /** The text that starts the upgrade; none while anything of it is missing. */
  protected abstract upgradeCommand(): string | undefined;
  protected abstract applyReport(report: Report): void;
  /** The version of this firmware, if the report tells it. */
  protected abstract parseVersion(report: Report): string | undefined;
  protected abstract queryVersion(): void;

  protected get hasNoUpdate(): boolean {
    return isUpToDate(this.currentVersion, this.latestVersion);
  }

  protected override onOpen(): void {
    if (this.hasNoUpdate) this.run.state.uiState = 'latest';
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
    else if (uiState === 'done') this.run.close();
  }

  startUpgrade(): void {
    if (!this.upgradeCommand()) return this.showMissingData();
    askToConfirm(this, t(this.confirmationText), () => {
      // Meanwhile the device may have told of an upgrade that was started elsewhere.
      if (this.run.state.uiState !== 'idle') return;
      if (isUpToDate(this.currentVersion, this.latestVersion)) this.toast(t('SC1000350'));
      else this.sendUpgrade();
    });
  }

  /** `again` is what a connect that has to come first leads to. */
  protected sendUpgrade(afterConnecting = () => this.sendUpgrade()): void {
    const text = this.upgradeCommand();
    if (!text) return this.showMissingData();
    this.link.command(() => {
      // Pressed more than once while the connection was down: it goes out once.
      if (this.run.state.uiState === 'running') return;
      this.run.start(() => this.link.publish(`ServerProducerToClient${this.macAddress}`, text));
    }, afterConnecting);
  }

  private showMissingData(): void {
    this.toast(failureText(undefined));
  }
}
