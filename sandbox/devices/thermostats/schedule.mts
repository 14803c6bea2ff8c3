/**
 * The schedule that a thermostat stores. Each slot contains a time, a direction (heating or cooling) and two
 * thresholds. At this time, the thermostat changes its settings to these values.
 */
import type { Device } from '../device.mts';
import { createSlotSchedule, slotPositions } from '../parts/slots.mts';
import type { createUnitConverter } from '../parts/units.mts';
import { getNumber, positions, usesStartAndStop } from './positions.mts';

export function createThermostatSchedule(device: Device, state: unknown[]) {
  // In the schedule of high-temperature models, temperatures are in whole degrees. In the schedule of all other models,
  // temperatures are in tenths of a degree.
  const getUnitsPerDegree = () => {
    const model = getNumber(state, 'model');
    return model >= 21505 && model <= 21760 ? 1 : 10;
  };
  const toSlotValue = (degrees: number) => Math.round(degrees * getUnitsPerDegree());
  const toDegrees = (slotValue: number) => slotValue / getUnitsPerDegree();

  const { slots, handlers } = createSlotSchedule(device, {
    createInitialValues(degreesWarmer) {
      const first = getNumber(state, 'firstThreshold') + degreesWarmer;
      const second = getNumber(state, 'secondThreshold') + (usesStartAndStop(state) ? degreesWarmer : 0);
      return [Number(state[positions.direction] === 'C'), toSlotValue(first), toSlotValue(second)];
    },
    onActiveSlot(slot) {
      if (!slot) return;
      const [, , mode, first, second] = slot;
      // The panel thermostat has no direction. At this position, its status array contains a number with a different
      // meaning.
      if (typeof state[positions.direction] === 'string') state[positions.direction] = mode ? 'C' : 'H';
      state[positions.firstThreshold] = toDegrees(first);
      state[positions.secondThreshold] = toDegrees(second);
      device.reportStatus();
    },
  });

  /** Converts the thresholds of all slots after a change of the temperature unit. */
  function convertSlots({ convertTemperature, convertDifference }: ReturnType<typeof createUnitConverter>) {
    const convertSecond = usesStartAndStop(state) ? convertTemperature : convertDifference;
    for (const slot of slots) {
      slot[slotPositions.first] = toSlotValue(convertTemperature(toDegrees(slot[slotPositions.first])));
      slot[slotPositions.second] = toSlotValue(convertSecond(toDegrees(slot[slotPositions.second])));
    }
  }
  return { handlers, convertSlots };
}
