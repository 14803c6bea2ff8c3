/** The clock's settings page: its name and firmware, its display, and when its screen rests. */
import { reaction } from 'mobx';

import { Screen, observableState } from '../../../navigation/Screen';
import { twoDigits } from '../../../shell/dates';
import { keepChinese, t, type TextKey } from '../../../shell/i18n';
import { deviceOf } from '../../kit/binding/deviceOf';
import { DeviceBinding } from '../../kit/binding/DeviceBinding';
import { failureText, isUpToDate } from '../../kit/firmware/firmware';
import { wifiModuleFirmware, Upgrade } from '../../kit/firmware/Upgrade';
import { PendingConfirmation } from '../../kit/link/PendingConfirmation';
import { itemAt, isCode, textOf } from '../../kit/readings/readings';
import { optionsRow, type SettingsRows, section, toggleRow, type ValueRow } from '../../kit/settings/rows';
import type { DeviceParams } from '../../record';
import { ClockLink } from '../ClockLink';
import { numberAt } from '../listItems';

/** Each under the method that sets it; nothing for what the report lacks. */
const parseSysInfo = (param: unknown) => ({
  langue: numberAt(param, 0),
  sw_24h: numberAt(param, 1),
  tm_unit: numberAt(param, 2),
  sw_sound: numberAt(param, 3),
  bl: numberAt(param, 4),
  app: numberAt(param, 5),
  sw_sleep: numberAt(itemAt(param, 6), 0),
  start_sleep: numberAt(itemAt(param, 6), 1),
  stop_sleep: numberAt(itemAt(param, 6), 2),
});
type Setting = keyof ReturnType<typeof parseSysInfo>;

const startupAppList: TextKey[] = [
  'WEATHER菜单',
  'WEATHER实时天气',
  'WEATHER室内温湿度',
  'WEATHER频谱界面',
  'WEATHER相册',
  'WEATHER番茄时钟',
  'WEATHER时钟',
];
const languages = [keepChinese('中文'), 'English'];
const hourChoices = (first: number, last: number) =>
  Array.from({ length: last - first + 1 }, (_, n) => `${twoDigits(first + n)}:00`);

export class ClockSettings extends Screen<DeviceParams> {
  readonly device = deviceOf(this);
  readonly state = observableState({ data: parseSysInfo(undefined), guJianVersion: '' });
  readonly binding = new DeviceBinding(this, this.device, { alertsOnFailure: { rename: true } });
  readonly upgrade = new Upgrade(this, wifiModuleFirmware(this));

  readonly link: ClockLink = new ClockLink(this, this.device.macAddress, {
    subscriptions: { returnisonline: 0, returnupdate: 0, PROWT: 1, ClientProducerToServer: 0 },
    sendQueries: () => this.link.query('sysinfo'),
    needsData: () => this.state.data.langue === undefined,
    onAnyMessage: () => this.link.busy.hide(),
    reportHandlers: {
      sysinfo: ({ param }) => {
        if (!Array.isArray(param)) return;
        this.pendingSetting.markConfirmed();
        this.state.data = parseSysInfo(param);
      },
    },
    otherTopicHandlers: {
      returnisonline: ({ isOnLine, version }) =>
        isOnLine === true && (this.state.guJianVersion = textOf(version) ?? ''),
      returnupdate: ({ update }) => this.onUpgradeResult(update),
    },
  });

  private readonly pendingSetting = new PendingConfirmation(this, () => this.link.query('sysinfo'));

  protected override onOpen() {
    this.showOverlay();
    this.link.open();
    const isUnderWay = () => this.upgrade.state.isUnderWay;
    this.addCleanup(reaction(isUnderWay, isRunning => isRunning || this.link.busy.hide()));
  }

  /** Falls without a word, and not while the clock upgrades. */
  private showOverlay() {
    this.link.busy.showWithoutTimeout();
    this.timeout(10_000, () => this.upgrade.state.isUnderWay || this.link.busy.hide());
  }

  private sendSetting(setting: Setting, value: number) {
    this.link.deviceLink.command(() => {
      this.showOverlay();
      this.pendingSetting.markSent();
      this.link.publishValue(setting, value);
    });
  }

