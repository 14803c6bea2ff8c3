/**
 * The code that the simulated thermostats share: their settings, their sensor, and the bus between the Wi-Fi module and
 * the controller of a thermostat.
 */
import type { Behaviour, Device, CommandHandler } from '../device.mts';
import { actions, causes } from '../parts/switchLog.mts';
import { createUploadFrequencyHandler } from '../parts/uploadFrequency.mts';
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
import { moveReadingTowards, writeValues } from '../parts/state.mts';
import { createUnitConverter } from '../parts/units.mts';
import { faults, getNumber, positions, usesStartAndStop, type ValueName } from './positions.mts';
import { createThermostatSchedule } from './schedule.mts';

/**
 * Describes a command that changes one value: the position of the value in the status array, and the numbers or letters
 * that the thermostat accepts.
 */
type Setting = [position: number, accepted: Range | string[]];

export const temperatureRange = numberBetween(-999.9, 1999.9);

/** The settings that most thermostats have. The keys are the methods of the commands. */
export const settings: Record<string, Setting> = {
  oprate: [positions.mode, ['A', 'M']],
  poweron: [positions.powerOn, integerUpTo(2)],
  mode: [positions.direction, ['H', 'C']],
  stemp: [positions.firstThreshold, temperatureRange],
  btemp: [positions.secondThreshold, temperatureRange],
  fix: [positions.offset, temperatureRange],
  delay: [positions.switchingDelay, integerUpTo(9999)],
  sw_otp: [positions.highAlarmEnabled, onOff],
  otp: [positions.highAlarm, temperatureRange],
  sw_ltp: [positions.lowAlarmEnabled, onOff],
  ltp: [positions.lowAlarm, temperatureRange],
  beep: [positions.buzzer, onOff],
  stop: [positions.emergencyStop, onOff],
  sw_dly: [positions.switchingDelayEnabled, onOff],
  wechat: [positions.notices, onOff],
  led: [positions.led, onOff],
};

/** The bus settings of the Wi-Fi module. The user can change them even while the module can't reach the controller. */
const busSettings: Record<string, Setting> = {
  rate: [positions.baudRate, baudRate],
  slaveadd: [positions.busAddress, busAddress],
};

/** The Wi-Fi module reports this error while it can't reach the controller. */
const NO_ANSWER_ERROR = 5;

export interface ThermostatSeed {
  /** The values in the status array that initially differ from the default. */
  state?: Partial<Record<ValueName, unknown>>;
  /** The bus address of the controller. 1 by default. */
  address?: number;
}

interface ControllerOptions {
  state: unknown[];
  settings: Record<string, Setting>;
  /**
   * Updates the outputs and alarms in the status array. Returns the value towards which the simulated reading moves.
   */
  updateOutputs: () => number;
  /**
   * Handlers for commands that do more than change one value. After each of these commands, the thermostat reports its
   * status.
   */
  commands?: Record<string, CommandHandler>;
  /**
   * Handlers for commands to which the thermostat doesn't reply with its status. The handlers send the reply
   * themselves. They are listed by topic and method.
   */
  handlers?: Record<string, Record<string, CommandHandler>>;
  /** Runs when the user has changed the temperature unit. Converts the values that only this model has. */
  convertOtherValues?: (converter: ReturnType<typeof createUnitConverter>) => void;
  /** Set this if the thermostat stores a schedule. */
  hasSchedule?: true;
  /**
   * Where to find the controller's model code and firmware version. The model code is at `modelPosition` in `state`,
   * and the firmware version is at the next position. Without `state`, both are in the status array.
   */
  controllerFirmware: { state?: unknown[]; modelPosition: number };
}

/**
 * Returns why the thermostat has switched a relay. Returns `undefined` if the thermostat hasn't switched the relay by
 * itself. If a thermostat has two relays, relay 1 heats and relay 2 cools.
 */
function findSwitchingCause(state: unknown[], relay: unknown) {
  if (state[positions.mode] === 'M' || state[positions.emergencyStop]) return undefined;
  if (state[positions.fault] === faults.sensorLost) return causes.sensorLost;
  return state[positions.direction] === 'C' || relay === 2 ? causes.cooling : causes.heating;
}

/** Logs each switching of the relay with its cause, and each emergency stop. */
function logRelaySwitching({ switchLog }: Device, state: unknown[]) {
  let lastRelay = state[positions.relay];
  switchLog.watchOutput({ isOn: () => state[positions.emergencyStop], loggedActions: actions.stop });
  switchLog.watchOutput({
    isOn: () => state[positions.relay],
    getCause() {
      // This function runs each time a relay was switched on or off. After a relay was switched off, `state` no longer
      // contains its number. So remember the number when the relay is switched on.
      const currentRelay = state[positions.relay];
      if (currentRelay) lastRelay = currentRelay;
      return findSwitchingCause(state, lastRelay);
    },
  });
}

/** Returns the number or letter that a command sets, or `undefined` if the thermostat doesn't accept the value. */
function parseSettingValue(param: unknown, accepted: Range | string[]) {
  if (Array.isArray(accepted)) return accepted.find(letter => letter === param);
  const [number] = parseNumbers(param, accepted) ?? [];
  return number;
}

