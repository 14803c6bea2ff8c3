/** The screen of a DC power supply, as far as both generations are alike: what is read, what is asked, what is set. */
import { runInAction, when } from 'mobx';

import { Screen, observableState } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { joinTexts, t, type TextKey } from '../../../shell/i18n';
import { rollBackIfLost, showOptimistically } from '../../../shell/links/optimistic';
import type { ConnType } from '../../../shell/links/LanLink';
import type { Report } from '../../../shell/links/report';
import { deviceOf } from '../../kit/binding/deviceOf';
import { Keypad } from '../../kit/entry/Keypad';
import { BusyOverlay } from '../../kit/link/BusyOverlay';
import { hasJustChanged, applyReport, setOptimistically } from '../../kit/link/setOptimistically';
import { numberOf } from '../../kit/readings/numberOf';
import { isCode, textOf } from '../../kit/readings/readings';
import {
  registerKeypad,
  readSupply,
  registers,
  type SupplyValues,
  type EditableRegister,
} from '../../kit/readings/registers';
import type { SupplyStatusParams } from '../../kit/readings/SupplyUnits';
import { deviceSettingsParams } from '../../kit/settings/params';
import type { Cell } from '../CellBar';
import { exportRows } from '../exportRows';
import type { SupplyParams, SupplySettingsParams } from '../params';
import { Recording } from './Recording';

interface Confirmation {
  title: TextKey;
  message: TextKey;
  confirmText: TextKey;
  cancelText: TextKey;
  value: number;
}
const clearConfirmation = {
  title: 'WODESHEBEI提醒',
  confirmText: 'GOUMAIINDEX确定',
  cancelText: 'WODESHEBEI取消',
  value: 0,
} as const;

/** Commands that ask first, by their method. */
const confirmations = {
  DEVICE: {
    title: 'DIANYUAN提示',
    message: 'DIANYUAN确定要开机吗',
    confirmText: 'DIANYUAN确定',
    cancelText: 'DIANYUAN取消',
    value: 1,
  },
  clearTime: { ...clearConfirmation, message: 'DIANYUAN是否清空运行时间' },
  clearAh: { ...clearConfirmation, message: 'DIANYUAN是否清空Ah数据' },
  clearWh: { ...clearConfirmation, message: 'DIANYUAN是否清空Wh数据' },
} satisfies Record<string, Confirmation>;

/** Registers that are set in a dialog with a slider. */
export const sliders = {
  SLEEP: { title: 'SC1000337', max: 9, formatValue: (value: string) => `${value}m` },
  'B-LED': { title: 'SC1000338', max: 5, formatValue: (value: string) => value },
  'EXTRACT-M': { title: 'SC1000339', max: 9, formatValue: (value: string) => `M${value}` },
} as const;
export type SliderName = keyof typeof sliders;

export interface BusSettings {
  boTeLv: number | undefined;
  sheBeiDiZhi: number | undefined;
}

type SwitchName = 'ONOFF' | 'LOCK' | 'BUZZER' | 'S-INI';

export abstract class SupplyScreen extends Screen<SupplyParams> {
  readonly device = deviceOf(this);
  readonly mac = this.device.macAddress;
  readonly state = observableState({
    /** As it came, for the pages above. */
    powerReadParam: undefined as readonly unknown[] | undefined,
    supply: {} as SupplyValues,
    boTeLv: undefined as number | undefined,
    sheBeiDiZhi: undefined as number | undefined,
    selectBoTeLvVisable: false,
    slider: undefined as SliderName | undefined,
    /** The slider that was moved last, and where to. It outlasts its dialog, until something else is edited. */
    dangQianBianJiXiang: undefined as { name: SliderName; value: number } | undefined,
  });
  readonly switches = observableState<{ [N in SwitchName]?: number }>({});
  readonly busy = new BusyOverlay(this, { singleTimeout: 'anew', toast: true });
  readonly keypad = new Keypad(this);
  readonly recording = new Recording();
  private guJianVersion = '';
  private modbusError = false;

  abstract readonly baudRates: readonly number[];
  /** What the pages above get before the first report. */
  protected abstract readonly placeholderStatus: readonly unknown[];
  /** Beside the output button, and in the row below it. */
  abstract get statusCells(): Cell[];
  abstract get tiles(): Cell[];
  abstract get currentSetpointText(): string;
  abstract get hasProbeLimit(): boolean;

  /** One command under the cover. */
  abstract commonSingleMessage(method: string, value: number): void;
  /** `bus` is read as the command goes out. */
  protected abstract saveBoTeLvDiZhi(getSettings: () => BusSettings): void;
  abstract gengDuoCaoZuo(): void;
  abstract openDataGroups(): void;

  protected get powerReadParam(): readonly unknown[] {
    return this.state.powerReadParam ?? this.placeholderStatus;
  }

  /** Before that, nothing that belongs to the supply itself can be set. */
  protected get hasReported(): boolean {
    return this.state.powerReadParam !== undefined;
  }

  // Reports

  /** While the LAN is heard, every report comes over it too. Gives what the array said, if there was one. */
  protected applyStatus({ param }: Report, transport: ConnType, isLanConnected: boolean): SupplyValues | undefined {
    if (!Array.isArray(param)) return undefined;
    const supply = readSupply(param);
    const { ONOFF, LOCK, BUZZER, 'S-INI': atPowerUp } = supply;
    // A protection may have stopped the output as soon as it was on.
    const hasTripped = Boolean(supply.alarm) && supply.alarm !== this.state.supply.alarm;
    runInAction(() => {
      Object.assign(this.state, { powerReadParam: param, supply });
      applyReport(this.switches, { ONOFF, LOCK, BUZZER, 'S-INI': atPowerUp }, hasTripped);
      if (transport === 3 || !isLanConnected) this.recording.addReport(supply, transport);
    });
    return supply;
  }

