/**
 * Formats the requests to a speaker that uses the JSON protocol, and parses its messages. Each Bluetooth write carries
 * one complete JSON text.
 */
import { toBase64 } from '../../../platform/base64';
import { isRecord, asOptionalNumber, asOptionalText, asText } from '../../../shell/backEnd/records';

/** Some of these speakers send their notifications on this characteristic instead of the usual one. */
export const JSON_NOTIFY_UUID_ALT = '0000a7f4-0000-1000-8000-00805f9b34fb';

const toJson = (value: unknown): string => JSON.stringify(value);
const encodeUtf8 = (message: string) => new TextEncoder().encode(message);

// Requests

/** The id of the last request. Ids run from 1 to 99,999 and then start again. */
let lastRequestId = 0;

/** Returns the JSON text of a request. `fields` is the JSON text of its parameters, without the braces around them. */
function createRequest(method: string, fields?: string): string {
  lastRequestId = (lastRequestId % 99_999) + 1;
  const param = fields ? `,"param":{${fields}}` : '';
  return `{"method":"${method}","id":${lastRequestId},"time":${Date.now()}${param}}`;
}

/** 0 dB in all ten bands of the equalizer. */
export const flatGains: readonly number[] = Array.from({ length: 10 }, () => 0);

/** Each function returns the JSON text of a request. */
export const JsonCmd = {
  getState: () => createRequest('getState'),
  setSource: (source: string) => createRequest('setSource', `"source":${toJson(source)}`),
  setLoop: (mode: string) => createRequest('setLoop', `"mode":${toJson(mode)}`),
  setEffect: (effect: string) => createRequest('setEffect', `"effect":${toJson(effect)}`),
  setVolume: (volume: number) => createRequest('setVolume', `"value":${volume}`),
  play: () => createRequest('play'),
  pause: () => createRequest('pause'),
  next: () => createRequest('next'),
  prev: () => createRequest('prev'),
  getTrackList: (page: number) => createRequest('getTrackList', `"page":${page},"size":20`),
  playTrack: (id: unknown) => createRequest('playTrack', `"id":${toJson(id)}`),
  getEq: () => createRequest('getEq'),
  setEq: (gains: readonly number[]) => createRequest('setEq', `"values":[${gains.join(',')}]`),
  resetEq: (): string => JsonCmd.setEq(flatGains),
  setPromptTone: (enable: boolean) => createRequest('setPromptTone', `"enable":${enable}`),
  setPasswordEnabled: (enable: boolean) => createRequest('setPasswordEnabled', `"enable":${enable}`),
  setDeviceName: (name: string) => createRequest('setDeviceName', `"name":${toJson(name)}`),
  setPassword: (password: string) => createRequest('setPassword', `"password":${toJson(password)}`),
};

/** Returns the message as Base64 text, as Bluetooth writes need it. */
export const encodeMessage = (message: string): string => toBase64(encodeUtf8(message));
export const byteLengthOf = (message: string): number => encodeUtf8(message).length;
/**
 * The length of the longest message that fits into one write: the connection's MTU without the three bytes that
 * Bluetooth uses itself. Connections have an MTU of 23 unless they negotiate another one.
 */
export function maxPayloadBytes(mtu: number | undefined): number {
  const isKnown = mtu !== undefined && mtu > 0;
  return (isKnown ? mtu : 23) - 3;
}

/** Replaces passwords by asterisks. */
export const stringifyForLog = (message: unknown): string =>
  JSON.stringify(message, (key, value: unknown) => (key === 'password' ? '****' : value));

// Messages from the speaker

/** Throws if the message isn't a JSON object. */
export function decodeMessage(bytes: Uint8Array): Record<string, unknown> {
  const message: unknown = JSON.parse(new TextDecoder().decode(bytes));
  if (!isRecord(message)) throw new TypeError('no object');
  return message;
}

export interface Track {
  /** The id as the speaker has sent it, of any type. Requests must contain exactly this value. */
  reportedId: unknown;
  /** The id as text, to compare tracks: 3 and "3" are the same track. */
  id: string | undefined;
  name: string;
}

