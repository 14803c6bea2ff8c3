/**
 * The bus between a Wi-Fi module and its power supply. The bus only works while the module and the supply use the same
 * baud rate and address.
 */
import type { Device, CommandHandler } from '../device.mts';
import { positions } from './registers.mts';
import type { Supply } from './supply.mts';

export interface BusSettings {
  BaudRate: number;
  SlaveAdd: number;
}

const NO_ANSWER_ERROR = 5;

/**
 * At the beginning, the Wi-Fi module has the same bus settings as the supply, except for those in
 * `wrongModuleSettings`.
 */
export function createSupplyBus(device: Device, supply: Supply, wrongModuleSettings: Partial<BusSettings> = {}) {
  const supplySettings = { BaudRate: supply.state[positions.BaudRate]!, SlaveAdd: supply.state[positions.SlaveAdd]! };
  const moduleSettings = { ...supplySettings, ...wrongModuleSettings };
  const isWorking = () =>
    moduleSettings.BaudRate === supplySettings.BaudRate && moduleSettings.SlaveAdd === supplySettings.SlaveAdd;
  /** Without a working bus, the Wi-Fi module keeps the last readings. */
  const updateReadings = () => {
    if (isWorking()) supply.updateOutputAndReadings();
  };

  // `updateRegularly` reports to the broker when this copy has changed. It can't compare `supply.state` itself: reports
  // over Bluetooth and the LAN change that array at other times, and the broker would miss these changes.
  const lastReported = [...supply.state];
  device.updateRegularly(lastReported, () => {
    updateReadings();
    Object.assign(lastReported, supply.state);
  });

  return {
    moduleSettings,
    updateReadings,
    getError: () => (isWorking() ? 0 : NO_ANSWER_ERROR),
    /** Adds a check to the handlers: while the bus doesn't work, `onNoAnswer` runs instead of the handler. */
    requireWorkingBus(handlers: Record<string, CommandHandler>, onNoAnswer = () => {}) {
      const guardedHandlers: Record<string, CommandHandler> = {};
      for (const [name, handler] of Object.entries(handlers))
        guardedHandlers[name] = message => {
          if (isWorking()) handler(message);
          else onNoAnswer();
        };
      return guardedHandlers;
    },
    controls: {
      registers(values: Record<string, unknown>) {
        supply.setRegisters(values);
        device.reportStatus();
      },
      load(ohms: number) {
        supply.setLoad(ohms);
        device.reportStatus();
      },
      /** Simulates a change of the baud rate or the address on the supply itself. */
      bus(settings: Partial<BusSettings>) {
        Object.assign(supplySettings, settings);
        device.reportStatus();
      },
    },
  };
}
