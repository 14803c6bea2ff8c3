/** The two upgrades that a settings page runs by itself: question, command, cover and result. */
import type { Screen } from '../../../navigation/Screen';
import { t, type TextKey } from '../../../shell/i18n';
import type { Report } from '../../../shell/links/report';
import { askToConfirm } from '../entry/askToConfirm';
import { failureText, isUpToDate, productUpgradeCommand, wifiUpgradeCommand } from '../firmware/firmware';
import {
  queryModuleVersion,
  type Firmware,
  productUpgradeTimeout,
  Upgrade,
  type UpgradeRequest,
} from '../firmware/Upgrade';
import type { DeviceLink } from '../link/DeviceLink';
import { refreshCommand } from '../link/commandTexts';
import { isCode } from '../readings/readings';
import type { SettingsParams } from './params';
import type { ProductInfo } from './ProductInfo';
import type { ValueRow } from './rows';

interface UpgradePlan {
  /** None while anything of it is missing. */
  command: string | undefined;
  question: TextKey;
  isLatest: () => boolean;
  upgrade: Upgrade;
  overlay: UpgradeRequest['overlay'];
}

export class Upgrades {
  readonly wifi;
  readonly product;
  private readonly mac;

  constructor(
    private readonly screen: Screen<SettingsParams>,
    private readonly info: ProductInfo,
    private readonly link: Pick<DeviceLink, 'command' | 'publish'>,
    /** Asks for the status that has the product's version, where a refresh does not bring it. */
    queryStatus?: () => void,
  ) {
    const mac = (this.mac = screen.params.macAddress ?? '');
    this.wifi = new Upgrade(screen, {
      version: () => info.state.guJianVersion,
      latest: () => screen.params.guJianBanBen,
      queryVersion: () => queryModuleVersion(mac),
    });
    const product: Firmware = {
      version: () => info.state.chanPinGuJianVersion,
      latest: () => info.state.lastGuJianBanBen,
      queryVersion: () => {
        this.requestRefresh();
        queryStatus?.();
      },
    };
    this.product = new Upgrade(screen, product, productUpgradeTimeout);
  }

  wifiRow(): ValueRow {
    return this.info.wifiRow(this.screen.params.guJianDownLoadUrl ? () => this.guJianShengJi() : undefined);
  }

  firmwareRow(): ValueRow | false {
    return this.info.firmwareRow(() => this.chanPinGuJianShengJi());
  }

  guJianShengJi(): void {
    const { guJianBanBen, guJianDownLoadUrl: url } = this.screen.params;
    this.start({
      command: url && wifiUpgradeCommand(this.mac, url),
      question: 'DIANYUAN确定要升级WIFI固件吗',
      isLatest: () => isUpToDate(this.info.state.guJianVersion, guJianBanBen),
      upgrade: this.wifi,
      overlay: t('SC100090'),
    });
  }

  chanPinGuJianShengJi(): void {
    const { state } = this.info;
    this.start({
      command: productUpgradeCommand(this.mac, state.xiaZaiDiZhi, state.chanPinXingHao, state.lastGuJianBanBen),
      question: 'DIANYUAN确定要升级产品固件吗',
      isLatest: () => isUpToDate(state.chanPinGuJianVersion, state.lastGuJianBanBen),
      upgrade: this.product,
      overlay: true,
    });
  }

  private start(plan: UpgradePlan): void {
    const { command, upgrade, overlay } = plan;
    if (!command) return this.screen.toast(failureText(undefined));
    if (upgrade.state.isUnderWay) return this.screen.toast(t('SC1000160'));
    const sendCommand = () =>
      upgrade.start(() => this.link.publish(`ServerProducerToClient${this.mac}`, command), overlay);
    askToConfirm(this.screen, t(plan.question), () => {
      if (plan.isLatest()) this.screen.toast(t('SC1000350'));
      // Whoever has to wait for the broker is asked once more.
      else this.link.command(sendCommand, () => this.start(plan));
    });
  }

  /** Takes a report of "returnupdate". */
  applyWifiResult({ update }: Report): void {
    this.wifi.applyResult(update);
    if (isCode(update, 2)) this.requestRefresh();
  }

  /** Takes an "iap" report. */
  applyProgress(report: Report): void {
    if (this.product.applyStage(report)) this.requestRefresh();
  }

  private requestRefresh(): void {
    this.link.publish(`PowerRefresh${this.mac}`, refreshCommand(this.mac));
  }
}
