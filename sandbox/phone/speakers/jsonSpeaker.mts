/** The speaker that speaks JSON. */
import { areNumbersIn, isNumberIn, roundedBetween, upTo, type Range } from '../../devices/parts/ranges.mts';
import { parseMessage } from '../../devices/parts/parseMessage.mts';
import type { ModuleFirmware } from '../types.mts';
import { skipTracks, createTracks } from './tracks.mts';

type Param = Record<string, unknown>;

const oneOf =
  (...words: unknown[]) =>
  (value: unknown) =>
    words.includes(value);
const matches = (form: RegExp) => (value: unknown) => typeof value === 'string' && form.test(value);

/** Requests that set one part of the state: which, under what name the value comes, and what is taken. */
const setters: Record<string, [part: string, name: string, takes: (value: unknown) => boolean]> = {
  setSource: ['source', 'source', oneOf('sd', 'usb', 'bt', 'soundcard', 'aux')],
  setLoop: ['loop', 'mode', oneOf('all', 'single', 'singleLoop', 'shuffle', 'order')],
  setEffect: ['effect', 'effect', oneOf('normal', 'rock', 'pop', 'classical', 'jazz', 'country', 'custom')],
  setVolume: ['volume', 'value', value => isNumberIn(value, upTo(30))],
  setPromptTone: ['promptTone', 'enable', oneOf(true, false)],
  setPasswordEnabled: ['passwordEnabled', 'enable', oneOf(true, false)],
  setDeviceName: ['deviceName', 'name', matches(/./)],
  setPassword: ['password', 'password', matches(/^\d+$/)],
};
const bands = Array.from({ length: 10 }, (): Range => roundedBetween(-8, 8));

export const createJsonSpeaker =
  (trackCount: () => number): ModuleFirmware =>
  notify => {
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

    const tracks = () => createTracks(trackCount());
    const createAnswer = (method: string, param: object) => ({ method, code: 0, param });
    const createStateAnswer = () => createAnswer('state', { ...state, currentTrack: tracks()[track - 1] ?? null });
    const play = (playing: boolean, id = track) => {
      state['playing'] = playing;
      track = id;
      return createStateAnswer();
    };

    /** Each gives its answer, or false for a parameter that it does not take. */
    const requests: Record<string, (param: Param) => object | false> = {
      getState: createStateAnswer,
      play: () => play(true),
      pause: () => play(false),
      next: () => play(true, skipTracks(track, 1, trackCount() || 1)),
      prev: () => play(true, skipTracks(track, -1, trackCount() || 1)),
      playTrack: ({ id }) => isNumberIn(id, roundedBetween(1, trackCount())) && play(true, id),
      getTrackList: ({ page, size }) =>
        isNumberIn(page, roundedBetween(1, Infinity)) &&
        isNumberIn(size, roundedBetween(1, Infinity)) &&
        createAnswer('trackList', { list: tracks().slice((page - 1) * size, page * size), page, total: trackCount() }),
      getEq: () => createAnswer('eq', { values: gains }),
      setEq: ({ values }) => areNumbersIn(values, bands) && createAnswer('eq', { values: (gains = values) }),
    };
    for (const [method, [part, name, takes]] of Object.entries(setters))
      requests[method] = param => {
        if (!takes(param[name])) return false;
        state[part] = param[name];
        return createAnswer('ack', { [part]: state[part], ...(/Name|Password$/.test(method) && { for: method }) });
      };

    return bytes => {
      const message = parseMessage(bytes.toString());
      const method = String(message?.['method']);
      const isKnown = Object.hasOwn(requests, method);
      const refusal = { method, code: 1, message: `${isKnown ? 'bad parameter of' : 'unknown request'} ${method}` };
      notify(
        Buffer.from(JSON.stringify((isKnown && requests[method]!((message!['param'] ?? {}) as Param)) || refusal)),
      );
    };
  };
