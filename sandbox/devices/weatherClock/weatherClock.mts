/** A simulated weather clock, and a power supply with the same display. */
import type { Behaviour, Device, BehaviourFactory, CommandHandler } from '../device.mts';
import { createWriteHandlers, integerUpTo, onOff, parseNumbers, toArray } from '../parts/ranges.mts';
import { moveReadingTowards } from '../parts/state.mts';
import { createAlbum, type AlbumFormat } from './album.mts';
import { createChat } from './chat.mts';
import { createFocusTimer } from './focusTimer.mts';
import { createFontStore } from './fontStore.mts';

/** The accepted numbers for an alarm, in the order of its elements after the label. */
const alarmRanges = [integerUpTo(23), integerUpTo(59), integerUpTo(127), onOff, integerUpTo(5), onOff];

const models = {
  plain: { jpeg: false, width: 240, height: 240, slots: 8, fontSizes: [16, 20, 24, 32, 45, 60, 80] },
  jpeg: { jpeg: true, width: 320, height: 240, slots: 12, fontSizes: [16, 20, 24, 32, 40, 60, 72] },
} satisfies Record<string, AlbumFormat & { fontSizes: number[] }>;

/**
 * Creates the functions that a weather clock and a power supply with a clock display share. City, time zone and room
 * climate aren't included, because the power supply has its own code for them.
 */
function createDisplayFunctions(device: Device, name: keyof typeof models, onUnitChanged: (unit: unknown) => void) {
  const model = models[name];
  const createReporter = (method: string, param: unknown) => () => device.sendReport('PROWT', { method, param });

  /** The night light. */
  const light: unknown[] = [1, 0, 0, 32, 60, 45];
  const lightPositions = { isOn: 0, effect: 2, hue: 3, saturation: 4, brightness: 5 };
  /** The daily period in which the screen is off. `start` is in hours after 13:00, and `end` is an hour of the day. */
  const sleep = [1, 10, 6];
  const sleepPositions = { enabled: 0, start: 1, end: 2 };
  /** The general settings. The last element is `sleep`. */
  const system: unknown[] = [0, 1, 0, 1, 60, 1, sleep];
  const systemPositions = { language: 0, uses24Hours: 1, temperatureUnit: 2, sound: 3, backlight: 4, startScreen: 5 };
  /**
   * The elements of each alarm are: label, hour, minute, weekdays as bits (bit 0 is Sunday), whether the alarm is
   * enabled, ringtone, and whether the alarm rings three times.
   */
  const alarms: unknown[][] = [
    [' ', 7, 0, 62, 1, 3, 1],
    ['周末晨跑', 8, 30, 65, 0, 4, 0],
    ['Tablets', 21, 5, 127, 1, 1, 0],
    [' ', 13, 30, 0, 0, 2, 0],
    [' ', 6, 0, 0, 0, 0, 0],
  ];
  const reportLight = createReporter('light', light);
  const reportSystem = createReporter('sysinfo', system);
  const reportAlarms = createReporter('alarmlist', alarms);

  const focusTimer = createFocusTimer(device);
  const album = createAlbum(device, model);
  const fontStore = createFontStore(device, model.fontSizes);
  const chat = createChat(device);
  const commandHandlers: Record<string, CommandHandler> = {
    light: reportLight,
    ...createWriteHandlers(
      light,
      {
        lightsw: [lightPositions.isOn, onOff],
        moonmode: [lightPositions.effect, integerUpTo(4)],
        lightlv: [lightPositions.brightness, integerUpTo(100)],
        // The hue, the saturation and the brightness.
        lightcolor: [lightPositions.hue, integerUpTo(360), integerUpTo(100), integerUpTo(100)],
      },
      reportLight,
    ),

    sysinfo: reportSystem,
    ...createWriteHandlers(
      system,
      {
        langue: [systemPositions.language, onOff],
        sw_24h: [systemPositions.uses24Hours, onOff],
        sw_sound: [systemPositions.sound, onOff],
        bl: [systemPositions.backlight, integerUpTo(90)],
        app: [systemPositions.startScreen, integerUpTo(6)],
      },
      reportSystem,
    ),
    ...createWriteHandlers(
      sleep,
      {
        sw_sleep: [sleepPositions.enabled, onOff],
        start_sleep: [sleepPositions.start, integerUpTo(10)],
        stop_sleep: [sleepPositions.end, integerUpTo(12)],
      },
      reportSystem,
    ),
    ...createWriteHandlers(system, { tm_unit: [systemPositions.temperatureUnit, onOff] }, () => {
      reportSystem();
      onUnitChanged(system[systemPositions.temperatureUnit]);
    }),

    alarmlist: reportAlarms,
    alarmset({ param, index }) {
      const [slot] = parseNumbers(index, integerUpTo(alarms.length - 1)) ?? [];
      const [label, ...rest] = toArray(param);
      const numbers = parseNumbers(rest, ...alarmRanges);
      const isValid = slot !== undefined && numbers && typeof label === 'string';
      if (isValid) alarms[slot] = [label, ...numbers];
      reportAlarms();
    },
    ...focusTimer.commandHandlers,
    ...album.commandHandlers,
    ...fontStore.commandHandlers,
    ...chat.commandHandlers,
  };

  /** Returns the store for an uploaded file, or `undefined` for an unknown kind of file. */
  const findFileStore = (uploadKind: string | undefined, target: string | undefined) => {
    if (uploadKind === '0' && target === 'font') return fontStore;
    if (uploadKind === '2' && target === 'img') return album;
    return undefined;
  };

  const behaviour = {
    handlers: { Interaction: chat.partnerHandlers },
    controls: { ...focusTimer.controls, ...fontStore.controls, ...chat.controls },
    getStoredFiles: () => ({ ...album.getFiles(), ...fontStore.getFiles() }),
    handleHttpRequest({ method, url, type: contentType, body }) {
      if (method === 'GET') {
        if (url.pathname === '/') return { status: 200, body: 'Weather clock' };
        const photo = album.readPhoto(url.pathname);
        return photo ? { status: 200, body: photo } : { status: 404, body: 'Not found' };
      }
      const { method: uploadKind, index = '', name: target } = Object.fromEntries(url.searchParams);
      const fileStore = findFileStore(uploadKind, target);
      const isUpload = url.pathname === '/upload' && contentType === 'application/octet-stream';
      if (!isUpload || !fileStore || !/^\d+$/.test(index)) return { status: 400, body: 'Bad request' };
      return { status: 200, body: JSON.stringify({ err: fileStore.saveFile(Number(index), body) }) };
    },
  } satisfies Omit<Behaviour, 'reportStatus'>;
  return { commandHandlers, ...behaviour };
}