const parseTrack = ({ id, name }: Record<string, unknown>): Track => ({
  reportedId: id,
  id: id === undefined ? undefined : (asOptionalText(id) ?? toJson(id)),
  name: asText(name),
});

export interface SpeakerState {
  source: string;
  loop: string;
  effect: string;
  volume: number;
  playing: boolean;
  version: string;
  btName: string;
  btPassword: string;
  promptTone: boolean;
  passwordEnabled: boolean;
  currentTrack: Track;
}

/** For each field of `SpeakerState`: its key in the speaker's messages, and the function that parses it. */
const stateFields: {
  [F in keyof SpeakerState]: [key: string, parse: (value: unknown) => SpeakerState[F] | undefined];
} = {
  source: ['source', asText],
  loop: ['loop', asText],
  effect: ['effect', asText],
  volume: ['volume', asOptionalNumber],
  playing: ['playing', Boolean],
  version: ['version', asText],
  btName: ['deviceName', asText],
  btPassword: ['password', asText],
  promptTone: ['promptTone', Boolean],
  passwordEnabled: ['passwordEnabled', Boolean],
  currentTrack: ['currentTrack', value => (isRecord(value) ? parseTrack(value) : undefined)],
};

/** Returns only the fields that the message contains and that can be parsed. */
function normalizeState(param: Record<string, unknown>): Partial<SpeakerState> {
  const state: Record<string, unknown> = {};
  for (const [field, [key, parse]] of Object.entries(stateFields)) {
    const value = key in param ? parse(param[key]) : undefined;
    if (value !== undefined) state[field] = value;
  }
  return state;
}

/** Whether a message of an unknown kind contains the speaker's state. A password alone isn't enough. */
const hasStateField = (param: Record<string, unknown>): boolean =>
  Object.values(stateFields).some(([key]) => key !== 'password' && key in param);

export interface TrackPage {
  list: Track[];
  page: number;
  /** Whether the speaker has sent no entries. `list` is also empty if none of the entries could be parsed. */
  isEmpty: boolean;
  /** The number of tracks on all pages. */
  total: number | undefined;
  /** Whether there are more pages. `undefined` if the speaker doesn't say so. */
  hasMore: boolean | undefined;
}

function parseTrackPage({ list, page, total, hasMore }: Record<string, unknown>): TrackPage {
  const entries: unknown[] = Array.isArray(list) ? list : [];
  return {
    list: entries.filter(isRecord).map(parseTrack),
    page: asOptionalNumber(page) || 1,
    isEmpty: !entries.length,
    total: asOptionalNumber(total),
    hasMore: hasMore === undefined ? undefined : Boolean(hasMore),
  };
}

function parseGains(values: unknown): number[] | undefined {
  if (!Array.isArray(values)) return undefined;
  const gains = values.slice(0, flatGains.length).map(asOptionalNumber);
  return gains.every(gain => gain !== undefined) ? gains : undefined;
}

/** The content of a message. A reply isn't matched to its request, but treated like any other report. */
export interface ParsedMessage {
  /** The speaker's error text, which may be empty. `undefined` if there is no error. */
  error?: string;
  state?: Partial<SpeakerState>;
  /** Whether the speaker has applied a change that the user should get a confirmation for. */
  isChangeConfirmed?: boolean;
  tracks?: TrackPage;
  /** The gains of the equalizer in dB, starting with the lowest band. */
  eq?: number[];
}

/** Successful messages have the code 0, as a number or text, or no code at all. */
const isSuccessCode = (code: unknown): boolean => !code || (typeof code === 'string' && Number(code) === 0);

export function parseMessage(message: Record<string, unknown>): ParsedMessage {
  if (!isSuccessCode(message['code'])) return { error: asText(message['message']) };
  const param = isRecord(message['param']) ? message['param'] : {};
  switch (message['method']) {
    case 'state':
      return { state: normalizeState(param) };
    case 'ack':
      return { state: normalizeState(param), isChangeConfirmed: Boolean(param['for']) };
    case 'trackList':
      return { tracks: parseTrackPage(param) };
    case 'eq':
      return { eq: parseGains(param['values']) };
    default:
      return hasStateField(param) ? { state: normalizeState(param) } : {};
  }
}
