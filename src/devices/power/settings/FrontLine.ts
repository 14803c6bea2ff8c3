/** The line of the second generation's settings pages: a guest on the way of the screen beneath, which reads "front". */
import { type Screen, watched } from '../../../navigation/Screen';
import { DateUtils } from '../../../shell/dates';
import { clamp } from '../../../shell/clamp';
import { t } from '../../../shell/i18n';
import type { Report } from '../../../shell/links/report';
import { failureText, hasFailed, stages } from '../../kit/firmware/firmware';
import { GuestLink } from '../../kit/line/GuestLink';
import { refreshText } from '../../kit/line/texts';
import { takeIn, turn } from '../../kit/line/turn';
import { numberOf } from '../../kit/readings/numberOf';
import { at, is } from '../../kit/readings/readings';
import { registers } from '../../kit/readings/registers';
import { bluetoothRow } from '../../kit/settings/bluetoothRow';
import type { ProductInfo } from '../../kit/settings/ProductInfo';
import type { SliderRow, ValueRow } from '../../kit/settings/rows';
import { isTimezone } from '../../kit/settings/timezones';
import { askToSwitchNotice, noticeRow } from '../../kit/settings/WifiModule';
import { cityNameOf, cityRow, defaultCityName, timezoneRow } from '../../kit/settings/zoneAndCity';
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
    at: 9,
    minimumValue: 1,
    maximumValue: 5,
  },
  sleepTimeValue: { id: 'sleep', label: 'SC1000322', method: 'power_sleep', at: 10, minimumValue: 0, maximumValue: 9 },
} as const;
type SliderName = keyof typeof sliders;

export class FrontLine {
  readonly state = watched({
    zone: undefined as number | undefined,
    cityName: '--',
    wechatValue: undefined as number | undefined,
    backlightValue: undefined as number | undefined,
    sleepTimeValue: undefined as number | undefined,
  });
  private readonly link: GuestLink;
  /** Null where the supply has no master. */
  private readonly addr: number | null;

  constructor(private readonly page: Screen<SettingsPageParams> & { info: ProductInfo }) {
    const { macAddress: mac = '', addr, shebeiValue } = page.params;
    this.addr = numberOf(addr) || numberOf(shebeiValue?.deviceAddress) || null;
    this.link = new GuestLink(page, 'settings', {
      tag: 'caozuomonitor',
      connectQjMqtt: () => subscriptions.forEach(([topic, qos]) => this.link.broker.subscribe(topic + mac, qos)),
      lacks: () => this.state.zone === undefined,
      reported: ({ method, param }) => {
        if (method === 'front' && Array.isArray(param)) this.takeFront(param);
        if (method === 'pw_return' && this.isOwn(param)) page.info.firmwareReported(at(param, registers.version.at));
      },
      reports: {
        [`returnversion${mac}`]: report => page.info.versionReported(report),
        [`returnisonline${mac}`]: report => page.info.onlineReported(report),
        [`wifimodulereturn${mac}`]: ({ wechat }) => (this.state.wechatValue = numberOf(wechat)),
        [`ClientProducerToServer${mac}`]: {
          iap: (report: Report) => {
            if (hasFailed(report)) page.toast(failureText(report.err));
            if (is(report.code, stages.complete)) this.link.broker.publish(`PowerRefresh${mac}`, refreshText(mac));
          },
        },
      },
    });
  }

  open(): void {
    this.link.open();
    this.link.whenLinked(() => this.tell('front'));
  }

  /** A master passes on what any of its slaves says, and has no such firmware itself. */
  private isOwn(status: unknown): boolean {
    const { params } = this.page;
    const placeIn = (param: unknown) => at(param, registers.SlaveAdd.at);
    return !isMaster(params) && (!this.addr || placeIn(status) === placeIn(params.powerReadParam));
  }

  private takeFront(param: unknown[]): void {
    const [chinese, zone, , , , english, wechat] = param;
    if (!isTimezone(zone)) return;
    const cityName = cityNameOf([chinese, english]) || defaultCityName();
    Object.assign(this.state, { zone: numberOf(zone), cityName, wechatValue: numberOf(wechat) });
    const valueOf = (name: SliderName) => numberOf(param[sliders[name].at]) || sliders[name].minimumValue;
    takeIn(this.state, { backlightValue: valueOf('backlightValue'), sleepTimeValue: valueOf('sleepTimeValue') });
  }

  private tell(method: string, param?: number): void {
    const value = param === undefined ? '' : `"param":${param},`;
    this.link.send(`{"method":"${method}",${value}"add":${this.addr},"time":${DateUtils.getTimeStamp()}}`);
  }

  private commonSingleMessage(method: string, value?: number): void {
    this.link.command(() => this.tell(method, value));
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
      textOf: String,
      onSlidingComplete: now => turn(this.page, this.state, name, now, () => this.commonSingleMessage(method, now)),
    };
  }

  bluetoothRow(): ValueRow {
    return bluetoothRow(this.link.connStat, () => this.link.scan());
  }
}
