/** The controller of temperature and humidity with two relays: a topic for each value, and all temperatures in °C. */
import { deadline } from '../parts/deadline.mts';
import type { Device, Family, Hears, Reaction } from '../device.mts';
import { between, oneDecimal, onOff, taken, upTo, type Range } from '../parts/ranges.mts';
import { drift } from '../parts/state.mts';

/** A reading and the relay that drives it: up when the start lies below the end, else down. */
function loop(device: Device, reading: number, range: [start: number, end: number], released: () => void) {
  const it = {
    reading,
    range,
    relay: 0,
    offset: 0,
    powerOn: 2,
    inching: 0,
    seconds: 5,
    release: deadline(device, () => {
      it.relay = 0;
      released();
    }),
    way: () => Math.sign(it.range[1] - it.range[0]),
    regulate() {
      it.release.clear();
      if ((it.reading - it.range[0]) * it.way() <= 0) it.relay = 1;
      if ((it.reading - it.range[1]) * it.way() >= 0) it.relay = 0;
    },
    live(allowed: Range) {
      const next = drift(device, it.reading, it.relay ? it.range[1] + 5 * it.way() : it.range[0] - 3 * it.way());
      if (allowed(next)) it.reading = next;
    },
  };
  return it;
}

const degrees = between(-273, 999);
const percent = between(0, 100);

export const twoRelayClimate = (): Family => device => {
  let unit = 'C';
  let automatic = true;
  let knownVersion = device.version;
  const temperature = loop(device, 23.4, [22, 26], changed);
  const humidity = loop(device, 51.2, [60, 45], changed);
  const loops = [temperature, humidity];

  const regulate = () => automatic && loops.forEach(one => one.regulate());
  const relays = () => loops.map(({ relay }) => relay);
  /** Only the list's tile is told the temperature in the chosen unit. */
  const tellList = () => {
    const temp = unit === 'F' ? oneDecimal(temperature.reading * 1.8 + 32) : temperature.reading;
    device.say('/returnnowstatus', { type: 'wenshidu', params: { temp, rh: humidity.reading, unit } });
  };
  const tellReadings = () =>
    device.sayBare('/returnrhtemp', { param: [temperature.reading, humidity.reading, ...relays().map(String)] });
  const tellUnit = () => device.sayBare('/returntempunit', { unit });
  const tellMode = () => device.sayBare('/returnrhtempmodel', { model: automatic ? 'Z' : 'S' });
  const tellPowerOn = () => device.sayBare('/returnsdstatus', { commandContent: loops.map(({ powerOn }) => powerOn) });
  const tellInching = (index: number) =>
    device.sayBare('/returnselflock', { commandContent: [index, loops[index]!.inching, loops[index]!.seconds] });

  function changed() {
    regulate();
    tellReadings();
    tellList();
  }

  /** The topics of one loop, which end in its word. `perUnit` is what one unit of its offset comes to. */
  function topicsOf(word: string, one: typeof temperature, allowed: Range, perUnit: () => number): Hears {
    const tellRange = () => device.sayBare(`/returnstartend${word}`, { param: one.range });
    let correction = 0;
    return {
      [`/findstartend${word}`]: tellRange,
      [`/setstartend${word}`]({ commandContent }) {
        one.range = taken(commandContent, allowed, allowed) ?? one.range;
        tellRange();
        changed();
      },
      [`/setreal${word}`]({ commandContent }) {
        const [offset] = taken(commandContent, between(-99.9, 99.9)) ?? [];
        if (offset !== undefined) {
          one.reading = oneDecimal(one.reading - correction + offset * perUnit());
          [one.offset, correction] = [offset, offset * perUnit()];
        }
        device.sayBare(`/returnreal${word}`, { param: one.offset });
        changed();
      },
    };
  }

  const switchByHand: Reaction = ({ commandContent }) => {
    // Only here the relays count from 1.
    const [number = 0, on = 0] = taken(commandContent, upTo(2), onOff) ?? [];
    const one = loops[number - 1];
    if (one) {
      one.relay = on;
      if (on && one.inching) one.release.set(one.seconds * 1000);
      else one.release.clear();
    }
    regulate();
    device.sayBare('/returnjdqkg', { param: relays() });
    changed();
  };

  const measure = (one: typeof temperature) => (reading: number) => {
    one.reading = reading;
    changed();
  };

  device.live(
    loops,
    () => {
      temperature.live(degrees);
      humidity.live(percent);
    },
    10_000,
  );
  return {
    addressFirst: true,
    status() {
      changed();
      if (device.version !== knownVersion) device.say('/returnversion', { version: (knownVersion = device.version) });
    },
    hears: {
      findnowstatus: tellList,
      // Its own screen asks without the "/" and listens only with it.
      findisonline() {
        device.presence('returnisonline');
        device.presence('/returnisonline');
      },
      '/findrhtemp': tellReadings,
      '/findtempunit': tellUnit,
      '/settempunit'({ commandContent }) {
        if (commandContent === 'C' || commandContent === 'F') unit = commandContent;
        tellUnit();
        tellList();
      },
      '/findrhtempmodel': tellMode,
      '/setrhtempmodel'({ commandContent }) {
        if (commandContent === 'Z' || commandContent === 'S') automatic = commandContent === 'Z';
        tellMode();
        changed();
      },
      ...topicsOf('temp', temperature, degrees, () => (unit === 'F' ? 1 / 1.8 : 1)),
      ...topicsOf('rh', humidity, percent, () => 1),
      '/setjdqkg': switchByHand,
      '/findsdstatus': tellPowerOn,
      '/updatesdstatus'({ commandContent }) {
        const choice = taken(commandContent, upTo(1), upTo(2));
        if (choice) loops[choice[0]]!.powerOn = choice[1];
        tellPowerOn();
      },
      '/findselflock': ({ commandContent }) => taken(commandContent, upTo(1))?.forEach(index => tellInching(index)),
      '/setselflock'({ commandContent }) {
        const choice = taken(commandContent, upTo(1), onOff, between(1, 999_999));
        if (!choice) return;
        const [index, inching, seconds] = choice;
        Object.assign(loops[index]!, { inching, seconds });
        if (!inching) loops[index]!.release.clear();
        tellInching(index);
      },
    },
    controls: { temperature: measure(temperature), humidity: measure(humidity) },
  };
};
