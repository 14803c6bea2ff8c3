/** The two upgrades that a settings page runs by itself: question, command, cover and result. */
import type { Screen } from '../../../navigation/Screen';
import { t, type TextKey } from '../../../shell/i18n';
import type { Report } from '../../../shell/links/report';
import { askFirst } from '../entry/askFirst';
import { failureText, isUpToDate, productUpgradeText, wifiUpgradeText } from '../firmware/firmware';
import { askModule, type Firmware, productUpgradeLimit, Upgrade, type UpgradeOrder } from '../firmware/Upgrade';
import type { DeviceLink } from '../line/DeviceLink';
import { refreshText } from '../line/texts';
import { is } from '../readings/readings';
import type { SettingsParams } from './params';
import type { ProductInfo } from './ProductInfo';
import type { ValueRow } from './rows';

interface Choice {
  /** None while anything of it is missing. */
  text: string | undefined;
  question: TextKey;
  isLatest: () => boolean;
  wait: Upgrade;
  cover: UpgradeOrder['cover'];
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
    askStatus?: () => void,
  ) {
    const mac = (this.mac = screen.params.macAddress ?? '');
    this.wifi = new Upgrade(screen, {
      version: () => info.state.guJianVersion,
      latest: () => screen.params.guJianBanBen,
      ask: () => askModule(mac),
    });
    const product: Firmware = {
      version: () => info.state.chanPinGuJianVersion,
      latest: () => info.state.lastGuJianBanBen,
      ask: () => {
        this.refresh();
        askStatus?.();
      },
    };
    this.product = new Upgrade(screen, product, productUpgradeLimit);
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
      text: url && wifiUpgradeText(this.mac, url),
      question: 'DIANYUAN确定要升级WIFI固件吗',
      isLatest: () => isUpToDate(this.info.state.guJianVersion, guJianBanBen),
      wait: this.wifi,
      cover: t('SC100090'),
    });
  }

  chanPinGuJianShengJi(): void {
    const { state } = this.info;
    this.start({
      text: productUpgradeText(this.mac, state.xiaZaiDiZhi, state.chanPinXingHao, state.lastGuJianBanBen),
      question: 'DIANYUAN确定要升级产品固件吗',
      isLatest: () => isUpToDate(state.chanPinGuJianVersion, state.lastGuJianBanBen),
      wait: this.product,
      cover: true,
    });
  }

  private start(choice: Choice): void {
    const { text, wait, cover } = choice;
    if (!text) return this.screen.toast(failureText(undefined));
    if (wait.state.isUnderWay) return this.screen.toast(t('SC1000160'));
    const send = () => wait.begin(() => this.link.publish(`ServerProducerToClient${this.mac}`, text), cover);
    askFirst(this.screen, t(choice.question), () => {
      if (choice.isLatest()) this.screen.toast(t('SC1000350'));
      // Whoever has to wait for the broker is asked once more.
      else this.link.command(send, () => this.start(choice));
    });
  }

  /** Takes a report of "returnupdate". */
  wifiEnded({ update }: Report): void {
    this.wifi.result(update);
    if (is(update, 2)) this.refresh();
  }

  /** Takes an "iap" report. */
  progressed(report: Report): void {
    if (this.product.stage(report)) this.refresh();
  }

  private refresh(): void {
    this.link.publish(`PowerRefresh${this.mac}`, refreshText(this.mac));
  }
}
