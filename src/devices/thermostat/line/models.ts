/** The kinds of controller that name themselves by a model code, and what each allows. */
import { t, type TextKey } from '../../../shell/i18n';
import { settings } from '../../../shell/settings';
import { numberOf } from '../../kit/readings/numberOf';
import { isSet } from '../../kit/readings/readings';
import type { DeviceRecord } from '../../record';

/** Both ends belong to it. */
export type Range = readonly [least: number, most: number, refusal: TextKey];
type ByUnit<T> = Record<'C' | 'F', T>;

/** A text of the table, or one that stays Chinese. */
export type Words = TextKey | { fixed: string };
export const say = (words: Words): string => (typeof words === 'string' ? t(words) : words.fixed);

export interface ModelRules {
  /** Stands for the device's unit, where it does not measure degrees. */
  sign?: string;
  decimals: number;
  /** Of the set point and both thresholds. */
  temperature: ByUnit<Range>;
  hysteresis: ByUnit<Range>;
  /** The largest offset to either side. */
  calibration: ByUnit<number>;
  setPointTitle: Words;
  hysteresisTitle: Words;
  alarmTitles: Record<'high' | 'low', Words>;
  panelTitles: Record<'A' | 'M', Words>;
  /** Under the reading in manual mode. */
  readingTitle: Words;
  directions: Record<'H' | 'C', Words>;
  /** For the released and the energised relay, where that neither heats nor cools. */
  relayWords?: readonly [Words, Words];
  /** The page can switch between automatic and manual. */
  hasModes: boolean;
  /** It has the choice between heating and cooling. */
  hasDirection: boolean;
}

export const ordinary: ModelRules = {
  decimals: 1,
  temperature: { C: [-40, 110, 'INDEXWENDU0140110之间'], F: [-40, 230, 'INDEXWENDU0140230之间'] },
  hysteresis: { C: [0.1, 30, 'INDEXWENDU0130之间'], F: [0.1, 54, 'INDEXWENDU01154之间'] },
  calibration: { C: 10, F: 18 },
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
const kinds = [
  {
    flag: 'isGaoWen',
    codes: [0x5401, 0x5500],
    rules: {
      temperature: { C: [-100, 999, 'INDEXWENDU011100999之间'], F: [-148, 1800, 'INDEXWENDU011481800之间'] },
      hysteresis: { C: [1, 50, 'INDEXWENDU01150之间'], F: [1, 90, 'INDEXWENDU01190之间'] },
      calibration: { C: 20, F: 36 },
    },
  },
  {
    // It switches between a start and a stop temperature.
    flag: 'isNewVersion',
    codes: [0x5001, 0x5099],
    rules: {
      hysteresis: ordinary.temperature,
      setPointTitle: 'INDEXWENDU01启动温度',
      hysteresisTitle: 'INDEXWENDU01终止温度',
      hasDirection: false,
    },
  },
] as const satisfies { flag: string; codes: [number, number]; rules: Partial<ModelRules> }[];

/** `isShouDong`: it names model and firmware, and such controllers have no choice of their power-on state. */
export type ModelFlags = Partial<Record<(typeof kinds)[number]['flag'] | 'isShouDong', true>>;

/** A flag that was raised stays. */
export function flagsAfter(before: ModelFlags, code: unknown, firmware: unknown): ModelFlags {
  const flags = { ...before };
  for (const { flag, codes } of kinds) if (numberOf(code) >= codes[0] && numberOf(code) <= codes[1]) flags[flag] = true;
  if (isSet(code) && isSet(firmware)) flags.isShouDong = true;
  return flags;
}

export const rulesOf = (flags: ModelFlags): ModelRules =>
  Object.assign({}, ordinary, ...kinds.filter(({ flag }) => flags[flag]).map(({ rules }) => rules)) as ModelRules;

/** One product has a label of its own. */
export const labelOf = ({ productBusinessId }: DeviceRecord): string | undefined =>
  productBusinessId === settings.products.customLabelProductId ? settings.customProductLabel : undefined;
