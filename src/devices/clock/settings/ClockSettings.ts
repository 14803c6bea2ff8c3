/** The clock's settings page: its name and firmware, its display, and when its screen rests. */
import { reaction } from 'mobx';

import { Screen, watched } from '../../../navigation/Screen';
import { twoDigits } from '../../../shell/dates';
import { chinese, t, type TextKey } from '../../../shell/i18n';
import { deviceOf } from '../../kit/binding/deviceOf';
import { DeviceBinding } from '../../kit/binding/DeviceBinding';
import { failureText, isUpToDate } from '../../kit/firmware/firmware';
import { moduleOf, Upgrade } from '../../kit/firmware/Upgrade';
import { Unconfirmed } from '../../kit/line/Unconfirmed';
import { at, is, textOf } from '../../kit/readings/readings';
import { optionsRow, type Rows, section, toggleRow, type ValueRow } from '../../kit/settings/rows';
import type { DeviceParams } from '../../record';
import { ClockLine } from '../ClockLine';
import { numberAt } from '../lists';

/** Each under the method that sets it; nothing for what the report lacks. */
const sysInfoOf = (param: unknown) => ({
  langue: numberAt(param, 0),
  sw_24h: numberAt(param, 1),
  tm_unit: numberAt(param, 2),
  sw_sound: numberAt(param, 3),
  bl: numberAt(param, 4),
  app: numberAt(param, 5),
  sw_sleep: numberAt(at(param, 6), 0),
  start_sleep: numberAt(at(param, 6), 1),
  stop_sleep: numberAt(at(param, 6), 2),
});
type Setting = keyof ReturnType<typeof sysInfoOf>;

const startupAppList: TextKey[] = [
  'WEATHER菜单',
  'WEATHER实时天气',
  'WEATHER室内温湿度',
  'WEATHER频谱界面',
  'WEATHER相册',
  'WEATHER番茄时钟',
  'WEATHER时钟',
];
const languages = [chinese('中文'), 'English'];
const hours = (first: number, last: number) =>
  Array.from({ length: last - first + 1 }, (_, n) => `${twoDigits(first + n)}:00`);

export class ClockSettings extends Screen<DeviceParams> {
  readonly device = deviceOf(this);
  readonly state = watched({ data: sysInfoOf(undefined), guJianVersion: '' });
  readonly binding = new DeviceBinding(this, this.device, { alerts: { rename: true } });
  readonly upgrade = new Upgrade(this, moduleOf(this));

  readonly line: ClockLine = new ClockLine(this, this.device.macAddress, {
    subscribes: { returnisonline: 0, returnupdate: 0, PROWT: 1, ClientProducerToServer: 0 },
    asks: () => this.line.ask('sysinfo'),
    lacks: () => this.state.data.langue === undefined,
    anyMessage: () => this.line.busy.answered(),
    reports: {
      sysinfo: ({ param }) => {
        if (!Array.isArray(param)) return;
        this.newSetting.told();
        this.state.data = sysInfoOf(param);
      },
    },
    otherTopics: {
      returnisonline: ({ isOnLine, version }) =>
        isOnLine === true && (this.state.guJianVersion = textOf(version) ?? ''),
      returnupdate: ({ update }) => this.upgradeEnded(update),
    },
  });

  private readonly newSetting = new Unconfirmed(this, () => this.line.ask('sysinfo'));

  protected override open() {
    this.cover();
    this.line.open();
    const isUnderWay = () => this.upgrade.state.isUnderWay;
    this.own(reaction(isUnderWay, begins => begins || this.line.busy.answered()));
  }

  /** Falls without a word, and not while the clock upgrades. */
  private cover() {
    this.line.busy.hold();
    this.limit(10_000, () => this.upgrade.state.isUnderWay || this.line.busy.answered());
  }

  private set(setting: Setting, value: number) {
    this.line.link.command(() => {
      this.cover();
      this.newSetting.changed();
      this.line.set(setting, value);
    });
  }

