/** The clock's settings page: name, firmware, display, and when the clock turns its screen off. */
import { reaction } from 'mobx';

import { Screen, observableState } from '../../../navigation/Screen';
import { twoDigits } from '../../../shell/dates';
import { keepChinese, t, type TextKey } from '../../../shell/i18n';
import { deviceFromParams } from '../../kit/binding/deviceFromParams';
import { DeviceBinding } from '../../kit/binding/DeviceBinding';
import { upgradeFailureText, isUpToDate, upgradeSuccessCode } from '../../kit/firmware/firmware';
import { wifiModuleFirmware, Upgrade } from '../../kit/firmware/Upgrade';
import { PendingConfirmation } from '../../kit/link/PendingConfirmation';
import { itemAt, equalsCode, parseShortText } from '../../kit/readings/readings';
import {
  createOptionsRow,
  type SettingsRows,
  createSection,
  createToggleRow,
  type ValueRow,
} from '../../kit/settings/rows';
import type { DeviceParams } from '../../record';
import { ClockLink } from '../ClockLink';
import { numberAt } from '../listItems';

/**
 * Parses the clock's settings. Each value has the name of the method that changes it, and is `undefined` if the report
 * lacks it. `start_sleep` counts the hours from 13:00, `stop_sleep` from 0:00.
 */
