/** Upgrades the firmware of a device's Wi-Fi module. */
import { t } from '../../shell/i18n';
import type { Report } from '../../shell/links/report';
import { isFailureReport, progressPercent, wifiUpgradeCodes, wifiUpgradeCommand } from '../kit/firmware/firmware';
import { queryModuleVersion, wifiUpgradeTimeout } from '../kit/firmware/Upgrade';
import { UpgradeRun } from './UpgradeRun';
import { parseNumber } from '../kit/readings/parseNumber';
import { parseShortText } from '../kit/readings/readings';
import { UpgradeScreen } from './UpgradeScreen';

const { downloading, finished, downloadFailed } = wifiUpgradeCodes;

export class WIFIFirmwareUpgradeScreen extends UpgradeScreen {
  readonly run = new UpgradeRun(this, this.firmware, { reportTimeout: wifiUpgradeTimeout, closesWhenDone: true });
  readonly currentVersion = this.params.guJianVersion || '--';
  readonly latestVersion = this.params.guJianBanBen ?? '--';
  protected readonly confirmationText = 'DIANYUAN确定要升级WIFI固件吗';
  protected readonly reportMethod = 'update';

  protected formatUpgradeCommand(): string | undefined {
    const { guJianDownLoadUrl: url } = this.params;
    return this.macAddress && url ? wifiUpgradeCommand(this.macAddress, url) : undefined;
  }

  protected parseVersion({ version }: Report) {
    return parseShortText(version);
  }

  protected queryVersion() {
    queryModuleVersion(this.macAddress);
  }

  protected applyReport(report: Report): void {
    const code = parseNumber(report.code);
    if (isFailureReport(report)) {
      const { code: stage = '--', err = '--' } = report;
      this.run.fail(t('升级失败'), `${String(stage)}-${String(err)}`);
    } else if (code === downloading) this.run.showProgress({ percent: progressPercent(report) });
    else if (code === finished) this.run.finish();
    else if (code === downloadFailed) this.run.fail(t('下载失败'));
  }
}
