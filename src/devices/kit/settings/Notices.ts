/** The notice rows of a settings page: the device's own flag, and below it the four channels that the back end keeps. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { globals } from '../../../shell/globals';
import { t } from '../../../shell/i18n';
import type { Endpoint } from '../../../shell/backEnd/rest';
import { isCode } from '../readings/readings';
import { channelRows, type NoticeChannel, type NoticeSwitchType } from './noticeChannels';
import type { SettingsParams } from './params';
import { gap, type SettingsRows, toggleRow, type ToggleRow } from './rows';

const commonOptions = { signInExpiryField: 'never', alertOnFailure: 'ERR00077' } as const;
// "deviceBusinaessId" is how the back end spells it.
const noticeEndpoints = {
  getDeviceInfo: { ...commonOptions, path: '/api/userDevice/getDeviceInfo', query: ['deviceBusinaessId'] },
  updateNoticSwitch: {
    ...commonOptions,
    path: '/api/userDevice/updateNoticSwitch',
    query: ['type', 'value', 'deviceBusinaessId'],
  },
} satisfies Record<string, Endpoint>;

export class Notices {
  readonly state = observableState<{ deviceInfo: Partial<Record<NoticeChannel['flag'], boolean>> }>({ deviceInfo: {} });

  constructor(private readonly screen: Screen<SettingsParams>) {}

  /** Only the owner sets notices, and only of a device that was online when the page opened. */
  get areOffered(): boolean {
    const { zaiXian, isShare } = this.screen.params;
    return zaiXian === true && !isShare;
  }

  async getDeviceInfo(): Promise<void> {
    const deviceBusinaessId = this.screen.params.sheBeiBusinessId;
    const answer = await this.screen.loadOrShowRefusal(noticeEndpoints.getDeviceInfo, { deviceBusinaessId });
    if (!answer) return;
    const flags = Object(answer.result) as Record<string, unknown>;
    this.state.deviceInfo = Object.fromEntries(channelRows.map(({ flag }) => [flag, isCode(flags[flag], 1)]));
  }

  /** The switch turns when the back end's flags have come again. */
  updateNoticSwitch(type: NoticeSwitchType, value: '0' | '1'): Promise<void> {
    return this.screen.runWithOverlay(async () => {
      const deviceBusinaessId = this.screen.params.sheBeiBusinessId;
      const answer = await this.screen.requestOrShowRefusal(noticeEndpoints.updateNoticSwitch, {
        type,
        value,
        deviceBusinaessId,
      });
      if (!answer) return;
      this.screen.toast(answer.successMsg?.[0]);
      await this.getDeviceInfo();
    });
  }

  /** `on` is the device's own flag as it has reported it; `onSwitch` tells the device. */
  rows(on: boolean | undefined, onSwitch: (on: boolean) => void): SettingsRows {
    if (!this.areOffered) return [];
    const notice = toggleRow('notice', '通知', on, onSwitch);
    // The back end serves these channels for mainland China's numbers alone.
    if (!globals.curUserPhone.startsWith('+86')) return [gap('notices'), notice];
    const onPress = () => this.openNoticeScreen('SheBeiCaoZuoNoticeItemsIndexScreen', '1');
    return [
      gap('notices'),
      { ...notice, iconButton: { label: t('通知项维护'), icon: 'settings', onPress } },
      ...(on ? channelRows.map(channel => this.channelRow(channel)) : []),
    ];
  }

  private channelRow(channel: NoticeChannel): ToggleRow {
    const { flag, texts, switchType, icon } = channel;
    const onSwitch = (on: boolean) => void this.updateNoticSwitch(switchType, on ? '1' : '0');
    const row = toggleRow(flag, texts.settingsRow, this.state.deviceInfo[flag], onSwitch);
    return { ...row, icon, iconButton: this.receiversButton(channel) };
  }

  receiversButton({ texts, receiversType }: NoticeChannel): ToggleRow['iconButton'] {
    const onPress = () => this.openNoticeScreen('SheBeiCaoZuoDianHuaGaoJingIndexScreen', receiversType);
    return { label: t(texts.receiversTitle), icon: 'users', onPress };
  }

  private openNoticeScreen(
    route: 'SheBeiCaoZuoNoticeItemsIndexScreen' | 'SheBeiCaoZuoDianHuaGaoJingIndexScreen',
    type: string,
  ) {
    const { sheBeiBusinessId, title, productBusinessId } = this.screen.params;
    this.screen.navigation.navigate(route, { sheBeiBusinessId, title, type, productBusinessId });
  }
}
