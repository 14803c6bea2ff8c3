/**
 * Upgrades the firmware of the Wi-Fi module, or of the product behind it, from a settings page: asks for confirmation,
 * sends the command, and shows the progress and the result.
 */
import type { Screen } from '../../../navigation/Screen';
import { t, type TextKey } from '../../../shell/i18n';
import type { Report } from '../../../shell/links/report';
import { askToConfirm } from '../entry/askToConfirm';
import {
  upgradeFailureText,
  isUpToDate,
  productUpgradeCommand,
  wifiUpgradeCommand,
  upgradeSuccessCode,
} from '../firmware/firmware';
import {
  queryModuleVersion,
  type Firmware,
  productUpgradeTimeout,
  Upgrade,
  type WifiUpgradeOptions,
} from '../firmware/Upgrade';
import type { BrokerLink } from '../link/BrokerLink';
import { formatRefreshQuery } from '../link/commandTexts';
import { equalsCode } from '../readings/readings';
import type { SettingsParams } from './params';
import type { ProductInfo } from './ProductInfo';
import type { ValueRow } from './rows';

interface UpgradePlan {
  /** `undefined` if the download URL or another part of the command isn't known. */
  command: string | undefined;
  question: TextKey;
  isLatest: () => boolean;
  upgrade: Upgrade;
  overlay: WifiUpgradeOptions['overlay'];
}

export class Upgrades {
  readonly wifi;
  readonly product;
  private readonly mac;

  constructor(
    private readonly screen: Screen<SettingsParams>,
    private readonly info: ProductInfo,
    private readonly link: Pick<BrokerLink, 'sendWhenConnected' | 'publish'>,
    /**
     * Queries the status that contains the product's firmware version. Needed if the refresh command doesn't return it.
     */
    queryStatus?: () => void,
  ) {
    const mac = screen.params.macAddress ?? '';
    this.mac = mac;
    this.wifi = new Upgrade(screen, {
      getVersion: () => info.state.guJianVersion,
      getLatestVersion: () => screen.params.guJianBanBen,
      queryVersion: () => queryModuleVersion(mac),
    });
    const product: Firmware = {
      getVersion: () => info.state.chanPinGuJianVersion,
      getLatestVersion: () => info.state.lastGuJianBanBen,
      queryVersion: () => {
        this.requestRefresh();
        queryStatus?.();
      },
    };
    this.product = new Upgrade(screen, product, productUpgradeTimeout);
  }

  createWifiFirmwareRow(): ValueRow {
    return this.info.createWifiFirmwareRow(
      this.screen.params.guJianDownLoadUrl ? () => this.guJianShengJi() : undefined,
    );
  }

  createProductFirmwareRow(): ValueRow | false {
    return this.info.createProductFirmwareRow(() => this.chanPinGuJianShengJi());
  }

  /** Upgrades the firmware of the Wi-Fi module, after asking for confirmation. */
  guJianShengJi(): void {
    const { guJianBanBen, guJianDownLoadUrl: url } = this.screen.params;
    this.confirmAndStart({
      command: url && wifiUpgradeCommand(this.mac, url),
      question: 'DIANYUAN确定要升级WIFI固件吗',
      isLatest: () => isUpToDate(this.info.state.guJianVersion, guJianBanBen),
      upgrade: this.wifi,
      overlay: t('SC100090'),
    });
  }

  /** Upgrades the firmware of the product behind the module, after asking for confirmation. */
  chanPinGuJianShengJi(): void {
    const { state } = this.info;
    this.confirmAndStart({
      command: productUpgradeCommand(this.mac, state.xiaZaiDiZhi, state.chanPinXingHao, state.lastGuJianBanBen),
      question: 'DIANYUAN确定要升级产品固件吗',
      isLatest: () => isUpToDate(state.chanPinGuJianVersion, state.lastGuJianBanBen),
      upgrade: this.product,
      overlay: true,
    });
  }

  /** Asks for confirmation, and starts the upgrade. Shows a toast if this isn't possible or not necessary. */
  private confirmAndStart(plan: UpgradePlan): void {
    const { command, upgrade, overlay } = plan;
    if (!command) return this.screen.toast(upgradeFailureText(undefined));
    if (upgrade.state.isInProgress) return this.screen.toast(t('SC1000160'));
    const sendCommand = () =>
      upgrade.start(() => this.link.publish(`ServerProducerToClient${this.mac}`, command), overlay);
    askToConfirm(this.screen, t(plan.question), () => {
      if (plan.isLatest()) this.screen.toast(t('SC1000350'));
      // If the broker is disconnected, ask again after the reconnection.
      else this.link.sendWhenConnected(sendCommand, { afterWaiting: () => this.confirmAndStart(plan) });
    });
  }

  /** Handles a "returnupdate" report, which has the result of a Wi-Fi module's upgrade. */
  applyWifiResult({ update }: Report): void {
    this.wifi.applyResultCode(update);
    if (equalsCode(update, upgradeSuccessCode)) this.requestRefresh();
  }

  /** Handles an "iap" report, which has the progress of a product's upgrade. */
  applyProgress(report: Report): void {
    if (this.product.applyStageReport(report)) this.requestRefresh();
  }

  private requestRefresh(): void {
    this.link.publish(`PowerRefresh${this.mac}`, formatRefreshQuery(this.mac));
  }
}
