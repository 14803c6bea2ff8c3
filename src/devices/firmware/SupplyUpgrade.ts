/** New firmware for the chip of a power supply, followed through the stages that the chip reports. */
import { t } from '../../shell/i18n';
import type { Report } from '../../shell/links/report';
import { failureText, hasFailed, percentOf, productUpgradeText, stages, versionOfCode } from '../kit/firmware/firmware';
import { UpgradeRun } from './UpgradeRun';
import { productUpgradeLimit } from '../kit/firmware/Upgrade';
import { refreshText } from '../kit/line/texts';
import { numberOf } from '../kit/readings/numberOf';
import { at } from '../kit/readings/readings';
import { registers } from '../kit/readings/registers';
import { UpgradeScreen } from './UpgradeScreen';

/** How much of the whole is done when a stage begins. */
const stagePercent: Partial<Record<number, number>> = { 0: 12, 1: 24, 2: 36, 3: 48, 4: 48, 5: 95 };
/** Writing goes on from there, by so much for each percent. */
const writingShare = 0.45;

export class DianYuanFirmwareUpgradeScreen extends UpgradeScreen {
  readonly run = new UpgradeRun(this, this.firmware, { patience: productUpgradeLimit, leaves: true });
  readonly current = this.params.chanPinGuJianVersion ?? '--';
  readonly latest = this.params.lastGuJianBanBen ?? '--';
  protected readonly question = 'DIANYUAN确定要升级产品固件吗';
  protected readonly method = 'iap';

  protected command(): string | undefined {
    const { xiaZaiDiZhi, chanPinXingHao } = this.params;
    return productUpgradeText(this.macAddress, xiaZaiDiZhi, chanPinXingHao, this.latest);
  }

  protected versionIn({ method, param }: Report) {
    return method === 'pw_return' ? versionOfCode(at(param, registers.version.at)) : undefined;
  }

  protected askVersion() {
    this.link.publish(`PowerRefresh${this.macAddress}`, refreshText(this.macAddress));
  }

  protected reported(report: Report): void {
    const stepCode = numberOf(report.code);
    const percent = stagePercent[stepCode];
    if (hasFailed(report)) {
      const { err = '--' } = report;
      this.toast(failureText(err));
      this.run.fail(t('升级失败'), String(err));
    } else if (stepCode === stages.writing) {
      const writePct = percentOf(report);
      this.run.progress({ stepCode, writePct, percent: percent! + writePct * writingShare });
    } else if (percent !== undefined) this.run.progress({ stepCode, percent });
    else if (stepCode === stages.complete) {
      this.run.done();
      this.askVersion();
    }
  }
}
