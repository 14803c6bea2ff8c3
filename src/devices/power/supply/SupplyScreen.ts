/** The part of a power supply's screen that is the same for both generations. */
import { runInAction, when } from 'mobx';

import { Screen, observableState } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { joinTexts, t, type TextKey } from '../../../shell/i18n';
import { rollBackIfLost, showOptimistically } from '../../../shell/links/optimisticUpdates';
import { type ConnType, transports } from '../../../shell/links/LanLink';
import type { Report } from '../../../shell/links/report';
import { deviceFromParams } from '../../kit/binding/deviceFromParams';
import { Keypad } from '../../kit/entry/Keypad';
import { upgradeSuccessCode } from '../../kit/firmware/firmware';
import { BusyOverlay } from '../../kit/link/BusyOverlay';
import { isTapForOldValue, applyReport, setOptimistically } from '../../kit/link/setOptimistically';
import { parseNumber } from '../../kit/readings/parseNumber';
import { equalsCode, parseShortText } from '../../kit/readings/readings';
import {
  createRegisterKeypad,
  parseSupplyStatus,
  registers,
  type SupplyValues,
  type EditableRegister,
} from '../../kit/readings/registers';
import type { SupplyStatusParams } from '../../kit/readings/SupplyUnits';
import { createDeviceSettingsParams } from '../../kit/settings/params';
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

/** Commands that the user has to confirm, by their method. */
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

/** Registers that the user changes in a dialog with a slider. */
export const sliders = {
  SLEEP: { title: 'SC1000337', max: 9, formatValue: (value: string) => `${value}m` },
  'B-LED': { title: 'SC1000338', max: 5, formatValue: (value: string) => value },
  'EXTRACT-M': { title: 'SC1000339', max: 9, formatValue: (value: string) => `M${value}` },
} as const;
export type SliderName = keyof typeof sliders;

/** The settings of the supply's Modbus interface. `undefined` until they are reported. */
export interface BusSettings {
  /** The baud rate. */
  boTeLv: number | undefined;
  /** The device address. */
  sheBeiDiZhi: number | undefined;
}

type SwitchName = 'ONOFF' | 'LOCK' | 'BUZZER' | 'S-INI';

export abstract class SupplyScreen extends Screen<SupplyParams> {
  readonly device = deviceFromParams(this);
  readonly mac = this.device.macAddress;
  readonly state = observableState({
    /** The last reported status array, for the pages that open from here. `supply` has the parsed values. */
    powerReadParam: undefined as readonly unknown[] | undefined,
    supply: {} as SupplyValues,
    /** The baud rate of the Modbus interface. */
    boTeLv: undefined as number | undefined,
    /** The device address on the Modbus interface. */
    sheBeiDiZhi: undefined as number | undefined,
    /** Whether the dialog for the baud rate is open. */
    selectBoTeLvVisable: false,
    /** The register whose slider dialog is open. */
    slider: undefined as SliderName | undefined,
    /**
     * The slider that was moved last, and its value. The value stays when the dialog closes, until the user edits
     * something else.
     */
    dangQianBianJiXiang: undefined as { name: SliderName; value: number } | undefined,
  });
  readonly switches = observableState<{ [N in SwitchName]?: number }>({});
  readonly busy = new BusyOverlay(this);
  readonly keypad = new Keypad(this);
  readonly recording = new Recording();
  /** The firmware version of the Wi-Fi module. */
  private guJianVersion = '';
  /** Whether the alert about a Modbus error was shown. */
  private modbusError = false;

  abstract readonly baudRates: readonly number[];
  /** The status array that other pages get if the supply hasn't reported yet. */
  protected abstract readonly placeholderStatus: readonly unknown[];
  /** The small cells beside the output button. */
  abstract get statusCells(): Cell[];
  /** The cells in the row below `statusCells`. */
  abstract get tiles(): Cell[];
  abstract get currentSetpointText(): string;
  /** Whether the supply has a temperature limit for its probe. */
  abstract get hasProbeLimit(): boolean;

  /** Sends a command with one value, and shows the overlay until the supply replies. */
  abstract commonSingleMessage(method: string, value: number): void;
  /**
   * Sends the baud rate and the device address. `getSettings` is called when the command is sent, which may be after a
   * reconnect.
   */
  protected abstract saveBoTeLvDiZhi(getSettings: () => BusSettings): void;
  /** Opens the settings page. */
  abstract gengDuoCaoZuo(): void;
  abstract openDataGroups(): void;

