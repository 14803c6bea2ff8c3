/** The cloud log service: keeps what devices measure and do, and gives it out by the page to those who sign for it. */
import { createHmac } from 'node:crypto';

import type { Context } from 'hono';

import { settings } from '../../src/shell/settings.ts';
import type { Clock } from '../clock.mts';
import type { VirtualDevice } from '../types.mts';

const { products, logService } = settings;

/** Minutes of the past that a fresh desk knows. */
const HISTORY_MINUTES = 72 * 60;
/** The same for the devices whose screens chart a whole week. */
const LONG_HISTORY_MINUTES = 8 * 24 * 60;
const longRoutes = new Set(['SheBeiCaoZuoWenDuZiZhuScreen', 'SheBeiCaoZuoWenDu04Screen']);
/** In the past every device switched each time that so many minutes had gone. */
const SWITCHING_PERIOD = 45;

type Fields = Record<string, number>;

/** What a topic of a store holds: the readings that have this field, or an entry for each switching. */
const topics: Record<string, string | ((count: number) => Fields)> = {
  'wenshidu/WSD': 'wd',
  'wenshidu/SD': 'wd',
  'dianyuan/dianyuan': 'V',
  'wenshidu/JDQ': count => ({ tp: 1 + (count % 3), cz: count % 2 }),
  'wenshidu/YLT': count => ({ bt: count % 7 ? count % 2 : 2, rl: SWITCHING_PERIOD }),
};

/** Logged in °C, whatever the device shows. */
const climateFields = (value: unknown, unit: unknown, relay: unknown): Fields => ({
  wd: unit === 'F' ? Math.round((Number(value) - 32) / 0.18) / 10 : Number(value),
  wk: relay ? 1 : 0,
});
const parseThermostat = (param: unknown[]) => [climateFields(param[3], param[4], param[0])];
/** Big supplies, known by their product code, report their amperes in coarser steps. */
const parseSupply = ([volts, amperes, ...more]: unknown[]) => [
  { V: Number(volts) / 100, A: Number(amperes) / (Number(more[30]) >= 24577 ? 100 : 1000) },
];
/** The readings in a report, by the class of the device: one, or one for each channel. */
const reportParsers: Record<string, (param: unknown[]) => Fields[]> = {
  [products.thermostatClassId]: parseThermostat,
  [products.thermostatV2ClassId]: parseThermostat,
  [products.thermostatV2bClassId]: parseThermostat,
  [products.multiChannelClassId]: param =>
    param.map(channel => climateFields(...(channel as [unknown, unknown, unknown]))),
  [products.powerSupplyClassId]: parseSupply,
  [products.acPowerMeterClassId]: parseSupply,
};

/** The methods of reports that hold the whole state; older families name none. */
const statusReports = new Set(['tm_return', 'pw_return', 'front']);

/** Regulators log under one topic only, by their unit: each one's place for it, by the route of its screen. */
const unitReaders: Record<string, (param: unknown[], channel: number) => unknown> = {
  SheBeiCaoZuoWenDuZDLK8Screen: param => param[4],
  SheBeiCaoZuoWenDuZGSK8Screen: param => param[4],
  SheBeiCaoZuoIndexDuoLuScreen: (param, channel) => (param[channel] as unknown[])[1],
};

const currentMinute = () => Math.floor(Date.now() / 60_000);

export class LogService {
  readonly #opened = currentMinute();
  /** What each address measured in the minutes since then; the first reading also tells what the past was like. */
  readonly #measured = new Map<string, Fields[]>();
  readonly #onlyTopic = new Map<string, string>();
  /** What each device uploads until it measures something else; nothing while its controller can't be reached. */
  readonly #latest = new Map<VirtualDevice, [source: string, fields: Fields][]>();

