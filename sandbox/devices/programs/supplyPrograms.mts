/** Programs on a power supply: each step sets volts and amperes, and the output is on for as long as one runs. */
import type { Device } from '../device.mts';
import { supplyKinds } from './kinds.mts';
import { programs } from './programs.mts';
import type { Programs } from './store.mts';

export interface Output {
  powered(): boolean;
  /** Raw volts and amperes, or none to leave them as they are. */
  set(on: boolean, values?: number[]): void;
  changed(): void;
}

export function supplyPrograms(device: Device, output: Output, held: Programs = {}) {
  const { hears, store, player } = programs(
    device,
    {
      kinds: supplyKinds,
      word: 'PROWT',
      unit: () => '',
      powered: () => output.powered(),
      apply: step => output.set(!!step && !step.waits, step?.values),
      changed: () => output.changed(),
    },
    held,
  );
  return { hears, controls: store.controls, stop: () => player.stop() };
}
