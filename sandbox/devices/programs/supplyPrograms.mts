/** Programs on a power supply: each step sets volts and amperes, and the output is on for as long as one runs. */
import type { Device } from '../device.mts';
import { supplyKinds } from './kinds.mts';
import { createPrograms } from './programs.mts';
import type { StoredPrograms } from './store.mts';

export interface ProgramOutput {
  isPowered(): boolean;
  /** Raw volts and amperes, or none to leave them as they are. */
  setOutput(on: boolean, values?: number[]): void;
  reportChange(): void;
}

export function createSupplyPrograms(device: Device, output: ProgramOutput, storedPrograms: StoredPrograms = {}) {
  const { handlers, store, player } = createPrograms(
    device,
    {
      kinds: supplyKinds,
      topicName: 'PROWT',
      getUnit: () => '',
      isPowered: () => output.isPowered(),
      applyStep: step => output.setOutput(!!step && !step.isPause, step?.values),
      reportChange: () => output.reportChange(),
    },
    storedPrograms,
  );
  return { handlers, controls: store.controls, stop: () => player.stop() };
}
