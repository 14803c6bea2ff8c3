/** The base class of the upgrade screens. Asks the user to confirm, sends the command, and receives the reports. */
import { Screen, observableState } from '../../navigation/Screen';
import { t, type TextKey } from '../../shell/i18n';
import type { Report } from '../../shell/links/report';
import { askToConfirm } from '../kit/entry/askToConfirm';
import { BrokerLink } from '../kit/link/BrokerLink';
import { upgradeFailureText, isUpToDate } from '../kit/firmware/firmware';
import type { Firmware } from '../kit/firmware/Upgrade';
import type { UpgradeRun } from './UpgradeRun';

/** An unknown version or name is "--". */
export interface UpgradeParams {
  macAddress: string;
  nickName: string;
  /** The installed firmware version of the Wi-Fi module. */
  guJianVersion: string;
  /** The latest firmware version for the Wi-Fi module. */
  guJianBanBen: string;
  /** The URL of the latest firmware for the Wi-Fi module. */
  guJianDownLoadUrl: string;
  /** The installed firmware version of the product behind the module. */
  chanPinGuJianVersion: string;
  /** The latest firmware version for the product. */
  lastGuJianBanBen: string;
  /** The URL of the product's latest firmware. */
  xiaZaiDiZhi: string;
  /** The code of the product's model. */
  chanPinXingHao: unknown;
}

export abstract class UpgradeScreen extends Screen<UpgradeParams> {
  readonly macAddress = this.params.macAddress ?? '';
  readonly nickName = this.params.nickName ?? '--';
  abstract readonly run: UpgradeRun;
  /** The installed version when the screen was opened. */
  abstract readonly currentVersion: string;
  abstract readonly latestVersion: string;
  protected abstract readonly confirmationText: TextKey;
  /** The `method` of the reports about this upgrade. */
  protected abstract readonly reportMethod: 'update' | 'iap';

  /**
   * The version that the device has reported since this screen opened. This screen doesn't subscribe to these reports
   * itself, because the previous screens have done that.
   */
  private readonly reported = observableState({ version: undefined as string | undefined });
  private readonly applyVersion = (report: Report) => {
    const version = this.parseVersion(report);
    if (version !== undefined) this.reported.version = version;
  };
  protected readonly firmware: Firmware = {
    getVersion: () => this.reported.version ?? this.currentVersion,
    getLatestVersion: () => this.latestVersion,
    queryVersion: () => this.queryVersion(),
  };

  protected readonly link = new BrokerLink(this, {
    connectQjMqtt: () => this.connectQjMqtt(),
    reportHandlers: {
      [`ClientProducerToServer${this.macAddress}`]: report => {
        if (report.method !== this.reportMethod) return;
        this.run.onReport();
        this.applyReport(report);
      },
      [`returnisonline${this.macAddress}`]: this.applyVersion,
      [`returnversion${this.macAddress}`]: this.applyVersion,
      [`PROWT${this.macAddress}`]: this.applyVersion,
    },
  });

  /** Returns the command that starts the upgrade, or `undefined` if a value for it is missing. */
  protected abstract formatUpgradeCommand(): string | undefined;
  protected abstract applyReport(report: Report): void;
  /** Returns the version of this firmware, if the report contains it. */
  protected abstract parseVersion(report: Report): string | undefined;
  protected abstract queryVersion(): void;

  protected get hasNoUpdate(): boolean {
    return isUpToDate(this.currentVersion, this.latestVersion);
  }

  protected override onOpen(): void {
    if (this.hasNoUpdate) this.run.state.uiState = 'latest';
    if (this.macAddress) this.link.open();
  }

  /** Subscribes to the reports about the upgrade. Runs when the screen opens, and again after each reconnect. */
  protected connectQjMqtt(): void {
    this.link.subscribe(`ClientProducerToServer${this.macAddress}`, 1);
  }

  /** Runs when the user taps the button at the bottom. */
  handleMainPress(): void {
    const { uiState } = this.run.state;
    if (uiState === 'idle') this.startUpgrade();
    else if (uiState === 'fail') this.sendUpgrade();
    else if (uiState === 'done') this.run.close();
  }

  startUpgrade(): void {
    if (!this.formatUpgradeCommand()) return this.showMissingDataToast();
    askToConfirm(this, t(this.confirmationText), () => {
      // Another phone may have started the upgrade before the user confirmed it here.
      const { uiState } = this.run.state;
      if (uiState !== 'idle' && uiState !== 'fail') return;
      if (isUpToDate(this.currentVersion, this.latestVersion)) this.toast(t('SC1000350'));
      else this.sendUpgrade();
    });
  }

  /** Sends the command. If the app has to connect to the broker first, it runs `afterWaiting` then instead. */
  protected sendUpgrade(afterWaiting = () => this.sendUpgrade()): void {
    const text = this.formatUpgradeCommand();
    if (!text) return this.showMissingDataToast();
    const send = () => {
      // Send the command only once if the user has tapped several times while disconnected.
      if (this.run.state.uiState === 'running') return;
      this.run.start(() => this.link.publish(`ServerProducerToClient${this.macAddress}`, text));
    };
    this.link.sendWhenConnected(send, { afterWaiting });
  }

  /**
   * Shows the error that a product has reported. If the upgrade continues nevertheless, its next report replaces it.
   */
  protected failWithCode(err: unknown = '--'): void {
    this.toast(upgradeFailureText(err));
    this.run.fail(t('升级失败'), String(err));
  }

  private showMissingDataToast(): void {
    this.toast(upgradeFailureText(undefined));
  }
}
