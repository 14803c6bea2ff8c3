/** The meter for alternating current, with a heater behind its relay. */
import type { BehaviourFactory, CommandHandler } from '../device.mts';
import { moduleFrequencyHandlers } from '../parts/uploadFrequency.mts';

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

/** Of one kilowatt-hour. */
const PRICE = 0.6;
/** Milliseconds from the start of a charge until it is charging, and until it is complete. */
const CHARGE = [3000, 30_000];

export const createAcMeter = (): BehaviourFactory => device => {
  const { environment } = device;
  const state = [23012, 4150, 90725, 95, 5000, 128450, 77070, 1420500, 1, 0, 1, 0, 0];
  /** In thousandths, as they are reported, but with their fractions. */
  const totals = { energy: state[positions.energy]!, cost: state[positions.cost]!, hours: state[positions.hours]! };
  const heldReadings: Record<string, unknown> = {};
  let lastMeasurement = environment.now();
  let knownVersion = device.version;
  let [watts, cancelStages] = [state[positions.watts]! / 100, [] as (() => void)[]];

  function updateReadings() {
    const hours = Math.max(environment.now() - lastMeasurement, 0) / 3_600_000;
    lastMeasurement = environment.now();
    totals.energy += watts * hours;
    totals.cost += watts * hours * PRICE;
    if (watts) totals.hours += hours * 1000;

    const volts = 229.5 + device.random() * 1.5;
    const amperes = state[positions.relay] ? 4 + device.random() / 2 : 0;
    watts = volts * amperes * 0.95;
    const readings = { volts: volts * 100, amperes: amperes * 1000, watts: watts * 100, powerFactor: 95 };
    for (const [name, value] of Object.entries({ ...readings, hertz: 4998 + device.random() * 4, ...totals }))
      state[positions[name as keyof typeof positions]] = Math.round(value);
    Object.assign(state, heldReadings);
  }
  device.simulate(state, updateReadings);
  device.switchLog.watchOutput({ isOn: () => state[positions.relay] });

  const status = () => device.sendReport('PROWT', { param: state, ERR: 0 });
  const writeAndReport = (position: number, value: number) => {
    state[position] = value;
    updateReadings();
    status();
  };
  const createFlagHandler =
    (position: number): CommandHandler =>
    ({ param }) =>
      (param === 0 || param === 1) && writeAndReport(position, param);

  return {
    reportStatus() {
      status();
      // Its settings page learns of a new firmware in no other way.
      if (device.version !== knownVersion)
        device.sendReport('returnversion', { version: (knownVersion = device.version) });
    },
    controls: {
      /** Any value into any place. A reading stays so until it is given null. */
      registers(values: Record<string, unknown>) {
        for (const [position, value] of Object.entries(values)) {
          if (value === null) delete heldReadings[position];
          else Object.assign(Number(position) < positions.relay ? heldReadings : state, { [position]: value });
        }
        updateReadings();
        status();
      },
    },
    handlers: {
      PowerRefresh: status,
      wifimodulewrite: moduleFrequencyHandlers(device),
      APPWT: {
        find: status,
        relay: ({ param }) =>
          (param === 'open' || param === 'close') && writeAndReport(positions.relay, param === 'open' ? 1 : 0),
        alarm: ({ param }) => param === 0 && writeAndReport(positions.alarm, 0),
        beep: createFlagHandler(positions.beep),
        lock: createFlagHandler(positions.lock),
        charge({ param }) {
          if (param !== 0 && param !== 1) return;
          for (const stop of cancelStages) stop();
          cancelStages = param
            ? CHARGE.map((ms, i) =>
                environment.runAt(environment.now() + ms, () => writeAndReport(positions.charge, i + 2)),
              )
            : [];
          writeAndReport(positions.charge, param);
        },
      },
    },
  };
};
