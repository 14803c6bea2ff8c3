/** Which devices count as abnormal for the list's filter, class by class. */
import { places } from '../kit/readings/places';
import { at, is } from '../kit/readings/readings';
import { registers } from '../kit/readings/registers';
import { numberOf } from '../kit/readings/numberOf';
import { classOf, type DeviceClass, type DeviceRecord } from '../record';
import type { Live } from './live';

/** Other than 0, also when the status is too short to hold it. */
const isNot0 = (status: unknown, position: number) => !is(at(status, position), 0);

function thermostat({ status }: Live): boolean {
  const place = places.thermostat;
  const reading = numberOf(at(status, place.reading));
  return (
    (reading <= numberOf(at(status, place.low)) && is(at(status, place.lowAlarmOn), 1)) ||
    (reading >= numberOf(at(status, place.high)) && is(at(status, place.highAlarmOn), 1)) ||
    isNot0(status, place.fault)
  );
}

/** Regulators share these classes. They name every alarm as a fault, and have other values where the thresholds would be. */
const thermostatV2 = (now: Live): boolean =>
  Number.isNaN(numberOf(at(now.status, places.regulator.mode)))
    ? thermostat(now)
    : isNot0(now.status, places.regulator.fault);

const rules: Partial<Record<DeviceClass, (now: Live, record: DeviceRecord) => boolean>> = {
  thSensorClassId: ({ status }) =>
    is(at(status, places.piano.heater.alarm), 1) ||
    is(at(status, places.piano.dehumidifier.alarm), 1) ||
    (Array.isArray(status) ? isNot0(status, places.piano.sensorMissing) : Boolean((status as { ERR?: unknown }).ERR)),
  thermostatClassId: thermostat,
  thermostatV2ClassId: thermostatV2,
  thermostatV2bClassId: thermostatV2,
  multiChannelClassId: ({ status }, { childDevices = [] }) =>
    childDevices.some((_, n) => Boolean(at(status, n)) && isNot0(at(status, n), places.channel.fault)),
  powerSupplyClassId: ({ status }) => isNot0(status, registers.alarm.at),
  acPowerMeterClassId: ({ status }) => isNot0(status, places.acMeter.alarm),
  heatingPadClassId: ({ status }) => isNot0(status, places.heatingPad.fault),
};
const countComErrors = new Set<unknown>(['powerSupplyClassId', 'heatingPadClassId']);

/** Before the first status nothing is wrong with a device. */
export function checkDeviceError(record: DeviceRecord, now: Live): boolean {
  const kind = classOf(record);
  if (!kind) return false;
  return (now.comError && countComErrors.has(kind)) || (Boolean(now.status) && rules[kind]?.(now, record) === true);
}