  protected get powerReadParam(): readonly unknown[] {
    return this.state.powerReadParam ?? this.placeholderStatus;
  }

  /** Whether the supply has reported its status. Until then, its settings can't be changed. */
  protected get hasReported(): boolean {
    return this.state.powerReadParam !== undefined;
  }

  // Reports

  /** Shows a reported status, and returns its values. Returns `undefined` if the report contains no status. */
  protected applyStatus(report: Report, transport: ConnType, isLanConnected: boolean): SupplyValues | undefined {
    if (!Array.isArray(report['param'])) return undefined;
    const param = this.withKnownModel(report['param']);
    const supply = parseSupplyStatus(param);
    const { ONOFF, LOCK, BUZZER, 'S-INI': powerOnState } = supply;
    // A new alarm: a protection has turned the output off, perhaps just after the user turned it on. So this report is
    // newer than the tap, and replaces the value that the tap has set.
    const hasTripped = Boolean(supply.alarm) && supply.alarm !== this.state.supply.alarm;
    runInAction(() => {
      Object.assign(this.state, { powerReadParam: param, supply });
      applyReport(this.switches, { ONOFF, LOCK, BUZZER, 'S-INI': powerOnState }, { replacesTap: hasTripped });
      // While the LAN is connected, every report also arrives there. So don't record the copies from other transports.
      if (transport === transports.lan || !isLanConnected) this.recording.addReport(supply, transport);
    });
    return supply;
  }

  /**
   * Adds the known model to a status without one. While the Wi-Fi module can't reach the supply, a status may contain
   * only zeros. Without the model, a command to a big supply would set ten times the current.
   */
  private withKnownModel(status: readonly unknown[]): readonly unknown[] {
    const { model } = this.state.supply;
    const { position } = registers.model;
    const hasModel = Boolean(parseNumber(status[position]));
    if (hasModel || !model) return status;
    const completeStatus = [...status];
    completeStatus[position] = model;
    return completeStatus;
  }

  /** Shows an alert for the first Modbus error after the screen was opened. Returns whether this call has shown it. */
  protected alertFirstModbusError({ ERR }: Report): boolean {
    if (equalsCode(ERR, 0) || this.modbusError) return false;
    alert('', t('DIANYUANModbus通讯异常'));
    this.modbusError = true;
    return true;
  }

  /** Shows reported bus settings. Ignores missing or invalid values. */
  protected applyBusSettings(reportedBaudRate: unknown, reportedAddress: unknown): void {
    const baudRate = parseNumber(reportedBaudRate);
    const address = parseNumber(reportedAddress);
    if (Number.isSafeInteger(baudRate)) this.state.boTeLv = baudRate;
    if (Number.isSafeInteger(address)) this.state.sheBeiDiZhi = address;
  }

  /** Handlers for reports about the firmware of the Wi-Fi module, by topic. */
  protected readonly moduleReportHandlers = {
    [`returnversion${this.mac}`]: ({ version }: Report) => {
      this.guJianVersion = parseShortText(version) ?? this.guJianVersion;
      this.busy.hide();
    },
    [`returnupdate${this.mac}`]: ({ update }: Report) => {
      this.busy.hide();
      const isSuccessful = equalsCode(update, upgradeSuccessCode);
      this.toast(isSuccessful ? t('SC1000161') : joinTexts(t('SC1000162'), parseShortText(update) ?? ''));
    },
  };

  // Controls

  toggleSwitch(name: SwitchName): void {
    const value = this.switches[name];
    if (value === undefined || isTapForOldValue(this.switches, name)) return;
    const newValue = value === 0 ? 1 : 0;
    setOptimistically(this, this.switches, name, newValue, () => this.commonSingleMessage(name, newValue));
  }

  /**
   * Switches the temperature unit. Doesn't show the new unit until the supply reports it, because the present readings
   * are still in the old one.
   */
  qieHuanWenDuDanWei(): void {
    const unit = this.state.supply['F-C'];
    if (unit === undefined) return;
    // 0 is °C, and 1 is °F.
    const newUnit = unit === 0 ? 1 : 0;
    this.commonSingleMessage('F-C', newUnit);
  }