const parseSysInfo = (param: unknown) => ({
  langue: numberAt(param, 0),
  sw_24h: numberAt(param, 1),
  /** Unit of temperatures. */
  tm_unit: numberAt(param, 2),
  sw_sound: numberAt(param, 3),
  /** Level of the backlight. */
  bl: numberAt(param, 4),
  /** The app that the clock opens when it starts, as a position in `startupAppList`. */
  app: numberAt(param, 5),
  /** Whether the clock turns its screen off between `start_sleep` and `stop_sleep`. */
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
const createHourChoices = (first: number, last: number) =>
  Array.from({ length: last - first + 1 }, (_, n) => `${twoDigits(first + n)}:00`);

export class ClockSettings extends Screen<DeviceParams> {
  readonly device = deviceFromParams(this);
  readonly state = observableState({
    data: parseSysInfo(undefined),
    /** The firmware version that the clock reports. */
    guJianVersion: '',
  });
  readonly binding = new DeviceBinding(this, this.device, { networkErrorAlerts: { rename: true } });
  readonly upgrade = new Upgrade(this, wifiModuleFirmware(this));

  readonly link: ClockLink = new ClockLink(this, this.device.macAddress, {
    subscriptions: { returnisonline: 0, returnupdate: 0, PROWT: 1, ClientProducerToServer: 0 },
    sendInitialQueries: () => this.link.sendQueries('sysinfo'),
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
      returnisonline: ({ isOnLine, version }) => {
        if (isOnLine === true) this.state.guJianVersion = parseShortText(version) ?? '';
      },
      returnupdate: ({ update }) => this.onUpgradeResult(update),
    },
  });

  private readonly pendingSetting = new PendingConfirmation(this, () => this.link.sendQueries('sysinfo'));

  protected override onOpen() {
    this.showOverlay();
    this.link.open();
    const hideAfterUpgrade = (isInProgress: boolean) => {
      if (!isInProgress) this.link.busy.hide();
    };
    this.addCleanup(reaction(() => this.upgrade.state.isInProgress, hideAfterUpgrade));
  }

  /** Shows the overlay for up to ten seconds, or until the end of an upgrade. It disappears without a message. */
  private showOverlay() {
    this.link.busy.showWithoutTimeout();
    this.startTimeout(10_000, () => {
      if (!this.upgrade.state.isInProgress) this.link.busy.hide();
    });
  }

  private sendSetting(setting: Setting, value: number) {
    if (!this.link.state.zaiXian) return this.toast(t('SC1000169'));
    this.link.broker.sendWhenConnected(() => {
      this.showOverlay();
      this.pendingSetting.expectConfirmation();
      this.link.publishValue(setting, value);
    });
  }

  /** Upgrades the firmware. */
  private guJianShengJi() {
    // Without a URL, `requestWifiUpgrade` only shows an error.
    if (this.device.guJianDownLoadUrl) this.showOverlay();
    this.upgrade.requestWifiUpgrade(this.link.broker, this.device, { retry: () => this.guJianShengJi() });
  }

  /**
   * A clock reports 0 for success, and any other number is an error code. Power supplies with a clock display also use
   * this page. Their Wi-Fi module reports 2 for success, as `applyResultCode` expects.
   */
  private onUpgradeResult(update: unknown) {
    const isClock = this.device.controllerURL === 'SheBeiCaoZuoIndexWeatherScreen';
    if (equalsCode(update, 0)) this.upgrade.applyResultCode(upgradeSuccessCode);
    else if (isClock) this.upgrade.finish('failed', upgradeFailureText(update));
    else this.upgrade.applyResultCode(update);
  }

  get rows(): SettingsRows {
    const { data } = this.state;
    const { nickName: name, state: dialogs } = this.binding;
    return [
      createSection('DIANYUAN产品信息'),
      {
        kind: 'value',
        id: 'name',
        label: t('SC1000341'),
        value: name,
        icon: 'edit',
        onPress: () => (dialogs.isShowUpdateName = true),
      },
      { kind: 'value', id: 'model', label: t('WEATHER型号'), value: 'Weather' },
      this.createFirmwareRow(),
      createSection('WEATHER系统设置'),
      this.createListRow('langue', 'WEATHER语言', languages, this.languageIndex),
      this.createTwoOptionsRow('sw_24h', 'SC1000342', ['12H', '24H']),
      this.createTwoOptionsRow('tm_unit', 'WENDURIZHI温度', ['℃', '℉']),
      this.createSwitchRow('sw_sound', 'WEATHER声音提醒'),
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
      this.createListRow(
        'app',
        'WEATHER开机APP',
        startupAppList.map(key => t(key)),
      ),
      createSection('WEATHER自动息屏'),
      this.createSwitchRow('sw_sleep', 'SHOUSHI开关'),
      this.createListRow('start_sleep', 'WEATHER开启时间', createHourChoices(13, 23)),
      this.createListRow('stop_sleep', 'WEATHER退出时间', createHourChoices(0, 12)),
    ];
  }

  /** Position in `languages`. All codes except 1 stand for Chinese. */
  private get languageIndex(): number | undefined {
    const { langue } = this.state.data;
    if (langue === undefined) return undefined;
    return langue === 1 ? 1 : 0;
  }

  private createFirmwareRow(): ValueRow {
    const current = this.state.guJianVersion;
    const latest = this.device.guJianBanBen;
    const commonProps = { kind: 'value', id: 'firmware', label: t('SC1000156') } as const;
    if (isUpToDate(current, latest)) return { ...commonProps, value: current || '--' };
    if (this.upgrade.state.isInProgress) return { ...commonProps, value: t('SC1000160') };
    // Only a tap on the icon starts the upgrade, not one on the row, because there is no confirmation dialog.
    const iconButton = { label: t('SC1000159'), icon: 'upgrade', onPress: () => this.guJianShengJi() } as const;
    return { ...commonProps, value: latest, isHighlighted: true, iconButton };
  }

  private createSwitchRow(setting: Setting, label: TextKey): SettingsRows[number] {
    const reportedValue = this.state.data[setting];
    const isOn = reportedValue === undefined ? undefined : reportedValue === 1;
    return createToggleRow(setting, label, isOn, on => this.sendSetting(setting, Number(on)));
  }

  /** Creates a row with two options. The position of an option in `texts` is the value that the clock uses. */
  private createTwoOptionsRow(setting: Setting, label: TextKey, texts: string[]): SettingsRows[number] {
    const selected = this.state.data[setting];
    const isUnknownValue = selected !== undefined && !texts[selected];
    if (isUnknownValue) return { kind: 'value', id: setting, label: t(label), value: '--' };
    const options = texts.map((text, value) => ({ label: text, value }));
    return createOptionsRow(setting, label, options, selected, value => this.sendSetting(setting, value));
  }

  /**
   * Creates a row that opens a list of choices. The position of a choice in `texts` is the value that the clock uses.
   */
  private createListRow(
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
