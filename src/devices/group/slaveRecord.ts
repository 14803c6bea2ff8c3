/** One row of a master's list of slaves: what it is at the door, and its readings as texts for whoever shows them. */
import { bySixty } from '../../shell/dates';
import { t } from '../../shell/i18n';
import type { Report } from '../../shell/links/report';
import { numberOf } from '../kit/readings/numberOf';
import { scaled, shifted } from '../kit/readings/decimals';
import { formatBigCurrent, formatBigPower, formatCurrent, formatPower, formatVoltage } from '../kit/readings/formats';
import { getDianYuanGongZuoMoShi } from '../kit/readings/registers';
import { type Units, unitsOf } from './units';

/** By position. */
// prettier-ignore
const fields = [
  'id', 'currentResolution', 'on', 'outV', 'outI', 'outP', 'alarm', 'turnOn', 'mode', 'inV', 'fahrenheit', 'tIn', 'tProbe',
  'cap', 'energy', 'time', 'setV', 'setI',
] as const;
/** NaN where the master said something that is no number. */
type Raw = Readonly<Record<(typeof fields)[number], number>>;

/** A single supply names its last codes otherwise. */
const alarms = ' OVP OCP OPP LVP OAH OHP OTP OEP OWH ICP IVP ETP BAF BCH'.split(' ');
const noProbe = 8888;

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
  raw: Raw;
}

export const threeDigits = (id: number): string => String(id).padStart(3, '0');

/** These go back to the master in commands. */
const whole = (value: number): number => (Number.isSafeInteger(value) ? value : 0);

function readRow(row: readonly unknown[]): SlaveRecord {
  const raw = {} as Record<keyof Raw, number>;
  fields.forEach((field, position) => (raw[field] = position < row.length ? numberOf(row[position]) : 0));
  const [id, on] = [whole(raw.id), raw.on || 0];
  return {
    id,
    name: `${t('从机')} ${threeDigits(id)}`,
    on,
    turnOn: on ? whole(raw.turnOn) : 0,
    mode: (on && getDianYuanGongZuoMoShi(raw.mode)) || '--',
    alarm: on ? (alarms[raw.alarm] ?? '') : 'OFFLINE',
    units: unitsOf(raw.currentResolution !== 0, raw.fahrenheit !== 0),
    raw,
  };
}

/** Nothing for another report, and for one that lacks its list. */
export const parseDevList = ({ method, param }: Report): SlaveRecord[] | undefined =>
  method === 'devlist' && Array.isArray(param) ? param.filter(Array.isArray).map(readRow) : undefined;

const volts = (raw: number) => formatVoltage(shifted(raw, 2));
const amperes = (raw: number, { currentResolution }: Raw) =>
  currentResolution === 0 ? formatCurrent(shifted(raw, 3)) : formatBigCurrent(shifted(raw, 2));
const tenths = (raw: number) => scaled(raw, 1, 2) ?? '--';
const hundredths = (raw: number) => scaled(raw, 2, 2) ?? '--';

const readings = {
  outV: volts,
  outI: amperes,
  outP: (raw, { currentResolution }) => (currentResolution === 0 ? formatPower : formatBigPower)(raw),
  tIn: tenths,
  setV: volts,
  setI: amperes,
  inV: hundredths,
  tProbe: raw => (raw === noProbe ? '--' : tenths(raw)),
  time: raw => bySixty(whole(Math.max(0, Math.floor(raw)))),
  cap: hundredths,
  energy: hundredths,
} satisfies Partial<Record<keyof Raw, (raw: number, all: Raw) => string>>;
export type Reading = keyof typeof readings;

/** Made when it is asked for: of a full bus only a few cards are in sight. */
export function readingOf({ on, raw }: SlaveRecord, reading: Reading): string {
  if (on) return readings[reading](raw[reading], raw);
  return reading === 'time' ? '--:--' : '--.--';
}
