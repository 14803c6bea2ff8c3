/** The speaker that speaks JSON. */
import { allFit, fits, stepped, upTo, type Range } from '../../devices/parts/ranges.mts';
import { read } from '../../devices/parts/reader.mts';
import type { Firmware } from '../types.mts';
import { skip, tracksOf } from './tracks.mts';

type Param = Record<string, unknown>;

const oneOf =
  (...words: unknown[]) =>
  (value: unknown) =>
    words.includes(value);
const like = (form: RegExp) => (value: unknown) => typeof value === 'string' && form.test(value);

/** Requests that set one part of the state: which, under what name the value comes, and what is taken. */
const sets: Record<string, [part: string, name: string, takes: (value: unknown) => boolean]> = {
  setSource: ['source', 'source', oneOf('sd', 'usb', 'bt', 'soundcard', 'aux')],
  setLoop: ['loop', 'mode', oneOf('all', 'single', 'singleLoop', 'shuffle', 'order')],
  setEffect: ['effect', 'effect', oneOf('normal', 'rock', 'pop', 'classical', 'jazz', 'country', 'custom')],
  setVolume: ['volume', 'value', value => fits(value, upTo(30))],
  setPromptTone: ['promptTone', 'enable', oneOf(true, false)],
  setPasswordEnabled: ['passwordEnabled', 'enable', oneOf(true, false)],
  setDeviceName: ['deviceName', 'name', like(/./)],
  setPassword: ['password', 'password', like(/^\d+$/)],
};
const bands = Array.from({ length: 10 }, (): Range => stepped(-8, 8));

export const jsonSpeaker =
  (trackCount: () => number): Firmware =>
  say => {
    const state: Param = {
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
    };
    let track = 1;
    let gains = [3, 2, 0, -1, -2, 0, 1, 2, 4, -8];

    const tracks = () => tracksOf(trackCount());
    const answer = (method: string, param: object) => ({ method, code: 0, param });
    const whole = () => answer('state', { ...state, currentTrack: tracks()[track - 1] ?? null });
    const play = (playing: boolean, id = track) => {
      state['playing'] = playing;
      track = id;
      return whole();
    };

    /** Each gives its answer, or false for a parameter that it does not take. */
    const requests: Record<string, (param: Param) => object | false> = {
      getState: whole,
      play: () => play(true),
      pause: () => play(false),
      next: () => play(true, skip(track, 1, trackCount() || 1)),
      prev: () => play(true, skip(track, -1, trackCount() || 1)),
      playTrack: ({ id }) => fits(id, stepped(1, trackCount())) && play(true, id),
      getTrackList: ({ page, size }) =>
        fits(page, stepped(1, Infinity)) &&
        fits(size, stepped(1, Infinity)) &&
        answer('trackList', { list: tracks().slice((page - 1) * size, page * size), page, total: trackCount() }),
      getEq: () => answer('eq', { values: gains }),
      setEq: ({ values }) => allFit(values, bands) && answer('eq', { values: (gains = values) }),
    };
    for (const [method, [part, name, takes]] of Object.entries(sets))
      requests[method] = param => {
        if (!takes(param[name])) return false;
        state[part] = param[name];
        return answer('ack', { [part]: state[part], ...(/Name|Password$/.test(method) && { for: method }) });
      };

    return bytes => {
      const heard = read(bytes.toString());
      const method = String(heard?.['method']);
      const known = Object.hasOwn(requests, method);
      const refusal = { method, code: 1, message: `${known ? 'bad parameter of' : 'unknown request'} ${method}` };
      say(Buffer.from(JSON.stringify((known && requests[method]!((heard!['param'] ?? {}) as Param)) || refusal)));
    };
  };
