/** Upgrades the firmware of a power supply, and shows the stages that it reports. */
import type { Report } from '../../shell/links/report';
import {
  isFailureReport,
  progressPercent,
  productUpgradeCommand,
  upgradeStages,
  formatVersionCode,
} from '../kit/firmware/firmware';
import { UpgradeRun } from './UpgradeRun';
import { productUpgradeTimeout } from '../kit/firmware/Upgrade';
import { formatRefreshQuery } from '../kit/link/commandTexts';
import { parseNumber } from '../kit/readings/parseNumber';
import { itemAt } from '../kit/readings/readings';
import { registers } from '../kit/readings/registers';
import { UpgradeScreen } from './UpgradeScreen';

/** By stage: how much of the whole upgrade is done when the stage begins, in percent. */
const stagePercent: Partial<Record<number, number>> = { 0: 12, 1: 24, 2: 36, 3: 48, 4: 48, 5: 95 };
/** Each percent of the writing stage is this many percent of the whole upgrade. */
const writingShare = 0.45;

export class DianYuanFirmwareUpgradeScreen extends UpgradeScreen {
  /**
   * Field initializers run after the base constructor, so `this.firmware` and `this.params` must
   * be set there.
   */
  readonly run = new UpgradeRun(this, this.firmware, { reportTimeout: productUpgradeTimeout, closesWhenDone: true });
  readonly currentVersion = this.params.chanPinGuJianVersion ?? '--';
  readonly latestVersion = this.params.lastGuJianBanBen ?? '--';
  protected readonly confirmationText = 'DIANYUAN确定要升级产品固件吗';
  protected readonly reportMethod = 'iap';

  /**
   * The command needs the download address and the model from the parameters, and the result can
   * be undefined.
   */
  protected formatUpgradeCommand(): string | undefined {
    const { xiaZaiDiZhi, chanPinXingHao } = this.params;
    return productUpgradeCommand(this.macAddress, xiaZaiDiZhi, chanPinXingHao, this.latestVersion);
  }

  /**
   * Reports with another method give undefined, so they do not count as a version.
   */
  protected parseVersion({ method, param }: Report) {
    return method === 'pw_return' ? formatVersionCode(itemAt(param, registers.version.position)) : undefined;
  }

  protected queryVersion() {
    this.link.publish(`PowerRefresh${this.macAddress}`, formatRefreshQuery(this.macAddress));
  }

  protected applyReport(report: Report): void {
    const stepCode = parseNumber(report.code);
    // Undefined for a code without an entry, including NaN. Such a report changes nothing, unless
    // it is a failure, the writing stage or the completion.
    const percent = stagePercent[stepCode];
    // The order matters. A failure comes first, whatever stage its code names. Writing comes
    // before the general case, which would ignore the written percentage. The completed stage must
    // have no entry in `stagePercent`, or it would never reach `finish`.
    if (isFailureReport(report)) this.failWithCode(report.err);
    else if (stepCode === upgradeStages.writing) {
      const writePct = progressPercent(report);
      // Writing starts at 48, so half written gives 48 + 50 * 0.45 = 70.5. Fully written gives 93,
      // just below the 95 of the next stage, so the ring does not run backwards.
      this.run.showProgress({ stepCode, writePct, percent: percent! + writePct * writingShare });
    } else if (percent !== undefined) this.run.showProgress({ stepCode, percent });
    else if (stepCode === upgradeStages.complete) {
      // The version is queried again after the completion, because the one read earlier belongs to
      // the old firmware.
      this.run.finish();
      this.queryVersion();
    }
  }
}
