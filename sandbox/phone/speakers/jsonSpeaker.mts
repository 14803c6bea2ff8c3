/** A simulated Bluetooth speaker that the app controls with JSON messages. */
import {
  areNumbersIn,
  isNumberIn,
  roundedNumberBetween,
  integerUpTo,
  type Range,
} from '../../devices/parts/ranges.mts';
import { parseMessage } from '../../devices/parts/parseMessage.mts';
import type { ModuleFirmware } from '../types.mts';
import { getTrackIdAtOffset, createTracks } from './tracks.mts';

type Param = Record<string, unknown>;

const isOneOf =
  (...words: unknown[]) =>
  (value: unknown) =>
    words.includes(value);
const matchesPattern = (pattern: RegExp) => (value: unknown) => typeof value === 'string' && pattern.test(value);

/** Requests that change one field of the state. `paramName` is the parameter that contains the new value. */
const setters: Record<string, [field: string, paramName: string, isValid: (value: unknown) => boolean]> = {
  setSource: ['source', 'source', isOneOf('sd', 'usb', 'bt', 'soundcard', 'aux')],
  setLoop: ['loop', 'mode', isOneOf('all', 'single', 'singleLoop', 'shuffle', 'order')],
  setEffect: ['effect', 'effect', isOneOf('normal', 'rock', 'pop', 'classical', 'jazz', 'country', 'custom')],
  setVolume: ['volume', 'value', value => isNumberIn(value, integerUpTo(30))],
  setPromptTone: ['promptTone', 'enable', isOneOf(true, false)],
  setPasswordEnabled: ['passwordEnabled', 'enable', isOneOf(true, false)],
  setDeviceName: ['deviceName', 'name', matchesPattern(/./)],
  setPassword: ['password', 'password', matchesPattern(/^\d+$/)],
};
/** One range for each equalizer band, in dB. */
const gainRanges = Array.from({ length: 10 }, (): Range => roundedNumberBetween(-8, 8));

export const createJsonSpeaker =
  (getTrackCount: () => number): ModuleFirmware =>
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
    let currentTrackId = 1;
    let gains = [3, 2, 0, -1, -2, 0, 1, 2, 4, -8];

    const getTracks = () => createTracks(getTrackCount());
    const createReply = (method: string, param: object) => ({ method, code: 0, param });
    const createStateReply = () =>
      createReply('state', { ...state, currentTrack: getTracks()[currentTrackId - 1] ?? null });
    const play = (trackId: number) => {
      state['playing'] = true;
      currentTrackId = trackId;
      return createStateReply();
    };
    const playTrackAtOffset = (offset: number) =>
      play(getTrackIdAtOffset(currentTrackId, offset, getTrackCount() || 1));

    /** Functions that handle a request and return the reply. They return false if a parameter is invalid. */
    const requestHandlers: Record<string, (param: Param) => object | false> = {
      getState: createStateReply,
      play: () => play(currentTrackId),
      pause() {
        state['playing'] = false;
        return createStateReply();
      },
      next: () => playTrackAtOffset(1),
      prev: () => playTrackAtOffset(-1),
      playTrack({ id }) {
        if (!isNumberIn(id, roundedNumberBetween(1, getTrackCount()))) return false;
        return play(id);
      },
      getTrackList({ page, size }) {
        const positiveInteger = roundedNumberBetween(1, Infinity);
        if (!isNumberIn(page, positiveInteger) || !isNumberIn(size, positiveInteger)) return false;
        const list = getTracks().slice((page - 1) * size, page * size);
        return createReply('trackList', { list, page, total: getTrackCount() });
      },
      getEq: () => createReply('eq', { values: gains }),
      setEq({ values }) {
        if (!areNumbersIn(values, gainRanges)) return false;
        gains = values;
        return createReply('eq', { values: gains });
      },
    };
    for (const [method, [field, paramName, isValid]] of Object.entries(setters))
      requestHandlers[method] = param => {
        const value = param[paramName];
        if (!isValid(value)) return false;
        state[field] = value;
        // Only these replies name the request. The app then shows that its change was successful.
        const isNameOrPassword = /Name|Password$/.test(method);
        return createReply('ack', { [field]: value, ...(isNameOrPassword && { for: method }) });
      };

    function handleRequest(method: string, param: Param): object {
      const createRefusal = (reason: string) => ({ method, code: 1, message: `${reason} ${method}` });
      if (!Object.hasOwn(requestHandlers, method)) return createRefusal('unknown request');
      const reply = requestHandlers[method]!(param);
      return reply || createRefusal('bad parameter of');
    }

    return bytes => {
      const message = parseMessage(bytes.toString());
      const reply = handleRequest(String(message?.['method']), (message?.['param'] ?? {}) as Param);
      notify(Buffer.from(JSON.stringify(reply)));
    };
  };
