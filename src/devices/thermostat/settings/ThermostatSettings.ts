/** A thermostat's settings page, after one of the records in `pages.ts`. */
import { type ScreenNavigation, Screen, observableState } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import { statusPositions } from '../../kit/readings/statusPositions';
import { isCode, textOf } from '../../kit/readings/readings';
import { frequencyRow, operationLogRow, recordsRow, shareRow } from '../../kit/settings/links';
import { noticeChannels } from '../../kit/settings/noticeChannels';
import { Notices } from '../../kit/settings/Notices';
import type { ThermostatSettingsParams } from '../../kit/settings/params';
import { ProductInfo } from '../../kit/settings/ProductInfo';
import { gap, optionsRow, type SettingsRows, section, toggleRow } from '../../kit/settings/rows';
import { SettingsLink } from '../../kit/settings/SettingsLink';
import { parseStatus } from '../link/status';
import type { RowName, ThermostatPage } from './pages';

const units = [
  { label: '℃', value: 'C' },
  { label: '℉', value: 'F' },
];

const parseSettings = (param: readonly unknown[] = []) => {
  const { mode, unit, noticeOn, ledOn } = parseStatus(param);
  return param.length ? { mode, unit, noticeOn, ledOn } : { mode, unit };
};

export class ThermostatSettings extends Screen<ThermostatSettingsParams> {
  readonly state = observableState(parseSettings(this.params.wenDuParam));
  readonly notices = new Notices(this);
  readonly info: ProductInfo;
  readonly link: SettingsLink;

  constructor(
    navigation: ScreenNavigation<ThermostatSettingsParams>,
    readonly page: ThermostatPage,
  ) {
    super(navigation);
    this.info = new ProductInfo(this, page.product);
    this.link = new SettingsLink(this, this.info, {
      requestSettings: () => {
        this.link.module.queryState();
        if (page.requestsStatus) this.link.publishCommand('find', '');
      },
      needsData: () => this.state.noticeOn === undefined,
      // A program thermostat sends its program on the same topic.
      onReport: (param, method) => method !== 'rTempList' && this.applyStatus(param),
      waitsForResult: page.waitsForResult,
    });
  }

  protected override onOpen() {
    this.link.open();
    void this.info.getChanPinXingHao();
    if (this.page.settingCards.flat().includes('notices')) void this.notices.getDeviceInfo();
  }

  protected override onClose() {
    if (this.page.closeEvent) emit(this.page.closeEvent);
  }

  private applyStatus(status: unknown[]) {
    Object.assign(this.state, parseSettings(status));
    const { firmware, likeSupplies } = statusPositions.thermostat;
    if (!this.page.usesSupplyPositions) return this.info.applyFirmwareCode(status[this.params.firmwareAt ?? firmware]);
    const model = status[likeSupplies.model];
    if (isCode(model, 0)) this.info.state.chanPinGuJianVersion = '--';
    else if (textOf(model) !== undefined) this.info.applyFirmwareCode(status[likeSupplies.firmware]);
  }

  get rows(): SettingsRows {
    const { productRows, settingCards } = this.page;
    const rowsOf = (names: RowName[]) => names.flatMap(name => this.rowsByName[name]());
    return [
      section('DIANYUAN产品信息'),
      this.info.nameRow(),
      ...rowsOf(productRows),
      section('DIANYUAN产品设置'),
      ...settingCards.flatMap(card => [gap(card.join()), ...rowsOf(card)]),
    ];
  }

  /** These devices take every value in quotes. */
  private sendSetting(method: 'unit' | 'led' | 'oprate' | 'wechat', value: string) {
    this.link.wenDuSheBeiSet(method, value);
  }

  private readonly setNotice = (on: boolean) => this.sendSetting('wechat', on ? '1' : '0');

  private readonly rowsByName: Record<RowName, () => SettingsRows | SettingsRows[number]> = {
    wifi: () => [this.info.wifiWarningRow(), this.link.upgrades.wifiRow()],
    model: () => this.info.modelRow(),
    firmware: () => this.link.upgrades.firmwareRow(),
    ip: () => this.info.ipRow(),
    unit: () => optionsRow('unit', 'SC1000258', units, this.state.unit, unit => this.sendSetting('unit', unit)),
    led: () => toggleRow('led', 'INDEXWENDU01指示灯', this.state.ledOn, on => this.sendSetting('led', on ? '0' : '1')),
    mode: () => {
      const [auto, manual] = this.page.modeValues;
      const modes = [
        { label: t('WENDU自动'), value: auto },
        { label: t('WENDU手动'), value: manual },
      ];
      return optionsRow('mode', 'WENDU工作模式', modes, this.state.mode, mode => this.sendSetting('oprate', mode));
    },
    notices: () => this.notices.rows(this.state.noticeOn, this.setNotice),
    // The switch is the thermostat's flag, the tap beside it the Wi-Fi module's.
    wechat: () =>
      this.notices.areOffered && {
        ...toggleRow('notice', 'INDEXWENDU01微信邮件通知', this.state.noticeOn, this.setNotice),
        iconButton: this.notices.receiversButton(noticeChannels.wechat),
        onPress: () => this.link.module.weiXinTongZhi(),
      },
    log: () => operationLogRow(this, this.page.logRoute),
    frequency: () => frequencyRow(this, 'SheBeiCaoZuoAliSlsPinCiScreen'),
    records: () => recordsRow(this, this.page.recordsRoute, { wenDuDanWei: this.page.recordsUnit ?? this.state.unit }),
    share: () => shareRow(this),
  };
}
