/** The meter for alternating current, with a heater behind its relay. */
import type { Family, Reaction } from '../device.mts';
import { moduleFrequency } from '../parts/uploadFrequency.mts';

const at = {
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

export const acMeter = (): Family => device => {
  const { world } = device;
  const state = [23012, 4150, 90725, 95, 5000, 128450, 77070, 1420500, 1, 0, 1, 0, 0];
  /** In thousandths, as they are reported, but with their fractions. */
  const totals = { energy: state[at.energy]!, cost: state[at.cost]!, hours: state[at.hours]! };
  const held: Record<string, unknown> = {};
  let measured = world.now();
  let knownVersion = device.version;
  let [watts, stages] = [state[at.watts]! / 100, [] as (() => void)[]];

  function measure() {
    const hours = Math.max(world.now() - measured, 0) / 3_600_000;
    measured = world.now();
    totals.energy += watts * hours;
    totals.cost += watts * hours * PRICE;
    if (watts) totals.hours += hours * 1000;

    const volts = 229.5 + device.random() * 1.5;
    const amperes = state[at.relay] ? 4 + device.random() / 2 : 0;
    watts = volts * amperes * 0.95;
    const readings = { volts: volts * 100, amperes: amperes * 1000, watts: watts * 100, powerFactor: 95 };
    for (const [name, value] of Object.entries({ ...readings, hertz: 4998 + device.random() * 4, ...totals }))
      state[at[name as keyof typeof at]] = Math.round(value);
    Object.assign(state, held);
  }
  device.live(state, measure);
  device.switching.watch({ isOn: () => state[at.relay] });

  const status = () => device.say('PROWT', { param: state, ERR: 0 });
  const put = (place: number, value: number) => {
    state[place] = value;
    measure();
    status();
  };
  const flag =
    (place: number): Reaction =>
    ({ param }) =>
      (param === 0 || param === 1) && put(place, param);

  return {
    status() {
      status();
      // Its settings page learns of a new firmware in no other way.
      if (device.version !== knownVersion) device.say('returnversion', { version: (knownVersion = device.version) });
    },
    controls: {
      /** Any value into any place. A reading stays so until it is given null. */
      registers(values: Record<string, unknown>) {
        for (const [place, value] of Object.entries(values)) {
          if (value === null) delete held[place];
          else Object.assign(Number(place) < at.relay ? held : state, { [place]: value });
        }
        measure();
        status();
      },
    },
    hears: {
      PowerRefresh: status,
      wifimodulewrite: moduleFrequency(device),
      APPWT: {
        find: status,
        relay: ({ param }) => (param === 'open' || param === 'close') && put(at.relay, param === 'open' ? 1 : 0),
        alarm: ({ param }) => param === 0 && put(at.alarm, 0),
        beep: flag(at.beep),
        lock: flag(at.lock),
        charge({ param }) {
          if (param !== 0 && param !== 1) return;
          for (const stop of stages) stop();
          stages = param ? CHARGE.map((ms, i) => world.at(world.now() + ms, () => put(at.charge, i + 2))) : [];
          put(at.charge, param);
        },
      },
    },
  };
};
