/** What the simulated thermostats have in common: the status array, its settings, the bus and the sensor. */
import type { Behaviour, Device, CommandHandler } from '../device.mts';
import { actions, causes } from '../parts/switchLog.mts';
import { createFrequencyHandler } from '../parts/uploadFrequency.mts';
import {
  baudRate,
  numberBetween,
  busAddress,
  roundToTenth,
  onOff,
  parseNumbers,
  integerUpTo,
  type Range,
} from '../parts/ranges.mts';
import { moveReadingTowards } from '../parts/state.mts';
import { createUnitConverter } from '../parts/units.mts';
import { createThermostatSchedule } from './schedule.mts';

/** The position in the status array that a command writes, and the numbers or letters that it accepts. */
type Setting = [position: number, accepted: Range | string[]];

export const temperatureRange = numberBetween(-999.9, 1999.9);

export const settings: Record<string, Setting> = {
  oprate: [1, ['A', 'M']],
  poweron: [2, integerUpTo(2)],
  mode: [5, ['H', 'C']],
  stemp: [6, temperatureRange],
  btemp: [7, temperatureRange],
  fix: [8, temperatureRange],
  delay: [9, integerUpTo(9999)],
  sw_otp: [10, onOff],
  otp: [11, temperatureRange],
  sw_ltp: [12, onOff],
  ltp: [13, temperatureRange],
  beep: [14, onOff],
  stop: [18, onOff],
  sw_dly: [19, onOff],
  wechat: [20, onOff],
  led: [21, onOff],
};

/** The bus settings of the Wi-Fi module. The user can change them even while the module can't reach the controller. */
const busSettings: Record<string, Setting> = {
  rate: [22, baudRate],
  slaveadd: [23, busAddress],
};

/**
 * Positions 0 to 23 of the status array. The settings above explain most of them. The others are: 0 relay, 3 reading, 4
 * unit, 15 fault, 16 and 17 upload frequency.
 */
export const baseState = [0, 'A', 2, 24.4, 'C', 'H', 25, 1, 0, 0, 0, 60, 0, 2, 1, 0, 5, 1, 0, 0, 0, 0, 9600, 1];

export interface ThermostatSeed {
  /** Initial values by position in the status array, where they differ from the usual ones. */
  state?: Record<number, unknown>;
  /** The bus address of the controller. 1 if missing. */
  address?: number;
}

/**
 * Whether positions 6 and 7 contain the start and stop temperatures. On other models, they are a set point and a
 * hysteresis.
 */
export const usesStartAndStop = (state: unknown[]) => Number(state[24]) >= 20481 && Number(state[24]) <= 20633;

interface ControllerOptions {
  state: unknown[];
  settings: Record<string, Setting>;
  /** Updates the outputs and alarms in the status array. Returns the value towards which the reading now moves. */
  updateOutputs: () => number;
  /** Handlers of the commands that do more than write one value. A status report follows each of them. */
  commands?: Record<string, CommandHandler>;
  /** Handlers that send their own reply instead of a status report, by topic and method. */
  handlers?: Record<string, Record<string, CommandHandler>>;
  /** Converts values that only this model has, after the user has changed the unit. */
  convertOtherValues?: (to: ReturnType<typeof createUnitConverter>) => void;
  /** The thermostat stores a schedule of slots. */
  hasSchedule?: true;
  /**
   * The position of the model code, which the firmware version follows. `state` is the array that contains both, by
   * default the status array.
   */
  chip: { state?: unknown[]; modelPosition: number };
}

function logRelaySwitching({ switchLog }: Device, state: unknown[]) {
  // With two relays, position 0 contains the number of the one that is on.
  let lastRelay = state[0];
  const getCause = () => {
    lastRelay = state[0] || lastRelay;
    if (state[1] === 'M' || state[18]) return undefined;
    if (state[15] === 1) return causes.sensorLost;
    return state[5] === 'C' || lastRelay === 2 ? causes.cooling : causes.heating;
  };
  switchLog.watchOutput({ isOn: () => state[18], loggedActions: actions.stop });
  switchLog.watchOutput({ isOn: () => state[0], getCause });
}

