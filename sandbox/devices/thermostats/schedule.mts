/** What a thermostat's slots do: each sets the mode and the two values, and they stay until the next one. */
import type { Device } from '../device.mts';
import { slots } from '../parts/slots.mts';
import type { toUnit } from '../parts/units.mts';

/** `startStop`: its second value is a temperature too, not a difference. */
export function schedule(device: Device, state: unknown[], startStop: () => boolean) {
  // The models for high temperatures count in whole degrees, all others in tenths.
  const scale = () => (Number(state[24]) >= 21505 && Number(state[24]) <= 21760 ? 1 : 10);
  const onWire = (value: number) => Math.round(value * scale());

  const { list, hears } = slots(device, {
    seed: warmer => [
      Number(state[5] === 'C'),
      onWire(Number(state[6]) + warmer),
      onWire(Number(state[7]) + (startStop() ? warmer : 0)),
    ],
    follow(slot) {
      if (!slot) return;
      const [, , mode, first, second] = slot;
      // Where there is no letter for the mode, the place holds something else.
      if (typeof state[5] === 'string') state[5] = mode ? 'C' : 'H';
      state.splice(6, 2, first / scale(), second / scale());
      device.report();
    },
  });

  function convert({ temperature, difference }: ReturnType<typeof toUnit>) {
    for (const slot of list) {
      slot[3] = onWire(temperature(slot[3] / scale()));
      slot[4] = onWire((startStop() ? temperature : difference)(slot[4] / scale()));
    }
  }
  return { hears, convert };
}
