/**
 * "PWM operation": the settings screen of a generator. It accepts reports over all transports, but sends commands only
 * over the broker.
 */
import { type ScreenNavigation, Screen, observableState } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { keepChinese, t, type TextKey } from '../../../shell/i18n';
import { asOptionalText } from '../../../shell/backEnd/records';
import { transports } from '../../../shell/links/LanLink';
import { Keypad } from '../../kit/entry/Keypad';
import { wifiUpgradeResultText } from '../../kit/firmware/firmware';
import type { LinkRouteParams } from '../../kit/link/MultiTransportLink';
import { applyReport, setOptimistically } from '../../kit/link/setOptimistically';
import { createBluetoothRow } from '../../kit/settings/createBluetoothRow';
import type { SettingsParams } from '../../kit/settings/params';
import { ProductInfo } from '../../kit/settings/ProductInfo';
import { type SettingsRows, createSection, createToggleRow, type ValueRow } from '../../kit/settings/rows';
import { Upgrades } from '../../kit/settings/Upgrades';
import { numberKeypadOptions } from '../keypadOptions';
import type { GeneratorKind } from '../generatorKinds';
import { formatCommand, formatQuery, parseSettings, type Settings } from '../protocol';
import { PwmLink } from '../PwmLink';

export type OperationParams = SettingsParams & LinkRouteParams & { daoChuData: readonly unknown[] };

export class PwmCaoZuo extends Screen<OperationParams> {
  private readonly mac = this.params.macAddress ?? '';
  readonly state = observableState<{ settingParam: Settings | undefined }>({ settingParam: undefined });
  readonly keypad = new Keypad(this);
  readonly info = new ProductInfo(this, {
    labels: { model: 'PWM型号', firmware: 'PWM固件版本' },
    validFirmwareCodes: 'above100',
  });
  readonly link: PwmLink = new PwmLink(this, {
    macAddress: this.mac,
    inheritedLink: this.params,
    subscriptions: { topics: ['PROWT', 'returnisonline', 'returnupdate', 'ClientProducerToServer'], qos: 1 },
    queries: ['SETTING'],
    needsData: () => !this.state.settingParam,
    paramHandlers: {
      SETTING: param => {
        const settings = parseSettings(param);
        this.state.settingParam ??= observableState(settings);
        applyReport(this.state.settingParam, settings);
        this.info.applyFirmwareCode(settings.firmware);
        return true;
      },
    },
    reportHandlers: {
      [`returnisonline${this.mac}`]: ({ isOnLine, version }) => {
        // Most modules leave out the version when they go offline.
        if (isOnLine === true || version) this.info.state.guJianVersion = asOptionalText(version) ?? '';
        if (isOnLine === true) this.upgrades.wifi.onModuleOnline();
      },
      [`returnupdate${this.mac}`]: report => this.upgrades.applyWifiResult(report),
      [`ClientProducerToServer${this.mac}`]: report => {
        if (report['method'] === 'iap') this.upgrades.applyProgress(report);
        if (report['method'] === 'upload' && report['param'] !== undefined)
          this.toast(wifiUpgradeResultText(report['param']));
      },
    },
  });
  readonly upgrades = new Upgrades(this, this.info, this.link.broker, () => this.querySettings());

  constructor(
    navigation: ScreenNavigation<OperationParams>,
    readonly kind: GeneratorKind,
  ) {
    super(navigation);
  }

  protected override onOpen() {
    this.link.open();
    // The user may have upgraded the generator's firmware on another screen.
    this.onFocusAgain(() => this.querySettings());
    void this.info.getChanPinXingHao();
  }

  protected override onClose() {
    this.link.close();
    emit(this.kind.subpageClosedEvent);
  }

  private querySettings(): void {
    this.link.broker.publish(`APPWT${this.mac}`, formatQuery('SETTING'));
  }

  /** "Set device": sends a command that changes a setting. */
  sheBeiSet(command: keyof Settings, value: number): void {
    const { broker } = this.link;
    broker.sendWhenConnected(() =>
      broker.publish(`APPWT${this.mac}`, formatCommand(transports.broker, command, value)),
    );
  }

  editOutputTime(): void {
    this.keypad.open({
      ...numberKeypadOptions(String(this.state.settingParam?.OUTTIME ?? ''), keepChinese('秒'), {
        maxIntegerDigits: 5,
      }),
      title: t('输出时间限制'),
      validate: numberText => {
        const isInRange = Number(numberText) >= 1 && Number(numberText) <= 60_000;
        if (!isInRange) this.toastAtTop(keepChinese('只能在1到60000之间'));
        return isInRange;
      },
      send: numberText => this.sheBeiSet('OUTTIME', Number(numberText)),
    });
  }

  get rows(): SettingsRows {
    const { info, upgrades } = this;
    const { bluetooth } = this.link;
    const customRow = (id: keyof Settings, label: TextKey) => ({ kind: 'custom', id, label: t(label) }) as const;
    const switchRow = (id: keyof Settings, label: TextKey) => {
      const { settingParam } = this.state;
      const value = settingParam?.[id];
      const isOn = value === undefined ? undefined : value !== 0;
      return createToggleRow(id, label, isOn, on => {
        setOptimistically(this, settingParam!, id, Number(on), () => this.sheBeiSet(id, Number(on)));
      });
    };
    return [
      createSection('DIANYUAN产品信息'),
      this.link.isOnlineAtBroker === false && { kind: 'warning', id: 'offline', label: t('SC100089') },
      info.createNameRow(),
      info.createWifiWarningRow(),
      info.createWifiFirmwareRow(() => upgrades.guJianShengJi()),
      info.createModelRow(),
      this.createFirmwareRow(),
      createSection('DIANYUAN产品设置'),
      customRow('SIGEMODE', '外部信号模式'),
      switchRow('OUTMODE', '独立控制'),
      switchRow('LOCK', '按键锁'),
      customRow('BACKLIGHT', '液晶背光'),
      switchRow('BEEP', 'DIANLIANG蜂鸣器'),
      switchRow('TIMECTL', '时控开关'),
      customRow('OUTTIME', '输出时间限制'),
      createBluetoothRow(bluetooth.state.connStat, () => void bluetooth.connectOrScan()),
    ];
  }

  private createFirmwareRow(): ValueRow | false {
    return this.info.createProductFirmwareRow(() => {
      const { chanPinGuJianVersion, lastGuJianBanBen, xiaZaiDiZhi, chanPinXingHao } = this.info.state;
      const params = { chanPinGuJianVersion, lastGuJianBanBen, macAddress: this.mac, xiaZaiDiZhi, chanPinXingHao };
      this.navigation.navigate('FirmwareUpgradeScreen', params);
    });
  }
}
