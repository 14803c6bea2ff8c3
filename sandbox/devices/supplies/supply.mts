/** The power supply behind a Wi-Fi module of either generation, with a simulated load at its output. */
import type { Device, CommandHandler } from '../device.mts';
import { actions } from '../parts/switchLog.mts';
import { createCharger } from './charging.mts';
import { createDataGroups } from './dataGroups.mts';
import {
  positions,
  isBigModel,
  isInteger,
  NO_PROBE,
  findAlarmCode,
  settablePositions,
  type Register,
} from './registers.mts';

type RegisterValues = Partial<Record<Register, number>>;

export interface SupplySeed {
  /** The initial values of registers. Other registers have default values. */
  state?: RegisterValues;
}

/** The initial values of a small model. Big models use other units for some registers. */
const smallModelValues: RegisterValues = {
  input: 3600,
  'V-SET': 1200,
  'I-SET': 2000,
  output: 1,
  probe: NO_PROBE,
  BUZZER: 1,
  SLEEP: 3,
  'B-LED': 4,
  'S-LVP': 900,
  'S-OVP': 3200,
  'S-OCP': 5200,
  'S-OPP': 1600,
  'S-OTP': 80,
  'S-ETP': 80,
  model: 12010,
  firmware: 109,
  BaudRate: 9600,
  SlaveAdd: 1,
};
const bigModelValues: RegisterValues = {
  ...smallModelValues,
  input: 7200,
  'I-SET': 800,
  'S-OVP': 6200,
  'S-OCP': 2100,
  'S-OPP': 1250,
};

/** The causes in the operation log. The keys are the codes of the alarms. */
const alarmCauses: Record<number, number> = {
  1: 11,
  2: 12,
  3: 13,
  4: 14,
  5: 15,
  6: 16,
  7: 17,
  8: 18,
  9: 19,
  12: 20,
  13: 21,
  14: 22,
};

const modes = { voltage: 0, current: 1, mppt: 3 };

export type Supply = ReturnType<typeof createSupply>;

/**
 * Creates a power supply with a simulated load at its output. The caller must call `updateOutputAndReadings` regularly.
 */
