/** The bus between a Wi-Fi module and its power supply. It only works while both use the same baud rate and address. */
import type { Device, CommandHandler } from '../device.mts';
import { positions } from './registers.mts';
import type { Supply } from './supply.mts';

export interface BusSettings {
  BaudRate: number;
  SlaveAdd: number;
}

const NO_ANSWER_ERROR = 5;

/** `wrongModuleSettings` contains the module's settings that differ from the supply's at the beginning. */
export function createSupplyBus(device: Device, supply: Supply, wrongModuleSettings: Partial<BusSettings> = {}) {
  const supplySettings = { BaudRate: supply.state[positions.BaudRate]!, SlaveAdd: supply.state[positions.SlaveAdd]! };
  const moduleSettings = { ...supplySettings, ...wrongModuleSettings };
  const isWorking = () =>
    moduleSettings.BaudRate === supplySettings.BaudRate && moduleSettings.SlaveAdd === supplySettings.SlaveAdd;
  const updateReadings = () => {
    if (isWorking()) supply.updateOutputAndReadings();
  };

  // Reports over Bluetooth and the LAN also update the readings. The comparison with this copy makes sure that the
  // broker gets these changes too.
  const lastReported = [...supply.state];
  device.updateRegularly(lastReported, () => {
    updateReadings();
    Object.assign(lastReported, supply.state);
  });

  return {
    moduleSettings,
    updateReadings,
    getError: () => (isWorking() ? 0 : NO_ANSWER_ERROR),
    /** Returns handlers that only run while the bus works. Otherwise, `onNoAnswer` runs. */
    requireWorkingBus(handlers: Record<string, CommandHandler>, onNoAnswer = () => {}) {
      const guardedHandlers: Record<string, CommandHandler> = {};
      for (const [name, handler] of Object.entries(handlers))
        guardedHandlers[name] = message => (isWorking() ? handler(message) : onNoAnswer());
      return guardedHandlers;
    },
    controls: {
      ...supply.createControls(() => device.reportStatus()),
      /** Simulates a change of the baud rate or the address on the supply itself. */
      bus(settings: Partial<BusSettings>) {
        Object.assign(supplySettings, settings);
        device.reportStatus();
      },
    },
  };
}