  confirmAndSendCommand(method: keyof typeof confirmations): void {
    if (!this.hasReported) return;
    const { title, message, confirmText, cancelText, value }: Confirmation = confirmations[method];
    const onConfirm = () => {
      if (this.isOpen) this.commonSingleMessage(method, value);
    };
    alert(t(title), t(message), [{ text: t(cancelText) }, { text: t(confirmText), onPress: onConfirm }]);
  }

  editRegister(name: EditableRegister): void {
    if (!this.hasReported) return;
    this.forgetMovedSlider();
    this.keypad.open(() => createRegisterKeypad(this.state.supply, name, raw => this.sBaoHu(name, raw)));
  }

  /**
   * Sets a protection limit or a set point. Shows the new value at once, until the next report shows the value that the
   * supply has accepted.
   */
  private sBaoHu(name: EditableRegister, raw: number): void {
    const supply = { ...this.state.supply, [name]: raw };
    showOptimistically(this.state, { supply }, () => this.commonSingleMessage(name, raw));
  }

  openSlider(name: SliderName): void {
    if (!this.hasReported) return;
    this.state.slider = name;
    // The slider for the data group always starts at M0, not at the present group.
    if (name === 'EXTRACT-M') this.moveSlider(0);
  }

  moveSlider(value: number): void {
    if (this.state.slider) this.state.dangQianBianJiXiang = { name: this.state.slider, value };
  }

  private forgetMovedSlider(): void {
    this.state.dangQianBianJiXiang = undefined;
  }

  /** The value to which the user has moved the slider in the open dialog. */
  private get movedSliderValue(): number | undefined {
    const { slider, dangQianBianJiXiang: movedSlider } = this.state;
    return movedSlider && movedSlider.name === slider ? movedSlider.value : undefined;
  }

  /** The position of the slider in the open dialog: the reported value until the user moves it. */
  get sliderValue(): number | undefined {
    const { slider, supply } = this.state;
    return this.movedSliderValue ?? (slider && supply[slider]);
  }

  confirmSlider(): void {
    const name = this.state.slider;
    const value = this.movedSliderValue;
    // Close the dialog.
    this.state.slider = undefined;
    if (!name || value === undefined) return;
    rollBackIfLost({
      send: () => this.commonSingleMessage(name, value),
      onLost: () => this.forgetMovedSlider(),
    });
  }

  selectBaudRate(baudRate: number): void {
    // Close the dialog.
    this.state.selectBoTeLvVisable = false;
    this.changeBusSettings({ boTeLv: baudRate });
  }

  editAddress(): void {
    this.forgetMovedSlider();
    this.keypad.open({
      title: t('SC1000329'),
      value: parseShortText(this.state.sheBeiDiZhi),
      decimalPlaces: 0,
      maxIntegerDigits: 8,
      send: typed => this.changeBusSettings({ sheBeiDiZhi: Number(typed) }),
    });
  }

  /**
   * The command contains both settings. The one that isn't changed is read only when the command is sent: if an earlier
   * change was lost, it has been rolled back by then.
   */
  private changeBusSettings(change: Partial<BusSettings>): void {
    const getSettings = () => ({ boTeLv: this.state.boTeLv, sheBeiDiZhi: this.state.sheBeiDiZhi, ...change });
    showOptimistically(this.state, change, () => this.saveBoTeLvDiZhi(getSettings));
  }

  /** Exports the recorded reports. */
  daoChuShuJu(): Promise<void> {
    return exportRows(this.device.nickName, this.recording.daoChuData, 'ERR00007');
  }

  // Navigation

  openShareList(): void {
    const { businessId, nickName } = this.device;
    this.navigation.navigate('SheBeiFenXiangScreen', { businessId, nickName });
  }

  /** The status, for the pages that open from here. Before the first report, they also get a promise for it. */
  protected get statusParams(): SupplyStatusParams {
    const { powerReadParam } = this;
    const getStatus = () => this.powerReadParam;
    if (this.hasReported) return { powerReadParam, getStatus };
    return { powerReadParam, getStatus, firstStatus: when(() => this.hasReported).then(() => this.powerReadParam) };
  }

  protected get settingsParams() {
    return {
      ...createDeviceSettingsParams(this.device),
      guJianVersion: this.guJianVersion,
      chanPinGuJianVersion: this.powerReadParam[registers.version.position],
      chanPinXingHao: this.powerReadParam[registers.model.position],
      daoChuData: this.recording.daoChuData,
    } satisfies Partial<SupplySettingsParams>;
  }
}
