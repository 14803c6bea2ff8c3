/** Which devices count as abnormal for the list's filter, class by class. */
import { at, is } from '../kit/readings/readings';
import { registers } from '../kit/readings/registers';
import { numberOf } from '../kit/readings/numberOf';
import { classOf, type DeviceClass, type DeviceRecord } from '../record';
import type { Live } from './live';

/** Other than 0, also when the status is too short to hold it. */
const isNot0 = (status: unknown, position: number) => !is(at(status, position), 0);

function thermostat({ status }: Live): boolean {
  const [reading, high, low] = [3, 11, 13].map(position => numberOf(at(status, position))) as [number, number, number];
  return (
    (reading <= low && is(at(status, 12), 1)) ||
    (reading >= high && is(at(status, 10), 1)) ||
    isNot0(status, registers.alarm.at)
  );
}

const rules: Partial<Record<DeviceClass, (now: Live, record: DeviceRecord) => boolean>> = {
  thSensorClassId: ({ status }) =>
    is(at(status, 6), 1) ||
    is(at(status, 13), 1) ||
    (Array.isArray(status) ? isNot0(status, 16) : Boolean((status as { ERR?: unknown }).ERR)),
  thermostatClassId: thermostat,
  thermostatV2ClassId: thermostat,
  thermostatV2bClassId: thermostat,
  multiChannelClassId: ({ status }, { childDevices = [] }) =>
    childDevices.some((_, n) => Boolean(at(status, n)) && isNot0(at(status, n), 8)),
  powerSupplyClassId: ({ status }) => isNot0(status, registers.alarm.at),
  acPowerMeterClassId: ({ status }) => isNot0(status, 9),
  heatingPadClassId: ({ status }) => isNot0(status, 20),
};
const countComErrors = new Set<unknown>(['powerSupplyClassId', 'heatingPadClassId']);

/** Before the first status nothing is wrong with a device. */
export function checkDeviceError(record: DeviceRecord, now: Live): boolean {
  const kind = classOf(record);
  if (!kind) return false;
  return (now.comError && countComErrors.has(kind)) || (Boolean(now.status) && rules[kind]?.(now, record) === true);
}
