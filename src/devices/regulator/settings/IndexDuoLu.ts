/** The settings page of a multi-channel controller: what belongs to the whole device, and the names of its channels. */
import { runInAction } from 'mobx';

import { Screen, watched } from '../../../navigation/Screen';
import { clamp } from '../../../shell/clamp';
import { emit } from '../../../shell/events';
import { chinese, joined, t, type TextKey } from '../../../shell/i18n';
import { renameDevice } from '../../kit/binding/calls';
import { takeIn, turn } from '../../kit/line/turn';
import { numberOf } from '../../kit/readings/numberOf';
import { shareRow } from '../../kit/settings/links';
import type { SettingsParams } from '../../kit/settings/params';
import { ProductInfo, thermostatProduct } from '../../kit/settings/ProductInfo';
import { gap, linkRow, type Rows, section, type SliderRow, type ValueRow } from '../../kit/settings/rows';
import { SettingsLine } from '../../kit/settings/SettingsLine';
import { cityNameOf, cityRow, timezoneRow } from '../../kit/settings/zoneAndCity';
import type { DeviceRecord } from '../../record';

export interface MultiChannelSettingsParams extends SettingsParams {
  /** The watched records of the screen below, which writes every new name into them. */
  sheBeiValueChilds: DeviceRecord[];
}

type DisplaySetting = 'light_lv' | 'sleep';
const highestLevel = 8;
const levelOf = (value: unknown) => clamp(numberOf(value) || 0, 0, highestLevel);

export class IndexDuoLu extends Screen<MultiChannelSettingsParams> {
  private readonly channels = this.params.sheBeiValueChilds ?? [];
  readonly state = watched({
    zone: NaN,
    cityName: '--',
    /** Minutes until the display goes off, as reported. */
    xiuMianShiJian: NaN,
    /** The channel whose name is being edited, and what is typed. */
    nowUpdateTongDao: undefined as DeviceRecord | undefined,
    nowUpdateSheBeiNickName: '',
  });
  /** Where the sliders stand: as they were left, until the device has told that or nothing at all. */
  private readonly thumbs = watched({ light_lv: 0, sleep: 0 });
  readonly info = new ProductInfo(this, thermostatProduct);
  readonly line: SettingsLine = new SettingsLine(this, this.info, {
    ask: () => {
      this.line.module.read();
      this.line.tell('find', '');
      this.line.tell('setting', '');
    },
    lacks: () => Number.isNaN(this.state.zone),
    reported: (param, method) => runInAction(() => this.reported(param, method)),
    silent: true,
  });

  protected override open() {
    this.line.open();
    void this.info.getChanPinXingHao();
  }

  protected override close() {
    emit('refDuoLuGaiLanParam');
  }

  private reported(param: unknown[], method: unknown) {
    this.info.firmwareReported(param[25]);
    if (method !== 'setting') return;
    const [city, zone, , , , backlight, minutes] = param;
    const cityName = cityNameOf(city) ?? this.state.cityName;
    Object.assign(this.state, { cityName, zone: numberOf(zone), xiuMianShiJian: numberOf(minutes) });
    takeIn(this.thumbs, { light_lv: levelOf(backlight), sleep: levelOf(minutes) });
  }

  async xiuGaiTongDaoNickName(): Promise<void> {
    const { nowUpdateTongDao: channel, nowUpdateSheBeiNickName: nickName } = this.state;
    if (!channel) return;
    this.state.nowUpdateTongDao = undefined;
    await renameDevice(this, channel.businessId, nickName, true);
  }

  get rows(): Rows {
    const { info, state, line } = this;
    const { macAddress, sheBeiBusinessId } = this.params;
    const unknown = Number.isFinite(state.xiuMianShiJian) ? undefined : '--';
    return [
      section('DIANYUAN产品信息'),
      info.nameRow(),
      ...this.channels.map((channel, ch) => this.channelRow(channel, ch + 1)),
      linkRow('channels', 'DUOLU通道设置', () =>
        this.place.navigate('SheBeiCaoZuoIndexDuoLuTongDaoCaoZuoScreen', { macAddress, sheBeiBusinessId }),
      ),
      info.wifiWarning(),
      line.upgrades.wifiRow(),
      info.modelRow(),
      line.upgrades.firmwareRow(),
      gap('display'),
      this.sliderRow('light_lv', '背光', unknown),
      this.sliderRow('sleep', '熄屏时间', unknown ?? `${state.xiuMianShiJian}${chinese('分钟')}`),
      gap('sharing'),
      shareRow(this),
      section('天气时区'),
      timezoneRow(state.zone, index => line.wenDuSheBeiSet('utc', index)),
      cityRow(this, state.cityName),
    ];
  }

  private channelRow(channel: DeviceRecord, number: number): ValueRow {
    const onPress = () => {
      this.state.nowUpdateSheBeiNickName = channel.nickName;
      this.state.nowUpdateTongDao = channel;
    };
    const label = joined(t('DUOLU通道'), number);
    return { kind: 'value', id: `name-${number}`, label, value: channel.nickName, picture: 'edit', onPress };
  }

  private sliderRow(method: DisplaySetting, label: TextKey, text?: string): SliderRow {
    const onSlidingComplete = (level: number) =>
      turn(this, this.thumbs, method, level, () => this.line.tell(method, level));
    const look = { id: method, label: t(label), text, textWidth: 52 };
    return { ...look, kind: 'slider', value: this.thumbs[method], maximumValue: highestLevel, onSlidingComplete };
  }
}
