/** The notice rows of a settings page: the device's own flag, and below it the four channels that the back end keeps. */
import { type Screen, watched } from '../../../navigation/Screen';
import { globals } from '../../../shell/globals';
import { t } from '../../../shell/i18n';
import type { Endpoint } from '../../../shell/backEnd/rest';
import { is } from '../readings/readings';
import { channelRows, type NoticeChannel, type NoticeSwitchType } from './noticeChannels';
import type { SettingsParams } from './params';
import { gap, type Rows, toggleRow, type ToggleRow } from './rows';

const both = { signInAgain: 'never', alerts: 'ERR00077' } as const;
// "deviceBusinaessId" is how the back end spells it.
const calls = {
  getDeviceInfo: { ...both, path: '/api/userDevice/getDeviceInfo', query: ['deviceBusinaessId'] },
  updateNoticSwitch: {
    ...both,
    path: '/api/userDevice/updateNoticSwitch',
    query: ['type', 'value', 'deviceBusinaessId'],
  },
} satisfies Record<string, Endpoint>;

export class Notices {
  readonly state = watched<{ deviceInfo: Partial<Record<NoticeChannel['flag'], boolean>> }>({ deviceInfo: {} });

  constructor(private readonly screen: Screen<SettingsParams>) {}

  /** Only the owner sets notices, and only of a device that was online when the page opened. */
  get offered(): boolean {
    const { zaiXian, isShare } = this.screen.params;
    return zaiXian === true && !isShare;
  }

  async getDeviceInfo(): Promise<void> {
    const deviceBusinaessId = this.screen.params.sheBeiBusinessId;
    const answer = await this.screen.callToRead(calls.getDeviceInfo, { deviceBusinaessId });
    if (!answer) return;
    const flags = Object(answer.result) as Record<string, unknown>;
    this.state.deviceInfo = Object.fromEntries(channelRows.map(({ flag }) => [flag, is(flags[flag], 1)]));
  }

  /** The switch turns when the back end's flags have come again. */
  updateNoticSwitch(type: NoticeSwitchType, value: '0' | '1'): Promise<void> {
    return this.screen.order(async () => {
      const deviceBusinaessId = this.screen.params.sheBeiBusinessId;
      const answer = await this.screen.call(calls.updateNoticSwitch, { type, value, deviceBusinaessId });
      if (!answer) return;
      this.screen.toast(answer.successMsg?.[0]);
      await this.getDeviceInfo();
    });
  }

  /** `on` is the device's own flag as it has reported it; `onSwitch` tells the device. */
  rows(on: boolean | undefined, onSwitch: (on: boolean) => void): Rows {
    if (!this.offered) return [];
    const notice = toggleRow('notice', '通知', on, onSwitch);
    // The back end serves these channels for mainland China's numbers alone.
    if (!globals.curUserPhone.startsWith('+86')) return [gap('notices'), notice];
    const onPress = () => this.open('SheBeiCaoZuoNoticeItemsIndexScreen', '1');
    return [
      gap('notices'),
      { ...notice, icon: { label: t('通知项维护'), picture: 'settings', onPress } },
      ...(on ? channelRows.map(channel => this.channelRow(channel)) : []),
    ];
  }

  private channelRow(channel: NoticeChannel): ToggleRow {
    const { flag, texts, switchType, picture } = channel;
    const onSwitch = (on: boolean) => void this.updateNoticSwitch(switchType, on ? '1' : '0');
    const row = toggleRow(flag, texts.row, this.state.deviceInfo[flag], onSwitch);
    return { ...row, picture, icon: this.receiversIcon(channel) };
  }

  receiversIcon({ texts, receivers }: NoticeChannel): ToggleRow['icon'] {
    const onPress = () => this.open('SheBeiCaoZuoDianHuaGaoJingIndexScreen', receivers);
    return { label: t(texts.long), picture: 'users', onPress };
  }

  private open(route: 'SheBeiCaoZuoNoticeItemsIndexScreen' | 'SheBeiCaoZuoDianHuaGaoJingIndexScreen', type: string) {
    const { sheBeiBusinessId, title, productBusinessId } = this.screen.params;
    this.screen.place.navigate(route, { sheBeiBusinessId, title, type, productBusinessId });
  }
}
