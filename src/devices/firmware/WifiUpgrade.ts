/** New firmware for a device's Wi-Fi module, followed until the module restarts on it. */
import { t } from '../../shell/i18n';
import type { Report } from '../../shell/links/report';
import { hasFailed, percentOf, wifiStages, wifiUpgradeText } from '../kit/firmware/firmware';
import { askModule, wifiUpgradeLimit } from '../kit/firmware/Upgrade';
import { UpgradeRun } from './UpgradeRun';
import { numberOf } from '../kit/readings/numberOf';
import { textOf } from '../kit/readings/readings';
import { UpgradeScreen } from './UpgradeScreen';

const { downloading, finished, downloadFailed } = wifiStages;

export class WIFIFirmwareUpgradeScreen extends UpgradeScreen {
  readonly run = new UpgradeRun(this, this.firmware, { patience: wifiUpgradeLimit, leaves: true });
  readonly current = this.params.guJianVersion || '--';
  readonly latest = this.params.guJianBanBen ?? '--';
  protected readonly question = 'DIANYUAN确定要升级WIFI固件吗';
  protected readonly method = 'update';

  protected command(): string | undefined {
    const { guJianDownLoadUrl: url } = this.params;
    return this.macAddress && url ? wifiUpgradeText(this.macAddress, url) : undefined;
  }

  protected versionIn({ version }: Report) {
    return textOf(version);
  }

  protected askVersion() {
    askModule(this.macAddress);
  }

  protected reported(report: Report): void {
    const code = numberOf(report.code);
    if (hasFailed(report)) {
      const { code: at = '--', err = '--' } = report;
      this.run.fail(t('升级失败'), `${String(at)}-${String(err)}`);
    } else if (code === downloading) this.run.progress({ percent: percentOf(report) });
    else if (code === finished) this.run.done();
    else if (code === downloadFailed) this.run.fail(t('下载失败'));
  }
}
