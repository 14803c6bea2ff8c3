/** The schedule that a thermostat stores. Each slot sets the mode and the two thresholds until the next slot. */
import type { Device } from '../device.mts';
import { createSlotSchedule } from '../parts/slots.mts';
import type { createUnitConverter } from '../parts/units.mts';

/** `usesStartAndStop` returns whether the second threshold is a temperature. Otherwise it is a difference. */
export function createThermostatSchedule(device: Device, state: unknown[], usesStartAndStop: () => boolean) {
  // Slots of high-temperature models contain whole degrees, those of all others tenths.
  const getUnitsPerDegree = () => (Number(state[24]) >= 21505 && Number(state[24]) <= 21760 ? 1 : 10);
  const toWireValue = (value: number) => Math.round(value * getUnitsPerDegree());

  const { slots, handlers } = createSlotSchedule(device, {
    createInitialValues: warmer => [
      Number(state[5] === 'C'),
      toWireValue(Number(state[6]) + warmer),
      toWireValue(Number(state[7]) + (usesStartAndStop() ? warmer : 0)),
    ],
    onActiveSlot(slot) {
      if (!slot) return;
      const [, , mode, first, second] = slot;
      // On models without a mode letter, this position contains another value.
      if (typeof state[5] === 'string') state[5] = mode ? 'C' : 'H';
      state.splice(6, 2, first / getUnitsPerDegree(), second / getUnitsPerDegree());
      device.reportStatus();
    },
  });

  function convertSlots({ convertTemperature, convertDifference }: ReturnType<typeof createUnitConverter>) {
    for (const slot of slots) {
      slot[3] = toWireValue(convertTemperature(slot[3] / getUnitsPerDegree()));
      slot[4] = toWireValue(
        (usesStartAndStop() ? convertTemperature : convertDifference)(slot[4] / getUnitsPerDegree()),
      );
    }
  }
  return { handlers, convertSlots };
}
