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

/** Everything except city, time zone and room climate, because a power supply with this display has its own. */
function createClockModule(device: Device, name: keyof typeof models, onUnitChanged: (unit: unknown) => void) {
  const model = models[name];
  const createReporter = (method: string, param: unknown) => () => device.sendReport('PROWT', { method, param });

  /** The night light: on, unused, effect, hue, saturation, brightness. */
  const light: unknown[] = [1, 0, 0, 32, 60, 45];
  /** When the screen is off: enabled, start in hours after 13:00, end hour. */
  const sleep = [1, 10, 6];
  /** Language, 24-hour format, temperature unit, sound, backlight, start screen, sleep times. */
  const system: unknown[] = [0, 1, 0, 1, 60, 1, sleep];
  /** Label, hour, minute, weekdays as bits (bit 0 is Sunday), enabled, ringtone, rings three times. */
  const alarms: unknown[][] = [
    [' ', 7, 0, 62, 1, 3, 1],
    ['周末晨跑', 8, 30, 65, 0, 4, 0],
    ['Tablets', 21, 5, 127, 1, 1, 0],
    [' ', 13, 30, 0, 0, 2, 0],
    [' ', 6, 0, 0, 0, 0, 0],
  ];
  const [reportLight, reportSystem, reportAlarms] = [
    createReporter('light', light),
    createReporter('sysinfo', system),
    createReporter('alarmlist', alarms),
  ];

  const [focusTimer, photos, fontStore, chat] = [
    createFocusTimer(device),
    createAlbum(device, model),
    createFontStore(device, model.fontSizes),
    createChat(device),
  ];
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
    ...createWriteHandlers(system, { tm_unit: [2, onOff] }, () => {
      reportSystem();
      onUnitChanged(system[2]);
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
    ...photos.commandHandlers,
    ...fontStore.commandHandlers,
    ...chat.commandHandlers,
  };

  const behaviour = {
    handlers: { Interaction: chat.partnerHandlers },
    controls: { ...focusTimer.controls, ...fontStore.controls, ...chat.controls },
    getStoredFiles: () => ({ ...photos.getFiles(), ...fontStore.getFiles() }),
    handleHttpRequest({ method, url, type: contentType, body }) {
      if (method === 'GET') {
        const photo = photos.readPhoto(url.pathname);
        if (url.pathname === '/') return { status: 200, body: 'Weather clock' };
        return photo ? { status: 200, body: photo } : { status: 404, body: 'Not found' };
      }
      const { method: uploadKind, index = '', name: target } = Object.fromEntries(url.searchParams);
      const fileStore =
        uploadKind === '0' && target === 'font'
          ? fontStore
          : uploadKind === '2' && target === 'img'
            ? photos
            : undefined;
      if (
        url.pathname !== '/upload' ||
        !fileStore ||
        !/^\d+$/.test(index) ||
        contentType !== 'application/octet-stream'
      )
        return { status: 400, body: 'Bad request' };
      return { status: 200, body: JSON.stringify({ err: fileStore.saveFile(Number(index), body) }) };
    },
  } satisfies Omit<Behaviour, 'reportStatus'>;
  return { commandHandlers, ...behaviour };
}

export const createWeatherClock =
  ({ model = 'plain' as keyof typeof models, city = ['北京', 'Beijing'], zone = 27 } = {}): BehaviourFactory =>
  device => {
    const front: unknown[] = [city[0], zone, 23.5, 46, 0, city[1]];
    const reportStatus = () => device.sendReport('PROWT', { method: 'front', param: front });
    let celsius = 23.5;
    const updateReading = () => {
      front[2] = front[4] ? Math.round(celsius * 18 + 320) / 10 : celsius;
    };
    // Don't report new readings: the app would reload the weather after each report.
    device.environment.runEvery(20_000, () => {
      celsius = moveReadingTowards(device, celsius, 22 + 3 * device.random());
      front[3] = moveReadingTowards(device, Number(front[3]), 42 + 10 * device.random());
      updateReading();
    });

    const { commandHandlers, handlers, ...clock } = createClockModule(device, model, unit => {
      front[4] = unit;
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
          ...createWriteHandlers(front, { utc: [1, integerUpTo(36)] }, reportStatus),
          city({ param }) {
            const names = Array.isArray(param) ? (param as unknown[]) : [];
            if (names.length === 2 && names.every(one => typeof one === 'string')) [front[0], front[5]] = names;
            reportStatus();
          },
        },
      },
    };
  };

/**
 * Adds a clock display to a power supply. Commands that both know go to the power supply, and only `tm_unit` goes to
 * both.
 */
export const addClockDisplay =
  (family: BehaviourFactory): BehaviourFactory =>
  device => {
    const supply = family(device);
    const supplyHandlers = supply.handlers['APPWT'] as Record<string, CommandHandler>;
    const { commandHandlers, handlers, controls, ...clock } = createClockModule(device, 'plain', param =>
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
