/**
 * The programs of a power supply. Each step sets the voltage and the current. The output is off in the pauses between
 * the runs, and after the last run.
 */
import type { Device } from '../device.mts';
import { supplyProgramKinds } from './kinds.mts';
import { createProgramRunner } from './programRunner.mts';
import type { StoredPrograms } from './store.mts';

export interface ProgramOutput {
  isPowered(): boolean;
  /**
   * `values` contains the voltage and the current, in the units of the status array. Without `values`, both stay
   * unchanged.
   */
  setOutput(on: boolean, values?: number[]): void;
  reportChange(): void;
}

export function createSupplyPrograms(device: Device, output: ProgramOutput, storedPrograms: StoredPrograms = {}) {
  const { handlers, store, player } = createProgramRunner(
    device,
    {
      kinds: supplyProgramKinds,
      topicName: 'PROWT',
      getUnit: () => '',
      isPowered: () => output.isPowered(),
      applyStep(step) {
        const isOn = step !== undefined && !step.isPause;
        output.setOutput(isOn, step?.values);
      },
      reportChange: () => output.reportChange(),
    },
    storedPrograms,
  );
  return { handlers, controls: store.controls, stop: () => player.stop() };
}