export function createSupply(device: Device, initialValues: RegisterValues = {}) {
  const state = Array.from({ length: 41 }, () => 0);
  const setValues = (values: RegisterValues) => {
    for (const [name, value] of Object.entries(values)) state[positions[name as Register]] = Math.round(value);
  };
  setValues({ model: initialValues.model ?? smallModelValues.model });
  setValues(isBigModel(state) ? bigModelValues : smallModelValues);
  // The default limits are 80 °C. This is 176 °F.
  if (initialValues.fahrenheit) setValues({ 'S-OTP': 176, 'S-ETP': 176 });
  setValues(initialValues);

  const groups = createDataGroups(state);
  const charger = createCharger(device, state);
  const inputVoltage = state[positions.input]!;
  /** Readings that a test has set, by position. They keep their value until the test sets them to null. */
  const heldReadings: Record<string, unknown> = {};
  let loadOhms = 8;
  let insideTemperature = 31;
  /** The totals since the user last cleared them. */
  let [seconds, ampereHours, wattHours] = [0, 0, 0];
  /** The voltage, the current and the state of the output since the last update. */
  let [volts, amperes, isOn] = [0, 0, false];
  let lastUpdateTime = device.environment.now();

  /**
   * Adds the running time, the charge and the energy since the last update to the totals. Also updates the temperature
   * inside the supply. Call this before each change of the output, because the change doesn't apply to the past.
   */
  function updateTotals() {
    const elapsedSeconds = Math.max(device.environment.now() - lastUpdateTime, 0) / 1000;
    lastUpdateTime += elapsedSeconds * 1000;
    if (isOn) seconds += elapsedSeconds;
    ampereHours += (amperes * elapsedSeconds) / 3600;
    wattHours += (volts * amperes * elapsedSeconds) / 3600;
    // The more power the supply delivers, the warmer it gets. The temperature changes slowly.
    const targetTemperature = isOn ? 30 + (volts * amperes) / (isBigModel(state) ? 20 : 4) : 24;
    insideTemperature += (targetTemperature - insideTemperature) * Math.min(elapsedSeconds / 80, 1);
  }

  /** What limits the output: the voltage or the current setting, or the tracking of the maximum power point. */
  function getOperatingMode(isCurrentLimited: boolean) {
    if (charger.isMpptEnabled()) return modes.mppt;
    return isCurrentLimited ? modes.current : modes.voltage;
  }

  /** Calculates the present readings. If a reading is outside its limit, switches the output off and sets the alarm. */
  function updateReadings() {
    updateTotals();
    const stepsPerAmpere = isBigModel(state) ? 100 : 1000;
    // The load, the voltage and the input voltage fluctuate slightly.
    const ohms = loadOhms * (1 + device.random() / 160);
    const maxVolts = (state[positions['I-SET']]! / stepsPerAmpere) * ohms;
    const wantedVolts = state[positions['V-SET']]! / 100 - device.random() / 40;
    isOn = Boolean(state[positions.output]) && !state[positions.standby];
    const possibleVolts = Math.max(Math.min(wantedVolts, maxVolts), 0);
    // `possibleVolts` is NaN if a test has set a register to a text.
    volts = isOn && !Number.isNaN(possibleVolts) ? possibleVolts : 0;
    amperes = volts / ohms;
    const isCurrentLimited = isOn && maxVolts < wantedVolts;
    setValues({
      volts: volts * 100,
      amperes: amperes * stepsPerAmpere,
      watts: (volts * amperes * stepsPerAmpere) / 10,
      input: inputVoltage - (isOn ? device.random() * 6 : 0),
      ampereHours: ampereHours * 1000,
      wattHours: wattHours * 1000,
      hours: Math.floor(seconds / 3600),
      minutes: Math.floor(seconds / 60) % 60,
      seconds: Math.floor(seconds) % 60,
      inside: (state[positions.fahrenheit] ? insideTemperature * 1.8 + 32 : insideTemperature) * 10,
      mode: getOperatingMode(isCurrentLimited),
    });
    Object.assign(state, heldReadings);

    const alarm = isOn && findAlarmCode(state);
    if (!alarm) return;
    setValues({ output: 0, PROTECT: alarm });
    // The alarm has switched the output off, so the readings change again.
    updateReadings();
  }
  updateReadings();
  device.switchLog.watchOutput({
    isOn: () => state[positions.output],
    loggedActions: actions.output,
    getCause: () => alarmCauses[state[positions.PROTECT]!],
    getOutputId: () => ({ add: state[positions.SlaveAdd] }),
  });

  const registerCommands: Record<string, (value: number) => void> = {};
  for (const name of Object.keys(settablePositions)) registerCommands[name] = value => setValues({ [name]: value });
  /** All commands that contain a single number, by method. */
  const commands: typeof registerCommands = {
    ...registerCommands,
    BUZZER(value) {
      const hasBuzzer = state[positions.BUZZER]! <= 1;
      if (hasBuzzer) setValues({ BUZZER: value ? 1 : 0 });
    },
    ONOFF(value) {
      if (state[positions.standby]) return;
      // Switching the output on also ends an alarm.
      setValues(value ? { output: 1, PROTECT: 0 } : { output: 0 });
    },
    /** Switches the supply on, or to standby. The register "S-INI" contains whether the output is then on. */
    DEVICE: value => setValues(value ? { standby: 0, output: state[positions['S-INI']] } : { standby: 1, output: 0 }),
    'EXTRACT-M': groups.recallGroup,
    clearTime: () => (seconds = 0),
    clearAh: () => (ampereHours = 0),
    clearWh: () => (wattHours = 0),
    /** Changes the temperature unit: 1 for °F, 0 for °C. */
    'F-C'(value) {
      const isFahrenheit = Boolean(state[positions.fahrenheit]);
      if (Boolean(value) === isFahrenheit) return;
      const convertTemperature = (degrees: number) => (value ? degrees * 1.8 + 32 : (degrees - 32) / 1.8);
      // A limit of 0 means "no limit", so it stays 0.
      const convertLimit = (degrees: number) => (degrees === 0 ? 0 : Math.round(convertTemperature(degrees)));
      for (const position of [positions['S-OTP'], positions['S-ETP']]) {
        state[position] = convertLimit(state[position]!);
        groups.convertInAllGroups(position, convertLimit);
      }
      if (state[positions.probe] !== NO_PROBE)
        setValues({ probe: convertTemperature(state[positions.probe]! / 10) * 10 });
      setValues({ fahrenheit: value ? 1 : 0 });
    },
  };

  function runCommand(method: string, value: number) {
    updateTotals();
    commands[method]!(value);
    updateReadings();
  }

  return {
    state,
    groups,
    /** The handlers for battery charging and MPPT. */
    chargingHandlers: charger.handlers,
    runCommand,
    /**
     * Applies a step of a program. `values` contains the voltage and the current. Without `values`, both stay
     * unchanged. During an alarm, the output stays off. In contrast, the command "ONOFF" ends the alarm and switches
     * the output on.
     */
    applyProgramStep(shouldBeOn: boolean, values: number[] = []) {
      const [voltage = state[positions['V-SET']], current = state[positions['I-SET']]] = values;
      const canBeOn = !state[positions.PROTECT] && !state[positions.standby];
      updateTotals();
      setValues({ 'V-SET': voltage, 'I-SET': current, output: Number(shouldBeOn && canBeOn) });
      updateReadings();
    },
    setMpptEnabled(isEnabled: boolean) {
      charger.setMpptEnabled(isEnabled);
      updateReadings();
    },
    /** Creates the handlers of all commands with a single number. */
    createCommandHandlers(onDone: () => void) {
      const handlers: Record<string, CommandHandler> = {};
      for (const method of Object.keys(commands))
        handlers[method] = ({ param }) => {
          if (!isInteger(param)) return;
          runCommand(method, param);
          onDone();
        };
      return handlers;
    },
    updateOutputAndReadings() {
      charger.updateOutput();
      updateReadings();
    },
    /** For tests: sets values in the status array, by position. Readings keep the value until they are set to null. */
    setRegisters(values: Record<string, unknown>) {
      for (const [position, value] of Object.entries(values)) {
        const isReading = Number(position) <= positions.mode || Number(position) === positions.battery;
        if (value === null) delete heldReadings[position];
        else Object.assign(isReading ? heldReadings : state, { [position]: value });
      }
      updateReadings();
    },
    /** Replaces the simulated load at the output. */
    setLoad(ohms: number) {
      if (!(ohms > 0)) throw new Error('a load has more than 0 ohms');
      loadOhms = ohms;
      updateReadings();
    },
  };
}
