/** What is said to and by the speaker that speaks JSON: one whole text in each write and each notification. */
import { fromBase64, toBase64 } from '../../../platform/base64';
import { isRecord, asOptionalNumber, asOptionalText, asText } from '../../../shell/backEnd/records';

/** Some of these speakers notify here, and not where their service usually does. */
export const JSON_NOTIFY_UUID_ALT = '0000a7f4-0000-1000-8000-00805f9b34fb';

const toJson = (value: unknown): string => JSON.stringify(value);
const encodeUtf8 = (message: string) => new TextEncoder().encode(message);

// Requests

/** Counts through the whole run of the app, also requests that are then not sent. */
let lastId = 0;

function createRequest(method: string, param?: string): string {
  lastId = (lastId % 99_999) + 1;
  return `{"method":"${method}","id":${lastId},"time":${Date.now()}${param ? `,"param":{${param}}` : ''}}`;
}

export const flatGains: readonly number[] = Array.from({ length: 10 }, () => 0);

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

export const encodeMessage = (message: string): string => toBase64(encodeUtf8(message));
export const byteLengthOf = (message: string): number => encodeUtf8(message).length;
export const maxPayloadBytes = (mtu: number | undefined): number => (mtu && mtu > 0 ? mtu : 23) - 3;

/** A message as the log may show it. */
export const maskPasswords = (message: unknown): string =>
  JSON.stringify(message, (key, value: unknown) => (key === 'password' ? '****' : value));

// Answers and reports

export function decodeMessage(base64: string): unknown {
  try {
    return JSON.parse(new TextDecoder().decode(fromBase64(base64)));
  } catch (error) {
    // Not its message: a parser quotes the text, and that may hold the password.
    console.log('JSON 解析失败:', (error as Error).name);
    return null;
  }
}

export interface Track {
  /** Of any type: it goes back as it came. */
  reportedId: unknown;
  /** The same as a text, by which 3 and "3" are one track. */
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

/** For each field, its key in a report and its reader. */
const stateFields: { [F in keyof SpeakerState]: [key: string, read: (value: unknown) => SpeakerState[F] | undefined] } =
  {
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

/** Only the fields that the report has. */
function normalizeState(param: Record<string, unknown>): Partial<SpeakerState> {
  const entries = Object.entries(stateFields).map(([field, [key, parse]]) => [
    field,
    key in param ? parse(param[key]) : undefined,
  ]);
  return Object.fromEntries(entries.filter(([, value]) => value !== undefined)) as Partial<SpeakerState>;
}

const hasStateField = (param: Record<string, unknown>): boolean =>
  Object.values(stateFields).some(([key]) => key !== 'password' && key in param);

export interface TrackPage {
  list: Track[];
  page: number;
  /** The page came without a single entry. */
  isEmpty: boolean;
  total: number | undefined;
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

/** Whatever a message can tell. Answers are not matched to requests. */
export interface ParsedMessage {
  /** The speaker's own words for it, which may be none. */
  error?: string;
  state?: Partial<SpeakerState>;
  /** The user is to hear that the change was made. */
  isChangeConfirmed?: boolean;
  tracks?: TrackPage;
  eq?: number[];
}

const isSuccess = (code: unknown): boolean => !code || (typeof code === 'string' && Number(code) === 0);

export function readMessage(message: unknown): ParsedMessage {
  if (!isRecord(message)) return {};
  if (!isSuccess(message['code'])) return { error: asText(message['message']) };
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
