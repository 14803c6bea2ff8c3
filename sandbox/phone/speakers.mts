/** Bluetooth speakers: one that is driven with short binary frames, and one that speaks JSON. */
import { read } from '../devices/reader.mts';
import type { Firmware } from './types.mts';

/** Start byte, length of the whole frame, content, and the sum of all that as two bytes. */
export function frame(...content: number[]) {
  const bytes = [0x7e, content.length + 4, ...content];
  const sum = bytes.reduce((a, b) => a + b);
  return Buffer.from([...bytes, sum >> 8, sum & 0xff]);
}

const text = (value: string, length: number) => [...Buffer.from(value.padEnd(length, '\0'), 'latin1')];
const word = (bytes: Buffer) => bytes.toString('latin1').replace(/\0.*$/s, '');

/** Its firmware is from before the equalizer and the track list. */
export const frameSpeaker: Firmware = say => {
  const now = { source: 0x14, playing: false, volume: 12, loop: 0x0f, effect: 0x09 };
  const set = { tone: true, locked: false, name: 'VELMORAX', password: '0000' };

  const version = text('V121', 4);
  const status = (...answer: number[]) => {
    const { source, playing, volume, loop, effect } = now;
    say(frame(...answer, source, playing ? 1 : 2, volume, loop, effect, ...version));
  };
  const settings = (changed = 0) => {
    const flags = [set.tone, set.locked].map(Number);
    say(frame(0x1f, ...flags, now.volume, ...text(set.password, 4), changed, 0, 0, 0));
  };
  const name = (changed = 0) => say(frame(0x20, ...text(set.name, 10), changed));
  const volume = (value: number) => (now.volume = Math.min(30, Math.max(0, value)));

  const commands: Record<number, (payload: Buffer) => void> = {
    0x01: () => (now.playing = !now.playing),
    0x02: () => (now.playing = false),
    0x05: () => volume(now.volume + 1),
    0x06: () => volume(now.volume - 1),
    0x1d: payload => volume(payload[0]!),
  };
  const answered: Record<number, (payload: Buffer) => void> = {
    0x18: () => (set.tone = !set.tone),
    0x19: () => (set.locked = !set.locked),
    0x1a(payload) {
      set.name = word(payload);
      name(1);
    },
    0x1b(payload) {
      set.password = word(payload);
      settings(1);
    },
    0x1e: () => say(frame(0x1e, ...version)),
    0x1f: () => settings(),
    0x20: () => name(),
  };

  return bytes => {
    if (!bytes.equals(frame(...bytes.subarray(2, -2)))) return;
    const command = bytes[2]!;
    const payload = bytes.subarray(3, -2);
    if (answered[command]) return answered[command](payload);
    if (command >= 0x09 && command <= 0x0e) now.effect = command;
    else if (command >= 0x0f && command <= 0x13) now.loop = command;
    else if ([0x03, 0x04, 0x14, 0x15, 0x16].includes(command)) now.source = command;
    else commands[command]?.(payload);
    status(0, 0);
  };
};

const tracks = ['Morning train', '茉莉花', 'Paper boats', 'Late harvest', '夜航船'].map((name, i) => ({
  id: i + 1,
  name,
}));

export const jsonSpeaker: Firmware = say => {
  const tell = (message: object) => say(Buffer.from(JSON.stringify(message)));
  const state: Record<string, unknown> = {
    source: 'usb',
    loop: 'all',
    effect: 'normal',
    volume: 12,
    playing: false,
    version: 'V2.0.1',
    deviceName: 'VELMORAX',
    password: '0000',
    promptTone: true,
    passwordEnabled: false,
    currentTrack: tracks[0],
  };
  let gains = Array.from({ length: 10 }, () => 0);

  /** Requests that set one part of the state: which, and under what name the value comes. */
  const sets: Record<string, [part: string, value: string]> = {
    setSource: ['source', 'source'],
    setLoop: ['loop', 'mode'],
    setEffect: ['effect', 'effect'],
    setVolume: ['volume', 'value'],
    setPromptTone: ['promptTone', 'enable'],
    setPasswordEnabled: ['passwordEnabled', 'enable'],
    setDeviceName: ['deviceName', 'name'],
    setPassword: ['password', 'password'],
  };
  const skip = (by: number) => {
    const next = (tracks.indexOf(state['currentTrack'] as never) + by + tracks.length) % tracks.length;
    state['currentTrack'] = tracks[next];
  };
  const acts: Record<string, (param: Record<string, unknown>) => void> = {
    getState: () => {},
    play: () => (state['playing'] = true),
    pause: () => (state['playing'] = false),
    next: () => skip(1),
    prev: () => skip(-1),
    playTrack({ id }) {
      state['currentTrack'] = tracks.find(track => track.id === id) ?? null;
      state['playing'] = true;
    },
  };

  return bytes => {
    const heard = read(bytes.toString());
    const method = String(heard?.['method']);
    const param = (heard?.['param'] ?? {}) as Record<string, unknown>;
    if (Object.hasOwn(sets, method)) {
      const [part, value] = sets[method]!;
      state[part] = param[value];
      const confirm = /Name|Password$/.test(method) && { for: method };
      tell({ method: 'ack', code: 0, param: { [part]: state[part], ...confirm } });
    } else if (Object.hasOwn(acts, method)) {
      acts[method]!(param);
      tell({ method: 'state', code: 0, param: state });
    } else if (method === 'getTrackList') {
      const [page, size] = [Number(param['page']), Number(param['size'])];
      const list = tracks.slice((page - 1) * size, page * size);
      tell({ method: 'trackList', code: 0, param: { list, page, total: tracks.length } });
    } else if (method === 'getEq' || method === 'setEq') {
      if (method === 'setEq') gains = param['values'] as number[];
      tell({ method: 'eq', code: 0, param: { values: gains } });
    } else tell({ method, code: 1, message: `unknown request ${method}` });
  };
};
