/**
 * The simulated log service. Stores what devices measure and switch, and returns it page by page for signed requests.
 */
import { createHmac } from 'node:crypto';

import type { Context } from 'hono';

import { settings } from '../../src/shell/settings.ts';
import type { Clock } from '../clock.mts';
import type { SimulatedDevice } from '../types.mts';

const { products, logService } = settings;

/** In minutes. How far the simulated history goes back from the start of the sandbox. */
const HISTORY_MINUTES = 72 * 60;
/** Like `HISTORY_MINUTES`, for devices whose screens have a chart of a whole week. */
const LONG_HISTORY_MINUTES = 8 * 24 * 60;
const longHistoryRoutes = new Set(['SheBeiCaoZuoWenDuZiZhuScreen', 'SheBeiCaoZuoWenDu04Screen']);
/** In minutes. In the simulated history, each device has switched once in every such period. */
const SWITCHING_PERIOD = 45;

type Fields = Record<string, number>;
type ReportParser = (param: unknown[]) => Fields[];

/** The entries of each store and topic: all readings with this field, or simulated switching created by a function. */
const topics: Record<string, string | ((count: number) => Fields)> = {
  'wenshidu/WSD': 'wd',
  'wenshidu/SD': 'wd',
  'dianyuan/dianyuan': 'V',
  'wenshidu/JDQ': count => ({ tp: 1 + (count % 3), cz: count % 2 }),
  'wenshidu/YLT': count => ({ bt: count % 7 ? count % 2 : 2, rl: SWITCHING_PERIOD }),
};

/** Converts °F to °C, rounded to one decimal. */
const toCelsius = (fahrenheit: number) => Math.round((fahrenheit - 32) / 0.18) / 10;

/** Temperatures are stored in °C, whatever unit the device uses. */
const parseClimateReading = (value: unknown, unit: unknown, relay: unknown): Fields => ({
  wd: unit === 'F' ? toCelsius(Number(value)) : Number(value),
  wk: relay ? 1 : 0,
});
const parseThermostat = (param: unknown[]) => [parseClimateReading(param[3], param[4], param[0])];

function parseSupply(param: unknown[]): Fields[] {
  // Large supplies, recognised by their product code, report the current in steps of 10 mA instead of 1 mA.
  const isLarge = Number(param[32]) >= 24577;
  const stepsPerAmpere = isLarge ? 100 : 1000;
  return [{ V: Number(param[0]) / 100, A: Number(param[1]) / stepsPerAmpere }];
}
/**
 * Parse the readings in a status report, by the class of the device. A multi-channel device has one for each channel.
 */
const reportParsers: Record<string, ReportParser> = {
  [products.thermostatClassId]: parseThermostat,
  [products.thermostatV2ClassId]: parseThermostat,
  [products.thermostatV2bClassId]: parseThermostat,
  [products.multiChannelClassId]: param =>
    param.map(channel => parseClimateReading(...(channel as [unknown, unknown, unknown]))),
  [products.powerSupplyClassId]: parseSupply,
  [products.acPowerMeterClassId]: parseSupply,
};

/** The methods of reports that contain the full status. Older families send them without a method. */
const statusReports = new Set(['tm_return', 'pw_return', 'front']);

/** Find the unit in a regulator's report, by screen route. A regulator's only topic depends on its unit. */
const unitFinders: Record<string, (param: unknown[], channel: number) => unknown> = {
  SheBeiCaoZuoWenDuZDLK8Screen: param => param[4],
  SheBeiCaoZuoWenDuZGSK8Screen: param => param[4],
  SheBeiCaoZuoIndexDuoLuScreen: (param, channel) => (param[channel] as unknown[])[1],
};

const currentMinute = () => Math.floor(Date.now() / 60_000);

export class LogService {
  readonly #startMinute = currentMinute();
  /** One sample per minute since the start, by device or channel. The simulated history is based on the first one. */
  readonly #samplesBySource = new Map<string, Fields[]>();
  /** The only topic of each regulator. */
  readonly #topicBySource = new Map<string, string>();
  /** The readings that each device uploads every minute. Empty while the module can't reach its controller. */
  readonly #latestReadings = new Map<SimulatedDevice, [source: string, fields: Fields][]>();

