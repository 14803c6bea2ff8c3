/** New firmware for the controller of a PWM generator, followed step by step for as long as it takes. */
import { DateUtils } from '../../shell/dates';
import type { Report } from '../../shell/links/report';
import {
  failureText,
  hasFailed,
  productUpgradeCommand,
  upgradeStages,
  versionFromCode,
} from '../kit/firmware/firmware';
import { UpgradeRun } from './UpgradeRun';
import { numberOf } from '../kit/readings/numberOf';
import { itemAt } from '../kit/readings/readings';
import { UpgradeScreen } from './UpgradeScreen';

export class FirmwareUpgradeScreen extends UpgradeScreen {
  readonly run = new UpgradeRun(this, this.firmware);
  readonly currentVersion = this.params.chanPinGuJianVersion ?? '--';
  readonly latestVersion = this.params.lastGuJianBanBen ?? '--';
  protected readonly confirmationText = 'DIANYUAN确定要升级产品固件吗';
  protected readonly reportMethod = 'iap';

  /** Only the very same version: which of two others is newer is looked at when the upgrade is asked for. */
  protected override get hasNoUpdate(): boolean {
    return this.currentVersion === this.latestVersion;
  }

  /** The generator's page below lives from these reports too. */
  protected override connectQjMqtt(): void {
    for (const topic of ['PROWT', 'returnisonline', 'returnupdate', 'ClientProducerToServer'])
      this.link.subscribe(topic + this.macAddress, 1);
    this.queryVersion();
  }

  /** The settings begin with the codes of model and firmware. */
  protected parseVersion({ method, param }: Report) {
    return method === 'SETTING' ? versionFromCode(itemAt(param, 1)) : undefined;
  }

  protected queryVersion() {
    const text = `{"method":"SETTING","param":0, "time":${DateUtils.getTimeStamp()}}`;
    this.link.publish(`APPWT${this.macAddress}`, text);
  }

  protected upgradeCommand(): string | undefined {
    const { xiaZaiDiZhi, chanPinXingHao } = this.params;
    return productUpgradeCommand(this.macAddress, xiaZaiDiZhi, chanPinXingHao, this.latestVersion);
  }

  /** After an outage the user is asked once more. */
  protected override sendUpgrade(): void {
    super.sendUpgrade(() => this.startUpgrade());
  }

  override handleMainPress(): void {
    if (this.run.state.uiState === 'done') this.run.state.uiState = 'latest';
    else super.handleMainPress();
  }

  /** An error is told and changes nothing: the next report may move the steps on. */
  protected applyReport(report: Report): void {
    const stepCode = numberOf(report.code);
    if (hasFailed(report)) this.toast(failureText(report.err));
    else if (stepCode === upgradeStages.complete) this.run.finish();
    else if (stepCode === upgradeStages.writing)
      this.run.showProgress({ stepCode, writePct: numberOf(report.percent) * 10 || 0 });
    else if (upgradeStages.texts[stepCode]) this.run.showProgress({ stepCode });
  }
}
