/**
 * The simulated log service. It stores the readings of devices, and when their outputs were switched. The app requests
 * these log entries page by page.
 */
import { createHmac } from 'node:crypto';

import type { Context } from 'hono';

import { settings } from '../../src/shell/settings.ts';
import type { Clock } from '../clock.mts';
import { isBigModel, positions as supply } from '../devices/supplies/registers.mts';
import { positions as thermostat } from '../devices/thermostats/positions.mts';
import type { SimulatedDevice } from '../types.mts';

const { products, logService } = settings;

/** How far the simulated log entries go back when the sandbox starts, in minutes. */
const HISTORY_MINUTES = 72 * 60;
/** Like `HISTORY_MINUTES`, but for devices whose screens show the last week. */
const LONG_HISTORY_MINUTES = 8 * 24 * 60;
/** The routes of the device screens that show the last week. */
const longHistoryRoutes = new Set(['SheBeiCaoZuoWenDuZiZhuScreen', 'SheBeiCaoZuoWenDu04Screen']);
/** How long each device stays on or off in the simulated entries from before the start, in minutes. */
const SWITCHING_PERIOD = 45;

/**
 * The fields of a log entry. A reading of a thermostat contains the temperature or humidity (`wd`), and whether the
 * relay is on (`wk`: 1 or 0). A reading of a power supply contains the voltage (`V`) and the current (`A`).
 */
type Fields = Record<string, number>;
/**
 * Returns the readings that a status report contains. A device with several channels reports one reading for each
 * channel.
 */
type ReportParser = (param: unknown[]) => Fields[];

/** A kind of log entries that the app can request. */
interface Topic {
  /** For readings: a field that these readings contain. */
  field?: string;
  /**
   * For entries about switching: creates a simulated entry from before the start of the sandbox. There is one for each
   * `SWITCHING_PERIOD`.
   */
  createPastEntry?: (periodNumber: number) => Fields;
}

/**
 * The key consists of the store and the topic in the request. The store "wenshidu" (temperature and humidity) is for
 * thermostats, regulators and relays, and "dianyuan" is for power supplies. "WSD" contains temperatures, and "SD"
 * contains humidity.
 */
const topics: Record<string, Topic> = {
  'wenshidu/WSD': { field: 'wd' },
  'wenshidu/SD': { field: 'wd' },
  'dianyuan/dianyuan': { field: 'V' },
  /** When a relay was switched. `tp` is the code of the cause, and `cz` is the code of the action. */
  'wenshidu/JDQ': { createPastEntry: periodNumber => ({ tp: 1 + (periodNumber % 3), cz: periodNumber % 2 }) },
  /**
   * The states of a device: `bt` is 0 for off, 1 for on and 2 for an alarm. `rl` is the duration of the state in
   * minutes.
   */
  'wenshidu/YLT': {
    createPastEntry: periodNumber => ({ bt: periodNumber % 7 ? periodNumber % 2 : 2, rl: SWITCHING_PERIOD }),
  },
};

/** Converts °F to °C, rounded to one decimal. */
const toCelsius = (fahrenheit: number) => Math.round((fahrenheit - 32) / 0.18) / 10;

/** The log contains all temperatures in °C, even if the device reports them in °F. */
const parseClimateReading = (value: unknown, unit: unknown, relay: unknown): Fields => ({
  wd: unit === 'F' ? toCelsius(Number(value)) : Number(value),
  wk: relay ? 1 : 0,
});
/** Regulators have these three values at the same positions as thermostats. */
const parseThermostatReport = (param: unknown[]) => [
  parseClimateReading(param[thermostat.reading], param[thermostat.unit], param[thermostat.relay]),
];
/** Parses a report of a multi-channel controller, which contains a list for each channel. */
const parseChannels = (param: unknown[]) =>
  param.map(channel => {
    const [reading, unit, output] = channel as unknown[];
    return parseClimateReading(reading, unit, output);
  });

function parseSupplyReport(param: unknown[]): Fields[] {
  // Big power supplies report the current in steps of 10 mA, all others in steps of 1 mA.
  const stepsPerAmpere = isBigModel(param as number[]) ? 100 : 1000;
  return [{ V: Number(param[supply.volts]) / 100, A: Number(param[supply.amperes]) / stepsPerAmpere }];
}
/** By the class of the device, such as thermostat or power supply. */
const reportParsers: Record<string, ReportParser> = {
  [products.thermostatClassId]: parseThermostatReport,
  [products.thermostatV2ClassId]: parseThermostatReport,
  [products.thermostatV2bClassId]: parseThermostatReport,
  [products.multiChannelClassId]: parseChannels,
  [products.powerSupplyClassId]: parseSupplyReport,
  [products.acPowerMeterClassId]: parseSupplyReport,
};

