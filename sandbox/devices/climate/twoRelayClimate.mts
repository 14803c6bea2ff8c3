/**
 * A simulated controller for temperature and humidity with two relays. Each command and each kind of report has its own
 * topic.
 */
import { createCountdown } from '../parts/countdown.mts';
import type { Device, BehaviourFactory, MessageHandlers, CommandHandler } from '../device.mts';
import { numberBetween, roundToTenth, onOff, parseNumbers, integerUpTo, type Range } from '../parts/ranges.mts';
import { moveReadingTowards } from '../parts/state.mts';

/**
 * Simulates a temperature or humidity, and the relay that controls it. The relay switches on at the start of `range`,
 * and off at the end. If the start is below the end, the relay raises the reading. Otherwise, the relay lowers the
 * reading.
 *
 * With `inching`, a relay that the user has switched on switches itself off after `inchingSeconds`. `onReleased` then
 * runs.
 */
function createControlLoop(
  device: Device,
  reading: number,
  range: [start: number, end: number],
  onReleased: () => void,
) {
  const controlLoop = {
    reading,
    range,
    relay: 0,
    offset: 0,
    powerOn: 2,
    inching: 0,
    inchingSeconds: 5,
    releaseTimer: createCountdown(device, () => {
      controlLoop.relay = 0;
      onReleased();
    }),
    /**
     * Switches the relay on if the reading has reached the start of `range`, and off if the reading has reached the
     * end.
     */
    regulate() {
      const [start, end] = controlLoop.range;
      const direction = Math.sign(end - start);
      // In automatic mode, only the reading decides when the relay switches off. So stop the inching timer.
      controlLoop.releaseTimer.stop();
      const isStartReached = (controlLoop.reading - start) * direction <= 0;
      const isEndReached = (controlLoop.reading - end) * direction >= 0;
      if (isStartReached) controlLoop.relay = 1;
      if (isEndReached) controlLoop.relay = 0;
    },
    /** Moves the simulated reading by one step. The reading never leaves `allowedRange`. */
    simulate(allowedRange: Range) {
      const [start, end] = controlLoop.range;
      const direction = Math.sign(end - start);
      const target = controlLoop.relay ? end + 5 * direction : start - 3 * direction;
      const nextReading = moveReadingTowards(device, controlLoop.reading, target);
      if (allowedRange(nextReading)) controlLoop.reading = nextReading;
    },
  };
  return controlLoop;
}

const degrees = numberBetween(-273, 999);
const percent = numberBetween(0, 100);

