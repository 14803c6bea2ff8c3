/**
 * The settings page of regulators of the ZDLK8 series, and of a single channel of a multi-channel controller. Most
 * settings are not in the status, so the page queries them.
 */
import { reaction } from 'mobx';

import { Screen, observableState } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import { PendingEdit, type RejectedText } from '../../kit/entry/PendingEdit';
import { parseNumber } from '../../kit/readings/parseNumber';
import { statusPositions } from '../../kit/readings/statusPositions';
import { itemAt, equalsCode, parseSwitch, parseShortText } from '../../kit/readings/readings';
import { baudRates, parseBusAddress } from '../../kit/settings/modbus';
import {
  createUploadFrequencyRow,
  createOperationLogRow,
  createCloudRecordsRow,
  createShareRow,
} from '../../kit/settings/linkRows';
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
import { getLocalizedCityName, createCityRow, createTimezoneRow } from '../../kit/settings/timezoneAndCityRows';

const units = [
  { label: '℃', value: 0 },
  { label: '℉', value: 1 },
];
const positions = statusPositions.regulator;
/** The unit code of hygrostats, which measure humidity in percent. */
const hygrostatUnit = 2;
/** The units as the status contains them. The settings contain a unit's index in this list instead. */
const statusUnits = ['C', 'F', '%'];
/** Returns the unit for the screen with the cloud records. `undefined` until the device reports it. */
const getRecordsUnit = (unit: number) => (Number.isNaN(unit) ? undefined : (statusUnits[unit] ?? '%'));
/** The key of the input for the bus address. */
export const addressField = 'sheDingSheBeiDiZhiValue';

/** The positions of the firmware code and of the Modbus settings in the last part of a settings report. */
const busPositions = { firmware: 1, address: 2, rate: 3 };

/** Parses the settings of the Modbus port. `undefined` if the device has none. */
function parseModbusSettings(bus: unknown) {
  if (!Array.isArray(bus) || !bus.length) return undefined;
  return {
    address: parseShortText(bus[busPositions.address]) ?? '',
    rate: parseShortText(bus[busPositions.rate]) ?? '--',
  };
}

/** Returns the code of the unit in a status. `NaN` if the status contains no unit. */
function parseStatusUnit(status: unknown): number {
  const unit = statusUnits.indexOf(parseShortText(itemAt(status, positions.unit)) ?? '');
  return unit < 0 ? NaN : unit;
}

function parseSettings(record: unknown[]) {
  const [, zone, unit, notice, bus] = record;
  const hasReported = record.length > 0;
  return {
    zone: parseNumber(zone),
    unit: parseNumber(unit),
    notice: hasReported ? !equalsCode(notice, 0) : undefined,
    bus: parseModbusSettings(bus),
  };
}

export class RegulatorSettings extends Screen<ThermostatSettingsParams> {
  /**
   * Whether the page belongs to a single channel of a controller. A channel can't be shared or deleted, because both
   * would apply to the whole controller.
   */
  readonly isChannel = this.params.isDuoLu === true;
  readonly state = observableState({
    ...parseSettings([]),
    unit: parseStatusUnit(this.params.wenDuParam),
    cityName: '--',
    beep: undefined as boolean | undefined,
    lock: undefined as boolean | undefined,
  });
  readonly info = new ProductInfo(this);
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
  readonly pendingEdit = new PendingEdit<typeof addressField>(this, {
    filter: (_, text) => this.filterAddress(text),
    commit: (_, address) => this.sendSetting('SlaveAdd', Number(address)),
    onMissingNumber: () => this.toast(t('INDEXWENDU01不能为空')),
  });

  protected override onOpen() {
    // Otherwise, the address would be sent when the keyboard of the rename dialog or of another screen closes.
    const discardEdit = () => this.pendingEdit.discard(addressField);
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
      Object.assign(this.state, { beep: parseSwitch(param[positions.beep]), lock: parseSwitch(param[positions.lock]) });
    if (method !== 'setting') return;
    const [city, , , , bus] = param;
    Object.assign(this.state, parseSettings(param), {
      cityName: getLocalizedCityName(city) ?? this.state.cityName,
    });
    this.info.applyFirmwareCode(itemAt(bus, busPositions.firmware));
  }

  /** Sends a setting. The value is a number, because this series needs all values without quotes. */
  private sendSetting(method: 'unit' | 'rate' | 'SlaveAdd' | 'wechat' | 'beep' | 'lock', value: number) {
    this.link.wenDuSheBeiSet(method, value);
  }

  private filterAddress(text: string): string | RejectedText {
    const address = parseBusAddress(text);
    if (address !== undefined) return address;
    this.toast(t('INDEXWENDU011247之间'));
    return { restoredText: this.state.bus?.address ?? '' };
  }

  get rows(): SettingsRows {
    const { info, state } = this;
    const sendFlag = (method: 'wechat' | 'beep' | 'lock', on: boolean) => this.sendSetting(method, on ? 1 : 0);
    return [
      createSection('DIANYUAN产品信息'),
      info.createNameRow(),
      info.createWifiWarningRow(),
      info.createWifiFirmwareRow(() => info.openWifiUpgrade()),
      info.createModelRow(),
      this.link.upgrades.createProductFirmwareRow(),
      info.createIpRow(),
      ...this.createLocationRows(),
      createSection('DIANYUAN产品设置'),
      state.unit !== hygrostatUnit &&
        createOptionsRow('unit', 'SC1000258', units, state.unit, unit => this.sendSetting('unit', unit)),
      createGap('links'),
      createOperationLogRow(this, 'SheBeiCaoZuoJiDianQiRiZhiScreen'),
      createUploadFrequencyRow(this, 'SheBeiCaoZuoDianYuanAliSlsPinCi2Screen'),
      createCloudRecordsRow(this, 'SheBeiCaoZuoWenDu01RiZhiScreen', { wenDuDanWei: getRecordsUnit(state.unit) }),
      createGap('panel'),
      createToggleRow('beep', '提示音', state.beep, on => sendFlag('beep', on)),
      createToggleRow('lock', '按键锁', state.lock, on => sendFlag('lock', on)),
      ...this.createModbusRows(),
      createGap('sharing'),
      !this.isChannel && createShareRow(this),
      ...this.notices.createRows(state.notice, on => sendFlag('wechat', on)),
    ];
  }

  /** The rows for the time zone and the city. A single channel has no such settings. */
  private createLocationRows(): SettingsRows {
    if (this.isChannel) return [];
    return [
      createSection('天气时区'),
      createTimezoneRow(this.state.zone, index => this.link.commonSingleMessage('utc', index)),
      createCityRow(this, this.state.cityName),
    ];
  }

  /**
   * The rows for the baud rate and the bus address. They disappear if the device reports that it has no Modbus port.
   */
  private createModbusRows(): SettingsRows {
    const { bus, notice } = this.state;
    const hasReported = notice !== undefined;
    if (hasReported && !bus) return [];
    return [
      {
        kind: 'list',
        id: 'rate',
        label: `${t('INDEXWENDU01波特率')}:`,
        value: bus?.rate ?? '--',
        title: t('INDEXWENDU01选择波特率'),
        ignoresBackKey: true,
        choices: baudRates.map(value => ({ label: String(value), value })),
        selected: parseNumber(bus?.rate),
        onChoice: (rate: number) => this.sendSetting('rate', rate),
      },
      { kind: 'custom', id: 'address', label: `${t('INDEXWENDU01设备地址')}:` },
    ];
  }
}
