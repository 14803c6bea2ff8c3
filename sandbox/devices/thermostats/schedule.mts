/** What a thermostat's slots do: each sets the mode and the two values, and they stay until the next one. */
import type { Device } from '../device.mts';
import { createSlotSchedule } from '../parts/slots.mts';
import type { createUnitConverter } from '../parts/units.mts';

/** `startStop`: its second value is a temperature too, not a difference. */
export function createSchedule(device: Device, state: unknown[], hasStartStop: () => boolean) {
  // The models for high temperatures count in whole degrees, all others in tenths.
  const getScale = () => (Number(state[24]) >= 21505 && Number(state[24]) <= 21760 ? 1 : 10);
  const toWireValue = (value: number) => Math.round(value * getScale());

  const { list, handlers } = createSlotSchedule(device, {
    createSeedValues: warmer => [
      Number(state[5] === 'C'),
      toWireValue(Number(state[6]) + warmer),
      toWireValue(Number(state[7]) + (hasStartStop() ? warmer : 0)),
    ],
    onActiveSlot(slot) {
      if (!slot) return;
      const [, , mode, first, second] = slot;
      // Where there is no letter for the mode, the place holds something else.
      if (typeof state[5] === 'string') state[5] = mode ? 'C' : 'H';
      state.splice(6, 2, first / getScale(), second / getScale());
      device.reportState();
    },
  });

  function convert({ temperature, difference }: ReturnType<typeof createUnitConverter>) {
    for (const slot of list) {
      slot[3] = toWireValue(temperature(slot[3] / getScale()));
      slot[4] = toWireValue((hasStartStop() ? temperature : difference)(slot[4] / getScale()));
    }
  }
  return { handlers, convert };
}
