/** The settings page of the ZDLK8 series, and of one channel of a multi-channel controller: it asks for a record of them. */
import { reaction } from 'mobx';

import { Screen, watched } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import { PendingEdit, type PutBack } from '../../kit/entry/PendingEdit';
import { numberOf } from '../../kit/readings/numberOf';
import { places } from '../../kit/readings/places';
import { at, is, isOn, textOf } from '../../kit/readings/readings';
import { baudRates, typedBusAddress } from '../../kit/settings/modbus';
import { frequencyRow, operationLogRow, recordsRow, shareRow } from '../../kit/settings/links';
import { Notices } from '../../kit/settings/Notices';
import type { ThermostatSettingsParams } from '../../kit/settings/params';
import { ProductInfo, thermostatProduct } from '../../kit/settings/ProductInfo';
import { gap, optionsRow, type Rows, section, toggleRow } from '../../kit/settings/rows';
import { SettingsLine } from '../../kit/settings/SettingsLine';
import { cityNameOf, cityRow, timezoneRow } from '../../kit/settings/zoneAndCity';

const units = [
  { label: '℃', value: 0 },
  { label: '℉', value: 1 },
];
const place = places.regulator;
/** In place of a unit. */
const hygrostat = 2;
const logUnitOf = (unit: number) =>
  Number.isNaN(unit) ? { wenDuDanWei: '%', isUnitGuessed: true } : { wenDuDanWei: ['C', 'F'][unit] ?? '%' };
export const addressField = 'sheDingSheBeiDiZhiValue';

function readRecord(record: unknown[]) {
  const [, zone, unit, notice, bus] = record;
  return {
    zone: numberOf(zone),
    unit: numberOf(unit),
    notice: record.length ? !is(notice, 0) : undefined,
    /** Of the Modbus port. */
    bus: Array.isArray(bus) && bus.length ? { address: textOf(bus[2]) ?? '', rate: textOf(bus[3]) ?? '--' } : undefined,
  };
}

export class RegulatorSettings extends Screen<ThermostatSettingsParams> {
  readonly state = watched({ ...readRecord([]), cityName: '--', beep: isOn(''), lock: isOn('') });
  readonly info = new ProductInfo(this, thermostatProduct);
  readonly notices = new Notices(this);
  readonly line: SettingsLine = new SettingsLine(this, this.info, {
    ask: () => {
      this.line.module.read();
      this.line.tell('find', '');
      this.line.tell('setting', '0');
    },
    lacks: () => this.state.notice === undefined,
    reported: (param, method) => this.reported(param, method),
  });
  readonly edit = new PendingEdit<typeof addressField>(this, {
    filter: (_, text) => this.typedAddress(text),
    commit: (_, text) => this.setAddress(text),
  });

  protected override open() {
    this.edit.open();
    // The keyboard that goes next belongs to the name, or to another screen.
    const abandon = () => this.edit.drop(addressField);
    this.own(reaction(() => this.info.binding.state.isShowUpdateName, abandon));
    this.whenCovered(abandon);
    this.line.open();
    void this.info.getChanPinXingHao();
    void this.notices.getDeviceInfo();
  }

  protected override close() {
    emit('refWenDuParam');
    emit('refDuoLuGaiLanParam');
  }

  private reported(param: unknown[], method: unknown) {
    if (method === 'tm_return')
      Object.assign(this.state, { beep: isOn(param[place.beep]), lock: isOn(param[place.lock]) });
    if (method !== 'setting') return;
    Object.assign(this.state, readRecord(param), { cityName: cityNameOf(param[0]) ?? this.state.cityName });
    this.info.firmwareReported(at(param[4], 1));
  }

  /** This series takes every value bare. */
  private set(method: 'unit' | 'rate' | 'SlaveAdd' | 'wechat' | 'beep' | 'lock', value: number) {
    this.line.wenDuSheBeiSet(method, value);
  }

  private typedAddress(text: string): string | PutBack {
    const address = typedBusAddress(text);
    if (address !== undefined) return address;
    this.toast(t('INDEXWENDU011247之间'));
    return { old: this.state.bus?.address ?? '' };
  }

  private setAddress(text: string) {
    if (/^\d+$/.test(text)) return this.set('SlaveAdd', Number(text));
    this.toast(t('INDEXWENDU01不能为空'));
    this.edit.focus(addressField, '');
  }

  get rows(): Rows {
    const { info, state } = this;
    const toggle = (method: 'wechat' | 'beep' | 'lock') => (on: boolean) => this.set(method, on ? 1 : 0);
    return [
      section('DIANYUAN产品信息'),
      info.nameRow(),
      info.wifiWarning(),
      info.wifiRow(() => info.openWifiUpgrade()),
      info.modelRow(),
      this.line.upgrades.firmwareRow(),
      info.ipRow(),
      ...this.placeRows(),
      section('DIANYUAN产品设置'),
      state.unit !== hygrostat && optionsRow('unit', 'SC1000258', units, state.unit, unit => this.set('unit', unit)),
      ...this.notices.rows(state.notice, toggle('wechat')),
      gap('links'),
      operationLogRow(this, 'SheBeiCaoZuoJiDianQiRiZhiScreen'),
      frequencyRow(this, 'SheBeiCaoZuoDianYuanAliSlsPinCi2Screen'),
      recordsRow(this, 'SheBeiCaoZuoWenDu01RiZhiScreen', logUnitOf(state.unit)),
      gap('panel'),
      toggleRow('beep', '提示音', state.beep, toggle('beep')),
      toggleRow('lock', '按键锁', state.lock, toggle('lock')),
      ...this.busRows(),
      gap('sharing'),
      shareRow(this),
    ];
  }

  /** A channel has no place of its own. */
  private placeRows(): Rows {
    if (this.params.isDuoLu) return [];
    return [
      section('天气时区'),
      timezoneRow(this.state.zone, index => this.line.commonSingleMessage('utc', index)),
      cityRow(this, this.state.cityName),
    ];
  }

  private busRows(): Rows {
    if (!this.state.bus) return [];
    return [
      {
        kind: 'list',
        id: 'rate',
        label: `${t('INDEXWENDU01波特率')}:`,
        value: this.state.bus.rate,
        title: t('INDEXWENDU01选择波特率'),
        firm: true,
        choices: baudRates.map(value => ({ label: String(value), value })),
        marked: numberOf(this.state.bus.rate),
        onChoice: (rate: number) => this.set('rate', rate),
      },
      { kind: 'own', id: 'address', label: `${t('INDEXWENDU01设备地址')}:` },
    ];
  }
}