/**
 * Creates a handler for each command in `settingTable`. The handler writes the value of the command into the status
 * array, or ignores the command if the thermostat doesn't accept the value.
 */
function createSettingHandlers(state: unknown[], settingTable: Record<string, Setting>) {
  const handlers: Record<string, CommandHandler> = {};
  for (const [method, [position, accepted]] of Object.entries(settingTable))
    handlers[method] = ({ param }) => {
      const value = parseSettingValue(param, accepted);
      if (value === undefined) return;
      // The calibration offset is part of the reading.
      if (position === positions.offset) {
        const newReading = getNumber(state, 'reading') + Number(value) - getNumber(state, 'offset');
        state[positions.reading] = roundToTenth(newReading);
      }
      state[position] = value;
    };
  return handlers;
}

export function createThermostatController(
  device: Device,
  seed: ThermostatSeed,
  options: ControllerOptions,
): Behaviour {
  const { state } = options;
  writeValues(state, positions, seed.state);
  /**
   * The bus settings of the controller. The Wi-Fi module can only reach the controller while both have the same bus
   * settings.
   */
  const bus = { rate: 9600, address: seed.address ?? 1 };
  const isBusWorking = () => state[positions.baudRate] === bus.rate && state[positions.busAddress] === bus.address;
  let isReadingHeld = false;
  const schedule = options.hasSchedule && createThermostatSchedule(device, state);
  logRelaySwitching(device, state);

  const reportStatus = () => {
    if (isBusWorking()) options.updateOutputs();
    device.sendReport('PROWT', { param: state, ERR: isBusWorking() ? 0 : NO_ANSWER_ERROR });
  };
  device.updateRegularly(state, () => {
    if (!isBusWorking() || isReadingHeld || state[positions.fault] === faults.sensorLost) return;
    const reading = getNumber(state, 'reading');
    state[positions.reading] = moveReadingTowards(device, reading, options.updateOutputs());
  });

  const changeUnit: CommandHandler = ({ param }) => {
    const unit = state[positions.unit];
    const isOtherUnit = (param === 'F' && unit === 'C') || (param === 'C' && unit === 'F');
    if (!isOtherUnit) return;
    const converter = createUnitConverter(param);
    const { convertTemperature, convertDifference } = converter;
    const temperatures: ValueName[] = ['reading', 'firstThreshold', 'highAlarm', 'lowAlarm'];
    const differences: ValueName[] = ['offset'];
    // The second threshold is a temperature (stop) or a difference (hysteresis).
    if (usesStartAndStop(state)) temperatures.push('secondThreshold');
    else differences.push('secondThreshold');
    for (const name of temperatures) state[positions[name]] = convertTemperature(getNumber(state, name));
    for (const name of differences) state[positions[name]] = convertDifference(getNumber(state, name));
    state[positions.unit] = param;
    schedule?.convertSlots(converter);
    options.convertOtherValues?.(converter);
  };

  /** Handlers for commands that the Wi-Fi module processes without the controller. */
  const moduleHandlers: Record<string, CommandHandler> = {
    ...createSettingHandlers(state, busSettings),
    alilog: createUploadFrequencyHandler(state, positions.uploadFrequency),
  };
  const controllerHandlers: Record<string, CommandHandler> = {
    ...createSettingHandlers(state, options.settings),
    ...options.commands,
    // The panel thermostat has no settings for temperatures, so the app can't change its unit.
    ...(options.settings['stemp'] && { unit: changeUnit }),
  };
  const handleCommand: CommandHandler = message => {
    const method = String(message['method']);
    moduleHandlers[method]?.(message);
    if (isBusWorking()) controllerHandlers[method]?.(message);
    reportStatus();
  };
  // Reply with the status even to commands that this model doesn't support. The unchanged status shows the app that the
  // command was rejected.
  const methods = ['find', 'unit', ...Object.keys({ ...settings, ...moduleHandlers, ...controllerHandlers })];
  const commandHandlers = Object.fromEntries(methods.map(method => [method, handleCommand]));

  return {
    reportStatus,
    controllerFirmware: { state, ...options.controllerFirmware, upgradeStages: 'older' },
    handlers: {
      ...options.handlers,
      ServerProducerToClient: { ...options.handlers?.['ServerProducerToClient'], ...schedule?.handlers },
      APPWT: { ...commandHandlers, ...options.handlers?.['APPWT'] },
    },
    controls: {
      reading(value: number) {
        state[positions.reading] = value;
        reportStatus();
      },
      /** While this is true, the simulated reading stays constant. */
      hold(value: boolean) {
        isReadingHeld = value;
      },
      sensor(isPresent: boolean) {
        state[positions.fault] = isPresent ? faults.none : faults.sensorLost;
        reportStatus();
      },
      /** Changes the bus settings of the controller. */
      bus(changes: Partial<typeof bus>) {
        Object.assign(bus, changes);
        reportStatus();
      },
      /** Sets values in the status array, by position. */
      state(changedValues: Record<number, unknown>) {
        Object.assign(state, changedValues);
        reportStatus();
      },
    },
  };
}