export const createTwoRelayClimate = (): BehaviourFactory => device => {
  let unit = 'C';
  let automatic = true;
  let reportedVersion = device.version;
  const temperature = createControlLoop(device, 23.4, [22, 26], updateAndReport);
  const humidity = createControlLoop(device, 51.2, [60, 45], updateAndReport);
  const loops = [temperature, humidity];

  const updateRelays = () => {
    if (automatic) for (const controlLoop of loops) controlLoop.regulate();
  };
  const getRelayStates = () => loops.map(({ relay }) => relay);
  /**
   * Reports the status for the device list. Only this report contains the temperature in the unit that the user has
   * chosen. `reportReadings` always sends °C.
   */
  const reportDeviceListStatus = () => {
    const temp = unit === 'F' ? roundToTenth(temperature.reading * 1.8 + 32) : temperature.reading;
    device.sendReport('/returnnowstatus', { type: 'wenshidu', params: { temp, rh: humidity.reading, unit } });
  };
  const reportReadings = () =>
    device.sendRawReport('/returnrhtemp', {
      param: [temperature.reading, humidity.reading, ...getRelayStates().map(String)],
    });
  const reportUnit = () => device.sendRawReport('/returntempunit', { unit });
  /** "Z" stands for automatic mode (自动, zìdòng), and "S" for manual mode (手动, shǒudòng). */
  const reportMode = () => device.sendRawReport('/returnrhtempmodel', { model: automatic ? 'Z' : 'S' });
  const reportPowerOn = () =>
    device.sendRawReport('/returnsdstatus', { commandContent: loops.map(({ powerOn }) => powerOn) });
  const reportInching = (index: number) =>
    device.sendRawReport('/returnselflock', {
      commandContent: [index, loops[index]!.inching, loops[index]!.inchingSeconds],
    });

  function updateAndReport() {
    updateRelays();
    reportReadings();
    reportDeviceListStatus();
  }

  /**
   * Creates the handlers for the settings of one control loop. Their topics end in `topicSuffix`. The app sends the
   * calibration offset in the unit that the user has chosen. `getUnitFactor` returns the factor that converts this
   * offset to the unit of `controlLoop.reading`.
   */
  function createLoopHandlers(
    topicSuffix: string,
    controlLoop: typeof temperature,
    allowedRange: Range,
    getUnitFactor: () => number,
  ): MessageHandlers {
    const reportRange = () => device.sendRawReport(`/returnstartend${topicSuffix}`, { param: controlLoop.range });
    /** The calibration offset in the unit of `controlLoop.reading`. */
    let correction = 0;
    return {
      [`/findstartend${topicSuffix}`]: reportRange,
      [`/setstartend${topicSuffix}`]({ commandContent }) {
        controlLoop.range = parseNumbers(commandContent, allowedRange, allowedRange) ?? controlLoop.range;
        reportRange();
        updateAndReport();
      },
      [`/setreal${topicSuffix}`]({ commandContent }) {
        const [offset] = parseNumbers(commandContent, numberBetween(-99.9, 99.9)) ?? [];
        if (offset !== undefined) {
          const newCorrection = offset * getUnitFactor();
          controlLoop.reading = roundToTenth(controlLoop.reading - correction + newCorrection);
          controlLoop.offset = offset;
          correction = newCorrection;
        }
        device.sendRawReport(`/returnreal${topicSuffix}`, { param: controlLoop.offset });
        updateAndReport();
      },
    };
  }

  const switchRelayAndReport: CommandHandler = ({ commandContent }) => {
    // In this command, the relays have the numbers 1 and 2. In all other commands, the same relays have the numbers 0
    // and 1.
    const [number = 0, on = 0] = parseNumbers(commandContent, integerUpTo(2), onOff) ?? [];
    const controlLoop = loops[number - 1];
    if (controlLoop) {
      controlLoop.relay = on;
      if (on && controlLoop.inching) controlLoop.releaseTimer.start(controlLoop.inchingSeconds * 1000);
      else controlLoop.releaseTimer.stop();
    }
    updateRelays();
    device.sendRawReport('/returnjdqkg', { param: getRelayStates() });
    updateAndReport();
  };

  /** Creates a function with which a test sets a reading. */
  const createReadingControl = (controlLoop: typeof temperature) => (reading: number) => {
    controlLoop.reading = reading;
    updateAndReport();
  };

  device.updateRegularly(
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
      // After an upgrade of the Wi-Fi module, also report the new version.
      if (device.version !== reportedVersion) {
        reportedVersion = device.version;
        device.sendReport('/returnversion', { version: reportedVersion });
      }
    },
    handlers: {
      findnowstatus: reportDeviceListStatus,
      // The app's screen for this device sends this query without a slash, but only subscribes to the reply with a
      // slash.
      findisonline() {
        device.reportPresence('returnisonline');
        device.reportPresence('/returnisonline');
      },
      '/findrhtemp': reportReadings,
      '/findtempunit': reportUnit,
      '/settempunit'({ commandContent }) {
        if (commandContent === 'C' || commandContent === 'F') unit = commandContent;
        reportUnit();
        reportDeviceListStatus();
      },
      '/findrhtempmodel': reportMode,
      '/setrhtempmodel'({ commandContent }) {
        if (commandContent === 'Z' || commandContent === 'S') automatic = commandContent === 'Z';
        reportMode();
        updateAndReport();
      },
      ...createLoopHandlers('temp', temperature, degrees, () => (unit === 'F' ? 1 / 1.8 : 1)),
      ...createLoopHandlers('rh', humidity, percent, () => 1),
      '/setjdqkg': switchRelayAndReport,
      '/findsdstatus': reportPowerOn,
      '/updatesdstatus'({ commandContent }) {
        const choice = parseNumbers(commandContent, integerUpTo(1), integerUpTo(2));
        if (choice) {
          const [index, powerOn] = choice;
          loops[index]!.powerOn = powerOn;
        }
        reportPowerOn();
      },
      '/findselflock'({ commandContent }) {
        const [index] = parseNumbers(commandContent, integerUpTo(1)) ?? [];
        if (index !== undefined) reportInching(index);
      },
      '/setselflock'({ commandContent }) {
        const choice = parseNumbers(commandContent, integerUpTo(1), onOff, numberBetween(1, 999_999));
        if (!choice) return;
        const [index, inching, inchingSeconds] = choice;
        Object.assign(loops[index]!, { inching, inchingSeconds });
        if (!inching) loops[index]!.releaseTimer.stop();
        reportInching(index);
      },
    },
    controls: { temperature: createReadingControl(temperature), humidity: createReadingControl(humidity) },
  };
};
