/** The screen of a DC power supply, as far as both generations are alike: what is read, what is asked, what is set. */
import { runInAction, when } from 'mobx';

import { Screen, watched } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { joined, t, type TextKey } from '../../../shell/i18n';
import { ifLost, showEarly } from '../../../shell/links/early';
import type { ConnType } from '../../../shell/links/lanLink';
import type { Report } from '../../../shell/links/report';
import { deviceOf } from '../../kit/binding/deviceOf';
import { Keypad } from '../../kit/entry/Keypad';
import { Busy } from '../../kit/line/Busy';
import { hasJustTurned, takeIn, turn } from '../../kit/line/turn';
import { numberOf } from '../../kit/readings/numberOf';
import { is, textOf } from '../../kit/readings/readings';
import { keypadFor, readSupply, registers, type Supply, type TypedName } from '../../kit/readings/registers';
import type { StatusParams } from '../../kit/readings/SupplyUnits';
import { aboutDevice } from '../../kit/settings/params';
import type { Cell } from '../CellBar';
import { exportRows } from '../exportRows';
import type { SupplyParams, SupplySettingsParams } from '../params';
import { Recording } from './Recording';

interface Question {
  title: TextKey;
  message: TextKey;
  yes: TextKey;
  no: TextKey;
  value: number;
}
const clearing = { title: 'WODESHEBEI提醒', yes: 'GOUMAIINDEX确定', no: 'WODESHEBEI取消', value: 0 } as const;

/** Commands that ask first, by their method. */
const questions = {
  DEVICE: { title: 'DIANYUAN提示', message: 'DIANYUAN确定要开机吗', yes: 'DIANYUAN确定', no: 'DIANYUAN取消', value: 1 },
  clearTime: { ...clearing, message: 'DIANYUAN是否清空运行时间' },
  clearAh: { ...clearing, message: 'DIANYUAN是否清空Ah数据' },
  clearWh: { ...clearing, message: 'DIANYUAN是否清空Wh数据' },
} satisfies Record<string, Question>;

/** Registers that are set in a dialog with a slider. */
export const sliders = {
  SLEEP: { title: 'SC1000337', max: 9, text: (value: string) => `${value}m` },
  'B-LED': { title: 'SC1000338', max: 5, text: (value: string) => value },
  'EXTRACT-M': { title: 'SC1000339', max: 9, text: (value: string) => `M${value}` },
} as const;
export type SliderName = keyof typeof sliders;

export interface Bus {
  boTeLv: number | undefined;
  sheBeiDiZhi: number | undefined;
}

type SwitchName = 'ONOFF' | 'LOCK' | 'BUZZER' | 'S-INI';

export abstract class SupplyScreen extends Screen<SupplyParams> {
  readonly device = deviceOf(this);
  readonly mac = this.device.macAddress;
  readonly state = watched({
    /** As it came, for the pages above. */
    powerReadParam: undefined as readonly unknown[] | undefined,
    supply: {} as Supply,
    boTeLv: undefined as number | undefined,
    sheBeiDiZhi: undefined as number | undefined,
    selectBoTeLvVisable: false,
    slider: undefined as SliderName | undefined,
    /** The slider that was moved last, and where to. It outlasts its dialog, until something else is edited. */
    dangQianBianJiXiang: undefined as { name: SliderName; value: number } | undefined,
  });
  readonly switches = watched<{ [N in SwitchName]?: number }>({});
  readonly busy = new Busy(this, { oneTimer: 'anew', toast: true });
  readonly keypad = new Keypad(this);
  readonly recording = new Recording();
  private guJianVersion = '';
  private modbusError = false;

  abstract readonly baudRates: readonly number[];
  /** What the pages above get before the first report. */
  protected abstract readonly placeholder: readonly unknown[];
  /** Beside the output button, and in the row below it. */
  abstract get statusCells(): Cell[];
  abstract get tiles(): Cell[];
  abstract get setCurrentText(): string;
  abstract get hasProbeLimit(): boolean;

  /** One command under the cover. */
  abstract commonSingleMessage(method: string, value: number): void;
  /** `bus` is read as the command goes out. */
  protected abstract saveBoTeLvDiZhi(bus: () => Bus): void;
  abstract gengDuoCaoZuo(): void;
  abstract openDataGroups(): void;

  protected get powerReadParam(): readonly unknown[] {
    return this.state.powerReadParam ?? this.placeholder;
  }

  /** Before that, nothing that belongs to the supply itself can be set. */
  protected get hasReported(): boolean {
    return this.state.powerReadParam !== undefined;
  }

  // Reports

  /** While the LAN is heard, every report comes over it too. Gives what the array said, if there was one. */
  protected takeStatus({ param }: Report, way: ConnType, lanIsHeard: boolean): Supply | undefined {
    if (!Array.isArray(param)) return undefined;
    const supply = readSupply(param);
    const { ONOFF, LOCK, BUZZER, 'S-INI': atPowerUp } = supply;
    // A protection may have stopped the output as soon as it was on.
    const hasTripped = Boolean(supply.alarm) && supply.alarm !== this.state.supply.alarm;
    runInAction(() => {
      Object.assign(this.state, { powerReadParam: param, supply });
      takeIn(this.switches, { ONOFF, LOCK, BUZZER, 'S-INI': atPowerUp }, hasTripped);
      if (way === 3 || !lanIsHeard) this.recording.add(supply, way);
    });
    return supply;
  }

