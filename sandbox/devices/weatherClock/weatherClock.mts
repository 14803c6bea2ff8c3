/** The clock that also shows the weather, and the same display on a power supply. */
import type { Behaviour, Device, Family, Reaction } from '../device.mts';
import { checkedWrites, onOff, taken, upTo } from '../parts/ranges.mts';
import { drift } from '../parts/state.mts';
import { album, type AlbumForm } from './album.mts';
import { chat } from './chat.mts';
import { focusTimer } from './focusTimer.mts';
import { fonts } from './fonts.mts';

const models = {
  plain: { jpeg: false, width: 240, height: 240, slots: 8, fontSizes: [16, 20, 24, 32, 45, 60, 80] },
  jpeg: { jpeg: true, width: 320, height: 240, slots: 12, fontSizes: [16, 20, 24, 32, 40, 60, 72] },
} satisfies Record<string, AlbumForm & { fontSizes: number[] }>;

/** All but city, time zone and room climate, which a power supply has of its own. */
function clockModule(device: Device, name: keyof typeof models, unitChanged: (unit: unknown) => void) {
  const model = models[name];
  const tell = (method: string, param: unknown) => () => device.say('PROWT', { method, param });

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
  const [tellLight, tellSystem, tellAlarms] = [
    tell('light', light),
    tell('sysinfo', system),
    tell('alarmlist', alarms),
  ];

  const [timer, photos, type, talk] = [
    focusTimer(device),
    album(device, model),
    fonts(device, model.fontSizes),
    chat(device),
  ];
  const methods: Record<string, Reaction> = {
    light: tellLight,
    ...checkedWrites(light, { lightsw: [0, onOff], moonmode: [2, upTo(4)], lightlv: [5, upTo(100)] }, tellLight),
    ...checkedWrites(light, { lightcolor: [3, upTo(360), upTo(100), upTo(100)] }, tellLight),

    sysinfo: tellSystem,
    ...checkedWrites(
      system,
      { langue: [0, onOff], sw_24h: [1, onOff], sw_sound: [3, onOff], bl: [4, upTo(90)], app: [5, upTo(6)] },
      tellSystem,
    ),
    ...checkedWrites(
      sleep,
      { sw_sleep: [0, onOff], start_sleep: [1, upTo(10)], stop_sleep: [2, upTo(12)] },
      tellSystem,
    ),
    ...checkedWrites(system, { tm_unit: [2, onOff] }, () => {
      tellSystem();
      unitChanged(system[2]);
    }),

    alarmlist: tellAlarms,
    alarmset({ param, index }) {
      const [slot] = taken(index, upTo(alarms.length - 1)) ?? [];
      const [label, ...rest] = [param].flat();
      const numbers = taken(rest, upTo(23), upTo(59), upTo(127), onOff, upTo(5), onOff);
      if (slot !== undefined && numbers && typeof label === 'string') alarms[slot] = [label, ...numbers];
      tellAlarms();
    },
    ...timer.methods,
    ...photos.methods,
    ...type.methods,
    ...talk.methods,
  };

  const behaviour = {
    hears: { Interaction: talk.fromPartner },
    controls: { ...timer.controls, ...type.controls, ...talk.controls },
    files: () => ({ ...photos.files(), ...type.files() }),
    serve({ method, url, type: form, body }) {
      if (method === 'GET') {
        const photo = photos.read(url.pathname);
        if (url.pathname === '/') return { status: 200, body: 'Weather clock' };
        return photo ? { status: 200, body: photo } : { status: 404, body: 'Not found' };
      }
      const { method: kind, index = '', name: what } = Object.fromEntries(url.searchParams);
      const shelf = kind === '0' && what === 'font' ? type : kind === '2' && what === 'img' ? photos : undefined;
      if (url.pathname !== '/upload' || !shelf || !/^\d+$/.test(index) || form !== 'application/octet-stream')
        return { status: 400, body: 'Bad request' };
      return { status: 200, body: JSON.stringify({ err: shelf.keep(Number(index), body) }) };
    },
  } satisfies Omit<Behaviour, 'status'>;
  return { methods, ...behaviour };
}

export const weatherClock =
  ({ model = 'plain' as keyof typeof models, city = ['北京', 'Beijing'], zone = 27 } = {}): Family =>
  device => {
    const front: unknown[] = [city[0], zone, 23.5, 46, 0, city[1]];
    const status = () => device.say('PROWT', { method: 'front', param: front });
    let celsius = 23.5;
    const measure = () => {
      front[2] = front[4] ? Math.round(celsius * 18 + 320) / 10 : celsius;
    };
    // Unseen until somebody asks: each report of it would make an app fetch the weather again.
    device.world.every(20_000, () => {
      celsius = drift(device, celsius, 22 + 3 * device.random());
      front[3] = drift(device, Number(front[3]), 42 + 10 * device.random());
      measure();
    });

    const { methods, hears, ...clock } = clockModule(device, model, unit => {
      front[4] = unit;
      measure();
      status();
    });
    return {
      ...clock,
      status,
      // Here 0 is success.
      upgraded: err => device.say('returnupdate', { update: err }),
      hears: {
        ...hears,
        APPWT: {
          ...methods,
          front: status,
          ...checkedWrites(front, { utc: [1, upTo(36)] }, status),
          city({ param }) {
            const names = Array.isArray(param) ? (param as unknown[]) : [];
            if (names.length === 2 && names.every(one => typeof one === 'string')) [front[0], front[5]] = names;
            status();
          },
        },
      },
    };
  };

/** A power supply with the clock's display. What it hears itself stays its own. */
export const withClock =
  (family: Family): Family =>
  device => {
    const supply = family(device);
    const own = supply.hears['APPWT'] as Record<string, Reaction>;
    const { methods, hears, controls, ...clock } = clockModule(device, 'plain', param => own['tm_unit']!({ param }));
    return {
      ...supply,
      ...clock,
      controls: { ...controls, ...supply.controls },
      hears: { ...hears, ...supply.hears, APPWT: { ...methods, ...own, tm_unit: methods['tm_unit']! } },
    };
  };
