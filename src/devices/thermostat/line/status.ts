/** A thermostat's status array, `wenDuParam`, as a record with names. A number that is missing is NaN. */
import { numberOf } from '../../kit/readings/numberOf';
import { at, is, textOf } from '../../kit/readings/readings';

export type ThermostatStatus = ReturnType<typeof statusOf>;

export function statusOf(param: readonly unknown[]) {
  const number = (position: number) => numberOf(at(param, position));
  const isOn = (position: number) => is(at(param, position), 1);
  return {
    /** 1 energised, 0 released. */
    relay: number(0),
    /** "A" automatic, "M" manual. */
    mode: textOf(param[1]),
    /** When power returns: 0 off, 1 on, 2 as before. */
    powerOn: number(2),
    reading: number(3),
    /** "C", and all else counts as °F. */
    unit: textOf(param[4]),
    /** "H" heating, "C" cooling. */
    direction: textOf(param[5]),
    setPoint: number(6),
    hysteresis: number(7),
    offset: number(8),
    delay: number(9),
    highAlarmOn: isOn(10),
    high: number(11),
    lowAlarmOn: isOn(12),
    low: number(13),
    buzzerOn: isOn(14),
    /** 0 healthy, 1 lost; the families differ in what other codes mean. */
    sensor: number(15),
    /** The emergency stop. */
    stopped: number(18) !== 0,
    delayOn: isOn(19),
    baudRate: textOf(param[22]),
    address: number(23),
    /** With two relays; `relay` is then 0 at rest, 1 heating, 2 cooling. */
    twoRelays: { ledOn: number(21) === 0, power: textOf(param[26]), heatOn: isOn(29), coolOn: isOn(30) },
    /** With a program. Its segments count from 1, and 0 is one that has not started. */
    preAlarm: number(26),
    running: { segment: number(27), minutesLeft: number(28) },
    /** With a record of its runs. Some places have a second meaning here, and the texts are as they came. */
    panel: {
      reading: textOf(param[3]),
      alarmSeconds: number(5),
      setPoint: textOf(param[6]),
      fluctuation: textOf(param[7]),
      period: textOf(param[8]),
      runSeconds: number(14),
    },
  };
}

export const highAlarmReached = ({ highAlarmOn, reading, high }: ThermostatStatus): boolean =>
  highAlarmOn && reading >= high;
export const lowAlarmReached = ({ lowAlarmOn, reading, low }: ThermostatStatus): boolean =>
  lowAlarmOn && reading <= low;

export const unitOf = (status: ThermostatStatus | undefined): 'C' | 'F' => (status?.unit === 'C' ? 'C' : 'F');
export const unitSignOf = (status: ThermostatStatus | undefined): string => ({ C: '℃', F: '℉' })[unitOf(status)];
