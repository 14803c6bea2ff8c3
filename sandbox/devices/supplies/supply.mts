/** The supply behind a module of either generation: its registers, and a load that draws what it is given. */
import type { Device, CommandHandler } from '../device.mts';
import { actions } from '../parts/switchLog.mts';
import { createCharger } from './charging.mts';
import { createDataGroups } from './dataGroups.mts';
import { positions, isBig, isWhole, NO_PROBE, findAlarm, settable, type Register } from './registers.mts';

export interface SupplySeed {
  /** Registers by their place, where they are not the usual ones. */
  state?: Record<number, number>;
}

type RegisterValues = Partial<Record<Register, number>>;

const smallSupply: RegisterValues = {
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
const bigSupply: RegisterValues = {
  ...smallSupply,
  input: 7200,
  'I-SET': 800,
  'S-OVP': 6200,
  'S-OCP': 2100,
  'S-OPP': 1250,
};

/** The log's number for each protection's alarm code. */
const alarmActions: Record<number, number> = {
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

/** It has no timer of its own: whoever holds it calls `live`. */
export function createSupply(device: Device, initialValues: Record<number, number> = {}) {
  const state = Array.from({ length: 41 }, () => 0);
  const setValues = (values: RegisterValues) => {
    for (const [name, value] of Object.entries(values)) state[positions[name as Register]] = Math.round(value);
  };
  setValues(isBig(initialValues) ? bigSupply : smallSupply);
  if (initialValues[positions.fahrenheit]) setValues({ 'S-OTP': 176, 'S-ETP': 176 });
  Object.assign(state, initialValues);

  const groups = createDataGroups(state);
  const charger = createCharger(device, state);
  const inputVoltage = state[positions.input]!;
  /** Readings that a control holds, whatever is measured. */
  const heldReadings: Record<string, unknown> = {};
  let [load, seconds, ampereHours, wattHours, inside] = [8, 0, 0, 0, 31];
  let [volts, amperes, isOn] = [0, 0, false];
  let lastMeasurement = device.environment.now();

  /** Books the time since the last measurement, at what flowed then. */
  function updateTotals() {
    const elapsedSeconds = Math.max(device.environment.now() - lastMeasurement, 0) / 1000;
    lastMeasurement += elapsedSeconds * 1000;
    if (isOn) seconds += elapsedSeconds;
    ampereHours += (amperes * elapsedSeconds) / 3600;
    wattHours += (volts * amperes * elapsedSeconds) / 3600;
    const targetTemperature = isOn ? 30 + (volts * amperes) / (isBig(state) ? 20 : 4) : 24;
    inside += (targetTemperature - inside) * Math.min(elapsedSeconds / 80, 1);
  }

  function updateReadings() {
    updateTotals();
    const stepsPerAmpere = isBig(state) ? 100 : 1000;
    const ohms = load * (1 + device.random() / 160);
    const maxVolts = (state[positions['I-SET']]! / stepsPerAmpere) * ohms;
    const wantedVolts = state[positions['V-SET']]! / 100 - device.random() / 40;
    isOn = !!state[positions.output] && !state[positions.standby];
    volts = isOn ? Math.max(Math.min(wantedVolts, maxVolts), 0) || 0 : 0;
    amperes = volts / ohms;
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
      inside: (state[positions.fahrenheit] ? inside * 1.8 + 32 : inside) * 10,
      mode: modes[charger.isTracking() ? 'mppt' : isOn && maxVolts < wantedVolts ? 'current' : 'voltage'],
    });
    Object.assign(state, heldReadings);

    const alarm = isOn && findAlarm(state);
    if (!alarm) return;
    setValues({ output: 0, PROTECT: alarm });
    updateReadings();
  }
  updateReadings();
  device.switchLog.watchOutput({
    isOn: () => state[positions.output],
    loggedActions: actions.output,
    getCause: () => alarmActions[state[positions.PROTECT]!],
    getOutputId: () => ({ add: state[positions.SlaveAdd] }),
  });

  const commands: Record<string, (value: number) => void> = {
    ...Object.fromEntries(Object.keys(settable).map(name => [name, (value: number) => setValues({ [name]: value })])),
    BUZZER: value => state[positions.BUZZER]! <= 1 && setValues({ BUZZER: value ? 1 : 0 }),
    // Switching the output on also ends an alarm.
    ONOFF: value => state[positions.standby] || setValues(value ? { output: 1, PROTECT: 0 } : { output: 0 }),
    DEVICE: value => setValues({ standby: value ? 0 : 1, output: value && state[positions['S-INI']]! }),
    'EXTRACT-M': groups.recallGroup,
    clearTime: () => (seconds = 0),
    clearAh: () => (ampereHours = 0),
    clearWh: () => (wattHours = 0),
    'F-C'(value) {
      if (!value === !state[positions.fahrenheit]) return;
      const convertTemperature = (degrees: number) => (value ? degrees * 1.8 + 32 : (degrees - 32) / 1.8);
      const convertLimit = (degrees: number) => degrees && Math.round(convertTemperature(degrees));
      for (const position of [positions['S-OTP'], positions['S-ETP']]) {
        state[position] = convertLimit(state[position]!);
        groups.convertAll(position, convertLimit);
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
    /** The reactions to the questions and orders about battery and solar cell. */
    charging: charger.handlers,
    /** Carries out one command, as if it had been heard. */
    runCommand,
    /** A step of a program. Unlike a person, it does not switch on against an alarm. */
    applyProgramStep(
      output: boolean,
      [voltage = state[positions['V-SET']], current = state[positions['I-SET']]]: number[] = [],
    ) {
      updateTotals();
      setValues({
        'V-SET': voltage,
        'I-SET': current,
        output: Number(output && !state[positions.PROTECT] && !state[positions.standby]),
      });
      updateReadings();
    },
    setTracking(isTracking: boolean) {
      charger.setTracking(isTracking);
      updateReadings();
    },
    /** The reactions to all commands that carry one number. */
    createCommandHandlers: (onDone: () => void): Record<string, CommandHandler> =>
      Object.fromEntries(
        Object.keys(commands).map((method): [string, CommandHandler] => [
          method,
          ({ param }) => {
            if (!isWhole(param)) return;
            runCommand(method, param);
            onDone();
          },
        ]),
      ),
    /** Brings the readings up to now. */
    simulate() {
      charger.switchOutput();
      updateReadings();
    },
    createControls: (onDone: () => void) => ({
      /** Any value into any place. A reading stays so until it is given null. */
      registers(values: Record<string, unknown>) {
        for (const [position, value] of Object.entries(values)) {
          if (value === null) delete heldReadings[position];
          else
            Object.assign(
              Number(position) <= positions.mode || Number(position) === positions.battery ? heldReadings : state,
              { [position]: value },
            );
        }
        updateReadings();
        onDone();
      },
      load(ohms: number) {
        if (!(ohms > 0)) throw new Error('a load has more than 0 ohms');
        load = ohms;
        updateReadings();
        onDone();
      },
    }),
  };
}
