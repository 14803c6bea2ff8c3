/** The numbers that are set on a thermostat: how each reads, what it may be, and the keypad that takes it. */
import type { Screen } from '../../../navigation/Screen';
import { chinese, t } from '../../../shell/i18n';
import { showEarly } from '../../../shell/links/early';
import { Keypad } from '../../kit/entry/Keypad';
import { rounded } from '../../kit/readings/decimals';
import { type Range, say, type Words } from '../line/models';
import { unitOf } from '../line/status';
import type { ThermostatLine } from '../line/ThermostatLine';

export type ValueName = 'setPoint' | 'hysteresis' | 'delay' | 'high' | 'low' | 'address' | 'preAlarm';

/** What the families' keypads differ in. */
export interface ValueLimits {
  delay: { range: Range; digits: number };
  addressHasMinus?: boolean;
}

export const shortDelay: ValueLimits['delay'] = { range: [0, 999, 'INDEXWENDU010999之间'], digits: 3 };

interface ValueRow {
  method: string;
  title: Words;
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
    private readonly line: ThermostatLine,
    private readonly limits: ValueLimits,
  ) {
    this.keypad = new Keypad(screen);
  }

  /** As the device's model and unit have it now. */
  rowOf(name: ValueName): ValueRow {
    const { rules, state } = this.line;
    const { delay, addressHasMinus = false } = this.limits;
    const unit = unitOf(state.status);
    const sign = state.status ? this.line.sign : '';
    const degrees = {
      range: rules.temperature[unit],
      unit: sign,
      decimalPlaces: rules.decimals,
      allowNegative: true,
      maxIntegerDigits: 3,
    };
    const whole = { decimalPlaces: 0, allowNegative: false, maxIntegerDigits: 3 };
    // prettier-ignore
    const rows: Record<ValueName, ValueRow> = {
      setPoint: { ...degrees, method: 'stemp', title: rules.setPointTitle },
      hysteresis: { ...degrees, method: 'btemp', title: rules.hysteresisTitle, range: rules.hysteresis[unit] },
      high: { ...degrees, method: 'otp', title: rules.alarmTitles.high },
      low: { ...degrees, method: 'ltp', title: rules.alarmTitles.low },
      preAlarm: { ...degrees, method: 'alarm_temp', title: { fixed: chinese('预警') } },
      delay: { ...whole, method: 'delay', title: 'INDEXWENDU01延时', range: delay.range, unit: 's', maxIntegerDigits: delay.digits },
      address: { ...whole, method: 'slaveadd', title: 'INDEXWENDU01设备地址', range: [1, 247, 'INDEXWENDU011247之间'], unit: '', allowNegative: addressHasMinus },
    };
    return rows[name];
  }

  /** Nothing before the first status; "0" where a status lacks it. */
  textOf(name: ValueName): string | undefined {
    const { status } = this.line.state;
    return status && (rounded(status[name], this.rowOf(name).decimalPlaces) ?? '0');
  }

  /** The address can be set without a status: that is how an error on the bus is put right. */
  canEdit(name: ValueName): boolean {
    return name === 'address' || this.line.state.status !== undefined;
  }

  edit(name: ValueName): void {
    if (!this.canEdit(name)) return;
    const { method, title, range, ...keys } = this.rowOf(name);
    this.keypad.open({
      ...keys,
      title: say(title),
      value: this.textOf(name),
      range: { least: range[0], most: range[1], refusal: t(range[2]) },
      send: (_, { typed }) =>
        showEarly(this.line.state, name === 'address' ? { tongXunYiChang: false } : {}, () =>
          this.line.wenDuSheBeiSet(method, typed),
        ),
    });
  }
}
