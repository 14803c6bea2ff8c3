/** The settings page of a multi-channel controller: what belongs to the whole device, and the names of its channels. */
import { runInAction } from 'mobx';

import { Screen, observableState } from '../../../navigation/Screen';
import { clamp } from '../../../shell/clamp';
import { emit } from '../../../shell/events';
import { keepChinese, joinTexts, t, type TextKey } from '../../../shell/i18n';
import { renameDevice } from '../../kit/binding/deviceCalls';
import { applyReport, setOptimistically } from '../../kit/link/setOptimistically';
import { numberOf } from '../../kit/readings/numberOf';
import { shareRow } from '../../kit/settings/links';
import type { SettingsParams } from '../../kit/settings/params';
import { ProductInfo, thermostatProduct } from '../../kit/settings/ProductInfo';
import { gap, linkRow, type SettingsRows, section, type SliderRow, type ValueRow } from '../../kit/settings/rows';
import { SettingsLink } from '../../kit/settings/SettingsLink';
import { localizedCityName, cityRow, timezoneRow } from '../../kit/settings/zoneAndCity';
import type { DeviceRecord } from '../../record';

export interface MultiChannelSettingsParams extends SettingsParams {
  /** The watched records of the screen below, which writes every new name into them. */
  sheBeiValueChilds: DeviceRecord[];
}

type DisplaySetting = 'light_lv' | 'sleep';
const maxLevel = 8;
const toLevel = (value: unknown) => clamp(numberOf(value) || 0, 0, maxLevel);

export class MultiChannelSettings extends Screen<MultiChannelSettingsParams> {
  private readonly channels = this.params.sheBeiValueChilds ?? [];
  readonly state = observableState({
    zone: NaN,
    cityName: '--',
    /** Minutes until the display goes off, as reported. */
    xiuMianShiJian: NaN,
    /** The channel whose name is being edited, and what is typed. */
    nowUpdateTongDao: undefined as DeviceRecord | undefined,
    nowUpdateSheBeiNickName: '',
  });
  /** Where the sliders stand: as they were left, until the device has told that or nothing at all. */
  private readonly sliderValues = observableState({ light_lv: 0, sleep: 0 });
  readonly info = new ProductInfo(this, thermostatProduct);
  readonly link: SettingsLink = new SettingsLink(this, this.info, {
    requestSettings: () => {
      this.link.module.queryState();
      this.link.publishCommand('find', '');
      this.link.publishCommand('setting', '');
    },
    needsData: () => Number.isNaN(this.state.zone),
    onReport: (param, method) => runInAction(() => this.onReport(param, method)),
    withoutTimeoutToast: true,
  });

  protected override onOpen() {
    this.link.open();
    void this.info.getChanPinXingHao();
  }

  protected override onClose() {
    emit('refDuoLuGaiLanParam');
  }

  private onReport(param: unknown[], method: unknown) {
    this.info.applyFirmwareCode(param[25]);
    if (method !== 'setting') return;
    const [city, zone, , , , backlight, minutes] = param;
    const cityName = localizedCityName(city) ?? this.state.cityName;
    Object.assign(this.state, { cityName, zone: numberOf(zone), xiuMianShiJian: numberOf(minutes) });
    applyReport(this.sliderValues, { light_lv: toLevel(backlight), sleep: toLevel(minutes) });
  }

  async xiuGaiTongDaoNickName(): Promise<void> {
    const { nowUpdateTongDao: channel, nowUpdateSheBeiNickName: nickName } = this.state;
    if (!channel) return;
    this.state.nowUpdateTongDao = undefined;
    await renameDevice(this, channel.businessId, nickName, true);
  }

  get rows(): SettingsRows {
    const { info, state, link } = this;
    const { macAddress, sheBeiBusinessId } = this.params;
    const unknownText = Number.isFinite(state.xiuMianShiJian) ? undefined : '--';
    return [
      section('DIANYUAN产品信息'),
      info.nameRow(),
      ...this.channels.map((channel, ch) => this.channelRow(channel, ch + 1)),
      linkRow('channels', 'DUOLU通道设置', () =>
        this.navigation.navigate('SheBeiCaoZuoIndexDuoLuTongDaoCaoZuoScreen', { macAddress, sheBeiBusinessId }),
      ),
      info.wifiWarningRow(),
      link.upgrades.wifiRow(),
      info.modelRow(),
      link.upgrades.firmwareRow(),
      gap('display'),
      this.sliderRow('light_lv', '背光', unknownText),
      this.sliderRow('sleep', '熄屏时间', unknownText ?? `${state.xiuMianShiJian}${keepChinese('分钟')}`),
      gap('sharing'),
      shareRow(this),
      section('天气时区'),
      timezoneRow(state.zone, index => link.wenDuSheBeiSet('utc', index)),
      cityRow(this, state.cityName),
    ];
  }

  private channelRow(channel: DeviceRecord, number: number): ValueRow {
    const onPress = () => {
      this.state.nowUpdateSheBeiNickName = channel.nickName;
      this.state.nowUpdateTongDao = channel;
    };
    const label = joinTexts(t('DUOLU通道'), number);
    return { kind: 'value', id: `name-${number}`, label, value: channel.nickName, icon: 'edit', onPress };
  }

  private sliderRow(method: DisplaySetting, label: TextKey, text?: string): SliderRow {
    const onSlidingComplete = (level: number) =>
      setOptimistically(this, this.sliderValues, method, level, () => this.link.publishCommand(method, level));
    const commonProps = { id: method, label: t(label), text, textWidth: 52 };
    return {
      ...commonProps,
      kind: 'slider',
      value: this.sliderValues[method],
      maximumValue: maxLevel,
      onSlidingComplete,
    };
  }
}
