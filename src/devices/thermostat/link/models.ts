/** The ranges and labels on the screen of a thermostat, which depend on its model. */
import { t, type TextKey } from '../../../shell/i18n';
import { settings } from '../../../shell/settings';
import { parseNumber } from '../../kit/readings/parseNumber';
import { isNonZero } from '../../kit/readings/readings';
import type { DeviceRecord } from '../../record';

/** A range that includes `min` and `max`. `errorText` is shown for values outside the range. */
export type Range = readonly [min: number, max: number, errorText: TextKey];
type ByUnit<T> = Record<'C' | 'F', T>;

/** The key of a translated text, or a text that is Chinese in all languages. */
export type Label = TextKey | { fixed: string };
export const labelText = (label: Label): string => (typeof label === 'string' ? t(label) : label.fixed);

export interface ModelRules {
  /** Replaces the sign of the device's unit. For devices that don't measure temperatures. */
  unitSign?: string;
  /** The number of decimals of readings, set points and alarm limits. */
  decimals: number;
  /** The range of the set point and of the alarm limits. */
  temperatureRange: ByUnit<Range>;
  hysteresisRange: ByUnit<Range>;
  /** The largest calibration offset, whether positive or negative. */
  maxOffset: ByUnit<number>;
  setPointTitle: Label;
  hysteresisTitle: Label;
  alarmTitles: Record<'high' | 'low', Label>;
  panelTitles: Record<'A' | 'M', Label>;
  /** The text below the reading in manual mode. */
  readingTitle: Label;
  directions: Record<'H' | 'C', Label>;
  /** The texts for a released and an energized relay. Only for relays that neither heat nor cool. */
  relayLabels?: readonly [Label, Label];
  /** Whether the user can choose between automatic and manual mode. */
  hasModes: boolean;
  /** Whether the user can choose between heating and cooling. */
  hasDirection: boolean;
}

export const defaultRules: ModelRules = {
  decimals: 1,
  temperatureRange: { C: [-40, 110, 'INDEXWENDU0140110之间'], F: [-40, 230, 'INDEXWENDU0140230之间'] },
  hysteresisRange: { C: [0.1, 30, 'INDEXWENDU0130之间'], F: [0.1, 54, 'INDEXWENDU01154之间'] },
  maxOffset: { C: 10, F: 18 },
  setPointTitle: 'INDEXWENDU01设定',
  hysteresisTitle: 'INDEXWENDU01回差',
  alarmTitles: { high: 'INDEXWENDU01高温', low: 'INDEXWENDU01低温' },
  panelTitles: { A: 'SC1000233', M: 'SC1000243' },
  readingTitle: 'SC1000245',
  directions: { H: 'INDEXWENDU01加热', C: 'INDEXWENDU01制冷' },
  hasModes: true,
  hasDirection: true,
};

/**
 * How the rules for special models differ from `defaultRules`. `codes` is the range of their model codes. If a device
 * has reported codes from both ranges, the later row takes precedence.
 */
const modelKinds = [
  {
    flag: 'isGaoWen',
    codes: [0x5401, 0x5500],
    rules: {
      temperatureRange: { C: [-100, 999, 'INDEXWENDU011100999之间'], F: [-148, 1800, 'INDEXWENDU011481800之间'] },
      hysteresisRange: { C: [1, 50, 'INDEXWENDU01150之间'], F: [1, 90, 'INDEXWENDU01190之间'] },
      maxOffset: { C: 20, F: 36 },
    },
  },
  {
    // These models have a start and a stop temperature instead of a set point and a hysteresis.
    flag: 'isNewVersion',
    codes: [0x5001, 0x5099],
    rules: {
      hysteresisRange: defaultRules.temperatureRange,
      setPointTitle: 'INDEXWENDU01启动温度',
      hysteresisTitle: 'INDEXWENDU01终止温度',
      hasDirection: false,
    },
  },
] as const satisfies { flag: string; codes: [number, number]; rules: Partial<ModelRules> }[];

/**
 * - `isGaoWen`: a model for high temperatures.
 * - `isNewVersion`: a model with a start and a stop temperature.
 * - `isShouDong` ("manual"): the controller reports codes for its model and its firmware. Such controllers have no
 *   setting for the power-on state.
 */
export type ModelFlags = Partial<Record<(typeof modelKinds)[number]['flag'] | 'isShouDong', true>>;

/** Adds the flags for the reported codes. Existing flags are never removed. */
export function addModelFlags(before: ModelFlags, code: unknown, firmware: unknown): ModelFlags {
  const flags = { ...before };
  const modelCode = parseNumber(code);
  for (const { flag, codes } of modelKinds) {
    const [firstCode, lastCode] = codes;
    if (modelCode >= firstCode && modelCode <= lastCode) flags[flag] = true;
  }
  if (isNonZero(code) && isNonZero(firmware)) flags.isShouDong = true;
  return flags;
}

export function getModelRules(flags: ModelFlags): ModelRules {
  const modelRules = { ...defaultRules };
  for (const { flag, rules } of modelKinds) if (flags[flag]) Object.assign(modelRules, rules);
  return modelRules;
}

/** Returns the custom label, which only one product has. `undefined` for all other products. */
export const getCustomLabel = ({ productBusinessId }: DeviceRecord): string | undefined =>
  productBusinessId === settings.products.customLabelProductId ? settings.customProductLabel : undefined;