/** The values of `method` in reports that contain readings. Older devices send these reports without a `method`. */
const statusReports = new Set(['tm_return', 'pw_return', 'front']);

/**
 * A regulator controls either the temperature or the humidity. It logs temperatures under the topic "WSD", and humidity
 * under "SD". These functions return the unit from a regulator's report, which shows what the regulator controls. The
 * key is the route of the device's screen.
 */
const unitFinders: Record<string, (param: unknown[], channel: number) => unknown> = {
  SheBeiCaoZuoWenDuZDLK8Screen: param => param[thermostat.unit],
  SheBeiCaoZuoWenDuZGSK8Screen: param => param[thermostat.unit],
  SheBeiCaoZuoIndexDuoLuScreen(param, channel) {
    const [, unit] = param[channel] as unknown[];
    return unit;
  },
};

const currentMinute = () => Math.floor(Date.now() / 60_000);

export class LogService {
  readonly #startMinute = currentMinute();
  /**
   * The readings since the start of the sandbox, one for each minute, by source. The source is the MAC address of a
   * device. For a channel of a device, "_" and the number of the channel follow. The simulated readings from before the
   * start are based on the first reading.
   */
  readonly #samplesBySource = new Map<string, Fields[]>();
  /** The topic of each regulator's log entries: "WSD" or "SD". The key is the source, like in `#samplesBySource`. */
  readonly #topicBySource = new Map<string, string>();
  /**
   * The latest readings of each device, which the device uploads every minute. The list is empty while the device's
   * Wi-Fi module can't reach the controller.
   */
  readonly #latestReadings = new Map<SimulatedDevice, [source: string, fields: Fields][]>();

