/** New firmware for the controller of a PWM generator, followed step by step for as long as it takes. */
import { DateUtils } from '../../shell/dates';
import type { Report } from '../../shell/links/report';
import { failureText, hasFailed, productUpgradeText, stages, UpgradeRun } from '../kit/firmware/firmware';
import { numberOf } from '../kit/readings/numberOf';
import { UpgradeScreen } from './UpgradeScreen';

export class FirmwareUpgradeScreen extends UpgradeScreen {
  readonly run = new UpgradeRun(this);
  readonly current = this.params.chanPinGuJianVersion ?? '--';
  readonly latest = this.params.lastGuJianBanBen ?? '--';
  protected readonly question = 'DIANYUAN确定要升级产品固件吗';
  protected readonly method = 'iap';

  /** Only the very same version: which of two others is newer is looked at when the upgrade is asked for. */
  protected override get nothingNew(): boolean {
    return this.current === this.latest;
  }

  /** The generator's page below lives from these reports too. */
  protected override connectQjMqtt(): void {
    const { link, macAddress: mac } = this;
    for (const topic of ['PROWT', 'returnisonline', 'returnupdate', 'ClientProducerToServer'])
      link.subscribe(`${topic}${mac}`, 1);
    link.publish(`APPWT${mac}`, `{"method":"SETTING","param":0, "time":${DateUtils.getTimeStamp()}}`);
  }

  protected command(): string | undefined {
    const { xiaZaiDiZhi, chanPinXingHao } = this.params;
    return productUpgradeText(this.macAddress, xiaZaiDiZhi, chanPinXingHao, this.latest);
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
  protected reported(report: Report): void {
    const stepCode = numberOf(report.code);
    if (hasFailed(report)) this.toast(failureText(report.err));
    else if (stepCode === stages.complete) this.run.done();
    else if (stepCode === stages.writing) this.run.progress({ stepCode, writePct: numberOf(report.percent) * 10 || 0 });
    else if (stages.texts[stepCode]) this.run.progress({ stepCode });
  }
}
