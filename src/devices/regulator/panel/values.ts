/** The numbers that are set with the keypad: a row each. */
import { t, type TextKey } from '../../../shell/i18n';
import type { KeypadLimits } from '../../../widgets/keypad/keypadRules';
import type { RegulatorStatus } from '../status';

export interface ValueDefinition extends KeypadLimits {
  method: string;
  title: (status: Pick<RegulatorStatus, 'kind' | 'unit'>) => string;
  /** Where it is not the regulator's. */
  unit?: string;
  decimalPlaces: number;
}

const startAndStop = ['K8开始', 'K8停止'] as const;
const setAndHysteresis = ['K8设定', 'K8回差'] as const;
/** By the kind of the thresholds. */
const thresholdLabels = [startAndStop, setAndHysteresis, startAndStop, setAndHysteresis];

export const hasStartAndStop = (kind: number): boolean => thresholdLabels[kind] === startAndStop;

function huoquQiTingLeiXing(kind: number, position: 0 | 1): string {
  const key = thresholdLabels[kind]?.[position];
  return key ? t(key) : '--';
}

/** A hygrostat differs by its unit alone. */
export const textForUnit = (unit: string | undefined, temperature: TextKey, humidity: TextKey): string =>
  t(unit === '%' ? humidity : temperature);

const measuredValue = { allowNegative: true, decimalPlaces: 1, maxIntegerDigits: 3 };
const seconds = { allowNegative: false, decimalPlaces: 0, maxIntegerDigits: 4, unit: 's' };

export type ValueName = 'first' | 'second' | 'delay' | 'low' | 'high';

export const valueDefinitions: Record<ValueName, ValueDefinition> = {
  first: { ...measuredValue, method: 'stemp', title: ({ kind }) => huoquQiTingLeiXing(kind, 0) },
  second: { ...measuredValue, method: 'btemp', title: ({ kind }) => huoquQiTingLeiXing(kind, 1) },
  delay: { ...seconds, method: 'delay', title: () => t('INDEXWENDU01延时') },
  low: { ...measuredValue, method: 'ltp', title: ({ unit }) => textForUnit(unit, '低温', '低湿') },
  high: { ...measuredValue, method: 'otp', title: ({ unit }) => textForUnit(unit, '高温', '高湿') },
};
