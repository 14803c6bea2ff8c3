/** An AC power meter. Its relay switches a simulated heater. */
import type { BehaviourFactory, CommandHandler } from '../device.mts';
import { createModuleUploadFrequencyHandlers } from '../parts/uploadFrequency.mts';

/** The positions of the values in the status array. */
const positions = {
  volts: 0,
  amperes: 1,
  watts: 2,
  powerFactor: 3,
  hertz: 4,
  energy: 5,
  cost: 6,
  hours: 7,
  relay: 8,
  alarm: 9,
  beep: 10,
  charge: 11,
  lock: 12,
};

const PRICE_PER_KWH = 0.6;
/**
 * How a simulated battery charge proceeds. The value `charge` of the meter becomes 2 when the meter has noticed that
 * the battery is being charged, and 3 when the battery is full.
 */
const CHARGE_STAGES: [stage: number, msAfterStart: number][] = [
  [2, 3000],
  [3, 30_000],
];

export const createAcMeter = (): BehaviourFactory => device => {
  const { environment } = device;
  const state = [23012, 4150, 90725, 95, 5000, 128450, 77070, 1420500, 1, 0, 1, 0, 0];
  /** The totals in thousandths, like in the status array, but not rounded. */
  const totals = { energy: state[positions.energy]!, cost: state[positions.cost]!, hours: state[positions.hours]! };
  /** Readings that a test has set, by position. They keep their value until the test sets them to null. */
  const heldReadings: Record<string, unknown> = {};
  let lastUpdateTime = environment.now();
  let reportedVersion = device.version;
  let watts = state[positions.watts]! / 100;
  /** These functions cancel the later stages of the running charge. */
  let cancelFunctions: (() => void)[] = [];

  function updateReadings() {
    const hours = Math.max(environment.now() - lastUpdateTime, 0) / 3_600_000;
    lastUpdateTime = environment.now();
    totals.energy += watts * hours;
    totals.cost += watts * hours * PRICE_PER_KWH;
    if (watts) totals.hours += hours * 1000;

    const volts = 229.5 + device.random() * 1.5;
    const amperes = state[positions.relay] ? 4 + device.random() / 2 : 0;
    watts = volts * amperes * 0.95;
    const readings = {
      volts: volts * 100,
      amperes: amperes * 1000,
      watts: watts * 100,
      powerFactor: 95,
      hertz: 4998 + device.random() * 4,
      ...totals,
    };
    for (const [name, value] of Object.entries(readings))
      state[positions[name as keyof typeof readings]] = Math.round(value);
    Object.assign(state, heldReadings);
  }
  device.updateRegularly(state, updateReadings);
  device.switchLog.watchOutput({ isOn: () => state[positions.relay] });

  const sendStatus = () => device.sendReport('PROWT', { param: state, ERR: 0 });
  const writeAndReport = (position: number, value: number) => {
    state[position] = value;
    updateReadings();
    sendStatus();
  };
  const scheduleChargeStage = ([stage, ms]: (typeof CHARGE_STAGES)[number]) =>
    environment.runAt(environment.now() + ms, () => writeAndReport(positions.charge, stage));
  /** Creates the handler of a command that sets a value to 0 or 1. */
  const createFlagHandler =
    (position: number): CommandHandler =>
    ({ param }) => {
      if (param === 0 || param === 1) writeAndReport(position, param);
    };

  return {
    reportStatus() {
      sendStatus();
      // After an upgrade of the Wi-Fi module, the meter reports the new version without a query.
      if (device.version !== reportedVersion) {
        reportedVersion = device.version;
        device.sendReport('returnversion', { version: reportedVersion });
      }
    },
    controls: {
      /** Sets values in the status array, by position. Readings keep the value until they are set to null. */
      registers(values: Record<string, unknown>) {
        for (const [position, value] of Object.entries(values)) {
          const isReading = Number(position) < positions.relay;
          if (value === null) delete heldReadings[position];
          else Object.assign(isReading ? heldReadings : state, { [position]: value });
        }
        updateReadings();
        sendStatus();
      },
    },
    handlers: {
      PowerRefresh: sendStatus,
      wifimodulewrite: createModuleUploadFrequencyHandlers(device),
      APPWT: {
        find: sendStatus,
        relay({ param }) {
          if (param === 'open') writeAndReport(positions.relay, 1);
          if (param === 'close') writeAndReport(positions.relay, 0);
        },
        alarm({ param }) {
          if (param === 0) writeAndReport(positions.alarm, 0);
        },
        beep: createFlagHandler(positions.beep),
        lock: createFlagHandler(positions.lock),
        charge({ param }) {
          if (param !== 0 && param !== 1) return;
          for (const cancel of cancelFunctions) cancel();
          cancelFunctions = param === 1 ? CHARGE_STAGES.map(scheduleChargeStage) : [];
          writeAndReport(positions.charge, param);
        },
      },
    },
  };
};
