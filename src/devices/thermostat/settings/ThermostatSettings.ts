/** A thermostat's settings page, after one of the records in `pages.ts`. */
import { type Place, Screen, watched } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import { places } from '../../kit/readings/places';
import { is, textOf } from '../../kit/readings/readings';
import { frequencyRow, operationLogRow, recordsRow, shareRow } from '../../kit/settings/links';
import { noticeChannels } from '../../kit/settings/noticeChannels';
import { Notices } from '../../kit/settings/Notices';
import type { ThermostatSettingsParams } from '../../kit/settings/params';
import { ProductInfo } from '../../kit/settings/ProductInfo';
import { gap, optionsRow, type Rows, section, toggleRow } from '../../kit/settings/rows';
import { SettingsLine } from '../../kit/settings/SettingsLine';
import { statusOf } from '../line/status';
import type { RowName, ThermostatPage } from './pages';

const units = [
  { label: '℃', value: 'C' },
  { label: '℉', value: 'F' },
];

const readStatus = (param: readonly unknown[] = []) => {
  const { mode, unit, noticeOn, ledOn } = statusOf(param);
  return param.length ? { mode, unit, noticeOn, ledOn } : { mode, unit };
};

export class ThermostatSettings extends Screen<ThermostatSettingsParams> {
  readonly state = watched(readStatus(this.params.wenDuParam));
  readonly notices = new Notices(this);
  readonly info: ProductInfo;
  readonly line: SettingsLine;

  constructor(
    place: Place<ThermostatSettingsParams>,
    readonly page: ThermostatPage,
  ) {
    super(place);
    this.info = new ProductInfo(this, page.product);
    this.line = new SettingsLine(this, this.info, {
      ask: () => {
        this.line.module.read();
        if (page.find) this.line.tell('find', '');
      },
      lacks: () => this.state.noticeOn === undefined,
      // A program thermostat sends its program on the same topic.
      reported: (param, method) => method !== 'rTempList' && this.reported(param),
      waitsForResult: page.waitsForResult,
    });
  }

  protected override open() {
    this.line.open();
    void this.info.getChanPinXingHao();
    if (this.page.settings.flat().includes('notices')) void this.notices.getDeviceInfo();
  }

  protected override close() {
    if (this.page.closing) emit(this.page.closing);
  }

  private reported(status: unknown[]) {
    Object.assign(this.state, readStatus(status));
    const { firmware, likeSupplies } = places.thermostat;
    if (!this.page.isLikeSupplies) return this.info.firmwareReported(status[this.params.firmwareAt ?? firmware]);
    const model = status[likeSupplies.model];
    if (is(model, 0)) this.info.state.chanPinGuJianVersion = '--';
    else if (textOf(model) !== undefined) this.info.firmwareReported(status[likeSupplies.firmware]);
  }

  get rows(): Rows {
    const { information, settings } = this.page;
    const rowsOf = (names: RowName[]) => names.flatMap(name => this.rowsByName[name]());
    return [
      section('DIANYUAN产品信息'),
      this.info.nameRow(),
      ...rowsOf(information),
      section('DIANYUAN产品设置'),
      ...settings.flatMap(card => [gap(card.join()), ...rowsOf(card)]),
    ];
  }

  /** These devices take every value in quotes. */
  private set(method: 'unit' | 'led' | 'oprate' | 'wechat', value: string) {
    this.line.wenDuSheBeiSet(method, value);
  }

  private readonly setNotice = (on: boolean) => this.set('wechat', on ? '1' : '0');

  private readonly rowsByName: Record<RowName, () => Rows | Rows[number]> = {
    wifi: () => [this.info.wifiWarning(), this.line.upgrades.wifiRow()],
    model: () => this.info.modelRow(),
    firmware: () => this.line.upgrades.firmwareRow(),
    ip: () => this.info.ipRow(),
    unit: () => optionsRow('unit', 'SC1000258', units, this.state.unit, unit => this.set('unit', unit)),
    led: () => toggleRow('led', 'INDEXWENDU01指示灯', this.state.ledOn, on => this.set('led', on ? '0' : '1')),
    mode: () => {
      const [auto, manual] = this.page.modes;
      const modes = [
        { label: t('WENDU自动'), value: auto },
        { label: t('WENDU手动'), value: manual },
      ];
      return optionsRow('mode', 'WENDU工作模式', modes, this.state.mode, mode => this.set('oprate', mode));
    },
    notices: () => this.notices.rows(this.state.noticeOn, this.setNotice),
    // The switch is the thermostat's flag, the tap beside it the Wi-Fi module's.
    wechat: () =>
      this.notices.offered && {
        ...toggleRow('notice', 'INDEXWENDU01微信邮件通知', this.state.noticeOn, this.setNotice),
        icon: this.notices.receiversIcon(noticeChannels.wechat),
        onPress: () => this.line.module.weiXinTongZhi(),
      },
    log: () => operationLogRow(this, this.page.log),
    frequency: () => frequencyRow(this, 'SheBeiCaoZuoAliSlsPinCiScreen'),
    records: () => recordsRow(this, this.page.records, { wenDuDanWei: this.page.recordsUnit ?? this.state.unit }),
    share: () => shareRow(this),
  };
}
