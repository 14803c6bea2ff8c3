/** A thermostat's status array, `wenDuParam`, as a record with names. A number that is missing is NaN. */
import { unitSymbol } from '../../kit/readings/degrees';
import { numberOf } from '../../kit/readings/numberOf';
import { statusPositions } from '../../kit/readings/statusPositions';
import { itemAt, isCode, textOf } from '../../kit/readings/readings';

export type ThermostatStatus = ReturnType<typeof parseStatus>;

export function parseStatus(param: readonly unknown[]) {
  const numberAt = (position: number) => numberOf(itemAt(param, position));
  const isOnAt = (position: number) => isCode(itemAt(param, position), 1);
  const positions = statusPositions.thermostat;
  const { panel } = positions;
  return {
    /** 1 energised, 0 released. */
    relay: numberAt(positions.relay),
    relayOn: numberAt(positions.relay) === 1,
    /** "A" automatic, "M" manual. */
    mode: textOf(param[positions.mode]),
    /** When power returns: 0 off, 1 on, 2 as before. */
    powerOn: numberAt(positions.powerOn),
    reading: numberAt(positions.reading),
    /** "C", and all else counts as °F. */
    unit: textOf(param[positions.unit]),
    /** "H" heating, "C" cooling. */
    direction: textOf(param[positions.direction]),
    heats: textOf(param[positions.direction]) === 'H',
    setPoint: numberAt(positions.setPoint),
    hysteresis: numberAt(positions.hysteresis),
    offset: numberAt(positions.offset),
    delay: numberAt(positions.delay),
    highAlarmOn: isOnAt(positions.highAlarmOn),
    high: numberAt(positions.high),
    lowAlarmOn: isOnAt(positions.lowAlarmOn),
    low: numberAt(positions.low),
    buzzerOn: isOnAt(positions.buzzerOn),
    /** 0 healthy, 1 lost; the families differ in what other codes mean. */
    sensor: numberAt(positions.fault),
    /** The emergency stop. */
    stopped: numberAt(positions.stopped) !== 0,
    delayOn: isOnAt(positions.delayOn),
    baudRate: textOf(param[positions.baudRate]),
    address: numberAt(positions.address),
    /** Base thermostats and level controllers keep model and firmware there, so both are off for them. */
    noticeOn: isOnAt(positions.noticeOn),
    ledOn: numberAt(positions.ledOff) === 0,
    /** With two relays; `relay` is then 0 at rest, 1 heating, 2 cooling. */
    wattage: textOf(param[positions.power]),
    heatOn: isOnAt(positions.heatOn),
    coolOn: isOnAt(positions.coolOn),
    /** With a program. Its segments count from 1, and 0 is one that has not started. */
    preAlarm: numberAt(positions.preAlarm),
    running: { segment: numberAt(positions.segment), minutesLeft: numberAt(positions.minutesLeft) },
    /** With a record of its runs. Some places have a second meaning here, and the texts are as they came. */
    panel: {
      reading: textOf(param[positions.reading]),
      alarmSeconds: numberAt(panel.alarmSeconds),
      setPoint: textOf(param[panel.setPoint]),
      fluctuation: textOf(param[panel.fluctuation]),
      period: textOf(param[panel.period]),
      runSeconds: numberAt(panel.runSeconds),
    },
  };
}

export const isHighAlarmReached = ({ highAlarmOn, reading, high }: ThermostatStatus): boolean =>
  highAlarmOn && reading >= high;
export const isLowAlarmReached = ({ lowAlarmOn, reading, low }: ThermostatStatus): boolean =>
  lowAlarmOn && reading <= low;

export const unitOf = (status: ThermostatStatus | undefined): 'C' | 'F' => (status?.unit === 'C' ? 'C' : 'F');
export const unitSignOf = (status: ThermostatStatus | undefined): string => unitSymbol(unitOf(status));