  constructor(
    readonly devices: VirtualDevice[],
    clock: Pick<Clock, 'runEvery'>,
  ) {
    for (const device of devices) {
      const parseReport = reportParsers[device.record.productClassifyBusinessId];
      if (!parseReport) continue;
      device.reportListeners.add(report => {
        const { method, param, ERR } = JSON.parse(report) as { method?: string; param: unknown[]; ERR: number };
        if (method && !statusReports.has(method)) return;
        // A supply's "front" holds its display settings.
        if (method === 'front' && parseReport === parseSupply) return;
        const latest: [string, Fields][] = [];
        for (const [i, fields] of parseReport(param).entries()) {
          const source = device.record.isHaveChild ? `${device.mac}_${i + 1}` : device.mac;
          const unit = unitReaders[device.record.controllerURL ?? '']?.(param, i);
          if (unit) this.#onlyTopic.set(source, unit === '%' ? 'SD' : 'WSD');
          if (!this.#measured.has(source)) this.#measured.set(source, [fields]);
          if (!ERR) latest.push([source, fields]);
        }
        this.#latest.set(device, latest);
        this.#upload(device);
      });
      device.reportState();
    }
    // Also those that say nothing, since nothing changes.
    clock.runEvery(60_000, () => [...this.#latest.keys()].forEach(device => this.#upload(device)));
  }

  /** One sample a minute. */
  #upload(device: VirtualDevice) {
    if (!device.online || device.silent) return;
    for (const [source, fields] of this.#latest.get(device)!)
      this.#measured.get(source)![currentMinute() - this.#opened] ??= fields;
  }

  answer(c: Context) {
    const respondError = (errorCode: string) => c.json({ errorCode }, 400);
    // A blank has to come as "%20": a plus sign is one.
    const query = new URLSearchParams(new URL(c.req.url).search.replaceAll('+', '%2B'));
    if (!isSigned(c, query)) return respondError('WrongSignature');

    const topic = topics[`${c.req.param('store')}/${query.get('topic')}`];
    if (!topic) return respondError('UnknownTopic');
    const search = /^\* and source: ((?:[^ :\\]|\\:)+)(?: and add:(\d+))?$/.exec(query.get('query')!);
    const numbers = ['from', 'to', 'offset', 'line'].map(name => query.get(name)!);
    if (!search || !numbers.every(text => /^\d+$/.test(text))) return respondError('WrongQuery');
    const source = search[1]!.replaceAll('\\:', ':');

    const expectedTopic = this.#onlyTopic.get(source);
    if (topic === 'wd' && expectedTopic && expectedTopic !== query.get('topic')) return c.json([]);

    const [from, to, offset, line] = numbers.map(Number) as [number, number, number, number];
    const records = [...this.#records(topic, source, Number(search[2] ?? 0), from, to)];
    if (query.get('topic') === 'JDQ') records.push(...this.#switchings(source, search[2], from, to));
    if (query.get('reverse') === 'true') records.reverse();
    return c.json(records.slice(offset, offset + line).map(createRecord => createRecord()));
  }

  /** What a device, one of its channels or one address on its bus has really switched, oldest first. */
  #switchings(source: string, address: string | undefined, from: number, to: number) {
    const [mac, channel] = source.split('_');
    return (this.devices.find(device => device.mac === mac)?.switchLog.entries ?? [])
      .filter(entry => entry.channel === channel && (address === undefined || entry.add === Number(address)))
      .map(({ time, tp, cz }) => ({ __time__: Math.floor(time / 1000), tp: String(tp), cz: String(cz) }))
      .filter(({ __time__: second }) => second >= from && second <= to)
      .map(entry => () => entry);
  }

  /** Oldest first, each worked out only when its page is asked for. Each device, and each address on its bus, has switched at times of its own. */
  *#records(topic: (typeof topics)[string], source: string, address: number, from: number, to: number) {
    const device = this.devices.find(({ mac }) => mac === source.split('_')[0]);
    if (!device) return;
    const first = this.#opened - (longRoutes.has(device.record.controllerURL) ? LONG_HISTORY_MINUTES : HISTORY_MINUTES);
    const minuteShift = Number.parseInt(source.slice(15), 16) + address;
    const log = this.#measured.get(source) ?? [];
    const measured = typeof topic === 'string' && topic in (log[0] ?? {}) ? log : [];
    const last = Math.min(Math.floor(to / 60), currentMinute());
    for (let minute = Math.max(Math.ceil(from / 60), first); minute <= last; minute++) {
      const periods = (minute + minuteShift) / SWITCHING_PERIOD;
      const [firstSample, sample] = [measured[0], measured[minute - this.#opened]];
      if (minute >= this.#opened) {
        if (sample) yield () => createLogEntry(minute, sample);
      } else if (firstSample)
        yield () => createLogEntry(minute, simulatePast(firstSample, periods, this.#opened - minute));
      else if (typeof topic === 'function' && Number.isInteger(periods))
        yield () => createLogEntry(minute, topic(periods));
    }
  }
}

/** All fields are kept as texts. */
const createLogEntry = (minute: number, fields: Fields) => ({
  __time__: minute * 60,
  ...Object.fromEntries(Object.entries(fields).map(([name, value]) => [name, String(value)])),
});

/** Around the first reading: it follows the days and the weather, and ripples as the device works and rests. */
function simulatePast(firstSample: Fields, periods: number, minutesAgo: number): Fields {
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

/** The signature covers the values as they were before they were written into the address. */
function isSigned({ req }: Context, query: URLSearchParams) {
  const date = req.header('x-log-date') ?? '';
  // Browsers let nobody set "Date".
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