  private guJianShengJi() {
    if (this.device.guJianDownLoadUrl) this.cover();
    this.upgrade.request(this.line.link, this.device, { again: () => this.guJianShengJi() });
  }

  /** A clock calls success 0. The display of a supply is upgraded with the supply's module, which has its own word for it. */
  private upgradeEnded(update: unknown) {
    const isClock = this.device.controllerURL === 'SheBeiCaoZuoIndexWeatherScreen';
    if (isClock && !is(update, 0)) this.upgrade.end('failed', failureText(update));
    else this.upgrade.result(is(update, 0) ? 2 : update);
  }

  get rows(): Rows {
    const { data } = this.state;
    const { nickName: name, state: dialogs } = this.binding;
    return [
      section('DIANYUAN产品信息'),
      {
        kind: 'value',
        id: 'name',
        label: t('SC1000341'),
        value: name,
        picture: 'edit',
        onPress: () => (dialogs.isShowUpdateName = true),
      },
      { kind: 'value', id: 'model', label: t('WEATHER型号'), value: 'Weather' },
      this.firmwareRow(),
      section('WEATHER系统设置'),
      this.list('langue', 'WEATHER语言', languages, data.langue && Number(data.langue === 1)),
      this.pair('sw_24h', 'SC1000342', ['12H', '24H']),
      this.pair('tm_unit', 'WENDURIZHI温度', ['℃', '℉']),
      this.toggle('sw_sound', 'WEATHER声音提醒'),
      {
        kind: 'slider',
        id: 'bl',
        label: t('DIANYUAN背光'),
        value: data.bl ?? 0,
        text: String(data.bl ?? '--'),
        textOf: String,
        maximumValue: 90,
        onValueChange: bl => (this.state.data = { ...this.state.data, bl }),
        onSlidingComplete: bl => this.set('bl', bl),
      },
      this.list(
        'app',
        'WEATHER开机APP',
        startupAppList.map(key => t(key)),
      ),
      section('WEATHER自动息屏'),
      this.toggle('sw_sleep', 'SHOUSHI开关'),
      this.list('start_sleep', 'WEATHER开启时间', hours(13, 23)),
      this.list('stop_sleep', 'WEATHER退出时间', hours(0, 12)),
    ];
  }

  private firmwareRow(): ValueRow {
    const [current, latest] = [this.state.guJianVersion, this.device.guJianBanBen];
    const row = { kind: 'value', id: 'firmware', label: t('SC1000156') } as const;
    if (isUpToDate(current, latest)) return { ...row, value: current || '--' };
    if (this.upgrade.state.isUnderWay) return { ...row, value: t('SC1000160') };
    // No question comes before this upgrade, so a tap beside the icon does not start it.
    const icon = { label: t('SC1000159'), picture: 'upgrade', onPress: () => this.guJianShengJi() } as const;
    return { ...row, value: latest, offer: true, icon };
  }

  private toggle(setting: Setting, label: TextKey): Rows[number] {
    const told = this.state.data[setting];
    const isOn = told === undefined ? undefined : told === 1;
    return toggleRow(setting, label, isOn, on => this.set(setting, Number(on)));
  }

  /** The clock knows each choice by its place, here and in a list. */
  private pair(setting: Setting, label: TextKey, texts: string[]): Rows[number] {
    const marked = this.state.data[setting];
    if (marked !== undefined && !texts[marked]) return { kind: 'value', id: setting, label: t(label), value: '--' };
    const options = texts.map((text, value) => ({ label: text, value }));
    return optionsRow(setting, label, options, marked, value => this.set(setting, value));
  }

  private list(setting: Setting, label: TextKey, texts: string[], marked = this.state.data[setting]): Rows[number] {
    return {
      kind: 'list',
      id: setting,
      label: t(label),
      value: texts[marked ?? -1] ?? '--',
      choices: texts.map((text, value) => ({ label: text, value })),
      marked,
      onChoice: value => this.set(setting, Number(value)),
    };
  }
}
