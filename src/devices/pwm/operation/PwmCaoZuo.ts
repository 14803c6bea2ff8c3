/** A generator's own settings, its name, its two firmwares and its removal. It hears every way, and writes over the broker. */
import { type Place, Screen, watched } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { chinese, t, type TextKey } from '../../../shell/i18n';
import { maybeText } from '../../../shell/backEnd/records';
import { Keypad } from '../../kit/entry/Keypad';
import { wifiUpgradeResult } from '../../kit/firmware/firmware';
import type { HandedOver } from '../../kit/line/ThreeWayLink';
import { takeIn, turn } from '../../kit/line/turn';
import { bluetoothRow } from '../../kit/settings/bluetoothRow';
import type { SettingsParams } from '../../kit/settings/params';
import { ProductInfo } from '../../kit/settings/ProductInfo';
import { type Rows, section, toggleRow, type ValueRow } from '../../kit/settings/rows';
import { Upgrades } from '../../kit/settings/Upgrades';
import { plainEntry } from '../entries';
import type { Kind } from '../kinds';
import { commandText, queryText, readSettings, type Settings } from '../protocol';
import { PwmLink } from '../PwmLink';

export type OperationParams = SettingsParams & HandedOver & { daoChuData: readonly unknown[] };

export class PwmCaoZuo extends Screen<OperationParams> {
  private readonly mac = this.params.macAddress ?? '';
  readonly state = watched<{ settingParam: Settings | undefined }>({ settingParam: undefined });
  readonly keypad = new Keypad(this);
  readonly info = new ProductInfo(this, {
    labels: { model: 'PWM型号', firmware: 'PWM固件版本' },
    codes: 'above100',
    model: 'named',
  });
  readonly link: PwmLink = new PwmLink(this, {
    macAddress: this.mac,
    from: this.params,
    subscribes: { topics: ['PROWT', 'returnisonline', 'returnupdate', 'ClientProducerToServer'], qos: 1 },
    asks: ['SETTING'],
    lacks: () => !this.state.settingParam,
    takes: {
      SETTING: param => {
        const settings = readSettings(param);
        takeIn((this.state.settingParam ??= watched(settings)), settings);
        this.info.firmwareReported(settings.firmware);
        return true;
      },
    },
    reports: {
      [`returnisonline${this.mac}`]: ({ isOnLine, version }) => {
        this.info.state.guJianVersion = maybeText(version) ?? '';
        if (isOnLine === true) this.upgrades.wifi.online();
      },
      [`returnupdate${this.mac}`]: report => this.upgrades.wifiEnded(report),
      [`ClientProducerToServer${this.mac}`]: report => {
        if (report['method'] === 'iap') this.upgrades.progressed(report);
        if (report['method'] === 'upload' && report['param'] !== undefined)
          this.toast(wifiUpgradeResult(report['param']));
      },
    },
  });
  readonly upgrades = new Upgrades(this, this.info, this.link.broker, () => this.askSettings());

  constructor(
    place: Place<OperationParams>,
    readonly kind: Kind,
  ) {
    super(place);
  }

  protected override open() {
    this.link.open();
    // The screen above may have brought new firmware.
    this.whenInFrontAgain(() => this.askSettings());
    void this.info.getChanPinXingHao();
  }

  protected override close() {
    this.link.close();
    emit(this.kind.event);
  }

  private askSettings(): void {
    this.link.broker.publish(`APPWT${this.mac}`, queryText('SETTING'));
  }

  sheBeiSet(command: keyof Settings, value: number): void {
    const { broker } = this.link;
    broker.command(() => broker.publish(`APPWT${this.mac}`, commandText(1, command, value)));
  }

  editOutputTime(): void {
    this.keypad.open({
      ...plainEntry(String(this.state.settingParam?.OUTTIME ?? ''), chinese('秒'), 5),
      title: t('输出时间限制'),
      accepts: number => {
        const inside = Number(number) >= 1 && Number(number) <= 60_000;
        if (!inside) this.toastAtTop(chinese('只能在1到60000之间'));
        return inside;
      },
      send: number => this.sheBeiSet('OUTTIME', Number(number)),
    });
  }

  get rows(): Rows {
    const { info, upgrades } = this;
    const { nearby } = this.link;
    const own = (id: keyof Settings, label: TextKey) => ({ kind: 'own', id, label: t(label) }) as const;
    const toggle = (id: keyof Settings, label: TextKey) => {
      const { settingParam } = this.state;
      const told = settingParam?.[id];
      return toggleRow(id, label, told === undefined ? told : told !== 0, on => {
        turn(this, settingParam!, id, Number(on), () => this.sheBeiSet(id, Number(on)));
      });
    };
    return [
      section('DIANYUAN产品信息'),
      info.nameRow(),
      info.wifiWarning(),
      info.wifiRow(() => upgrades.guJianShengJi()),
      info.modelRow(),
      this.firmwareRow(),
      section('DIANYUAN产品设置'),
      own('SIGEMODE', '外部信号模式'),
      toggle('OUTMODE', '独立控制'),
      toggle('LOCK', '按键锁'),
      own('BACKLIGHT', '液晶背光'),
      toggle('BEEP', 'DIANLIANG蜂鸣器'),
      toggle('TIMECTL', '时控开关'),
      own('OUTTIME', '输出时间限制'),
      bluetoothRow(nearby.state.connStat, () => void nearby.scan()),
    ];
  }

  private firmwareRow(): ValueRow | false {
    return this.info.firmwareRow(() => {
      const { chanPinGuJianVersion, lastGuJianBanBen, xiaZaiDiZhi, chanPinXingHao } = this.info.state;
      const params = { chanPinGuJianVersion, lastGuJianBanBen, macAddress: this.mac, xiaZaiDiZhi, chanPinXingHao };
      this.place.navigate('FirmwareUpgradeScreen', params);
    });
  }
}
