/**
 * The notice rows of a settings page: a switch for all notices of the device, and below it one for each of the four
 * channels (phone, SMS, e-mail, WeChat) through which the back end sends them.
 */
import { type Screen, observableState } from '../../../navigation/Screen';
import { globals } from '../../../shell/globals';
import { t } from '../../../shell/i18n';
import { isRecord } from '../../../shell/backEnd/records';
import type { Endpoint } from '../../../shell/backEnd/rest';
import { equalsCode } from '../readings/readings';
import { channelsInRowOrder, type NoticeChannel, noticeChannels, queryPropertiesList } from './noticeChannels';
import type { SettingsParams } from './params';
import { createGap, type SettingsRows, createToggleRow, type ToggleRow } from './rows';

const commonOptions = { signInExpiryField: 'none', networkErrorAlert: 'ERR00077' } as const;
// The back end requires the spelling "deviceBusinaessId".
const noticeEndpoints = {
  getDeviceInfo: { ...commonOptions, path: '/api/userDevice/getDeviceInfo', query: ['deviceBusinaessId'] },
  updateNoticSwitch: {
    ...commonOptions,
    path: '/api/userDevice/updateNoticSwitch',
    query: ['type', 'value', 'deviceBusinaessId'],
  },
} satisfies Record<string, Endpoint>;

export class Notices {
  /** Whether each channel is on. Empty until the back end responds. */
  readonly state = observableState<{ deviceInfo: Partial<Record<NoticeChannel['flag'], boolean>> }>({ deviceInfo: {} });

  constructor(private readonly screen: Screen<SettingsParams>) {}

  /** Only the owner of the device can change notices, and only if the device was online when the page opened. */
  get canConfigure(): boolean {
    const { zaiXian, isShare } = this.screen.params;
    return zaiXian === true && !isShare;
  }

  /** Loads which channels are on. */
  async getDeviceInfo(): Promise<void> {
    const deviceBusinaessId = this.screen.params.sheBeiBusinessId;
    const answer = await this.screen.loadOrShowError(noticeEndpoints.getDeviceInfo, { deviceBusinaessId });
    if (!answer) return;
    const flags = isRecord(answer.result) ? answer.result : {};
    this.state.deviceInfo = Object.fromEntries(
      channelsInRowOrder.map(({ flag }) => [flag, equalsCode(flags[flag], 1)]),
    );
  }

  /**
   * Turns a channel on or off. Its switch changes after the back end has confirmed the new state. If nobody would
   * receive the notices, opens the screen where the user can add a receiver.
   */
  private updateNoticSwitch(channel: NoticeChannel, on: boolean): Promise<void> {
    return this.screen.runWithOverlay(async isStillWaiting => {
      const answer = await this.screen.requestOrShowError(noticeEndpoints.updateNoticSwitch, {
        type: channel.switchType,
        value: on ? '1' : '0',
        deviceBusinaessId: this.screen.params.sheBeiBusinessId,
      });
      if (!answer) return;
      this.screen.toast(answer.successMsg?.[0]);
      await this.getDeviceInfo();
      if (!on) return;
      const lacksReceivers = await this.lacksReceivers(channel);
      // The user may have closed the overlay meanwhile.
      if (lacksReceivers && isStillWaiting()) this.openReceivers(channel);
    });
  }

  /** Loads the receivers of a channel. Resolves to whether there are none. */
  private async lacksReceivers({ receiversType: type }: NoticeChannel): Promise<boolean> {
    // Notices in WeChat also reach the device's owner, who isn't in the list.
    if (type === noticeChannels.wechat.receiversType) return false;
    const deviceBusinessId = this.screen.params.sheBeiBusinessId;
    const receivers: unknown = await this.screen.sendRequest(queryPropertiesList, { deviceBusinessId, type });
    return Array.isArray(receivers) && !receivers.length;
  }

  /**
   * `on` is the reported state of the switch for all notices, and `onSwitch` must send its new state to the device.
   * `showsChannels` says whether the switches of the channels are shown. Place these rows at the end of the page,
   * because the channels appear and disappear, which would move the rows below.
   */
  createRows(on: boolean | undefined, onSwitch: (on: boolean) => void, showsChannels = on): SettingsRows {
    if (!this.canConfigure) return [];
    const notice = createToggleRow('notice', '通知', on, onSwitch);
    // The back end offers the channels only to users with a phone number from mainland China.
    if (!globals.curUserPhone.startsWith('+86')) return [createGap('notices'), notice];
    const onPress = () => this.openNoticeScreen('SheBeiCaoZuoNoticeItemsIndexScreen', '1');
    return [
      createGap('notices'),
      { ...notice, iconButton: { label: t('通知项维护'), icon: 'settings', onPress } },
      ...(showsChannels ? channelsInRowOrder.map(channel => this.createChannelRow(channel)) : []),
    ];
  }

  private createChannelRow(channel: NoticeChannel): ToggleRow {
    const { flag, texts, icon } = channel;
    const onSwitch = (on: boolean) => void this.updateNoticSwitch(channel, on);
    const row = createToggleRow(flag, texts.settingsRow, this.state.deviceInfo[flag], onSwitch);
    return { ...row, icon, iconButton: this.createReceiversButton(channel) };
  }

  createReceiversButton(channel: NoticeChannel): ToggleRow['iconButton'] {
    return { label: t(channel.texts.receiversTitle), icon: 'users', onPress: () => this.openReceivers(channel) };
  }

  private openReceivers({ receiversType }: NoticeChannel) {
    this.openNoticeScreen('SheBeiCaoZuoDianHuaGaoJingIndexScreen', receiversType);
  }

  private openNoticeScreen(
    route: 'SheBeiCaoZuoNoticeItemsIndexScreen' | 'SheBeiCaoZuoDianHuaGaoJingIndexScreen',
    type: string,
  ) {
    const { sheBeiBusinessId, title, productBusinessId } = this.screen.params;
    this.screen.navigation.navigate(route, { sheBeiBusinessId, title, type, productBusinessId });
  }
}