  private guJianShengJi() {
    if (this.device.guJianDownLoadUrl) this.showOverlay();
    this.upgrade.request(this.link.deviceLink, this.device, { retry: () => this.guJianShengJi() });
  }

  /** A clock calls success 0. The display of a supply is upgraded with the supply's module, which has its own word for it. */
  private onUpgradeResult(update: unknown) {
    const isClock = this.device.controllerURL === 'SheBeiCaoZuoIndexWeatherScreen';
    if (isClock && !isCode(update, 0)) this.upgrade.finish('failed', failureText(update));
    else this.upgrade.applyResult(isCode(update, 0) ? 2 : update);
  }

  get rows(): SettingsRows {
    const { data } = this.state;
    const { nickName: name, state: dialogs } = this.binding;
    return [
      section('DIANYUAN产品信息'),
      {
        kind: 'value',
        id: 'name',
        label: t('SC1000341'),
        value: name,
        icon: 'edit',
        onPress: () => (dialogs.isShowUpdateName = true),
      },
      { kind: 'value', id: 'model', label: t('WEATHER型号'), value: 'Weather' },
      this.firmwareRow(),
      section('WEATHER系统设置'),
      this.listRow('langue', 'WEATHER语言', languages, data.langue && Number(data.langue === 1)),
      this.twoOptionsRow('sw_24h', 'SC1000342', ['12H', '24H']),
      this.twoOptionsRow('tm_unit', 'WENDURIZHI温度', ['℃', '℉']),
      this.switchRow('sw_sound', 'WEATHER声音提醒'),
      {
        kind: 'slider',
        id: 'bl',
        label: t('DIANYUAN背光'),
        value: data.bl ?? 0,
        text: String(data.bl ?? '--'),
        formatValue: String,
        maximumValue: 90,
        onValueChange: bl => (this.state.data = { ...this.state.data, bl }),
        onSlidingComplete: bl => this.sendSetting('bl', bl),
      },
      this.listRow(
        'app',
        'WEATHER开机APP',
        startupAppList.map(key => t(key)),
      ),
      section('WEATHER自动息屏'),
      this.switchRow('sw_sleep', 'SHOUSHI开关'),
      this.listRow('start_sleep', 'WEATHER开启时间', hourChoices(13, 23)),
      this.listRow('stop_sleep', 'WEATHER退出时间', hourChoices(0, 12)),
    ];
  }

  private firmwareRow(): ValueRow {
    const [current, latest] = [this.state.guJianVersion, this.device.guJianBanBen];
    const commonProps = { kind: 'value', id: 'firmware', label: t('SC1000156') } as const;
    if (isUpToDate(current, latest)) return { ...commonProps, value: current || '--' };
    if (this.upgrade.state.isUnderWay) return { ...commonProps, value: t('SC1000160') };
    // No question comes before this upgrade, so a tap beside the icon does not start it.
    const iconButton = { label: t('SC1000159'), icon: 'upgrade', onPress: () => this.guJianShengJi() } as const;
    return { ...commonProps, value: latest, isHighlighted: true, iconButton };
  }

  private switchRow(setting: Setting, label: TextKey): SettingsRows[number] {
    const reportedValue = this.state.data[setting];
    const isOn = reportedValue === undefined ? undefined : reportedValue === 1;
    return toggleRow(setting, label, isOn, on => this.sendSetting(setting, Number(on)));
  }

  /** The clock knows each choice by its place, here and in a list. */
  private twoOptionsRow(setting: Setting, label: TextKey, texts: string[]): SettingsRows[number] {
    const selected = this.state.data[setting];
    if (selected !== undefined && !texts[selected]) return { kind: 'value', id: setting, label: t(label), value: '--' };
    const options = texts.map((text, value) => ({ label: text, value }));
    return optionsRow(setting, label, options, selected, value => this.sendSetting(setting, value));
  }

  private listRow(
    setting: Setting,
    label: TextKey,
    texts: string[],
    selected = this.state.data[setting],
  ): SettingsRows[number] {
    return {
      kind: 'list',
      id: setting,
      label: t(label),
      value: texts[selected ?? -1] ?? '--',
      choices: texts.map((text, value) => ({ label: text, value })),
      selected,
      onChoice: value => this.sendSetting(setting, Number(value)),
    };
  }
}
