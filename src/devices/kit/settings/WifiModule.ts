/** The settings that are stored in a device's Wi-Fi module rather than in the product behind it. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { DateUtils } from '../../../shell/dates';
import { joinTexts, t } from '../../../shell/i18n';
import type { Report } from '../../../shell/links/report';
import { askToConfirm } from '../entry/askToConfirm';
import type { BusyOverlay } from '../link/BusyOverlay';
import type { BrokerLink } from '../link/BrokerLink';
import { parseNumber } from '../readings/parseNumber';
import { parseShortText } from '../readings/readings';
import type { SettingsParams } from './params';
import { createLinkRow, createToggleRow, type ToggleRow, type ValueRow } from './rows';

/**
 * Asks whether to turn WeChat and e-mail notices on or off, and sends the new flag. Notices are off if the current flag
 * is 0 or unknown.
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

/** A tap on the row does the same as a tap on its switch. */
export function createNoticeRow(wechatValue: number | undefined, askToSwitch: () => void): ToggleRow {
  const isOn = wechatValue === undefined ? undefined : wechatValue !== 0;
  return { ...createToggleRow('notice', 'DIANYUAN微信通知', isOn, askToSwitch), onPress: askToSwitch };
}

export class WifiModule {
  readonly state = observableState({
    /** The module's time zone, as the module reports it. */
    shiQuValue: '--',
    /** The flag for notices, 0 for off. `undefined` until the module reports it. */
    wechatValue: undefined as number | undefined,
  });

  constructor(
    private readonly screen: Screen<SettingsParams>,
    private readonly link: Pick<BrokerLink, 'publish'>,
    private readonly busy: BusyOverlay,
  ) {}

  queryState(): void {
    this.publish('{"method":"rd"}');
  }

  /** Handles a "wifimodulereturn" report. Any of its fields may be missing. */
  applyReport({ UTC, wechat }: Report): void {
    this.state.shiQuValue = parseShortText(UTC) ?? this.state.shiQuValue;
    if (parseShortText(wechat) !== undefined) this.state.wechatValue = parseNumber(wechat);
    this.busy.hide();
  }

  /**
   * Changes a setting of the module. If the broker is disconnected, the command is lost, and the overlay stays until
   * its timeout.
   */
  setDianYuan(method: string, value: number): void {
    this.busy.caoZuoZhongEnable();
    this.publish(`{"method":"${method}","param":${value}}`);
  }

  /** Turns WeChat notices on or off, after asking for confirmation. */
  weiXinTongZhi(): void {
    askToSwitchNotice(this.screen, this.state.wechatValue, flag => this.setDianYuan('wechat', flag));
  }

  /**
   * Sets the module to the phone's time zone, after asking for confirmation. Sends the hours from UTC, not an index of
   * `timezones`.
   */
  tongBuShiQu(): void {
    askToConfirm(this.screen, t('DIANYUAN确定要同步时区到设备吗'), () =>
      this.setDianYuan('UTC', DateUtils.getTimezone()),
    );
  }

  createNoticeRow(): ToggleRow {
    return createNoticeRow(this.state.wechatValue, () => this.weiXinTongZhi());
  }

  createTimezoneSyncRow(): ValueRow {
    return { ...createLinkRow('zone', 'DIANYUAN时区', () => this.tongBuShiQu(), this.state.shiQuValue), icon: 'globe' };
  }

  private publish(text: string): void {
    this.link.publish(`wifimodulewrite${this.screen.params.macAddress}`, text);
  }
}
