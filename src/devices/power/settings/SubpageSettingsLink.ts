/** The line of the second generation's settings pages: a guest on the way of the screen beneath, which reads "front". */
import { type Screen, observableState } from '../../../navigation/Screen';
import { DateUtils } from '../../../shell/dates';
import { clamp } from '../../../shell/clamp';
import { t } from '../../../shell/i18n';
import type { Report } from '../../../shell/links/report';
import { failureText, hasFailed, upgradeStages } from '../../kit/firmware/firmware';
import { SubpageLink } from '../../kit/link/SubpageLink';
import { refreshCommand } from '../../kit/link/commandTexts';
import { applyReport, setOptimistically } from '../../kit/link/setOptimistically';
import { numberOf } from '../../kit/readings/numberOf';
import { itemAt, isCode } from '../../kit/readings/readings';
import { registers } from '../../kit/readings/registers';
import { bluetoothRow } from '../../kit/settings/bluetoothRow';
import type { ProductInfo } from '../../kit/settings/ProductInfo';
import type { SliderRow, ValueRow } from '../../kit/settings/rows';
import { isTimezone } from '../../kit/settings/timezones';
import { askToSwitchNotice, noticeRow } from '../../kit/settings/WifiModule';
import { localizedCityName, cityRow, defaultCityName, timezoneRow } from '../../kit/settings/zoneAndCity';
import { isMaster, type SettingsPageParams } from '../params';

const subscriptions = [
  ['PROWT', 0],
  ['returnisonline', 0],
  ['returnversion', 1],
  ['returnupdate', 1],
  ['ClientProducerToServer', 1],
  ['wifimodulereturn', 0],
] as const;

/** A reply that ends before a slider's position means its lowest value. */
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
    zone: undefined as number | undefined,
    cityName: '--',
    wechatValue: undefined as number | undefined,
    backlightValue: undefined as number | undefined,
    sleepTimeValue: undefined as number | undefined,
  });
  private readonly link: SubpageLink;
  /** Null where the supply has no master. */
  private readonly addr: number | null;

  constructor(private readonly page: Screen<SettingsPageParams> & { info: ProductInfo }) {
    const { macAddress: mac = '', addr, shebeiValue } = page.params;
    this.addr = numberOf(addr) || numberOf(shebeiValue?.deviceAddress) || null;
    this.link = new SubpageLink(page, 'settings', {
      tag: 'caozuomonitor',
      connectQjMqtt: () => subscriptions.forEach(([topic, qos]) => this.link.broker.subscribe(topic + mac, qos)),
      needsData: () => this.state.zone === undefined,
      onReport: ({ method, param }) => {
        if (method === 'front' && Array.isArray(param)) this.applyFront(param);
        if (method === 'pw_return' && this.isFromThisSupply(param))
          page.info.applyFirmwareCode(itemAt(param, registers.version.at));
      },
      reportHandlers: {
        [`returnversion${mac}`]: report => page.info.applyVersionReport(report),
        [`returnisonline${mac}`]: report => page.info.applyOnlineReport(report),
        [`wifimodulereturn${mac}`]: ({ wechat }) => (this.state.wechatValue = numberOf(wechat)),
        [`ClientProducerToServer${mac}`]: {
          iap: (report: Report) => {
            if (hasFailed(report)) page.toast(failureText(report.err));
            if (isCode(report.code, upgradeStages.complete))
              this.link.broker.publish(`PowerRefresh${mac}`, refreshCommand(mac));
          },
        },
      },
    });
  }

  open(): void {
    this.link.open();
    this.link.onConnected(() => this.sendCommand('front'));
  }

  /** A master passes on what any of its slaves says, and has no such firmware itself. */
  private isFromThisSupply(status: unknown): boolean {
    const { params } = this.page;
    const slaveAddressIn = (param: unknown) => itemAt(param, registers.SlaveAdd.at);
    return !isMaster(params) && (!this.addr || slaveAddressIn(status) === slaveAddressIn(params.powerReadParam));
  }

  private applyFront(param: unknown[]): void {
    const [chinese, zone, , , , english, wechat] = param;
    if (!isTimezone(zone)) return;
    const cityName = localizedCityName([chinese, english]) || defaultCityName();
    Object.assign(this.state, { zone: numberOf(zone), cityName, wechatValue: numberOf(wechat) });
    const sliderValue = (name: SliderName) => numberOf(param[sliders[name].position]) || sliders[name].minimumValue;
    applyReport(this.state, {
      backlightValue: sliderValue('backlightValue'),
      sleepTimeValue: sliderValue('sleepTimeValue'),
    });
  }

  private sendCommand(method: string, param?: number): void {
    const value = param === undefined ? '' : `"param":${param},`;
    this.link.send(`{"method":"${method}",${value}"add":${this.addr},"time":${DateUtils.getTimeStamp()}}`);
  }

  private commonSingleMessage(method: string, value?: number): void {
    this.link.command(() => this.sendCommand(method, value));
  }

  zoneRow() {
    return timezoneRow(this.state.zone, index => this.commonSingleMessage('utc', index));
  }

  cityRow() {
    return cityRow(this.page, this.state.cityName, { callback: () => this.commonSingleMessage('front') });
  }

  noticeRow() {
    const { wechatValue } = this.state;
    const send = (flag: number) => this.commonSingleMessage('wechat', flag);
    return noticeRow(wechatValue, () => askToSwitchNotice(this.page, wechatValue, send));
  }

  sliderRow(name: SliderName): SliderRow {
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

  bluetoothRow(): ValueRow {
    return bluetoothRow(this.link.connStat, () => this.link.scan());
  }
}
