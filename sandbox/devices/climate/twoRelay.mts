/** The controller of temperature and humidity with two relays: a topic for each value, and all temperatures in °C. */
import { deadline } from '../parts/deadline.mts';
import type { Device, BehaviourFactory, MessageHandlers, CommandHandler } from '../device.mts';
import { between, roundToTenth, onOff, parseNumbers, upTo, type Range } from '../parts/ranges.mts';
import { stepTowards } from '../parts/state.mts';

/** A reading and the relay that drives it: up when the start lies below the end, else down. */
function createControlLoop(
  device: Device,
  reading: number,
  range: [start: number, end: number],
  onReleased: () => void,
) {
  // The methods refer to `controlLoop` by name and read `range` afresh on each call, so handlers
  // may replace its fields at any time.
  const controlLoop = {
    reading,
    range,
    relay: 0,
    offset: 0,
    powerOn: 2,
    inching: 0,
    seconds: 5,
    releaseTimer: deadline(device, () => {
      // Ends a timed switch-on. The relay drops before the callback runs, so the callback reports
      // it as off.
      controlLoop.relay = 0;
      onReleased();
    }),
    // Gives 1 for a rising range, -1 for a falling one and 0 if both ends are equal. Multiplying
    // by it lets one comparison serve both directions.
    getDirection: () => Math.sign(controlLoop.range[1] - controlLoop.range[0]),
    regulate() {
      // Automatic control takes over the relay, so a release still pending from switching by hand
      // must not drop it later.
      controlLoop.releaseTimer.clear();
      // For the range 60 to 45 the direction is -1. A reading of 62 gives -2, so the relay
      // switches on, and 45 switches it off below. At 51.2 neither test holds and the relay keeps
      // its state.
      if ((controlLoop.reading - controlLoop.range[0]) * controlLoop.getDirection() <= 0) controlLoop.relay = 1;
      // Checked second, so that off wins when start and end are equal and both tests hold.
      if ((controlLoop.reading - controlLoop.range[1]) * controlLoop.getDirection() >= 0) controlLoop.relay = 0;
    },
    simulate(allowed: Range) {
      // The targets lie outside the range so that the reading crosses both ends. For 22 to 26 it
      // heads for 31 with the relay on and for 19 with it off.
      const next = stepTowards(
        device,
        controlLoop.reading,
        controlLoop.relay
          ? controlLoop.range[1] + 5 * controlLoop.getDirection()
          : controlLoop.range[0] - 3 * controlLoop.getDirection(),
      );
      // A step that would leave the permitted values is dropped, and the reading stays where it
      // was.
      if (allowed(next)) controlLoop.reading = next;
    },
  };
  return controlLoop;
}

const degrees = between(-273, 999);
const percent = between(0, 100);

