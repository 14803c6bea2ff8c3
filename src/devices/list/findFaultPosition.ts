/** Finds the fault code in the status of thermostats, regulators and cold stores, which share their device classes. */
import { statusPositions } from '../kit/readings/statusPositions';
import type { DeviceRecord } from '../record';

/** Only the route of its screen distinguishes a cold store from a thermostat. */
export const isColdStore = ({ controllerURL }: DeviceRecord): boolean =>
  controllerURL === 'SheBeiCaoZuoIndexLengKuScreen';

/** The position of the fault code in the status of a thermostat, a regulator or a cold store. */
export const findFaultPosition = (record: DeviceRecord): number =>
  isColdStore(record) ? statusPositions.coldStore.alarm : statusPositions.thermostat.fault;
