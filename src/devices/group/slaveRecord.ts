/** One row of a master's list of slaves: what it is at the door, and its readings as texts for whoever shows them. */
import { formatBase60 } from '../../shell/dates';
import { t } from '../../shell/i18n';
import type { Report } from '../../shell/links/report';
import { numberOf } from '../kit/readings/numberOf';
import { shiftAndRound, shiftDecimalPoint } from '../kit/readings/decimals';
import { formatBigCurrent, formatBigPower, formatCurrent, formatPower, formatVoltage } from '../kit/readings/formats';
import { getDianYuanGongZuoMoShi } from '../kit/readings/registers';
import { type Units, createUnits } from './units';

/** By position. */
// prettier-ignore
const fields = [
  'id', 'currentResolution', 'on', 'outV', 'outI', 'outP', 'alarm', 'turnOn', 'mode', 'inV', 'fahrenheit', 'tIn', 'tProbe',
  'cap', 'energy', 'time', 'setV', 'setI',
] as const;
/** NaN where the master said something that is no number. */
type RawValues = Readonly<Record<(typeof fields)[number], number>>;

/** A single supply names its last codes otherwise. */
const alarms = ' OVP OCP OPP LVP OAH OHP OTP OEP OWH ICP IVP ETP BAF BCH'.split(' ');
const noProbeValue = 8888;

export interface SlaveRecord {
  /** Its address on the bus. A master may list one twice, and an empty row has 0. */
  id: number;
  name: string;
  /** 0 is offline. Only a slave with 1 is offered in the batch panel and the editor of data groups. */
  on: number;
  /** The output: 0 off, 1 on, 2 the supply is powered off. */
  turnOn: number;
  mode: string;
  /** Empty for none. */
  alarm: string;
  units: Units;
  raw: RawValues;
}

export const padAddress = (id: number): string => String(id).padStart(3, '0');

/** These go back to the master in commands. */
const toWholeNumber = (value: number): number => (Number.isSafeInteger(value) ? value : 0);

function parseRow(row: readonly unknown[]): SlaveRecord {
  const raw = {} as Record<keyof RawValues, number>;
  fields.forEach((field, position) => (raw[field] = position < row.length ? numberOf(row[position]) : 0));
  const [id, on] = [toWholeNumber(raw.id), raw.on || 0];
  return {
    id,
    name: `${t('从机')} ${padAddress(id)}`,
    on,
    turnOn: on ? toWholeNumber(raw.turnOn) : 0,
    mode: (on && getDianYuanGongZuoMoShi(raw.mode)) || '--',
    alarm: on ? (alarms[raw.alarm] ?? '') : 'OFFLINE',
    units: createUnits(raw.currentResolution !== 0, raw.fahrenheit !== 0),
    raw,
  };
}

/** Nothing for another report, and for one that lacks its list. */
export const parseDevList = ({ method, param }: Report): SlaveRecord[] | undefined =>
  method === 'devlist' && Array.isArray(param) ? param.filter(Array.isArray).map(parseRow) : undefined;

const formatVolts = (raw: number) => formatVoltage(shiftDecimalPoint(raw, 2));
const formatAmperes = (raw: number, { currentResolution }: RawValues) =>
  currentResolution === 0 ? formatCurrent(shiftDecimalPoint(raw, 3)) : formatBigCurrent(shiftDecimalPoint(raw, 2));
const formatTenths = (raw: number) => shiftAndRound(raw, 1, 2) ?? '--';
const formatHundredths = (raw: number) => shiftAndRound(raw, 2, 2) ?? '--';

const readingFormatters = {
  outV: formatVolts,
  outI: formatAmperes,
  outP: (raw, { currentResolution }) => (currentResolution === 0 ? formatPower : formatBigPower)(raw),
  tIn: formatTenths,
  setV: formatVolts,
  setI: formatAmperes,
  inV: formatHundredths,
  tProbe: raw => (raw === noProbeValue ? '--' : formatTenths(raw)),
  time: raw => formatBase60(toWholeNumber(Math.max(0, Math.floor(raw)))),
  cap: formatHundredths,
  energy: formatHundredths,
} satisfies Partial<Record<keyof RawValues, (raw: number, all: RawValues) => string>>;
export type Reading = keyof typeof readingFormatters;

/** Made when it is asked for: of a full bus only a few cards are in sight. */
export function formatReading({ on, raw }: SlaveRecord, reading: Reading): string {
  if (on) return readingFormatters[reading](raw[reading], raw);
  return reading === 'time' ? '--:--' : '--.--';
}