  constructor(
    readonly devices: SimulatedDevice[],
    clock: Pick<Clock, 'runEvery'>,
  ) {
    for (const device of devices) {
      const parseReport = reportParsers[device.record.productClassifyBusinessId];
      if (!parseReport) continue;
      device.reportListeners.add(report => this.#handleReport(device, report, parseReport));
      device.reportStatus();
    }
    // Devices send no report while their values stay the same, but they still upload a sample every minute.
    clock.runEvery(60_000, () => [...this.#latestReadings.keys()].forEach(device => this.#storeSamples(device)));
  }

  #handleReport(device: SimulatedDevice, report: string, parseReport: ReportParser) {
    const { method, param, ERR } = JSON.parse(report) as { method?: string; param: unknown[]; ERR: number };
    if (method && !statusReports.has(method)) return;
    // The "front" report of a supply contains only display settings.
    if (method === 'front' && parseReport === parseSupply) return;
    const latestReadings: [string, Fields][] = [];
    for (const [i, fields] of parseReport(param).entries()) {
      const source = device.record.isHaveChild ? `${device.mac}_${i + 1}` : device.mac;
      const unit = unitFinders[device.record.controllerURL ?? '']?.(param, i);
      if (unit) this.#topicBySource.set(source, unit === '%' ? 'SD' : 'WSD');
      if (!this.#samplesBySource.has(source)) this.#samplesBySource.set(source, [fields]);
      if (!ERR) latestReadings.push([source, fields]);
    }
    this.#latestReadings.set(device, latestReadings);
    this.#storeSamples(device);
  }

  /** Stores the latest readings as the samples of this minute, unless it already has some. */
  #storeSamples(device: SimulatedDevice) {
    if (!device.online || device.silent) return;
    const minute = currentMinute() - this.#startMinute;
    for (const [source, fields] of this.#latestReadings.get(device)!)
      this.#samplesBySource.get(source)![minute] ??= fields;
  }

  handleRequest(c: Context) {
    const respondError = (errorCode: string) => c.json({ errorCode }, 400);
    // A plus sign in the query is a plus sign here, not a space. Spaces must be sent as "%20".
    const query = new URLSearchParams(new URL(c.req.url).search.replaceAll('+', '%2B'));
    if (!hasValidSignature(c, query)) return respondError('WrongSignature');

    const topic = topics[`${c.req.param('store')}/${query.get('topic')}`];
    if (!topic) return respondError('UnknownTopic');
    const search = /^\* and source: ((?:[^ :\\]|\\:)+)(?: and add:(\d+))?$/.exec(query.get('query')!);
    const numbers = ['from', 'to', 'offset', 'line'].map(name => query.get(name)!);
    if (!search || !numbers.every(text => /^\d+$/.test(text))) return respondError('WrongQuery');
    const source = search[1]!.replaceAll('\\:', ':');
    const busAddress = search[2];

    const expectedTopic = this.#topicBySource.get(source);
    if (topic === 'wd' && expectedTopic && expectedTopic !== query.get('topic')) return c.json([]);

    const [from, to, offset, line] = numbers.map(Number) as [number, number, number, number];
    const entryCreators: (() => object)[] = [
      ...this.#listEntryCreators(topic, source, Number(busAddress ?? 0), from, to),
    ];
    if (query.get('topic') === 'JDQ')
      for (const entry of this.#listSwitchEntries(source, busAddress, from, to)) entryCreators.push(() => entry);
    if (query.get('reverse') === 'true') entryCreators.reverse();
    const page = entryCreators.slice(offset, offset + line);
    return c.json(page.map(createEntry => createEntry()));
  }

  /** The real switching of a device, one of its channels or one address on its bus, oldest first. */
  #listSwitchEntries(source: string, busAddress: string | undefined, from: number, to: number) {
    const [mac, channel] = source.split('_');
    const entries = this.devices.find(device => device.mac === mac)?.switchLog.entries ?? [];
    return entries
      .filter(entry => entry.channel === channel && (busAddress === undefined || entry.add === Number(busAddress)))
      .map(({ time, tp, cz }) => ({ __time__: Math.floor(time / 1000), tp: String(tp), cz: String(cz) }))
      .filter(({ __time__: second }) => second >= from && second <= to);
  }

  /**
   * Yields a function for each entry, oldest first, so that only the entries of the requested page are created. Each device
   * and bus address has a different `minuteShift`, so that their simulated histories differ.
   */
  *#listEntryCreators(topic: (typeof topics)[string], source: string, busAddress: number, from: number, to: number) {
    const device = this.devices.find(({ mac }) => mac === source.split('_')[0]);
    if (!device) return;
    const hasLongHistory = longHistoryRoutes.has(device.record.controllerURL);
    const historyStart = this.#startMinute - (hasLongHistory ? LONG_HISTORY_MINUTES : HISTORY_MINUTES);
    const firstMinute = Math.max(Math.ceil(from / 60), historyStart);
    const lastMinute = Math.min(Math.floor(to / 60), currentMinute());
    const minuteShift = Number.parseInt(source.slice(15), 16) + busAddress;

    const allSamples = this.#samplesBySource.get(source) ?? [];
    const isMeasured = typeof topic === 'string' && topic in (allSamples[0] ?? {});
    const samples = isMeasured ? allSamples : [];
    const firstSample = samples[0];

    for (let minute = firstMinute; minute <= lastMinute; minute++) {
      const minutesSinceStart = minute - this.#startMinute;
      const periods = (minute + minuteShift) / SWITCHING_PERIOD;
      if (minutesSinceStart >= 0) {
        const sample = samples[minutesSinceStart];
        if (sample) yield () => createLogEntry(minute, sample);
      } else if (firstSample) {
        yield () => createLogEntry(minute, createPastSample(firstSample, periods, -minutesSinceStart));
      } else if (typeof topic === 'function' && Number.isInteger(periods)) {
        yield () => createLogEntry(minute, topic(periods));
      }
    }
  }
}

/** The log service returns all values as texts. */
const createLogEntry = (minute: number, fields: Fields) => ({
  __time__: minute * 60,
  ...Object.fromEntries(Object.entries(fields).map(([name, value]) => [name, String(value)])),
});

/** Creates a sample of the simulated history by slightly varying the first real sample. */
function createPastSample(firstSample: Fields, periods: number, minutesAgo: number): Fields {
  const days = (2 * Math.PI * minutesAgo) / (24 * 60);
  const swing = 0.24 * Math.sin(days) + 0.13 * Math.sin(days / 2.7) + 0.03 * Math.cos(periods * Math.PI);
  const pastSample: Fields = {};
  for (const [name, value] of Object.entries(firstSample)) pastSample[name] = Math.round(value * (10 + swing)) / 10;
  // `wk` is the state of the relay, which has switched once in each period.
  if ('wk' in firstSample) pastSample['wk'] = Math.floor(periods) % 2;
  return pastSample;
}

const signedHeaders = { 'x-log-apiversion': '0.6.0', 'x-log-bodyrawsize': '0', 'x-log-signaturemethod': 'hmac-sha1' };
const signedParamNames = ['from', 'line', 'offset', 'query', 'reverse', 'to', 'topic', 'type'];
const contentType = 'application/x-protobuf';

/** The signature is computed from the values before URL encoding. */
function hasValidSignature({ req }: Context, query: URLSearchParams) {
  const date = req.header('x-log-date') ?? '';
  // The `Date` header may be missing, because browsers don't let the app set it.
  if (new Date(date).toUTCString() !== date || (req.header('date') ?? date) !== date) return false;
  const requiredHeaders = Object.entries({ ...signedHeaders, 'content-type': contentType });
  if (!requiredHeaders.every(([name, value]) => req.header(name) === value)) return false;

  const headerLines = Object.entries(signedHeaders).map(([name, value]) => `${name}:${value}`);
  const signedParams = signedParamNames.map(name => `${name}=${query.get(name)}`).join('&');
  const url = `/logstores/${req.param('store')}?${signedParams}`;
  const signedText = ['GET', '', contentType, date, ...headerLines, url].join('\n');
  const signature = createHmac('sha1', logService.accessKeySecret).update(signedText).digest('base64');
  return req.header('authorization') === `LOG ${logService.accessKeyId}:${signature}`;
}
