/** The wire between a module and its supply: nothing goes over it unless both use the same rate and address. */
import type { Device, CommandHandler } from '../device.mts';
import { positions } from './registers.mts';
import type { Supply } from './supply.mts';

export interface BusSettings {
  BaudRate: number;
  SlaveAdd: number;
}

const NO_ANSWER_ERROR = 5;

/** `wrong`: where the module starts with other settings than the supply's own. */
export function createBus(device: Device, supply: Supply, wrongSettings: Partial<BusSettings> = {}) {
  const supplySettings = { BaudRate: supply.state[positions.BaudRate]!, SlaveAdd: supply.state[positions.SlaveAdd]! };
  const moduleSettings = { ...supplySettings, ...wrongSettings };
  const isWorking = () =>
    moduleSettings.BaudRate === supplySettings.BaudRate && moduleSettings.SlaveAdd === supplySettings.SlaveAdd;
  const updateReadings = () => {
    if (isWorking()) supply.simulate();
  };

  // Against what it saw last time, so that a change which a phone nearby has heard first still reaches the broker.
  const lastReported = [...supply.state];
  device.simulate(lastReported, () => {
    updateReadings();
    Object.assign(lastReported, supply.state);
  });

  return {
    /** What the module is set to. */
    moduleSettings,
    updateReadings,
    getError: () => (isWorking() ? 0 : NO_ANSWER_ERROR),
    /** These reactions as far as they get through; `otherwise` is what the module does in their place. */
    limitToWorkingBus: (handlers: Record<string, CommandHandler>, onNoAnswer = () => {}) =>
      Object.fromEntries(
        Object.entries(handlers).map(([name, handler]): [string, CommandHandler] => [
          name,
          message => (isWorking() ? handler(message) : onNoAnswer()),
        ]),
      ),
    controls: {
      ...supply.createControls(() => device.reportState()),
      /** Somebody changes rate or address on the supply's own keys. */
      bus(settings: Partial<BusSettings>) {
        Object.assign(supplySettings, settings);
        device.reportState();
      },
    },
  };
}