  /** Alerts once a visit, and tells whether that was now. */
  protected alertModbusError({ ERR }: Report): boolean {
    if (isCode(ERR, 0) || this.modbusError) return false;
    alert('', t('DIANYUANModbus通讯异常'));
    return (this.modbusError = true);
  }

  /** What is not said stays as it was. */
  protected applyBusSettings(baudRate: unknown, address: unknown): void {
    if (Number.isSafeInteger(numberOf(baudRate))) this.state.boTeLv = numberOf(baudRate);
    if (Number.isSafeInteger(numberOf(address))) this.state.sheBeiDiZhi = numberOf(address);
  }

  /** What the Wi-Fi module says of its firmware, by topic. */
  protected readonly moduleReportHandlers = {
    [`returnversion${this.mac}`]: ({ version }: Report) => {
      this.guJianVersion = textOf(version) ?? this.guJianVersion;
      this.busy.hide();
    },
    [`returnupdate${this.mac}`]: ({ update }: Report) => {
      this.busy.hide();
      this.toast(isCode(update, 2) ? t('SC1000161') : joinTexts(t('SC1000162'), textOf(update) ?? ''));
    },
  };

  // Controls

  toggle(name: SwitchName): void {
    const value = this.switches[name];
    const newValue = value === 0 ? 1 : 0;
    if (value === undefined || hasJustChanged(this.switches, name)) return;
    setOptimistically(this, this.switches, name, newValue, () => this.commonSingleMessage(name, newValue));
  }

  /** It doesn't show at once: the readings would stand beside the wrong unit until the supply has told them anew. */
  qieHuanWenDuDanWei(): void {
    const unit = this.state.supply['F-C'];
    if (unit !== undefined) this.commonSingleMessage('F-C', unit === 0 ? 1 : 0);
  }

  askToConfirm(method: keyof typeof confirmations): void {
    if (!this.hasReported) return;
    const { title, message, confirmText, cancelText, value }: Confirmation = confirmations[method];
    alert(t(title), t(message), [
      { text: t(cancelText) },
      { text: t(confirmText), onPress: () => this.isOpen && this.commonSingleMessage(method, value) },
    ]);
  }

  edit(name: EditableRegister): void {
    if (!this.hasReported) return;
    this.state.dangQianBianJiXiang = undefined;
    this.keypad.open(registerKeypad(this.state.supply, name, raw => this.sBaoHu(name, raw)));
  }

  /** The value shows at once; the next report says what the supply took. */
  private sBaoHu(name: EditableRegister, raw: number): void {
    const supply = { ...this.state.supply, [name]: raw };
    showOptimistically(this.state, { supply }, () => this.commonSingleMessage(name, raw));
  }

  openSlider(name: SliderName): void {
    if (!this.hasReported) return;
    this.state.slider = name;
    if (name === 'EXTRACT-M') this.moveSlider(0);
  }

  moveSlider(value: number): void {
    if (this.state.slider) this.state.dangQianBianJiXiang = { name: this.state.slider, value };
  }

  private get movedSliderValue(): number | undefined {
    const { slider, dangQianBianJiXiang: edit } = this.state;
    return edit?.name === slider ? edit?.value : undefined;
  }

  /** An untouched slider follows the supply. */
  get sliderValue(): number | undefined {
    const { slider, supply } = this.state;
    return this.movedSliderValue ?? (slider && supply[slider]);
  }

  confirmSlider(): void {
    const [name, value] = [this.state.slider, this.movedSliderValue];
    this.state.slider = undefined;
    if (!name || value === undefined) return;
    rollBackIfLost(
      () => (this.state.dangQianBianJiXiang = undefined),
      () => this.commonSingleMessage(name, value),
    );
  }

  selectBaudRate(boTeLv: number): void {
    this.state.selectBoTeLvVisable = false;
    this.changeBusSettings({ boTeLv });
  }

  editAddress(): void {
    this.state.dangQianBianJiXiang = undefined;
    this.keypad.open({
      title: t('SC1000329'),
      value: textOf(this.state.sheBeiDiZhi),
      decimalPlaces: 0,
      maxIntegerDigits: 8,
      send: typed => this.changeBusSettings({ sheBeiDiZhi: Number(typed) }),
    });
  }

  /** Both go out together, so one that was lost before must not be in there any more. */
  private changeBusSettings(change: Partial<BusSettings>): void {
    const getSettings = () => ({ boTeLv: this.state.boTeLv, sheBeiDiZhi: this.state.sheBeiDiZhi, ...change });
    showOptimistically(this.state, change, () => this.saveBoTeLvDiZhi(getSettings));
  }

  daoChuShuJu(): Promise<void> {
    return exportRows(this.device.nickName, this.recording.daoChuData, 'ERR00007');
  }

  // Ways to other screens

  openShares(): void {
    const { businessId, nickName } = this.device;
    this.navigation.navigate('SheBeiFenXiangScreen', { businessId, nickName });
  }

  protected get statusParams(): SupplyStatusParams {
    const { powerReadParam } = this;
    if (this.hasReported) return { powerReadParam };
    return { powerReadParam, firstStatus: when(() => this.hasReported).then(() => this.powerReadParam) };
  }

  protected get settingsParams() {
    return {
      ...deviceSettingsParams(this.device),
      guJianVersion: this.guJianVersion,
      chanPinGuJianVersion: this.powerReadParam[registers.version.at],
      chanPinXingHao: this.powerReadParam[registers.model.at],
      daoChuData: this.recording.daoChuData,
    } satisfies Partial<SupplySettingsParams>;
  }
}
