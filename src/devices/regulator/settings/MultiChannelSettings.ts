/** The settings page of a multi-channel controller. It also changes the names of the channels. */
import { runInAction } from 'mobx';

import { Screen, observableState } from '../../../navigation/Screen';
import { clamp } from '../../../shell/clamp';
import { emit } from '../../../shell/events';
import { keepChinese, joinTexts, t, type TextKey } from '../../../shell/i18n';
import { renameDevice } from '../../kit/binding/deviceRequests';
import { applyReport, setOptimistically } from '../../kit/link/setOptimistically';
import { parseNumber } from '../../kit/readings/parseNumber';
import { createShareRow } from '../../kit/settings/linkRows';
import type { SettingsParams } from '../../kit/settings/params';
import { ProductInfo, thermostatProductOptions } from '../../kit/settings/ProductInfo';
import {
  createGap,
  createLinkRow,
  type SettingsRows,
  createSection,
  type SliderRow,
  type ValueRow,
} from '../../kit/settings/rows';
import { SettingsLink } from '../../kit/settings/SettingsLink';
import { getLocalizedCityName, createCityRow, createTimezoneRow } from '../../kit/settings/timezoneAndCityRows';
import type { DeviceRecord } from '../../record';

export interface MultiChannelSettingsParams extends SettingsParams {
  /** The records of the channels. The controller's screen updates the names in these objects. */
  sheBeiValueChilds: DeviceRecord[];
}

/** The position at which a report may have the product's firmware code. */
const firmwarePosition = 25;

/** The brightness of the backlight, and the time until the display goes off. */
type DisplaySetting = 'light_lv' | 'sleep';
/** The highest value of both sliders. */
const maxLevel = 8;
const clampLevel = (value: unknown) => clamp(parseNumber(value) || 0, 0, maxLevel);

export class MultiChannelSettings extends Screen<MultiChannelSettingsParams> {
  private readonly channels = this.params.sheBeiValueChilds ?? [];
  readonly state = observableState({
    /** The index of the time zone. */
    zone: NaN,
    cityName: '--',
    /** The time until the display goes off, in minutes. */
    xiuMianShiJian: NaN,
    /** The channel that the user is renaming. `undefined` while the dialog is closed. */
    nowUpdateTongDao: undefined as DeviceRecord | undefined,
    /** The name that the user has typed for the channel. */
    nowUpdateSheBeiNickName: '',
  });
  /** The positions of the sliders. They change before the device confirms them. */
  private readonly sliderValues = observableState({ light_lv: 0, sleep: 0 });
  readonly info = new ProductInfo(this, { ...thermostatProductOptions, hidesUnknownFirmware: true });
  readonly link: SettingsLink = new SettingsLink(this, this.info, {
    requestSettings: () => {
      this.link.module.queryState();
      this.link.publishCommand('find', '');
      this.link.publishCommand('setting', '');
    },
    needsData: () => Number.isNaN(this.state.zone),
    onReport: (param, method) => runInAction(() => this.onReport(param, method)),
  });

  protected override onOpen() {
    this.link.open();
    void this.info.getChanPinXingHao();
  }

  protected override onClose() {
    emit('refDuoLuGaiLanParam');
  }

  private onReport(param: unknown[], method: unknown) {
    this.info.applyFirmwareCode(param[firmwarePosition]);
    if (method !== 'setting') return;
    const [city, zone, , , , backlight, minutes] = param;
    const cityName = getLocalizedCityName(city) ?? this.state.cityName;
    Object.assign(this.state, { cityName, zone: parseNumber(zone), xiuMianShiJian: parseNumber(minutes) });
    applyReport(this.sliderValues, { light_lv: clampLevel(backlight), sleep: clampLevel(minutes) });
  }

  /** Renames the channel. The dialog stays open until the back end has accepted the name. */
  async xiuGaiTongDaoNickName(): Promise<void> {
    const { state } = this;
    const { nowUpdateTongDao: channel, nowUpdateSheBeiNickName: nickName } = state;
    if (!channel) return;
    const isAccepted = await renameDevice(this, channel.businessId, nickName, { networkErrorAlert: true });
    // Meanwhile, the user may have opened the dialog for another name.
    const isSameEntry = state.nowUpdateTongDao === channel && state.nowUpdateSheBeiNickName === nickName;
    if (isAccepted && isSameEntry) state.nowUpdateTongDao = undefined;
  }

  get rows(): SettingsRows {
    const { info, state, link } = this;
    const { macAddress, sheBeiBusinessId } = this.params;
    const hasReported = Number.isFinite(state.xiuMianShiJian);
    return [
      createSection('DIANYUAN产品信息'),
      info.createNameRow(),
      ...this.channels.map((channel, channelIndex) => this.createChannelRow(channel, channelIndex + 1)),
      createLinkRow('channels', 'DUOLU通道设置', () =>
        this.navigation.navigate('SheBeiCaoZuoIndexDuoLuTongDaoCaoZuoScreen', { macAddress, sheBeiBusinessId }),
      ),
      info.createWifiWarningRow(),
      link.upgrades.createWifiFirmwareRow(),
      info.createModelRow(),
      link.upgrades.createProductFirmwareRow(),
      createGap('display'),
      this.createSliderRow('light_lv', '背光', hasReported ? undefined : '--'),
      this.createSliderRow('sleep', '熄屏时间', hasReported ? `${state.xiuMianShiJian}${keepChinese('分钟')}` : '--'),
      createGap('sharing'),
      createShareRow(this),
      createSection('天气时区'),
      createTimezoneRow(state.zone, index => link.wenDuSheBeiSet('utc', index)),
      createCityRow(this, state.cityName),
    ];
  }

  private createChannelRow(channel: DeviceRecord, number: number): ValueRow {
    const onPress = () => {
      this.state.nowUpdateSheBeiNickName = channel.nickName;
      this.state.nowUpdateTongDao = channel;
    };
    const label = joinTexts(t('DUOLU通道'), number);
    return { kind: 'value', id: `name-${number}`, label, value: channel.nickName, icon: 'edit', onPress };
  }

  private createSliderRow(method: DisplaySetting, label: TextKey, text?: string): SliderRow {
    const onSlidingComplete = (level: number) =>
      setOptimistically(this, this.sliderValues, method, level, () => this.link.publishCommand(method, level));
    return {
      kind: 'slider',
      id: method,
      label: t(label),
      text,
      textWidth: 52,
      value: this.sliderValues[method],
      maximumValue: maxLevel,
      onSlidingComplete,
    };
  }
}
