/** The settings page of a thermostat. Its rows depend on the options in `pages.ts`. */
import { type ScreenNavigation, Screen, observableState } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import { statusPositions } from '../../kit/readings/statusPositions';
import { equalsCode, parseShortText } from '../../kit/readings/readings';
import {
  createUploadFrequencyRow,
  createOperationLogRow,
  createCloudRecordsRow,
  createShareRow,
} from '../../kit/settings/linkRows';
import { noticeChannels } from '../../kit/settings/noticeChannels';
import { Notices } from '../../kit/settings/Notices';
import type { ThermostatSettingsParams } from '../../kit/settings/params';
import { ProductInfo } from '../../kit/settings/ProductInfo';
import {
  createGap,
  createOptionsRow,
  type SettingsRows,
  createSection,
  createToggleRow,
} from '../../kit/settings/rows';
import { SettingsLink } from '../../kit/settings/SettingsLink';
import { parseStatus } from '../link/status';
import type { RowName, SettingsPageOptions } from './pages';

const units = [
  { label: '℃', value: 'C' },
  { label: '℉', value: 'F' },
];

const parseSettings = (param: readonly unknown[] = []) => {
  const { mode, unit, noticeOn, ledOn } = parseStatus(param);
  return { mode, unit, noticeOn, ledOn };
};

export class ThermostatSettings extends Screen<ThermostatSettingsParams> {
  readonly state = observableState(parseSettings(this.params.wenDuParam));
  readonly notices = new Notices(this);
  readonly info: ProductInfo;
  readonly link: SettingsLink;

  constructor(
    navigation: ScreenNavigation<ThermostatSettingsParams>,
    readonly page: SettingsPageOptions,
  ) {
    super(navigation);
    this.info = new ProductInfo(this, page.product);
    this.link = new SettingsLink(this, this.info, {
      requestSettings: () => {
        this.link.module.queryState();
        if (page.requestsStatus) this.link.publishCommand('find', '');
      },
      needsData: () => this.state.mode === undefined,
      onReport: (param, method) => {
        // A report with the method "rTempList" contains a temperature program instead of the status.
        if (method !== 'rTempList') this.applyStatus(param);
      },
      waitsForResult: page.waitsForResult,
    });
  }

  protected override onOpen() {
    this.link.open();
    void this.info.getChanPinXingHao();
    const hasNoticeRows = this.page.settingCards.flat().includes('notices');
    if (hasNoticeRows) void this.notices.getDeviceInfo();
  }

  protected override onClose() {
    if (this.page.closeEvent) emit(this.page.closeEvent);
  }

  private applyStatus(status: unknown[]) {
    Object.assign(this.state, parseSettings(status));
    if (this.page.usesSupplyPositions) return this.applySupplyFirmware(status);
    const firmwarePosition = this.params.firmwarePosition ?? statusPositions.thermostat.firmware;
    this.info.applyFirmwareCode(status[firmwarePosition]);
  }

  /** Shows the firmware on pages with `usesSupplyPositions`. A device whose model code is 0 reports no firmware. */
  private applySupplyFirmware(status: unknown[]) {
    const { supplyLayout } = statusPositions.thermostat;
    const model = status[supplyLayout.model];
    if (equalsCode(model, 0)) this.info.state.chanPinGuJianVersion = '--';
    else if (parseShortText(model) !== undefined) this.info.applyFirmwareCode(status[supplyLayout.firmware]);
  }

  get rows(): SettingsRows {
    const { productRows, settingCards } = this.page;
    const createRows = (names: RowName[]) => names.flatMap(name => this.rowCreators[name]());
    return [
      createSection('DIANYUAN产品信息'),
      this.info.createNameRow(),
      ...createRows(productRows),
      createSection('DIANYUAN产品设置'),
      ...settingCards.flatMap(card => [createGap(card.join()), ...createRows(card)]),
    ];
  }

  /** Sends a setting. The value is a string, because these devices need quotes around all values. */
  private sendSetting(method: 'unit' | 'led' | 'oprate' | 'wechat', value: string) {
    this.link.wenDuSheBeiSet(method, value);
  }

  private readonly sendNoticeFlag = (on: boolean) => this.sendSetting('wechat', on ? '1' : '0');

  private readonly rowCreators: Record<RowName, () => SettingsRows | SettingsRows[number]> = {
    wifi: () => [this.info.createWifiWarningRow(), this.link.upgrades.createWifiFirmwareRow()],
    model: () => this.info.createModelRow(),
    firmware: () => this.link.upgrades.createProductFirmwareRow(),
    ip: () => this.info.createIpRow(),
    unit: () => createOptionsRow('unit', 'SC1000258', units, this.state.unit, unit => this.sendSetting('unit', unit)),
    led: () =>
      createToggleRow('led', 'INDEXWENDU01指示灯', this.state.ledOn, on => this.sendSetting('led', on ? '0' : '1')),
    mode: () => {
      const [auto, manual] = this.page.modeValues;
      const modes = [
        { label: t('WENDU自动'), value: auto },
        { label: t('WENDU手动'), value: manual },
      ];
      return createOptionsRow('mode', 'WENDU工作模式', modes, this.state.mode, mode =>
        this.sendSetting('oprate', mode),
      );
    },
    notices: () => {
      const { noticeOn, mode } = this.state;
      // Some thermostats don't report whether their notices are on. The channels are always visible then.
      const hasStatus = mode !== undefined;
      return this.notices.createRows(noticeOn, this.sendNoticeFlag, noticeOn ?? hasStatus);
    },
    // The switch changes the notices of the thermostat. A tap on the rest of the row changes those of the Wi-Fi module.
    wechat: () =>
      this.notices.canConfigure && {
        ...createToggleRow('notice', 'INDEXWENDU01微信邮件通知', this.state.noticeOn, this.sendNoticeFlag),
        iconButton: this.notices.createReceiversButton(noticeChannels.wechat),
        onPress: () => this.link.module.weiXinTongZhi(),
      },
    log: () => createOperationLogRow(this, this.page.logRoute),
    frequency: () => createUploadFrequencyRow(this, 'SheBeiCaoZuoAliSlsPinCiScreen'),
    records: () =>
      createCloudRecordsRow(this, this.page.recordsRoute, { wenDuDanWei: this.page.recordsUnit ?? this.state.unit }),
    share: () => createShareRow(this),
  };
}