  /** Alerts once a visit, and tells whether that was now. */
  protected checkModbus({ ERR }: Report): boolean {
    if (is(ERR, 0) || this.modbusError) return false;
    alert('', t('DIANYUANModbus通讯异常'));
    return (this.modbusError = true);
  }

  /** What is not said stays as it was. */
  protected takeBus(rate: unknown, address: unknown): void {
    if (Number.isSafeInteger(numberOf(rate))) this.state.boTeLv = numberOf(rate);
    if (Number.isSafeInteger(numberOf(address))) this.state.sheBeiDiZhi = numberOf(address);
  }

  /** What the Wi-Fi module says of its firmware, by topic. */
  protected readonly moduleReports = {
    [`returnversion${this.mac}`]: ({ version }: Report) => {
      this.guJianVersion = textOf(version) ?? this.guJianVersion;
      this.busy.answered();
    },
    [`returnupdate${this.mac}`]: ({ update }: Report) => {
      this.busy.answered();
      this.toast(is(update, 2) ? t('SC1000161') : joined(t('SC1000162'), textOf(update) ?? ''));
    },
  };

  // Controls

  flip(name: SwitchName): void {
    const now = this.switches[name];
    const to = now === 0 ? 1 : 0;
    if (now === undefined || hasJustTurned(this.switches, name)) return;
    turn(this, this.switches, name, to, () => this.commonSingleMessage(name, to));
  }

  /** It doesn't show at once: the readings would stand beside the wrong unit until the supply has told them anew. */
  qieHuanWenDuDanWei(): void {
    const now = this.state.supply['F-C'];
    if (now !== undefined) this.commonSingleMessage('F-C', now === 0 ? 1 : 0);
  }

  confirm(method: keyof typeof questions): void {
    if (!this.hasReported) return;
    const { title, message, yes, no, value }: Question = questions[method];
    alert(t(title), t(message), [
      { text: t(no) },
      { text: t(yes), onPress: () => this.isOpen && this.commonSingleMessage(method, value) },
    ]);
  }

  edit(name: TypedName): void {
    if (!this.hasReported) return;
    this.state.dangQianBianJiXiang = undefined;
    this.keypad.open(keypadFor(this.state.supply, name, raw => this.sBaoHu(name, raw)));
  }

  /** The value shows at once; the next report says what the supply took. */
  private sBaoHu(name: TypedName, raw: number): void {
    const supply = { ...this.state.supply, [name]: raw };
    showEarly(this.state, { supply }, () => this.commonSingleMessage(name, raw));
  }

  openSlider(name: SliderName): void {
    if (!this.hasReported) return;
    this.state.slider = name;
    if (name === 'EXTRACT-M') this.slide(0);
  }

  slide(value: number): void {
    if (this.state.slider) this.state.dangQianBianJiXiang = { name: this.state.slider, value };
  }

  private get slidTo(): number | undefined {
    const { slider, dangQianBianJiXiang: edit } = this.state;
    return edit?.name === slider ? edit?.value : undefined;
  }

  /** An untouched slider follows the supply. */
  get sliderValue(): number | undefined {
    const { slider, supply } = this.state;
    return this.slidTo ?? (slider && supply[slider]);
  }

  confirmSlider(): void {
    const [name, value] = [this.state.slider, this.slidTo];
    this.state.slider = undefined;
    if (!name || value === undefined) return;
    ifLost(
      () => (this.state.dangQianBianJiXiang = undefined),
      () => this.commonSingleMessage(name, value),
    );
  }

  pickBoTeLv(boTeLv: number): void {
    this.state.selectBoTeLvVisable = false;
    this.setBus({ boTeLv });
  }

  editAddress(): void {
    this.state.dangQianBianJiXiang = undefined;
    this.keypad.open({
      title: t('SC1000329'),
      value: textOf(this.state.sheBeiDiZhi),
      decimalPlaces: 0,
      maxIntegerDigits: 8,
      send: typed => this.setBus({ sheBeiDiZhi: Number(typed) }),
    });
  }

  /** Both go out together, so one that was lost before must not be in there any more. */
  private setBus(change: Partial<Bus>): void {
    const bus = () => ({ boTeLv: this.state.boTeLv, sheBeiDiZhi: this.state.sheBeiDiZhi, ...change });
    showEarly(this.state, change, () => this.saveBoTeLvDiZhi(bus));
  }

  daoChuShuJu(): Promise<void> {
    return exportRows(this.device.nickName, this.recording.daoChuData, 'ERR00007');
  }

  // Ways to other screens

  openShares(): void {
    const { businessId, nickName } = this.device;
    this.place.navigate('SheBeiFenXiangScreen', { businessId, nickName });
  }

  protected get statusParams(): StatusParams {
    const { powerReadParam } = this;
    if (this.hasReported) return { powerReadParam };
    return { powerReadParam, firstStatus: when(() => this.hasReported).then(() => this.powerReadParam) };
  }

  protected get settingsParams() {
    return {
      ...aboutDevice(this.device),
      guJianVersion: this.guJianVersion,
      chanPinGuJianVersion: this.powerReadParam[registers.version.at],
      chanPinXingHao: this.powerReadParam[registers.model.at],
      daoChuData: this.recording.daoChuData,
    } satisfies Partial<SupplySettingsParams>;
  }
}
