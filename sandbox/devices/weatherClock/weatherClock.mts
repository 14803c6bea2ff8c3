/** The clock that also shows the weather, and the same display on a power supply. */
import type { Behaviour, Device, BehaviourFactory, CommandHandler } from '../device.mts';
import { createWriteHandlers, onOff, parseNumbers, upTo } from '../parts/ranges.mts';
import { stepTowards } from '../parts/state.mts';
import { createAlbum, type AlbumFormat } from './album.mts';
import { createChat } from './chat.mts';
import { createFocusTimer } from './focusTimer.mts';
import { createFontStore } from './fonts.mts';

const models = {
  plain: { jpeg: false, width: 240, height: 240, slots: 8, fontSizes: [16, 20, 24, 32, 45, 60, 80] },
  jpeg: { jpeg: true, width: 320, height: 240, slots: 12, fontSizes: [16, 20, 24, 32, 40, 60, 72] },
} satisfies Record<string, AlbumFormat & { fontSizes: number[] }>;

/** All but city, time zone and room climate, which a power supply has of its own. */
function createClockModule(device: Device, name: keyof typeof models, onUnitChanged: (unit: unknown) => void) {
  const model = models[name];
  const createReporter = (method: string, param: unknown) => () => device.sendReport('PROWT', { method, param });

  /** On, unused, effect, hue, saturation, brightness. */
  const light: unknown[] = [1, 0, 0, 32, 60, 45];
  /** On, from this hour after 13:00, until this hour. */
  const sleep = [1, 10, 6];
  /** Language, 24 hours, unit, sound, backlight, what it shows after starting, the screen's rest. */
  const system: unknown[] = [0, 1, 0, 1, 60, 1, sleep];
  /** Label, hour, minute, days with Sunday in bit 0, on, bell, rings three times. */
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

  const [timer, photos, fontStore, chat] = [
    createFocusTimer(device),
    createAlbum(device, model),
    createFontStore(device, model.fontSizes),
    createChat(device),
  ];
  const methods: Record<string, CommandHandler> = {
    light: reportLight,
    ...createWriteHandlers(
      light,
      { lightsw: [0, onOff], moonmode: [2, upTo(4)], lightlv: [5, upTo(100)] },
      reportLight,
    ),
    ...createWriteHandlers(light, { lightcolor: [3, upTo(360), upTo(100), upTo(100)] }, reportLight),

    sysinfo: reportSystem,
    ...createWriteHandlers(
      system,
      { langue: [0, onOff], sw_24h: [1, onOff], sw_sound: [3, onOff], bl: [4, upTo(90)], app: [5, upTo(6)] },
      reportSystem,
    ),
    ...createWriteHandlers(
      sleep,
      { sw_sleep: [0, onOff], start_sleep: [1, upTo(10)], stop_sleep: [2, upTo(12)] },
      reportSystem,
    ),
    ...createWriteHandlers(system, { tm_unit: [2, onOff] }, () => {
      reportSystem();
      onUnitChanged(system[2]);
    }),

    alarmlist: reportAlarms,
    alarmset({ param, index }) {
      const [slot] = parseNumbers(index, upTo(alarms.length - 1)) ?? [];
      const [label, ...rest] = [param].flat();
      const numbers = parseNumbers(rest, upTo(23), upTo(59), upTo(127), onOff, upTo(5), onOff);
      if (slot !== undefined && numbers && typeof label === 'string') alarms[slot] = [label, ...numbers];
      reportAlarms();
    },
    ...timer.methods,
    ...photos.methods,
    ...fontStore.methods,
    ...chat.methods,
  };

  const behaviour = {
    handlers: { Interaction: chat.partnerHandlers },
    controls: { ...timer.controls, ...fontStore.controls, ...chat.controls },
    files: () => ({ ...photos.files(), ...fontStore.files() }),
    handleHttpRequest({ method, url, type: form, body }) {
      if (method === 'GET') {
        const photo = photos.readPhoto(url.pathname);
        if (url.pathname === '/') return { status: 200, body: 'Weather clock' };
        return photo ? { status: 200, body: photo } : { status: 404, body: 'Not found' };
      }
      const { method: kind, index = '', name: what } = Object.fromEntries(url.searchParams);
      const fileStore =
        kind === '0' && what === 'font' ? fontStore : kind === '2' && what === 'img' ? photos : undefined;
      if (url.pathname !== '/upload' || !fileStore || !/^\d+$/.test(index) || form !== 'application/octet-stream')
        return { status: 400, body: 'Bad request' };
      return { status: 200, body: JSON.stringify({ err: fileStore.saveFile(Number(index), body) }) };
    },
  } satisfies Omit<Behaviour, 'reportStatus'>;
  return { methods, ...behaviour };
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
    // Unseen until somebody asks: each report of it would make an app fetch the weather again.
    device.environment.runEvery(20_000, () => {
      celsius = stepTowards(device, celsius, 22 + 3 * device.random());
      front[3] = stepTowards(device, Number(front[3]), 42 + 10 * device.random());
      updateReading();
    });

    const { methods, handlers, ...clock } = createClockModule(device, model, unit => {
      front[4] = unit;
      updateReading();
      reportStatus();
    });
    return {
      ...clock,
      reportStatus,
      // Here 0 is success.
      reportUpgradeResult: err => device.sendReport('returnupdate', { update: err }),
      handlers: {
        ...handlers,
        APPWT: {
          ...methods,
          front: reportStatus,
          ...createWriteHandlers(front, { utc: [1, upTo(36)] }, reportStatus),
          city({ param }) {
            const names = Array.isArray(param) ? (param as unknown[]) : [];
            if (names.length === 2 && names.every(one => typeof one === 'string')) [front[0], front[5]] = names;
            reportStatus();
          },
        },
      },
    };
  };

/** A power supply with the clock's display. What it hears itself stays its own. */
export const addClock =
  (family: BehaviourFactory): BehaviourFactory =>
  device => {
    const supply = family(device);
    const supplyHandlers = supply.handlers['APPWT'] as Record<string, CommandHandler>;
    const { methods, handlers, controls, ...clock } = createClockModule(device, 'plain', param =>
      supplyHandlers['tm_unit']!({ param }),
    );
    return {
      ...supply,
      ...clock,
      controls: { ...controls, ...supply.controls },
      handlers: {
        ...handlers,
        ...supply.handlers,
        APPWT: { ...methods, ...supplyHandlers, tm_unit: methods['tm_unit']! },
      },
    };
  };
