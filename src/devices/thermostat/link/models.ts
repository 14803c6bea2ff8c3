/** The kinds of controller that name themselves by a model code, and what each allows. */
import { t, type TextKey } from '../../../shell/i18n';
import { settings } from '../../../shell/settings';
import { numberOf } from '../../kit/readings/numberOf';
import { isSet } from '../../kit/readings/readings';
import type { DeviceRecord } from '../../record';

/** Both ends belong to it. */
export type Range = readonly [min: number, max: number, errorText: TextKey];
type ByUnit<T> = Record<'C' | 'F', T>;

/** A text of the table, or one that stays Chinese. */
export type Label = TextKey | { fixed: string };
export const labelText = (label: Label): string => (typeof label === 'string' ? t(label) : label.fixed);

export interface ModelRules {
  /** Stands for the device's unit, where it does not measure degrees. */
  unitSign?: string;
  decimals: number;
  /** Of the set point and both thresholds. */
  temperatureRange: ByUnit<Range>;
  hysteresisRange: ByUnit<Range>;
  /** The largest offset to either side. */
  maxOffset: ByUnit<number>;
  setPointTitle: Label;
  hysteresisTitle: Label;
  alarmTitles: Record<'high' | 'low', Label>;
  panelTitles: Record<'A' | 'M', Label>;
  /** Under the reading in manual mode. */
  readingTitle: Label;
  directions: Record<'H' | 'C', Label>;
  /** For the released and the energised relay, where that neither heats nor cools. */
  relayLabels?: readonly [Label, Label];
  /** The page can switch between automatic and manual. */
  hasModes: boolean;
  /** It has the choice between heating and cooling. */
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

/** What each kind changes of the ordinary rules. Where a device has named two, the later row holds. */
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
    // It switches between a start and a stop temperature.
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

/** `isShouDong`: it names model and firmware, and such controllers have no choice of their power-on state. */
export type ModelFlags = Partial<Record<(typeof modelKinds)[number]['flag'] | 'isShouDong', true>>;

/** A flag that was raised stays. */
export function addModelFlags(before: ModelFlags, code: unknown, firmware: unknown): ModelFlags {
  const flags = { ...before };
  for (const { flag, codes } of modelKinds)
    if (numberOf(code) >= codes[0] && numberOf(code) <= codes[1]) flags[flag] = true;
  if (isSet(code) && isSet(firmware)) flags.isShouDong = true;
  return flags;
}

export const rulesOf = (flags: ModelFlags): ModelRules =>
  Object.assign(
    {},
    defaultRules,
    ...modelKinds.filter(({ flag }) => flags[flag]).map(({ rules }) => rules),
  ) as ModelRules;

/** One product has a label of its own. */
export const customLabelOf = ({ productBusinessId }: DeviceRecord): string | undefined =>
  productBusinessId === settings.products.customLabelProductId ? settings.customProductLabel : undefined;
