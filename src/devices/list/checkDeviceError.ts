/** Which devices count as abnormal for the list's filter, class by class. */
import { statusPositions } from '../kit/readings/statusPositions';
import { itemAt, isCode } from '../kit/readings/readings';
import { registers } from '../kit/readings/registers';
import { numberOf } from '../kit/readings/numberOf';
import { deviceClassOf, type DeviceClass, type DeviceRecord } from '../record';
import type { DeviceState } from './liveDevices';

/** Other than 0, also when the status is too short to hold it. */
const isNot0 = (status: unknown, position: number) => !isCode(itemAt(status, position), 0);

function isThermostatAbnormal({ status }: DeviceState): boolean {
  const positions = statusPositions.thermostat;
  const reading = numberOf(itemAt(status, positions.reading));
  return (
    (reading <= numberOf(itemAt(status, positions.low)) && isCode(itemAt(status, positions.lowAlarmOn), 1)) ||
    (reading >= numberOf(itemAt(status, positions.high)) && isCode(itemAt(status, positions.highAlarmOn), 1)) ||
    isNot0(status, positions.fault)
  );
}

/** Regulators share these classes. They name every alarm as a fault, and have other values where the thresholds would be. */
const isThermostatV2Abnormal = (state: DeviceState): boolean =>
  Number.isNaN(numberOf(itemAt(state.status, statusPositions.regulator.mode)))
    ? isThermostatAbnormal(state)
    : isNot0(state.status, statusPositions.regulator.fault);

const abnormalRules: Partial<Record<DeviceClass, (now: DeviceState, record: DeviceRecord) => boolean>> = {
  thSensorClassId: ({ status }) =>
    isCode(itemAt(status, statusPositions.piano.heater.alarm), 1) ||
    isCode(itemAt(status, statusPositions.piano.dehumidifier.alarm), 1) ||
    (Array.isArray(status)
      ? isNot0(status, statusPositions.piano.sensorMissing)
      : Boolean((status as { ERR?: unknown }).ERR)),
  thermostatClassId: isThermostatAbnormal,
  thermostatV2ClassId: isThermostatV2Abnormal,
  thermostatV2bClassId: isThermostatV2Abnormal,
  multiChannelClassId: ({ status }, { childDevices = [] }) =>
    childDevices.some((_, n) => Boolean(itemAt(status, n)) && isNot0(itemAt(status, n), statusPositions.channel.fault)),
  powerSupplyClassId: ({ status }) => isNot0(status, registers.alarm.at),
  acPowerMeterClassId: ({ status }) => isNot0(status, statusPositions.acMeter.alarm),
  heatingPadClassId: ({ status }) => isNot0(status, statusPositions.heatingPad.fault),
};
const classesWithComErrors = new Set<unknown>(['powerSupplyClassId', 'heatingPadClassId']);

/** Before the first status nothing is wrong with a device. */
export function checkDeviceError(record: DeviceRecord, state: DeviceState): boolean {
  const deviceClass = deviceClassOf(record);
  if (!deviceClass) return false;
  return (
    (state.comError && classesWithComErrors.has(deviceClass)) ||
    (Boolean(state.status) && abnormalRules[deviceClass]?.(state, record) === true)
  );
}
