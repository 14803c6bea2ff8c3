/** Parses a thermostat's status array, `wenDuParam`. Missing numbers become NaN. */
import { unitSymbol } from '../../kit/readings/temperatureUnits';
import { parseNumber } from '../../kit/readings/parseNumber';
import { statusPositions } from '../../kit/readings/statusPositions';
import { itemAt, equalsCode, parseShortText } from '../../kit/readings/readings';

export type ThermostatStatus = ReturnType<typeof parseStatus>;

/** Returns whether a flag has the value `onCode`. `undefined` for anything but 0 and 1. */
const parseFlag = (code: unknown, onCode: 0 | 1): boolean | undefined =>
  equalsCode(code, 0) || equalsCode(code, 1) ? equalsCode(code, onCode) : undefined;

export function parseStatus(param: readonly unknown[]) {
  const numberAt = (position: number) => parseNumber(itemAt(param, position));
  const isOnAt = (position: number) => equalsCode(itemAt(param, position), 1);
  const positions = statusPositions.thermostat;
  const { panel } = positions;
  return {
    /** The relay: 0 is released, 1 is energized. With two relays, 0 is standby, 1 is heating and 2 is cooling. */
    relay: numberAt(positions.relay),
    relayOn: numberAt(positions.relay) === 1,
    /** "A" is automatic, "M" is manual. */
    mode: parseShortText(param[positions.mode]),
    /** The state of the relay when power returns: 0 is off, 1 is on, 2 is the previous state. */
    powerOnState: numberAt(positions.powerOnState),
    reading: numberAt(positions.reading),
    /** "C" is °C. Anything else counts as °F. */
    unit: parseShortText(param[positions.unit]),
    /** "H" is heating, "C" is cooling. */
    direction: parseShortText(param[positions.direction]),
    isHeatingMode: parseShortText(param[positions.direction]) === 'H',
    setPoint: numberAt(positions.setPoint),
    hysteresis: numberAt(positions.hysteresis),
    offset: numberAt(positions.offset),
    delay: numberAt(positions.delay),
    highAlarmOn: isOnAt(positions.highAlarmOn),
    high: numberAt(positions.high),
    lowAlarmOn: isOnAt(positions.lowAlarmOn),
    low: numberAt(positions.low),
    buzzerOn: isOnAt(positions.buzzerOn),
    /** The state of the sensor: 0 is good, 1 is faulty. The meaning of other codes depends on the family. */
    sensor: numberAt(positions.fault),
    /** Only 0 means "not stopped". A missing value counts as an emergency stop. */
    emergencyStopOn: numberAt(positions.emergencyStop) !== 0,
    delayOn: isOnAt(positions.delayOn),
    baudRate: parseShortText(param[positions.baudRate]),
    address: numberAt(positions.address),
    /**
     * `noticeOn` and `ledOn` are `undefined` for base thermostats and level controllers, which report their model and
     * firmware at these positions.
     */
    noticeOn: parseFlag(itemAt(param, positions.noticeOn), 1),
    ledOn: parseFlag(itemAt(param, positions.ledOff), 0),
    /** `wattage`, `heatOn` and `coolOn` are only for thermostats with two relays. */
    wattage: parseShortText(param[positions.power]),
    heatOn: isOnAt(positions.heatOn),
    coolOn: isOnAt(positions.coolOn),
    /**
     * `preAlarm` and `programProgress` are only for thermostats with a temperature program. Segment 0 means "not
     * started".
     */
    preAlarm: numberAt(positions.preAlarm),
    programProgress: { segment: numberAt(positions.segment), minutesLeft: numberAt(positions.minutesLeft) },
    /**
     * Only for thermostats that log when they were on, off or in alarm. At these positions, other thermostats report
     * other values, except for `reading`.
     */
    panel: {
      reading: parseShortText(param[positions.reading]),
      alarmSeconds: numberAt(panel.alarmSeconds),
      setPoint: parseShortText(param[panel.setPoint]),
      fluctuation: parseShortText(param[panel.fluctuation]),
      period: parseShortText(param[panel.period]),
      runSeconds: numberAt(panel.runSeconds),
    },
  };
}

export const isHighAlarmReached = ({ highAlarmOn, reading, high }: ThermostatStatus): boolean =>
  highAlarmOn && reading >= high;
export const isLowAlarmReached = ({ lowAlarmOn, reading, low }: ThermostatStatus): boolean =>
  lowAlarmOn && reading <= low;

export const getUnit = (status: ThermostatStatus | undefined): 'C' | 'F' => (status?.unit === 'C' ? 'C' : 'F');
export const getUnitSign = (status: ThermostatStatus | undefined): string => unitSymbol(getUnit(status));
