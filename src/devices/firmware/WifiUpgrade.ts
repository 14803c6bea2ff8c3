/** New firmware for a device's Wi-Fi module, followed until the module restarts on it. */
import { t } from '../../shell/i18n';
import type { Report } from '../../shell/links/report';
import {
  hasFailed,
  percentOf,
  UpgradeRun,
  wifiStages,
  wifiUpgradeLimit,
  wifiUpgradeText,
} from '../kit/firmware/firmware';
import { numberOf } from '../kit/readings/numberOf';
import { UpgradeScreen } from './UpgradeScreen';

const { downloading, finished, downloadFailed } = wifiStages;

export class WIFIFirmwareUpgradeScreen extends UpgradeScreen {
  readonly run = new UpgradeRun(this, wifiUpgradeLimit);
  readonly current = this.params.guJianVersion ?? '--';
  readonly latest = this.params.guJianBanBen ?? '--';
  protected readonly question = 'DIANYUAN确定要升级WIFI固件吗';
  protected readonly method = 'update';

  protected command(): string | undefined {
    const { guJianDownLoadUrl: url } = this.params;
    return this.macAddress && url ? wifiUpgradeText(this.macAddress, url) : undefined;
  }

  protected reported(report: Report): void {
    const code = numberOf(report.code);
    if (hasFailed(report)) {
      const { code: at = '--', err = '--' } = report;
      this.run.fail(t('升级失败'), `${String(at)}-${String(err)}`);
    } else if (code === downloading) this.run.progress({ percent: percentOf(report) });
    else if (code === finished) {
      this.run.done();
      this.run.leaveSoon();
    } else if (code === downloadFailed) this.run.fail(t('下载失败'));
  }
}
