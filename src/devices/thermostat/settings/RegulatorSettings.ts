/** The settings page of the ZDLK8 series, and of one channel of a multi-channel controller: it asks for a record of them. */
import { reaction } from 'mobx';

import { Screen, observableState } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import { PendingEdit, type RejectedText } from '../../kit/entry/PendingEdit';
import { numberOf } from '../../kit/readings/numberOf';
import { statusPositions } from '../../kit/readings/statusPositions';
import { itemAt, isCode, isOn, textOf } from '../../kit/readings/readings';
import { baudRates, parseBusAddress } from '../../kit/settings/modbus';
import { frequencyRow, operationLogRow, recordsRow, shareRow } from '../../kit/settings/links';
import { Notices } from '../../kit/settings/Notices';
import type { ThermostatSettingsParams } from '../../kit/settings/params';
import { ProductInfo, thermostatProduct } from '../../kit/settings/ProductInfo';
import { gap, optionsRow, type SettingsRows, section, toggleRow } from '../../kit/settings/rows';
import { SettingsLink } from '../../kit/settings/SettingsLink';
import { localizedCityName, cityRow, timezoneRow } from '../../kit/settings/zoneAndCity';

const units = [
  { label: '℃', value: 0 },
  { label: '℉', value: 1 },
];
const positions = statusPositions.regulator;
/** In place of a unit. */
const hygrostatUnit = 2;
const recordsUnitParams = (unit: number) =>
  Number.isNaN(unit) ? { wenDuDanWei: '%', isUnitGuessed: true } : { wenDuDanWei: ['C', 'F'][unit] ?? '%' };
export const addressField = 'sheDingSheBeiDiZhiValue';

function parseSettings(record: unknown[]) {
  const [, zone, unit, notice, bus] = record;
  return {
    zone: numberOf(zone),
    unit: numberOf(unit),
    notice: record.length ? !isCode(notice, 0) : undefined,
    /** Of the Modbus port. */
    bus: Array.isArray(bus) && bus.length ? { address: textOf(bus[2]) ?? '', rate: textOf(bus[3]) ?? '--' } : undefined,
  };
}

export class RegulatorSettings extends Screen<ThermostatSettingsParams> {
  readonly state = observableState({ ...parseSettings([]), cityName: '--', beep: isOn(''), lock: isOn('') });
  readonly info = new ProductInfo(this, thermostatProduct);
  readonly notices = new Notices(this);
  readonly link: SettingsLink = new SettingsLink(this, this.info, {
    requestSettings: () => {
      this.link.module.queryState();
      this.link.publishCommand('find', '');
      this.link.publishCommand('setting', '0');
    },
    needsData: () => this.state.notice === undefined,
    onReport: (param, method) => this.applyReport(param, method),
  });
  readonly edit = new PendingEdit<typeof addressField>(this, {
    filter: (_, text) => this.filterAddress(text),
    commit: (_, text) => this.setAddress(text),
  });

  protected override onOpen() {
    this.edit.open();
    // The keyboard that goes next belongs to the name, or to another screen.
    const discardEdit = () => this.edit.discard(addressField);
    this.addCleanup(reaction(() => this.info.binding.state.isShowUpdateName, discardEdit));
    this.onBlur(discardEdit);
    this.link.open();
    void this.info.getChanPinXingHao();
    void this.notices.getDeviceInfo();
  }

  protected override onClose() {
    emit('refWenDuParam');
    emit('refDuoLuGaiLanParam');
  }

  private applyReport(param: unknown[], method: unknown) {
    if (method === 'tm_return')
      Object.assign(this.state, { beep: isOn(param[positions.beep]), lock: isOn(param[positions.lock]) });
    if (method !== 'setting') return;
    Object.assign(this.state, parseSettings(param), { cityName: localizedCityName(param[0]) ?? this.state.cityName });
    this.info.applyFirmwareCode(itemAt(param[4], 1));
  }

  /** This series takes every value bare. */
  private sendSetting(method: 'unit' | 'rate' | 'SlaveAdd' | 'wechat' | 'beep' | 'lock', value: number) {
    this.link.wenDuSheBeiSet(method, value);
  }

  private filterAddress(text: string): string | RejectedText {
    const address = parseBusAddress(text);
    if (address !== undefined) return address;
    this.toast(t('INDEXWENDU011247之间'));
    return { previousText: this.state.bus?.address ?? '' };
  }

  private setAddress(text: string) {
    if (/^\d+$/.test(text)) return this.sendSetting('SlaveAdd', Number(text));
    this.toast(t('INDEXWENDU01不能为空'));
    this.edit.focus(addressField, '');
  }

  get rows(): SettingsRows {
    const { info, state } = this;
    const sendFlag = (method: 'wechat' | 'beep' | 'lock') => (on: boolean) => this.sendSetting(method, on ? 1 : 0);
    return [
      section('DIANYUAN产品信息'),
      info.nameRow(),
      info.wifiWarningRow(),
      info.wifiRow(() => info.openWifiUpgrade()),
      info.modelRow(),
      this.link.upgrades.firmwareRow(),
      info.ipRow(),
      ...this.locationRows(),
      section('DIANYUAN产品设置'),
      state.unit !== hygrostatUnit &&
        optionsRow('unit', 'SC1000258', units, state.unit, unit => this.sendSetting('unit', unit)),
      ...this.notices.rows(state.notice, sendFlag('wechat')),
      gap('links'),
      operationLogRow(this, 'SheBeiCaoZuoJiDianQiRiZhiScreen'),
      frequencyRow(this, 'SheBeiCaoZuoDianYuanAliSlsPinCi2Screen'),
      recordsRow(this, 'SheBeiCaoZuoWenDu01RiZhiScreen', recordsUnitParams(state.unit)),
      gap('panel'),
      toggleRow('beep', '提示音', state.beep, sendFlag('beep')),
      toggleRow('lock', '按键锁', state.lock, sendFlag('lock')),
      ...this.modbusRows(),
      gap('sharing'),
      shareRow(this),
    ];
  }

  /** A channel has no place of its own. */
  private locationRows(): SettingsRows {
    if (this.params.isDuoLu) return [];
    return [
      section('天气时区'),
      timezoneRow(this.state.zone, index => this.link.commonSingleMessage('utc', index)),
      cityRow(this, this.state.cityName),
    ];
  }

  private modbusRows(): SettingsRows {
    if (!this.state.bus) return [];
    return [
      {
        kind: 'list',
        id: 'rate',
        label: `${t('INDEXWENDU01波特率')}:`,
        value: this.state.bus.rate,
        title: t('INDEXWENDU01选择波特率'),
        ignoresBackKey: true,
        choices: baudRates.map(value => ({ label: String(value), value })),
        selected: numberOf(this.state.bus.rate),
        onChoice: (rate: number) => this.sendSetting('rate', rate),
      },
      { kind: 'own', id: 'address', label: `${t('INDEXWENDU01设备地址')}:` },
    ];
  }
}
