/** What a device's Wi-Fi module keeps by itself, beside the product's own settings. */
import { type Screen, watched } from '../../../navigation/Screen';
import { DateUtils } from '../../../shell/dates';
import { joined, t } from '../../../shell/i18n';
import type { Report } from '../../../shell/links/report';
import { askFirst } from '../entry/askFirst';
import type { Busy } from '../line/Busy';
import type { DeviceLink } from '../line/DeviceLink';
import { numberOf } from '../readings/numberOf';
import { textOf } from '../readings/readings';
import type { SettingsParams } from './params';
import { linkRow, toggleRow, type ToggleRow, type ValueRow } from './rows';

/**
 * Asks whether notices by WeChat or e-mail shall be turned the other way. Only a flag of 0 is off, and while nobody knows it
 * they are to be turned on.
 */
export function askToSwitchNotice(screen: Screen, wechatValue: number | undefined, send: (flag: 0 | 1) => void): void {
  const off = (wechatValue ?? 0) === 0;
  const question = joined(
    t('DIANYUAN确定要'),
    t(off ? 'DIANYUAN开启' : 'DIANYUAN关闭'),
    t('DIANYUAN微信或邮件通知吗'),
    '?',
  );
  askFirst(screen, question, () => send(off ? 1 : 0));
}

/** The row and its switch do the same. */
export const noticeRow = (wechatValue: number | undefined, ask: () => void): ToggleRow => ({
  ...toggleRow('notice', 'DIANYUAN微信通知', wechatValue === undefined ? undefined : wechatValue !== 0, ask),
  onPress: ask,
});

export class WifiModule {
  /** Its time zone, and its own flag for notices. */
  readonly state = watched({ shiQuValue: '--', wechatValue: undefined as number | undefined });

  constructor(
    private readonly screen: Screen<SettingsParams>,
    private readonly link: Pick<DeviceLink, 'publish'>,
    private readonly busy: Busy,
  ) {}

  read(): void {
    this.write('{"method":"rd"}');
  }

  /** Takes a reply of "wifimodulereturn", which may lack any field. */
  reported({ UTC, wechat }: Report): void {
    this.state.shiQuValue = textOf(UTC) ?? this.state.shiQuValue;
    if (textOf(wechat) !== undefined) this.state.wechatValue = numberOf(wechat);
    this.busy.answered();
  }

  /** Does not wait for the broker: while that is away the cover runs into its time-out. */
  setDianYuan(method: string, value: number): void {
    this.busy.caoZuoZhongEnable();
    this.write(`{"method":"${method}","param":${value}}`);
  }

  weiXinTongZhi(): void {
    askToSwitchNotice(this.screen, this.state.wechatValue, flag => this.setDianYuan('wechat', flag));
  }

  /** In hours, where other pages send a row of `timezones`. */
  tongBuShiQu(): void {
    askFirst(this.screen, t('DIANYUAN确定要同步时区到设备吗'), () => this.setDianYuan('UTC', DateUtils.getTimezone()));
  }

  noticeRow(): ToggleRow {
    return noticeRow(this.state.wechatValue, () => this.weiXinTongZhi());
  }

  zoneSyncRow(): ValueRow {
    return { ...linkRow('zone', 'DIANYUAN时区', () => this.tongBuShiQu(), this.state.shiQuValue), picture: 'globe' };
  }

  private write(text: string): void {
    this.link.publish(`wifimodulewrite${this.screen.params.macAddress}`, text);
  }
}
