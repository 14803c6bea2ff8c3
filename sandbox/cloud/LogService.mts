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

/** The entries of each store and topic: all readings with this field, or simulated switching created by a function. */
const topics: Record<string, string | ((count: number) => Fields)> = {
  'wenshidu/WSD': 'wd',
  'wenshidu/SD': 'wd',
  'dianyuan/dianyuan': 'V',
  'wenshidu/JDQ': count => ({ tp: 1 + (count % 3), cz: count % 2 }),
  'wenshidu/YLT': count => ({ bt: count % 7 ? count % 2 : 2, rl: SWITCHING_PERIOD }),
};

/** Temperatures are stored in °C, whatever unit the device uses. */
const parseClimateReading = (value: unknown, unit: unknown, relay: unknown): Fields => ({
  wd: unit === 'F' ? Math.round((Number(value) - 32) / 0.18) / 10 : Number(value),
  wk: relay ? 1 : 0,
});
const parseThermostat = (param: unknown[]) => [parseClimateReading(param[3], param[4], param[0])];
/** Large supplies, recognised by their product code, report the current in steps of 10 mA instead of 1 mA. */
const parseSupply = ([volts, amperes, ...more]: unknown[]) => [
  { V: Number(volts) / 100, A: Number(amperes) / (Number(more[30]) >= 24577 ? 100 : 1000) },
];
/**
 * Parse the readings in a status report, by the class of the device. A multi-channel device has one for each channel.
 */
const reportParsers: Record<string, (param: unknown[]) => Fields[]> = {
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
      device.reportListeners.add(report => {
        const { method, param, ERR } = JSON.parse(report) as { method?: string; param: unknown[]; ERR: number };
        if (method && !statusReports.has(method)) return;
        // The "front" report of a supply contains only display settings.
        if (method === 'front' && parseReport === parseSupply) return;
        const latest: [string, Fields][] = [];
        for (const [i, fields] of parseReport(param).entries()) {
          const source = device.record.isHaveChild ? `${device.mac}_${i + 1}` : device.mac;
          const unit = unitFinders[device.record.controllerURL ?? '']?.(param, i);
          if (unit) this.#topicBySource.set(source, unit === '%' ? 'SD' : 'WSD');
          if (!this.#samplesBySource.has(source)) this.#samplesBySource.set(source, [fields]);
          if (!ERR) latest.push([source, fields]);
        }
        this.#latestReadings.set(device, latest);
        this.#storeSamples(device);
      });
      device.reportStatus();
    }
    // Devices send no report while their values stay the same, but they still upload a sample every minute.
    clock.runEvery(60_000, () => [...this.#latestReadings.keys()].forEach(device => this.#storeSamples(device)));
  }

  /** Stores the latest readings as the samples of this minute, unless it already has some. */
  #storeSamples(device: SimulatedDevice) {
    if (!device.online || device.silent) return;
    for (const [source, fields] of this.#latestReadings.get(device)!)
      this.#samplesBySource.get(source)![currentMinute() - this.#startMinute] ??= fields;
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

    const expectedTopic = this.#topicBySource.get(source);
    if (topic === 'wd' && expectedTopic && expectedTopic !== query.get('topic')) return c.json([]);

    const [from, to, offset, line] = numbers.map(Number) as [number, number, number, number];
    const records = [...this.#listEntries(topic, source, Number(search[2] ?? 0), from, to)];
    if (query.get('topic') === 'JDQ') records.push(...this.#findSwitchEntries(source, search[2], from, to));
    if (query.get('reverse') === 'true') records.reverse();
    return c.json(records.slice(offset, offset + line).map(createRecord => createRecord()));
  }

  /** The real switching of a device, one of its channels or one address on its bus, oldest first. */
  #findSwitchEntries(source: string, address: string | undefined, from: number, to: number) {
    const [mac, channel] = source.split('_');
    return (this.devices.find(device => device.mac === mac)?.switchLog.entries ?? [])
      .filter(entry => entry.channel === channel && (address === undefined || entry.add === Number(address)))
      .map(({ time, tp, cz }) => ({ __time__: Math.floor(time / 1000), tp: String(tp), cz: String(cz) }))
      .filter(({ __time__: second }) => second >= from && second <= to)
      .map(entry => () => entry);
  }

  /**
   * Yields a function for each entry, oldest first, so that only the entries of the requested page are created. Each device
   * and bus address has a different `minuteShift`, so that their simulated histories differ.
   */
  *#listEntries(topic: (typeof topics)[string], source: string, address: number, from: number, to: number) {
    const device = this.devices.find(({ mac }) => mac === source.split('_')[0]);
    if (!device) return;
    const first =
      this.#startMinute - (longHistoryRoutes.has(device.record.controllerURL) ? LONG_HISTORY_MINUTES : HISTORY_MINUTES);
    const minuteShift = Number.parseInt(source.slice(15), 16) + address;
    const log = this.#samplesBySource.get(source) ?? [];
    const measured = typeof topic === 'string' && topic in (log[0] ?? {}) ? log : [];
    const last = Math.min(Math.floor(to / 60), currentMinute());
    for (let minute = Math.max(Math.ceil(from / 60), first); minute <= last; minute++) {
      const periods = (minute + minuteShift) / SWITCHING_PERIOD;
      const [firstSample, sample] = [measured[0], measured[minute - this.#startMinute]];
      if (minute >= this.#startMinute) {
        if (sample) yield () => createLogEntry(minute, sample);
      } else if (firstSample)
        yield () => createLogEntry(minute, createPastSample(firstSample, periods, this.#startMinute - minute));
      else if (typeof topic === 'function' && Number.isInteger(periods))
        yield () => createLogEntry(minute, topic(periods));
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
  return Object.fromEntries(
    Object.entries(firstSample).map(([name, value]) => [
      name,
      name === 'wk' ? Math.floor(periods) % 2 : Math.round(value * (10 + swing)) / 10,
    ]),
  );
}

const signedHeaders = { 'x-log-apiversion': '0.6.0', 'x-log-bodyrawsize': '0', 'x-log-signaturemethod': 'hmac-sha1' };
const contentType = 'application/x-protobuf';

/** The signature is computed from the values before URL encoding. */
function hasValidSignature({ req }: Context, query: URLSearchParams) {
  const date = req.header('x-log-date') ?? '';
  // The `Date` header may be missing, because browsers don't let the app set it.
  if (new Date(date).toUTCString() !== date || (req.header('date') ?? date) !== date) return false;
  if (
    Object.entries({ ...signedHeaders, 'content-type': contentType }).some(
      ([name, value]) => req.header(name) !== value,
    )
  )
    return false;
  const signedParams = ['from', 'line', 'offset', 'query', 'reverse', 'to', 'topic', 'type'].map(
    name => `${name}=${query.get(name)}`,
  );
  const lines = Object.entries(signedHeaders).map(pair => pair.join(':'));
  const text = [
    'GET',
    '',
    contentType,
    date,
    ...lines,
    `/logstores/${req.param('store')}?${signedParams.join('&')}`,
  ].join('\n');
  const signature = createHmac('sha1', logService.accessKeySecret).update(text).digest('base64');
  return req.header('authorization') === `LOG ${logService.accessKeyId}:${signature}`;
}
