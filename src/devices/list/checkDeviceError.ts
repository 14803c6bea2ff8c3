/** Finds the devices with a fault or an alarm, for the filter in the menu of the device list. */
import { statusPositions } from '../kit/readings/statusPositions';
import { itemAt, equalsCode } from '../kit/readings/readings';
import { registers } from '../kit/readings/registers';
import { parseNumber } from '../kit/readings/parseNumber';
import { findDeviceClass, type DeviceClass, type DeviceRecord } from '../record';
import { findFaultPosition } from './findFaultPosition';
import type { DeviceState } from './liveDevices';

/** Whether the code at this position isn't 0. Also true if the status is too short to contain it. */
const hasFaultAt = (status: unknown, position: number) => !equalsCode(itemAt(status, position), 0);

/** Whether the reading of a thermostat has reached the limit of its high alarm. */
export function isHighAlarmReached(status: unknown): boolean {
  const positions = statusPositions.thermostat;
  const isAlarmOn = equalsCode(itemAt(status, positions.highAlarmOn), 1);
  return isAlarmOn && parseNumber(itemAt(status, positions.reading)) >= parseNumber(itemAt(status, positions.high));
}

function isThermostatAbnormal({ status }: DeviceState): boolean {
  const positions = statusPositions.thermostat;
  const isLowAlarmOn = equalsCode(itemAt(status, positions.lowAlarmOn), 1);
  const isLowAlarmReached =
    isLowAlarmOn && parseNumber(itemAt(status, positions.reading)) <= parseNumber(itemAt(status, positions.low));
  return isLowAlarmReached || isHighAlarmReached(status) || hasFaultAt(status, positions.fault);
}

/**
 * Thermostats, regulators and cold stores share these classes, but only a thermostat reports a letter at the position
 * of the mode. The others report each alarm as a fault code, and have other values at the positions of a thermostat's
 * alarm limits.
 */
function isThermostatV2Abnormal(state: DeviceState, record: DeviceRecord): boolean {
  const hasAlarmCode = !Number.isNaN(parseNumber(itemAt(state.status, statusPositions.regulator.mode)));
  return hasAlarmCode ? hasFaultAt(state.status, findFaultPosition(record)) : isThermostatAbnormal(state);
}

/** Some sensors report an array, others an object with an error code. */
function isSensorAbnormal({ status }: DeviceState): boolean {
  const positions = statusPositions.piano;
  const hasAlarm = [positions.heater, positions.dehumidifier].some(({ alarm }) => equalsCode(itemAt(status, alarm), 1));
  if (hasAlarm) return true;
  if (Array.isArray(status)) return hasFaultAt(status, positions.sensorMissing);
  return Boolean((status as { ERR?: unknown }).ERR);
}

function hasAbnormalChannel({ status }: DeviceState, { childDevices = [] }: DeviceRecord): boolean {
  return childDevices.some((_, n) => {
    const channelStatus = itemAt(status, n);
    return Boolean(channelStatus) && hasFaultAt(channelStatus, statusPositions.channel.fault);
  });
}

const abnormalChecks: Partial<Record<DeviceClass, (now: DeviceState, record: DeviceRecord) => boolean>> = {
  thSensorClassId: isSensorAbnormal,
  thermostatClassId: isThermostatAbnormal,
  thermostatV2ClassId: isThermostatV2Abnormal,
  thermostatV2bClassId: isThermostatV2Abnormal,
  multiChannelClassId: hasAbnormalChannel,
  powerSupplyClassId: ({ status }) => hasFaultAt(status, registers.alarm.position),
  acPowerMeterClassId: ({ status }) => hasFaultAt(status, statusPositions.acMeter.alarm),
  heatingPadClassId: ({ status }) => hasFaultAt(status, statusPositions.heatingPad.fault),
};
const classesWithComErrors = new Set<unknown>(['powerSupplyClassId', 'heatingPadClassId']);

/** Whether the device reports a fault or an alarm. Without a status, only a communication error counts. */
export function checkDeviceError(record: DeviceRecord, state: DeviceState): boolean {
  const deviceClass = findDeviceClass(record);
  if (!deviceClass) return false;
  if (state.comError && classesWithComErrors.has(deviceClass)) return true;
  if (!state.status) return false;
  return abnormalChecks[deviceClass]?.(state, record) ?? false;
}
