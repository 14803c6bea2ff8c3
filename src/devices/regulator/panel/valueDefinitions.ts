/** The values of a regulator that the user changes with the keypad. */
import { t, type TextKey } from '../../../shell/i18n';
import type { KeypadLimits } from '../../../widgets/keypad/keypadRules';
import type { RegulatorStatus } from '../status';

export interface ValueDefinition extends KeypadLimits {
  /** The method of the command that changes the value. */
  method: string;
  title: (status: Pick<RegulatorStatus, 'thresholdKind' | 'unit'>) => string;
  /** By default, the unit of the regulator's reading. */
  unit?: string;
  decimalPlaces: number;
}

const startAndStop = ['K8开始', 'K8停止'] as const;
const setPointAndHysteresis = ['K8设定', 'K8回差'] as const;
/** The index is the `thresholdKind`. */
const thresholdLabels = [startAndStop, setPointAndHysteresis, startAndStop, setPointAndHysteresis];

/** Whether the thresholds are start and stop values, instead of a set point and a hysteresis. */
export const hasStartAndStop = (thresholdKind: number): boolean => thresholdLabels[thresholdKind] === startAndStop;

/** Returns the label of the first or second threshold. */
function huoquQiTingLeiXing(thresholdKind: number, position: 0 | 1): string {
  const key = thresholdLabels[thresholdKind]?.[position];
  return key ? t(key) : '--';
}

/** Returns the text for temperature or for humidity. Only the unit shows which of them the device regulates. */
export const chooseTextForUnit = (unit: string | undefined, temperature: TextKey, humidity: TextKey): string =>
  t(unit === '%' ? humidity : temperature);

const measuredValueFormat = { allowNegative: true, decimalPlaces: 1, maxIntegerDigits: 3 };
const secondsFormat = { allowNegative: false, decimalPlaces: 0, maxIntegerDigits: 4, unit: 's' };

/** `first` and `second` are the thresholds. The names are also the test IDs of the rows. */
export type ValueName = 'first' | 'second' | 'delay' | 'low' | 'high';

export const valueDefinitions: Record<ValueName, ValueDefinition> = {
  first: {
    ...measuredValueFormat,
    method: 'stemp',
    title: ({ thresholdKind }) => huoquQiTingLeiXing(thresholdKind, 0),
  },
  second: {
    ...measuredValueFormat,
    method: 'btemp',
    title: ({ thresholdKind }) => huoquQiTingLeiXing(thresholdKind, 1),
  },
  delay: { ...secondsFormat, method: 'delay', title: () => t('INDEXWENDU01延时') },
  low: { ...measuredValueFormat, method: 'ltp', title: ({ unit }) => chooseTextForUnit(unit, '低温', '低湿') },
  high: { ...measuredValueFormat, method: 'otp', title: ({ unit }) => chooseTextForUnit(unit, '高温', '高湿') },
};
