/** Upgrades the firmware of a PWM generator, and shows the steps. */
import { DateUtils } from '../../shell/dates';
import type { Report } from '../../shell/links/report';
import {
  compareVersions,
  isFailureReport,
  productUpgradeCommand,
  upgradeStages,
  formatVersionCode,
} from '../kit/firmware/firmware';
import { productUpgradeTimeout } from '../kit/firmware/Upgrade';
import { UpgradeRun } from './UpgradeRun';
import { parseNumber } from '../kit/readings/parseNumber';
import { itemAt } from '../kit/readings/readings';
import { UpgradeScreen } from './UpgradeScreen';

export class FirmwareUpgradeScreen extends UpgradeScreen {
  readonly run = new UpgradeRun(this, this.firmware, { reportTimeout: productUpgradeTimeout });
  readonly currentVersion = this.params.chanPinGuJianVersion ?? '--';
  readonly latestVersion = this.params.lastGuJianBanBen ?? '--';
  protected readonly confirmationText = 'DIANYUAN确定要升级产品固件吗';
  protected readonly reportMethod = 'iap';

  /**
   * Only compares for equality. `startUpgrade` also sends no command if the installed version is newer than the latest
   * version.
   */
  protected override get hasNoUpdate(): boolean {
    return compareVersions(this.currentVersion, this.latestVersion) === 0;
  }

  /** Subscribes to more topics than the other upgrade screens, and queries the installed version. */
  protected override connectQjMqtt(): void {
    for (const topic of ['PROWT', 'returnisonline', 'returnupdate', 'ClientProducerToServer'])
      this.link.subscribe(topic + this.macAddress, 1);
    this.queryVersion();
  }

  /** The settings start with the code of the model, followed by the firmware version. */
  protected parseVersion({ method, param }: Report) {
    return method === 'SETTING' ? formatVersionCode(itemAt(param, 1)) : undefined;
  }

  protected queryVersion() {
    const text = `{"method":"SETTING","param":0, "time":${DateUtils.getTimeStamp()}}`;
    this.link.publish(`APPWT${this.macAddress}`, text);
  }

  protected formatUpgradeCommand(): string | undefined {
    const { xiaZaiDiZhi, chanPinXingHao } = this.params;
    return productUpgradeCommand(this.macAddress, xiaZaiDiZhi, chanPinXingHao, this.latestVersion);
  }

  /** If the app has to reconnect first, the user must confirm the upgrade again. */
  protected override sendUpgrade(): void {
    super.sendUpgrade(() => this.startUpgrade());
  }

  override handleMainPress(): void {
    if (this.run.state.uiState === 'done') this.run.state.uiState = 'latest';
    else super.handleMainPress();
  }

  protected applyReport(report: Report): void {
    const stepCode = parseNumber(report.code);
    if (isFailureReport(report)) this.failWithCode(report.err);
    else if (stepCode === upgradeStages.complete) this.run.finish();
    else if (stepCode === upgradeStages.writing)
      this.run.showProgress({ stepCode, writePct: parseNumber(report.percent) * 10 || 0 });
    else if (upgradeStages.texts[stepCode]) this.run.showProgress({ stepCode });
  }
}