export const createWeatherClock =
  ({ model = 'plain' as keyof typeof models, city = ['北京', 'Beijing'], zone = 27 } = {}): BehaviourFactory =>
  device => {
    const front: unknown[] = [city[0], zone, 23.5, 46, 0, city[1]];
    const positions = { city: 0, zone: 1, temperature: 2, humidity: 3, fahrenheit: 4, englishCity: 5 };
    const reportStatus = () => device.sendReport('PROWT', { method: 'front', param: front });
    let celsius = 23.5;
    const updateReading = () => {
      front[positions.temperature] = front[positions.fahrenheit] ? Math.round(celsius * 18 + 320) / 10 : celsius;
    };
    // Don't report new readings: the app would reload the weather after each report.
    device.environment.runEvery(20_000, () => {
      celsius = moveReadingTowards(device, celsius, 22 + 3 * device.random());
      const humidity = Number(front[positions.humidity]);
      front[positions.humidity] = moveReadingTowards(device, humidity, 42 + 10 * device.random());
      updateReading();
    });

    const { commandHandlers, handlers, ...clock } = createDisplayFunctions(device, model, unit => {
      front[positions.fahrenheit] = unit;
      updateReading();
      reportStatus();
    });
    return {
      ...clock,
      reportStatus,
      // Unlike other devices, the clock reports 0 for success.
      reportUpgradeResult: err => device.sendReport('returnupdate', { update: err }),
      handlers: {
        ...handlers,
        APPWT: {
          ...commandHandlers,
          front: reportStatus,
          ...createWriteHandlers(front, { utc: [positions.zone, integerUpTo(36)] }, reportStatus),
          city({ param }) {
            const names = toArray(param);
            if (names.length === 2 && names.every(name => typeof name === 'string'))
              [front[positions.city], front[positions.englishCity]] = names;
            reportStatus();
          },
        },
      },
    };
  };

/**
 * Adds a clock display to a power supply. If both the display and the power supply have a handler for a command, only
 * the power supply handles the command. The exception is `tm_unit`, which changes the temperature unit of both.
 */
export const addClockDisplay =
  (family: BehaviourFactory): BehaviourFactory =>
  device => {
    const supply = family(device);
    const supplyHandlers = supply.handlers['APPWT'] as Record<string, CommandHandler>;
    const { commandHandlers, handlers, controls, ...clock } = createDisplayFunctions(device, 'plain', param =>
      supplyHandlers['tm_unit']!({ param }),
    );
    return {
      ...supply,
      ...clock,
      controls: { ...controls, ...supply.controls },
      handlers: {
        ...handlers,
        ...supply.handlers,
        APPWT: { ...commandHandlers, ...supplyHandlers, tm_unit: commandHandlers['tm_unit']! },
      },
    };
  };
