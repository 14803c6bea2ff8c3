/** What all thermostats with letters for their mode share: one flat array, its settings, the bus and the sensor. */
import type { Behaviour, Device, CommandHandler } from '../device.mts';
import { actions, causes } from '../parts/switchLog.mts';
import { createFrequencyHandler } from '../parts/uploadFrequency.mts';
import {
  baudRate,
  between,
  busAddress,
  roundToTenth,
  onOff,
  parseNumbers,
  upTo,
  type Range,
} from '../parts/ranges.mts';
import { stepTowards } from '../parts/state.mts';
import { createUnitConverter } from '../parts/units.mts';
import { createSchedule } from './schedule.mts';

/** The place that a method writes, and the numbers or the letters that it takes. */
type Setting = [place: number, takes: Range | string[]];

export const degrees = between(-999.9, 1999.9);

export const settings: Record<string, Setting> = {
  oprate: [1, ['A', 'M']],
  poweron: [2, upTo(2)],
  mode: [5, ['H', 'C']],
  stemp: [6, degrees],
  btemp: [7, degrees],
  fix: [8, degrees],
  delay: [9, upTo(9999)],
  sw_otp: [10, onOff],
  otp: [11, degrees],
  sw_ltp: [12, onOff],
  ltp: [13, degrees],
  beep: [14, onOff],
  stop: [18, onOff],
  sw_dly: [19, onOff],
  wechat: [20, onOff],
  led: [21, onOff],
};

/** The module's own side of the bus: it takes these also while it cannot reach the controller. */
const busSettings: Record<string, Setting> = {
  rate: [22, baudRate],
  slaveadd: [23, busAddress],
};

/** Places 0 to 23. Those that no setting names: 0 relay, 3 reading, 4 unit, 15 fault, 16 and 17 upload frequency. */
export const plainState = [0, 'A', 2, 24.4, 'C', 'H', 25, 1, 0, 0, 0, 60, 0, 2, 1, 0, 5, 1, 0, 0, 0, 0, 9600, 1];

export interface ThermostatSeed {
  /** Places of the array that begin with another value. */
  state?: Record<number, unknown>;
  /** Where the controller itself sits on the bus. */
  address?: number;
}

/** These models hold where they start and stop in places 6 and 7, not a set value and how far to leave it. */
export const isStartStop = (state: unknown[]) => Number(state[24]) >= 20481 && Number(state[24]) <= 20633;

interface ControllerOptions {
  state: unknown[];
  settings: Record<string, Setting>;
  /** Sets the outputs and alarms as the array now asks, and says where the reading is heading. */
  updateOutputs: () => number;
  /** Methods that do more than write one place. The status follows each. */
  commands?: Record<string, CommandHandler>;
  /** What it answers in a way of its own, without a status. */
  handlers?: Record<string, Record<string, CommandHandler>>;
  /** What else a change of unit concerns. */
  convert?: (to: ReturnType<typeof createUnitConverter>) => void;
  /** It keeps a schedule of slots. */
  hasSchedule?: true;
  /** The array that holds model and firmware, where that is not the status, and the model's place in it. */
  chip: { state?: unknown[]; model: number };
}

function watchSwitching({ switchLog }: Device, state: unknown[]) {
  // Where there are two relays, place 0 says which of them works.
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

export function createController(device: Device, seed: ThermostatSeed, options: ControllerOptions): Behaviour {
  const { state } = options;
  Object.assign(state, seed.state);
  const bus = { rate: 9600, address: seed.address ?? 1 };
  const isBusWorking = () => state[22] === bus.rate && state[23] === bus.address;
  let isReadingHeld = false;
  const slots = options.hasSchedule && createSchedule(device, state, () => isStartStop(state));
  watchSwitching(device, state);

  const reportStatus = () => {
    if (isBusWorking()) options.updateOutputs();
    device.sendReport('PROWT', { param: state, ERR: isBusWorking() ? 0 : 5 });
  };
  device.simulate(state, () => {
    if (isBusWorking() && !isReadingHeld && state[15] !== 1)
      state[3] = stepTowards(device, Number(state[3]), options.updateOutputs());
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

  const handleUnit: CommandHandler = ({ param }) => {
    if (!(param === 'F' && state[4] === 'C') && !(param === 'C' && state[4] === 'F')) return;
    const { temperature, difference } = createUnitConverter(param);
    for (const position of [3, 6, 11, 13]) state[position] = temperature(Number(state[position]));
    state[7] = (isStartStop(state) ? temperature : difference)(Number(state[7]));
    state[8] = difference(Number(state[8]));
    state[4] = param;
    slots?.convert({ temperature, difference });
    options.convert?.({ temperature, difference });
  };

  const moduleHandlers = new Map(createSettingHandlers(busSettings)).set('alilog', createFrequencyHandler(state, 16));
  const controllerHandlers = new Map([
    ...createSettingHandlers(options.settings),
    ...Object.entries(options.commands ?? {}),
  ]);
  if (options.settings['stemp']) controllerHandlers.set('unit', handleUnit);
  // Whatever is not taken is still answered: the unchanged status is the only refusal that there is.
  const methods = ['find', 'unit', ...Object.keys(settings), ...moduleHandlers.keys(), ...controllerHandlers.keys()];
  const handleCommand: CommandHandler = message => {
    const method = String(message['method']);
    moduleHandlers.get(method)?.(message);
    if (isBusWorking()) controllerHandlers.get(method)?.(message);
    reportStatus();
  };
  const withReport =
    <Value,>(callback: (value: Value) => unknown) =>
    (value: Value) => {
      callback(value);
      reportStatus();
    };

  return {
    reportStatus,
    chip: { state, ...options.chip, numbering: 'older' },
    handlers: {
      ...options.handlers,
      ServerProducerToClient: { ...options.handlers?.['ServerProducerToClient'], ...slots?.handlers },
      APPWT: { ...Object.fromEntries(methods.map(method => [method, handleCommand])), ...options.handlers?.['APPWT'] },
    },
    controls: {
      reading: withReport((value: number) => (state[3] = value)),
      hold: (value: boolean) => (isReadingHeld = value),
      sensor: withReport((works: boolean) => (state[15] = works ? 0 : 1)),
      bus: withReport((changes: Partial<typeof bus>) => Object.assign(bus, changes)),
      state: withReport((places: ThermostatSeed['state']) => Object.assign(state, places)),
    },
  };
}
