/** What a device's Wi-Fi module keeps by itself, beside the product's own settings. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { DateUtils } from '../../../shell/dates';
import { joinTexts, t } from '../../../shell/i18n';
import type { Report } from '../../../shell/links/report';
import { askToConfirm } from '../entry/askToConfirm';
import type { BusyOverlay } from '../link/BusyOverlay';
import type { DeviceLink } from '../link/DeviceLink';
import { numberOf } from '../readings/numberOf';
import { textOf } from '../readings/readings';
import type { SettingsParams } from './params';
import { linkRow, toggleRow, type ToggleRow, type ValueRow } from './rows';

/**
 * Asks whether notices by WeChat or e-mail shall be turned the other way. Only a flag of 0 is off, and while nobody knows it
 * they are to be turned on.
 */
export function askToSwitchNotice(screen: Screen, wechatValue: number | undefined, send: (flag: 0 | 1) => void): void {
  const isOff = (wechatValue ?? 0) === 0;
  const question = joinTexts(
    t('DIANYUAN确定要'),
    t(isOff ? 'DIANYUAN开启' : 'DIANYUAN关闭'),
    t('DIANYUAN微信或邮件通知吗'),
    '?',
  );
  askToConfirm(screen, question, () => send(isOff ? 1 : 0));
}

/** The row and its switch do the same. */
export const noticeRow = (wechatValue: number | undefined, askToSwitch: () => void): ToggleRow => ({
  ...toggleRow('notice', 'DIANYUAN微信通知', wechatValue === undefined ? undefined : wechatValue !== 0, askToSwitch),
  onPress: askToSwitch,
});

export class WifiModule {
  /** Its time zone, and its own flag for notices. */
  readonly state = observableState({ shiQuValue: '--', wechatValue: undefined as number | undefined });

  constructor(
    private readonly screen: Screen<SettingsParams>,
    private readonly link: Pick<DeviceLink, 'publish'>,
    private readonly busy: BusyOverlay,
  ) {}

  queryState(): void {
    this.publish('{"method":"rd"}');
  }

  /** Takes a reply of "wifimodulereturn", which may lack any field. */
  applyReport({ UTC, wechat }: Report): void {
    this.state.shiQuValue = textOf(UTC) ?? this.state.shiQuValue;
    if (textOf(wechat) !== undefined) this.state.wechatValue = numberOf(wechat);
    this.busy.hide();
  }

  /** Does not wait for the broker: while that is away the cover runs into its time-out. */
  setDianYuan(method: string, value: number): void {
    this.busy.caoZuoZhongEnable();
    this.publish(`{"method":"${method}","param":${value}}`);
  }

  weiXinTongZhi(): void {
    askToSwitchNotice(this.screen, this.state.wechatValue, flag => this.setDianYuan('wechat', flag));
  }

  /** In hours, where other pages send a row of `timezones`. */
  tongBuShiQu(): void {
    askToConfirm(this.screen, t('DIANYUAN确定要同步时区到设备吗'), () =>
      this.setDianYuan('UTC', DateUtils.getTimezone()),
    );
  }

  noticeRow(): ToggleRow {
    return noticeRow(this.state.wechatValue, () => this.weiXinTongZhi());
  }

  zoneSyncRow(): ValueRow {
    return { ...linkRow('zone', 'DIANYUAN时区', () => this.tongBuShiQu(), this.state.shiQuValue), icon: 'globe' };
  }

  private publish(text: string): void {
    this.link.publish(`wifimodulewrite${this.screen.params.macAddress}`, text);
  }
}