export const createTwoRelayClimate = (): BehaviourFactory => device => {
  // Readings and ranges stay in °C whatever the unit. It affects only the report to the device
  // list and the size of a temperature offset.
  let unit = 'C';
  let automatic = true;
  let knownVersion = device.version;
  const temperature = createControlLoop(device, 23.4, [22, 26], updateAndReport);
  const humidity = createControlLoop(device, 51.2, [60, 45], updateAndReport);
  // The order matters: commands and reports address the temperature loop as 0 and the humidity
  // loop as 1.
  const loops = [temperature, humidity];

  const regulateAll = () => automatic && loops.forEach(controlLoop => controlLoop.regulate());
  const getRelayStates = () => loops.map(({ relay }) => relay);
  /** Only the list's tile is told the temperature in the chosen unit. */
  const reportToDeviceList = () => {
    // For example, 23.4 °C is sent as 74.1 °F. The stored reading isn't changed.
    const temp = unit === 'F' ? roundToTenth(temperature.reading * 1.8 + 32) : temperature.reading;
    device.sendReport('/returnnowstatus', { type: 'wenshidu', params: { temp, rh: humidity.reading, unit } });
  };
  const reportReadings = () =>
    device.sendUnnamedReport('/returnrhtemp', {
      param: [temperature.reading, humidity.reading, ...getRelayStates().map(String)],
    });
  const reportUnit = () => device.sendUnnamedReport('/returntempunit', { unit });
  const reportMode = () => device.sendUnnamedReport('/returnrhtempmodel', { model: automatic ? 'Z' : 'S' });
  const reportPowerOn = () =>
    device.sendUnnamedReport('/returnsdstatus', { commandContent: loops.map(({ powerOn }) => powerOn) });
  const reportInching = (index: number) =>
    device.sendUnnamedReport('/returnselflock', {
      commandContent: [index, loops[index]!.inching, loops[index]!.seconds],
    });

  function updateAndReport() {
    // Regulates first, so that both reports carry the relay states that follow from the present
    // readings. In manual mode the relays stay as they are.
    regulateAll();
    reportReadings();
    reportToDeviceList();
  }

  /** The topics of one loop, which end in its word. `perUnit` is what one unit of its offset comes to. */
  function createLoopHandlers(
    topicSuffix: string,
    controlLoop: typeof temperature,
    allowed: Range,
    getUnitFactor: () => number,
  ): MessageHandlers {
    const reportRange = () => device.sendUnnamedReport(`/returnstartend${topicSuffix}`, { param: controlLoop.range });
    // The part of the reading that comes from the offset, in °C. `controlLoop.offset` keeps the
    // number as it was entered, which can't be subtracted later if the unit has changed since.
    let correction = 0;
    return {
      [`/findstartend${topicSuffix}`]: reportRange,
      [`/setstartend${topicSuffix}`]({ commandContent }) {
        controlLoop.range = parseNumbers(commandContent, allowed, allowed) ?? controlLoop.range;
        reportRange();
        updateAndReport();
      },
      [`/setreal${topicSuffix}`]({ commandContent }) {
        const [offset] = parseNumbers(commandContent, between(-99.9, 99.9)) ?? [];
        if (offset !== undefined) {
          // Takes out the old correction before adding the new one. In °F, an offset of 1.8 raises
          // 23.4 to 24.4. After a change to °C, an offset of 0.5 then gives 23.9.
          controlLoop.reading = roundToTenth(controlLoop.reading - correction + offset * getUnitFactor());
          [controlLoop.offset, correction] = [offset, offset * getUnitFactor()];
        }
        device.sendUnnamedReport(`/returnreal${topicSuffix}`, { param: controlLoop.offset });
        updateAndReport();
      },
    };
  }

  const switchByHand: CommandHandler = ({ commandContent }) => {
    // Only here the relays count from 1.
    const [number = 0, on = 0] = parseNumbers(commandContent, upTo(2), onOff) ?? [];
    // Invalid input leaves `number` at 0, which finds no loop, so nothing is switched but the
    // states are still reported.
    const controlLoop = loops[number - 1];
    if (controlLoop) {
      controlLoop.relay = on;
      // With `inching` set, the relay releases itself after `seconds`. Otherwise an older timer is
      // cleared, so that it can't end this switching.
      if (on && controlLoop.inching) controlLoop.releaseTimer.set(controlLoop.seconds * 1000);
      else controlLoop.releaseTimer.clear();
    }
    // In automatic mode this can undo the switching at once and cancels the release timer. It runs
    // before the report so that the answer shows the final states.
    regulateAll();
    device.sendUnnamedReport('/returnjdqkg', { param: getRelayStates() });
    updateAndReport();
  };

  const createReadingControl = (controlLoop: typeof temperature) => (reading: number) => {
    controlLoop.reading = reading;
    updateAndReport();
  };

  device.simulate(
    loops,
    () => {
      temperature.simulate(degrees);
      humidity.simulate(percent);
    },
    10_000,
  );
  return {
    usesAddressFirstTopics: true,
    reportStatus() {
      updateAndReport();
      // Sends the version only once after each change, because `knownVersion` is updated in the
      // same step.
      if (device.version !== knownVersion)
        device.sendReport('/returnversion', { version: (knownVersion = device.version) });
    },
    handlers: {
      findnowstatus: reportToDeviceList,
      // Its own screen asks without the "/" and listens only with it.
      findisonline() {
        device.reportPresence('returnisonline');
        device.reportPresence('/returnisonline');
      },
      '/findrhtemp': reportReadings,
      '/findtempunit': reportUnit,
      '/settempunit'({ commandContent }) {
        if (commandContent === 'C' || commandContent === 'F') unit = commandContent;
        reportUnit();
        reportToDeviceList();
      },
      '/findrhtempmodel': reportMode,
      '/setrhtempmodel'({ commandContent }) {
        // A change to automatic regulates immediately through `updateAndReport`. A change to
        // manual leaves the relays as they are.
        if (commandContent === 'Z' || commandContent === 'S') automatic = commandContent === 'Z';
        reportMode();
        updateAndReport();
      },
      ...createLoopHandlers('temp', temperature, degrees, () => (unit === 'F' ? 1 / 1.8 : 1)),
      ...createLoopHandlers('rh', humidity, percent, () => 1),
      '/setjdqkg': switchByHand,
      '/findsdstatus': reportPowerOn,
      '/updatesdstatus'({ commandContent }) {
        const choice = parseNumbers(commandContent, upTo(1), upTo(2));
        if (choice) loops[choice[0]]!.powerOn = choice[1];
        reportPowerOn();
      },
      '/findselflock': ({ commandContent }) =>
        parseNumbers(commandContent, upTo(1))?.forEach(index => reportInching(index)),
      '/setselflock'({ commandContent }) {
        // All three numbers must be valid. Otherwise the settings stay unchanged and no answer is
        // sent.
        const choice = parseNumbers(commandContent, upTo(1), onOff, between(1, 999_999));
        if (!choice) return;
        const [index, inching, seconds] = choice;
        // A timer that is already running keeps its old duration. The new one counts from the next
        // time the relay is switched on by hand.
        Object.assign(loops[index]!, { inching, seconds });
        // Without this, a relay switched on earlier would still be released although inching is
        // now off.
        if (!inching) loops[index]!.releaseTimer.clear();
        reportInching(index);
      },
    },
    controls: { temperature: createReadingControl(temperature), humidity: createReadingControl(humidity) },
  };
};
