/** The numbers that the user can set on a thermostat, with their ranges, and the keypad to enter them. */
import type { Screen } from '../../../navigation/Screen';
import { keepChinese, t } from '../../../shell/i18n';
import { showOptimistically } from '../../../shell/links/optimisticUpdates';
import { Keypad, type KeypadRequest } from '../../kit/entry/Keypad';
import { roundDecimal } from '../../kit/readings/decimals';
import { type Range, labelText, type Label } from '../link/models';
import { getUnit } from '../link/status';
import type { ThermostatLink } from '../link/ThermostatLink';

export type ValueName = 'setPoint' | 'hysteresis' | 'delay' | 'high' | 'low' | 'address' | 'preAlarm';

/** The limits that differ between the families of thermostats. */
export interface ValueLimits {
  delay: { range: Range; digits: number };
  allowsNegativeAddress?: boolean;
}

export const threeDigitDelay: ValueLimits['delay'] = { range: [0, 999, 'INDEXWENDU010999之间'], digits: 3 };

interface ValueConfig {
  method: string;
  title: Label;
  range: Range;
  unit: string;
  decimalPlaces: number;
  allowNegative: boolean;
  maxIntegerDigits: number;
}

export class Values {
  readonly keypad: Keypad;

  constructor(
    screen: Screen,
    private readonly link: ThermostatLink,
    private readonly limits: ValueLimits,
  ) {
    this.keypad = new Keypad(screen);
  }

  /**
   * Returns the label, the range and the format of a value. They depend on the device's model and on its present unit.
   */
  getValueConfig(name: ValueName): ValueConfig {
    const { rules, state } = this.link;
    const { delay, allowsNegativeAddress = false } = this.limits;
    const unit = getUnit(state.status);
    const unitSign = state.status ? this.link.unitSign : '';
    const range = rules.temperatureRange[unit];
    const degrees = {
      range,
      unit: unitSign,
      decimalPlaces: rules.decimals,
      allowNegative: true,
      maxIntegerDigits: range[1] > 999 ? 4 : 3,
    };
    const whole = { decimalPlaces: 0, allowNegative: false, maxIntegerDigits: 3 };
    // prettier-ignore
    const configs: Record<ValueName, ValueConfig> = {
      setPoint: { ...degrees, method: 'stemp', title: rules.setPointTitle },
      hysteresis: { ...degrees, method: 'btemp', title: rules.hysteresisTitle, range: rules.hysteresisRange[unit] },
      high: { ...degrees, method: 'otp', title: rules.alarmTitles.high },
      low: { ...degrees, method: 'ltp', title: rules.alarmTitles.low },
      preAlarm: { ...degrees, method: 'alarm_temp', title: { fixed: keepChinese('预警') } },
      delay: { ...whole, method: 'delay', title: 'INDEXWENDU01延时', range: delay.range, unit: 's', maxIntegerDigits: delay.digits },
      address: { ...whole, method: 'slaveadd', title: 'INDEXWENDU01设备地址', range: [1, 247, 'INDEXWENDU011247之间'], unit: '', allowNegative: allowsNegativeAddress },
    };
    return configs[name];
  }

  /** Returns a reported value as text: `undefined` until the first report, and "0" if the report doesn't contain it. */
  getReportedText(name: ValueName): string | undefined {
    const { status } = this.link.state;
    if (!status) return undefined;
    return roundDecimal(status[name], this.getValueConfig(name).decimalPlaces) ?? '0';
  }

  /**
   * The bus address can be changed even before the first report, because a wrong address may be the reason for missing
   * reports.
   */
  canEdit(name: ValueName): boolean {
    return name === 'address' || this.link.state.status !== undefined;
  }

  openKeypad(name: ValueName): void {
    if (this.canEdit(name)) this.keypad.open(() => this.createKeypadRequest(name));
  }

  private createKeypadRequest(name: ValueName): KeypadRequest {
    const { method, title, range, ...keypadOptions } = this.getValueConfig(name);
    const [min, max, errorText] = range;
    return {
      ...keypadOptions,
      title: labelText(title),
      value: this.getReportedText(name),
      range: { min, max, errorText: t(errorText) },
      send: (_, { typed }) => {
        // A wrong address may have caused the communication error.
        const optimisticChanges = name === 'address' ? { tongXunYiChang: false } : {};
        showOptimistically(this.link.state, optimisticChanges, () => this.link.wenDuSheBeiSet(method, typed));
      },
    };
  }
}
