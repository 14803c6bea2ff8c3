/** A thermostat's status array, `wenDuParam`, as a record with names. A number that is missing is NaN. */
import { unitSign } from '../../kit/readings/degrees';
import { numberOf } from '../../kit/readings/numberOf';
import { places } from '../../kit/readings/places';
import { at, is, textOf } from '../../kit/readings/readings';

export type ThermostatStatus = ReturnType<typeof statusOf>;

export function statusOf(param: readonly unknown[]) {
  const number = (position: number) => numberOf(at(param, position));
  const isOn = (position: number) => is(at(param, position), 1);
  const place = places.thermostat;
  const { panel } = place;
  return {
    /** 1 energised, 0 released. */
    relay: number(place.relay),
    relayOn: number(place.relay) === 1,
    /** "A" automatic, "M" manual. */
    mode: textOf(param[place.mode]),
    /** When power returns: 0 off, 1 on, 2 as before. */
    powerOn: number(place.powerOn),
    reading: number(place.reading),
    /** "C", and all else counts as °F. */
    unit: textOf(param[place.unit]),
    /** "H" heating, "C" cooling. */
    direction: textOf(param[place.direction]),
    heats: textOf(param[place.direction]) === 'H',
    setPoint: number(place.setPoint),
    hysteresis: number(place.hysteresis),
    offset: number(place.offset),
    delay: number(place.delay),
    highAlarmOn: isOn(place.highAlarmOn),
    high: number(place.high),
    lowAlarmOn: isOn(place.lowAlarmOn),
    low: number(place.low),
    buzzerOn: isOn(place.buzzerOn),
    /** 0 healthy, 1 lost; the families differ in what other codes mean. */
    sensor: number(place.fault),
    /** The emergency stop. */
    stopped: number(place.stopped) !== 0,
    delayOn: isOn(place.delayOn),
    baudRate: textOf(param[place.baudRate]),
    address: number(place.address),
    /** Base thermostats and level controllers keep model and firmware there, so both are off for them. */
    noticeOn: isOn(place.noticeOn),
    ledOn: number(place.ledOff) === 0,
    /** With two relays; `relay` is then 0 at rest, 1 heating, 2 cooling. */
    wattage: textOf(param[place.power]),
    heatOn: isOn(place.heatOn),
    coolOn: isOn(place.coolOn),
    /** With a program. Its segments count from 1, and 0 is one that has not started. */
    preAlarm: number(place.preAlarm),
    running: { segment: number(place.segment), minutesLeft: number(place.minutesLeft) },
    /** With a record of its runs. Some places have a second meaning here, and the texts are as they came. */
    panel: {
      reading: textOf(param[place.reading]),
      alarmSeconds: number(panel.alarmSeconds),
      setPoint: textOf(param[panel.setPoint]),
      fluctuation: textOf(param[panel.fluctuation]),
      period: textOf(param[panel.period]),
      runSeconds: number(panel.runSeconds),
    },
  };
}

export const highAlarmReached = ({ highAlarmOn, reading, high }: ThermostatStatus): boolean =>
  highAlarmOn && reading >= high;
export const lowAlarmReached = ({ lowAlarmOn, reading, low }: ThermostatStatus): boolean =>
  lowAlarmOn && reading <= low;

export const unitOf = (status: ThermostatStatus | undefined): 'C' | 'F' => (status?.unit === 'C' ? 'C' : 'F');
export const unitSignOf = (status: ThermostatStatus | undefined): string => unitSign(unitOf(status));