  constructor(
    readonly devices: SimulatedDevice[],
    clock: Pick<Clock, 'runEvery'>,
  ) {
    for (const device of devices) {
      const parseReport = reportParsers[device.record.productClassifyBusinessId];
      if (!parseReport) continue;
      device.reportListeners.add(report => this.#storeReportedReadings(device, report, parseReport));
      device.reportStatus();
    }
    // A device only sends a report when a value has changed, but it uploads its readings every minute.
    clock.runEvery(60_000, () => {
      for (const device of this.#latestReadings.keys()) this.#storeSamples(device);
    });
  }

  /** Stores the readings that a report contains. Ignores reports without readings. */
  #storeReportedReadings(device: SimulatedDevice, report: string, parseReport: ReportParser) {
    const { method, param, ERR } = JSON.parse(report) as { method?: string; param: unknown[]; ERR: number };
    if (method && !statusReports.has(method)) return;
    // The "front" report of a power supply contains only display settings, and no readings.
    if (method === 'front' && parseReport === parseSupplyReport) return;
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

  /**
   * Stores the latest readings of a device for the current minute, unless the log already has readings for this minute.
   */
  #storeSamples(device: SimulatedDevice) {
    if (!device.online || device.silent) return;
    const minute = currentMinute() - this.#startMinute;
    for (const [source, fields] of this.#latestReadings.get(device)!)
      this.#samplesBySource.get(source)![minute] ??= fields;
  }

  /** Returns one page of log entries to the app. */
  handleRequest(c: Context) {
    const respondError = (errorCode: string) => c.json({ errorCode }, 400);
    // `URLSearchParams` would replace each plus sign by a space, but the log service keeps plus signs.
    const query = new URLSearchParams(new URL(c.req.url).search.replaceAll('+', '%2B'));
    if (!hasValidSignature(c, query)) return respondError('WrongSignature');

    const topic = topics[`${c.req.param('store')}/${query.get('topic')}`];
    if (!topic) return respondError('UnknownTopic');
    const search = /^\* and source: ((?:[^ :\\]|\\:)+)(?: and add:(\d+))?$/.exec(query.get('query')!);
    const numbers = ['from', 'to', 'offset', 'line'].map(name => query.get(name)!);
    if (!search || !numbers.every(text => /^\d+$/.test(text))) return respondError('WrongQuery');
    const [, escapedSource, busAddress] = search;
    const source = escapedSource!.replaceAll('\\:', ':');

    // A regulator only logs the temperature or only the humidity.
    const expectedTopic = this.#topicBySource.get(source);
    const isOtherTopic = topic.field === 'wd' && expectedTopic && expectedTopic !== query.get('topic');
    if (isOtherTopic) return c.json([]);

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

  /**
   * Returns what the simulated device has logged about switching since the sandbox started, oldest entry first. If
   * `busAddress` is given, returns only the entries of the power supply with this address.
   */
  #listSwitchEntries(source: string, busAddress: string | undefined, from: number, to: number) {
    const [mac, channel] = source.split('_');
    const entries = this.devices.find(device => device.mac === mac)?.switchLog.entries ?? [];
    return entries
      .filter(entry => entry.channel === channel && (busAddress === undefined || entry.add === Number(busAddress)))
      .map(({ time, tp, cz }) => ({ __time__: Math.floor(time / 1000), tp: String(tp), cz: String(cz) }))
      .filter(({ __time__: second }) => second >= from && second <= to);
  }

  /**
   * Yields a function for each log entry, oldest entry first. The function creates the entry, so that only the entries
   * on the requested page are created.
   */
  *#listEntryCreators(topic: Topic, source: string, busAddress: number, from: number, to: number) {
    const device = this.devices.find(({ mac }) => mac === source.split('_')[0]);
    if (!device) return;
    const hasLongHistory = longHistoryRoutes.has(device.record.controllerURL);
    const historyStart = this.#startMinute - (hasLongHistory ? LONG_HISTORY_MINUTES : HISTORY_MINUTES);
    const firstMinute = Math.max(Math.ceil(from / 60), historyStart);
    const lastMinute = Math.min(Math.floor(to / 60), currentMinute());
    // How far the device's switching times are shifted, in minutes. Contains the last byte of the MAC address, so that
    // the devices don't all switch at the same time.
    const minuteShift = Number.parseInt(source.slice(15), 16) + busAddress;

    const allSamples = this.#samplesBySource.get(source) ?? [];
    const isMeasured = topic.field !== undefined && topic.field in (allSamples[0] ?? {});
    const samples = isMeasured ? allSamples : [];
    const [firstSample] = samples;

    for (let minute = firstMinute; minute <= lastMinute; minute++) {
      const minutesSinceStart = minute - this.#startMinute;
      const periodNumber = (minute + minuteShift) / SWITCHING_PERIOD;
      if (minutesSinceStart >= 0) {
        const sample = samples[minutesSinceStart];
        if (sample) yield () => createLogEntry(minute, sample);
      } else if (firstSample) {
        yield () => createLogEntry(minute, createPastSample(firstSample, periodNumber, -minutesSinceStart));
      } else if (topic.createPastEntry && Number.isInteger(periodNumber)) {
        const { createPastEntry } = topic;
        yield () => createLogEntry(minute, createPastEntry(periodNumber));
      }
    }
  }
}

/** The log service returns all numbers as texts, except for the time. */
const createLogEntry = (minute: number, fields: Fields) => ({
  __time__: minute * 60,
  ...Object.fromEntries(Object.entries(fields).map(([name, value]) => [name, String(value)])),
});

/**
 * Creates a simulated reading from before the start of the sandbox. It differs by up to 4 % from the first real
 * reading, and goes up and down about once a day.
 */
function createPastSample(firstSample: Fields, periodNumber: number, minutesAgo: number): Fields {
  const days = (2 * Math.PI * minutesAgo) / (24 * 60);
  const swing = 0.24 * Math.sin(days) + 0.13 * Math.sin(days / 2.7) + 0.03 * Math.cos(periodNumber * Math.PI);
  const pastSample: Fields = {};
  for (const [name, value] of Object.entries(firstSample)) pastSample[name] = Math.round(value * (10 + swing)) / 10;
  // In the simulated readings, the relay switches on or off once in each `SWITCHING_PERIOD`.
  if ('wk' in firstSample) pastSample['wk'] = Math.floor(periodNumber) % 2;
  return pastSample;
}

const signedHeaders = { 'x-log-apiversion': '0.6.0', 'x-log-bodyrawsize': '0', 'x-log-signaturemethod': 'hmac-sha1' };
const signedParamNames = ['from', 'line', 'offset', 'query', 'reverse', 'to', 'topic', 'type'];
const contentType = 'application/x-protobuf';

/** Checks the signature of a request. The app signs the query values before it encodes them for the URL. */
function hasValidSignature({ req }: Context, query: URLSearchParams) {
  const date = req.header('x-log-date') ?? '';
  const hasValidFormat = new Date(date).toUTCString() === date;
  // The `Date` header may be missing, because browsers don't let the app set it.
  const isSameAsDateHeader = (req.header('date') ?? date) === date;
  if (!hasValidFormat || !isSameAsDateHeader) return false;
  const requiredHeaders = Object.entries({ ...signedHeaders, 'content-type': contentType });
  const areHeadersCorrect = requiredHeaders.every(([name, value]) => req.header(name) === value);
  if (!areHeadersCorrect) return false;

  const headerLines = Object.entries(signedHeaders).map(([name, value]) => `${name}:${value}`);
  const signedParams = signedParamNames.map(name => `${name}=${query.get(name)}`).join('&');
  const url = `/logstores/${req.param('store')}?${signedParams}`;
  const signedText = ['GET', '', contentType, date, ...headerLines, url].join('\n');
  const signature = createHmac('sha1', logService.accessKeySecret).update(signedText).digest('base64');
  return req.header('authorization') === `LOG ${logService.accessKeyId}:${signature}`;
}
