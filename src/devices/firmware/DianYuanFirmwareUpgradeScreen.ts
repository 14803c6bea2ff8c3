/** New firmware for the chip of a power supply, followed through the stages that the chip reports. */
import { t } from '../../shell/i18n';
import type { Report } from '../../shell/links/report';
import {
  failureText,
  hasFailed,
  progressPercent,
  productUpgradeCommand,
  upgradeStages,
  versionFromCode,
} from '../kit/firmware/firmware';
import { UpgradeRun } from './UpgradeRun';
import { productUpgradeTimeout } from '../kit/firmware/Upgrade';
import { refreshCommand } from '../kit/link/commandTexts';
import { numberOf } from '../kit/readings/numberOf';
import { itemAt } from '../kit/readings/readings';
import { registers } from '../kit/readings/registers';
import { UpgradeScreen } from './UpgradeScreen';

/** How much of the whole is done when a stage begins. */
const stagePercent: Partial<Record<number, number>> = { 0: 12, 1: 24, 2: 36, 3: 48, 4: 48, 5: 95 };
/** Writing goes on from there, by so much for each percent. */
const writingShare = 0.45;

export class DianYuanFirmwareUpgradeScreen extends UpgradeScreen {
  readonly run = new UpgradeRun(this, this.firmware, { reportTimeout: productUpgradeTimeout, closesWhenDone: true });
  readonly currentVersion = this.params.chanPinGuJianVersion ?? '--';
  readonly latestVersion = this.params.lastGuJianBanBen ?? '--';
  protected readonly confirmationText = 'DIANYUAN确定要升级产品固件吗';
  protected readonly reportMethod = 'iap';

  protected upgradeCommand(): string | undefined {
    const { xiaZaiDiZhi, chanPinXingHao } = this.params;
    return productUpgradeCommand(this.macAddress, xiaZaiDiZhi, chanPinXingHao, this.latestVersion);
  }

  protected parseVersion({ method, param }: Report) {
    return method === 'pw_return' ? versionFromCode(itemAt(param, registers.version.at)) : undefined;
  }

  protected queryVersion() {
    this.link.publish(`PowerRefresh${this.macAddress}`, refreshCommand(this.macAddress));
  }

  protected applyReport(report: Report): void {
    const stepCode = numberOf(report.code);
    const percent = stagePercent[stepCode];
    if (hasFailed(report)) {
      const { err = '--' } = report;
      this.toast(failureText(err));
      this.run.fail(t('升级失败'), String(err));
    } else if (stepCode === upgradeStages.writing) {
      const writePct = progressPercent(report);
      this.run.showProgress({ stepCode, writePct, percent: percent! + writePct * writingShare });
    } else if (percent !== undefined) this.run.showProgress({ stepCode, percent });
    else if (stepCode === upgradeStages.complete) {
      this.run.finish();
      this.queryVersion();
    }
  }
}
