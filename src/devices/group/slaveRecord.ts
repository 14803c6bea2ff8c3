/** Parses a master's list of slaves, and formats the readings of a slave. */
import { formatBase60 } from '../../shell/dates';
import { t } from '../../shell/i18n';
import type { Report } from '../../shell/links/report';
import { parseNumber } from '../kit/readings/parseNumber';
import { shiftAndRound, formatRawNumber, shiftDecimalPoint } from '../kit/readings/decimals';
import { formatBigCurrent, formatBigPower, formatCurrent, formatPower, formatVoltage } from '../kit/readings/formats';
import { getDianYuanGongZuoMoShi } from '../kit/readings/registers';
import { type Units, createUnits } from './units';

/** The values in a row of the list, by position. `currentResolution` is 0 if the slave reports currents in mA. */
// prettier-ignore
const fieldNames = [
  'id', 'currentResolution', 'on', 'outV', 'outI', 'outP', 'alarm', 'turnOn', 'mode', 'inV', 'fahrenheit', 'tIn', 'tProbe',
  'cap', 'energy', 'time', 'setV', 'setI',
] as const;
/** NaN for values that aren't numbers. */
type RawValues = Readonly<Record<(typeof fieldNames)[number], number>>;

/** Abbreviations of the protections, by alarm code. The last ones differ from those on a supply's own screen. */
// prettier-ignore
const alarmNames = [
  '', 'OVP', 'OCP', 'OPP', 'LVP', 'OAH', 'OHP', 'OTP', 'OEP', 'OWH', 'ICP', 'IVP', 'ETP', 'BAF', 'BCH',
];
/** The values of `SlaveRecord.turnOn`. "standby" means that the supply itself is switched off. */
export const outputStates = { off: 0, on: 1, standby: 2 } as const;
/** The codes in the command "listclear", which clears an alarm or resets a counter. */
export const clearCodes = { alarm: 1, time: 2, capacity: 3, energy: 4 } as const;
/** The reported temperature if no probe is connected. */
const noProbeValue = 8888;

export interface SlaveRecord {
  /** The bus address. A master may list an address twice, and an empty row has the address 0. */
  id: number;
  name: string;
  /** 0 means offline. The user can choose a slave for commands and data groups only if this is 1. */
  on: number;
  /** The state of the output: one of `outputStates`, or an unknown number. */
  turnOn: number;
  mode: string;
  /** The abbreviation of the alarm, or "OFFLINE". Empty if there is no alarm. */
  alarm: string;
  units: Units;
  raw: RawValues;
}

export const isSlaveOnline = ({ on }: Pick<SlaveRecord, 'on'>): boolean => on !== 0;
export const isSlaveSelectable = ({ on }: Pick<SlaveRecord, 'on'>): boolean => on === 1;

export const padAddress = (id: number): string => String(id).padStart(3, '0');

/** Addresses and output states are sent back to the master in commands, so they must be whole numbers. */
const wholeNumberOrZero = (value: number): number => (Number.isSafeInteger(value) ? value : 0);

const offlineStatus = { turnOn: outputStates.off, mode: '--', alarm: 'OFFLINE' };

const parseOnlineStatus = (raw: RawValues) => ({
  turnOn: wholeNumberOrZero(raw.turnOn),
  mode: getDianYuanGongZuoMoShi(raw.mode) || '--',
  alarm: alarmNames[raw.alarm] ?? '',
});

function parseSlaveRow(row: readonly unknown[]): SlaveRecord {
  const raw = {} as Record<keyof RawValues, number>;
  for (const [position, field] of fieldNames.entries())
    raw[field] = position < row.length ? parseNumber(row[position]) : 0;
  const id = wholeNumberOrZero(raw.id);
  const on = raw.on || 0;
  return {
    id,
    name: `${t('从机')} ${padAddress(id)}`,
    on,
    ...(on ? parseOnlineStatus(raw) : offlineStatus),
    units: createUnits({ isBigModel: raw.currentResolution !== 0, isFahrenheit: raw.fahrenheit !== 0 }),
    raw,
  };
}

/** Returns `undefined` if the report isn't a list of slaves. */
export function parseDevList({ method, param }: Report): SlaveRecord[] | undefined {
  if (method !== 'devlist' || !Array.isArray(param)) return undefined;
  return param.filter(Array.isArray).map(row => parseSlaveRow(row));
}

const formatVolts = (raw: number) => formatVoltage(shiftDecimalPoint(raw, 2));
const formatAmperes = (raw: number, { currentResolution }: RawValues) =>
  currentResolution === 0 ? formatCurrent(shiftDecimalPoint(raw, 3)) : formatBigCurrent(shiftDecimalPoint(raw, 2));
const formatRawTenths = (raw: number) => shiftAndRound(raw, 1, 2) ?? '--';
const formatRawHundredths = (raw: number) => formatRawNumber(raw, 2) ?? '--';

const readingFormatters = {
  outV: formatVolts,
  outI: formatAmperes,
  outP: (raw, { currentResolution }) => (currentResolution === 0 ? formatPower(raw) : formatBigPower(raw)),
  tIn: formatRawTenths,
  setV: formatVolts,
  setI: formatAmperes,
  inV: formatRawHundredths,
  tProbe: raw => (raw === noProbeValue ? '--' : formatRawTenths(raw)),
  time: raw => formatBase60(wholeNumberOrZero(Math.max(0, Math.floor(raw)))),
  cap: formatRawHundredths,
  energy: formatRawHundredths,
} satisfies Partial<Record<keyof RawValues, (raw: number, all: RawValues) => string>>;
export type ReadingName = keyof typeof readingFormatters;

/** Formats a reading for display. Call this only for visible cards, because a bus can have hundreds of slaves. */
export function formatReading({ on, raw }: SlaveRecord, reading: ReadingName): string {
  if (!on) return reading === 'time' ? '--:--' : '--.--';
  return readingFormatters[reading](raw[reading], raw);
}
