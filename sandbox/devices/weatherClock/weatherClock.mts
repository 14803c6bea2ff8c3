/** A simulated weather clock, and a power supply with the same display. */
import type { Behaviour, Device, BehaviourFactory, CommandHandler } from '../device.mts';
import { createWriteHandlers, onOff, parseNumbers, integerUpTo } from '../parts/ranges.mts';
import { moveReadingTowards } from '../parts/state.mts';
import { createAlbum, type AlbumFormat } from './album.mts';
import { createChat } from './chat.mts';
import { createFocusTimer } from './focusTimer.mts';
import { createFontStore } from './fontStore.mts';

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

  /**
   * The night light. The elements are: whether the light is on, an unused value, effect, hue, saturation, and
   * brightness.
   */
  const light: unknown[] = [1, 0, 0, 32, 60, 45];
  /**
   * The daily period in which the screen is off. The elements are: whether this period is enabled, its start in hours
   * after 13:00, and the hour at which it ends.
   */
  const sleep = [1, 10, 6];
  /**
   * The elements are: language, whether the clock uses the 24-hour format, temperature unit, whether sound is on,
   * backlight, start screen, and the daily period in which the screen is off.
   */
  const system: unknown[] = [0, 1, 0, 1, 60, 1, sleep];
  const TEMPERATURE_UNIT = 2;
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
      { lightsw: [0, onOff], moonmode: [2, integerUpTo(4)], lightlv: [5, integerUpTo(100)] },
      reportLight,
    ),
    ...createWriteHandlers(
      light,
      { lightcolor: [3, integerUpTo(360), integerUpTo(100), integerUpTo(100)] },
      reportLight,
    ),

    sysinfo: reportSystem,
    ...createWriteHandlers(
      system,
      {
        langue: [0, onOff],
        sw_24h: [1, onOff],
        sw_sound: [3, onOff],
        bl: [4, integerUpTo(90)],
        app: [5, integerUpTo(6)],
      },
      reportSystem,
    ),
    ...createWriteHandlers(
      sleep,
      { sw_sleep: [0, onOff], start_sleep: [1, integerUpTo(10)], stop_sleep: [2, integerUpTo(12)] },
      reportSystem,
    ),
    ...createWriteHandlers(system, { tm_unit: [TEMPERATURE_UNIT, onOff] }, () => {
      reportSystem();
      onUnitChanged(system[TEMPERATURE_UNIT]);
    }),

    alarmlist: reportAlarms,
    alarmset({ param, index }) {
      const [slot] = parseNumbers(index, integerUpTo(alarms.length - 1)) ?? [];
      const [label, ...rest] = [param].flat();
      const numbers = parseNumbers(
        rest,
        integerUpTo(23),
        integerUpTo(59),
        integerUpTo(127),
        onOff,
        integerUpTo(5),
        onOff,
      );
      if (slot !== undefined && numbers && typeof label === 'string') alarms[slot] = [label, ...numbers];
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
            const names = Array.isArray(param) ? (param as unknown[]) : [];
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