export function createThermostatController(
  device: Device,
  seed: ThermostatSeed,
  options: ControllerOptions,
): Behaviour {
  const { state } = options;
  Object.assign(state, seed.state);
  const bus = { rate: 9600, address: seed.address ?? 1 };
  const isBusWorking = () => state[22] === bus.rate && state[23] === bus.address;
  let isReadingHeld = false;
  const schedule = options.hasSchedule && createThermostatSchedule(device, state, () => usesStartAndStop(state));
  logRelaySwitching(device, state);

  const reportStatus = () => {
    if (isBusWorking()) options.updateOutputs();
    device.sendReport('PROWT', { param: state, ERR: isBusWorking() ? 0 : 5 });
  };
  device.updateRegularly(state, () => {
    if (isBusWorking() && !isReadingHeld && state[15] !== 1)
      state[3] = moveReadingTowards(device, Number(state[3]), options.updateOutputs());
  });

  const createSettingHandlers = (settingTable: Record<string, Setting>) =>
    Object.entries(settingTable).map(([method, [position, accepted]]): [string, CommandHandler] => [
      method,
      ({ param }) => {
        const value = Array.isArray(accepted)
          ? accepted.find(letter => letter === param)
          : parseNumbers(param, accepted)?.[0];
        if (value === undefined) return;
        if (method === 'fix') state[3] = roundToTenth(Number(state[3]) + Number(value) - Number(state[position]));
        state[position] = value;
      },
    ]);

  const handleUnitCommand: CommandHandler = ({ param }) => {
    if (!(param === 'F' && state[4] === 'C') && !(param === 'C' && state[4] === 'F')) return;
    const { convertTemperature, convertDifference } = createUnitConverter(param);
    for (const position of [3, 6, 11, 13]) state[position] = convertTemperature(Number(state[position]));
    state[7] = (usesStartAndStop(state) ? convertTemperature : convertDifference)(Number(state[7]));
    state[8] = convertDifference(Number(state[8]));
    state[4] = param;
    schedule?.convertSlots({ convertTemperature, convertDifference });
    options.convertOtherValues?.({ convertTemperature, convertDifference });
  };

  const moduleHandlers = new Map(createSettingHandlers(busSettings)).set('alilog', createFrequencyHandler(state, 16));
  const controllerHandlers = new Map([
    ...createSettingHandlers(options.settings),
    ...Object.entries(options.commands ?? {}),
  ]);
  if (options.settings['stemp']) controllerHandlers.set('unit', handleUnitCommand);
  // Also reply to commands that aren't accepted. The app recognises the refusal by the unchanged status.
  const methods = ['find', 'unit', ...Object.keys(settings), ...moduleHandlers.keys(), ...controllerHandlers.keys()];
  const handleCommand: CommandHandler = message => {
    const method = String(message['method']);
    moduleHandlers.get(method)?.(message);
    if (isBusWorking()) controllerHandlers.get(method)?.(message);
    reportStatus();
  };
  const createReportingControl =
    <Value,>(callback: (value: Value) => unknown) =>
    (value: Value) => {
      callback(value);
      reportStatus();
    };

  return {
    reportStatus,
    chip: { state, ...options.chip, upgradeStages: 'older' },
    handlers: {
      ...options.handlers,
      ServerProducerToClient: { ...options.handlers?.['ServerProducerToClient'], ...schedule?.handlers },
      APPWT: { ...Object.fromEntries(methods.map(method => [method, handleCommand])), ...options.handlers?.['APPWT'] },
    },
    controls: {
      reading: createReportingControl((value: number) => (state[3] = value)),
      hold: (value: boolean) => (isReadingHeld = value),
      sensor: createReportingControl((isPresent: boolean) => (state[15] = isPresent ? 0 : 1)),
      bus: createReportingControl((changes: Partial<typeof bus>) => Object.assign(bus, changes)),
      state: createReportingControl((changedValues: ThermostatSeed['state']) => Object.assign(state, changedValues)),
    },
  };
}
