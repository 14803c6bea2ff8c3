/**
 * Connects the settings page of a second-generation supply, or of a master, through the link of the previous screen.
 * The device replies to the query "front" with most of the settings.
 */
import { type Screen, observableState } from '../../../navigation/Screen';
import { DateUtils } from '../../../shell/dates';
import { clamp } from '../../../shell/clamp';
import { t } from '../../../shell/i18n';
import type { Report } from '../../../shell/links/report';
import { upgradeFailureText, isFailureReport, upgradeStages } from '../../kit/firmware/firmware';
import { SubpageLink } from '../../kit/link/SubpageLink';
import { formatRefreshQuery } from '../../kit/link/commandTexts';
import { applyReport, setOptimistically } from '../../kit/link/setOptimistically';
import { parseNumber } from '../../kit/readings/parseNumber';
import { itemAt, equalsCode } from '../../kit/readings/readings';
import { registers } from '../../kit/readings/registers';
import { createBluetoothRow } from '../../kit/settings/createBluetoothRow';
import type { ProductInfo } from '../../kit/settings/ProductInfo';
import type { SliderRow, ValueRow } from '../../kit/settings/rows';
import { isTimezoneIndex } from '../../kit/settings/timezones';
import { askToSwitchNotice, createNoticeRow } from '../../kit/settings/WifiModule';
import {
  getLocalizedCityName,
  createCityRow,
  getDefaultCityName,
  createTimezoneRow,
} from '../../kit/settings/timezoneAndCityRows';
import { isMasterPage, type SettingsPageParams } from '../params';

/** Topics without the MAC address, with their QoS. */
const subscriptions = [
  ['PROWT', 0],
  ['returnisonline', 0],
  ['returnversion', 1],
  ['returnupdate', 1],
  ['ClientProducerToServer', 1],
  ['wifimodulereturn', 0],
] as const;

/**
 * The settings with a slider. `position` is the index of the value in a "front" reply. If the reply is too short, the
 * minimum is shown.
 */
const sliders = {
  backlightValue: {
    id: 'backlight',
    label: 'DIANYUAN背光',
    method: 'power_bl',
    position: 9,
    minimumValue: 1,
    maximumValue: 5,
  },
  sleepTimeValue: {
    id: 'sleep',
    label: 'SC1000322',
    method: 'power_sleep',
    position: 10,
    minimumValue: 0,
    maximumValue: 9,
  },
} as const;
type SliderName = keyof typeof sliders;

export class SubpageSettingsLink {
  readonly state = observableState({
    /** An index of `timezones`. */
    zone: undefined as number | undefined,
    cityName: '--',
    /** The flag for WeChat and e-mail notices, 0 for off. */
    wechatValue: undefined as number | undefined,
    backlightValue: undefined as number | undefined,
    sleepTimeValue: undefined as number | undefined,
  });
  private readonly link: SubpageLink;
  /** The supply's address on the bus of a master, or `null` without a master. */
  private readonly addr: number | null;

  constructor(private readonly page: Screen<SettingsPageParams> & { info: ProductInfo }) {
    const { macAddress: mac = '', addr, shebeiValue } = page.params;
    this.addr = parseNumber(addr) || parseNumber(shebeiValue?.deviceAddress) || null;
    this.link = new SubpageLink(page, 'settings', {
      tag: 'caozuomonitor',
      connectQjMqtt: () => subscriptions.forEach(([topic, qos]) => this.link.broker.subscribe(topic + mac, qos)),
      needsData: () => this.state.zone === undefined,
      onReport: ({ method, param }) => {
        if (method === 'front' && Array.isArray(param)) this.applyFrontReport(param);
        if (method === 'pw_return' && this.isFromThisSupply(param))
          page.info.applyFirmwareCode(itemAt(param, registers.version.position));
      },
      reportHandlers: {
        [`returnversion${mac}`]: report => page.info.applyVersionReport(report),
        [`returnisonline${mac}`]: report => page.info.applyOnlineReport(report),
        [`wifimodulereturn${mac}`]: ({ wechat }) => (this.state.wechatValue = parseNumber(wechat)),
        [`ClientProducerToServer${mac}`]: {
          iap: (report: Report) => {
            if (isFailureReport(report)) page.toast(upgradeFailureText(report.err));
            const isComplete = equalsCode(report.code, upgradeStages.complete);
            // The supply then reports its status, which contains the new firmware version.
            if (isComplete) this.link.broker.publish(`PowerRefresh${mac}`, formatRefreshQuery(mac));
          },
        },
      },
    });
  }

  open(): void {
    this.link.open();
    this.link.queryOnConnect(() => this.sendMessage('front'));
  }

  /**
   * Whether a status belongs to the supply of this page. A master forwards the status of all its slaves, but has no
   * status itself.
   */
  private isFromThisSupply(status: unknown): boolean {
    const { params } = this.page;
    if (isMasterPage(params)) return false;
    if (!this.addr) return true;
    // `powerReadParam` is the last status that the supply's screen has received.
    const getBusAddress = (param: unknown) => itemAt(param, registers.SlaveAdd.position);
    return getBusAddress(status) === getBusAddress(params.powerReadParam);
  }

  /** Handles a "front" reply. Ignores it if it has no valid time zone. */
  private applyFrontReport(param: unknown[]): void {
    const [chinese, zone, , , , english, wechat] = param;
    if (!isTimezoneIndex(zone)) return;
    const cityName = getLocalizedCityName([chinese, english]) || getDefaultCityName();
    Object.assign(this.state, { zone: parseNumber(zone), cityName, wechatValue: parseNumber(wechat) });
    const getSliderValue = (name: SliderName) =>
      parseNumber(param[sliders[name].position]) || sliders[name].minimumValue;
    applyReport(this.state, {
      backlightValue: getSliderValue('backlightValue'),
      sleepTimeValue: getSliderValue('sleepTimeValue'),
    });
  }

  private sendMessage(method: string, param?: number): void {
    const paramField = param === undefined ? '' : `"param":${param},`;
    this.link.send(`{"method":"${method}",${paramField}"add":${this.addr},"time":${DateUtils.getTimeStamp()}}`);
  }

  /** Sends a command or a query, if necessary after a reconnect. */
  private commonSingleMessage(method: string, value?: number): void {
    this.link.sendWhenConnected(() => this.sendMessage(method, value));
  }

  createTimezoneRow() {
    return createTimezoneRow(this.state.zone, index => this.commonSingleMessage('utc', index));
  }

  createCityRow() {
    return createCityRow(this.page, this.state.cityName, { callback: () => this.commonSingleMessage('front') });
  }

  createNoticeRow() {
    const { wechatValue } = this.state;
    const send = (flag: number) => this.commonSingleMessage('wechat', flag);
    return createNoticeRow(wechatValue, () => askToSwitchNotice(this.page, wechatValue, send));
  }

  createSliderRow(name: SliderName): SliderRow {
    const { id, label, method, minimumValue, maximumValue } = sliders[name];
    const value = this.state[name];
    return {
      kind: 'slider',
      id,
      label: t(label),
      minimumValue,
      maximumValue,
      value: clamp(value ?? minimumValue, minimumValue, maximumValue),
      text: String(value ?? '--'),
      formatValue: String,
      onSlidingComplete: newValue =>
        setOptimistically(this.page, this.state, name, newValue, () => this.commonSingleMessage(method, newValue)),
    };
  }

  createBluetoothRow(): ValueRow {
    return createBluetoothRow(this.link.connStat, () => this.link.scan());
  }
}
