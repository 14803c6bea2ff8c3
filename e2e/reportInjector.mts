/**
 * Runs in the browser page. Sends broken device reports to the app, as if they came from the broker, and finds invalid
 * texts such as "NaN" on the screen.
 */
import { readTopScreen } from './readTopScreen.mts';

/** An MQTT message from a device. */
export interface DeviceReport {
  topic: string;
  text: string;
}
/** Two valid reports that differ in one value. With them, a test can check that a screen still shows new reports. */
export interface VisibleChange {
  usual: DeviceReport;
  changed: DeviceReport;
  /** The texts that appear on the screen after `changed`, but not after `usual`. */
  shows: string[];
}

/** The app's connection to the broker. `undefined` until the app has sent something over it. */
let broker: WebSocket | undefined;
const rememberIfBroker = (socket: WebSocket) => {
  if (socket.protocol === 'mqtt') broker = socket;
};
// oxlint-disable-next-line typescript/unbound-method -- it is called with the socket as `this` below
const { send } = WebSocket.prototype;
WebSocket.prototype.send = function (this: WebSocket, data) {
  rememberIfBroker(this);
  send.call(this, data);
};

/** Lets the browser run other tasks, such as delayed rendering. Faster than `setTimeout`, which has a minimum delay. */
const yieldToEventLoop = () =>
  new Promise(resolve => {
    const { port1, port2 } = new MessageChannel();
    port1.addEventListener('message', () => {
      port1.close();
      resolve(undefined);
    });
    port1.start();
    port2.postMessage(null);
  });

let lastReport: DeviceReport | undefined;

/** Sends a report to the app as an MQTT packet from the broker, and waits until the screen shows it. */
async function sendReport(report: DeviceReport) {
  // The packet consists of the type (0x30 for "publish"), the length of the rest, the length of the topic, the topic
  // and the text. MQTT writes the length of the rest with 7 bits per byte, lowest bits first. The eighth bit is set if
  // another byte follows.
  const encoder = new TextEncoder();
  const [topic, text] = [encoder.encode(report.topic), encoder.encode(report.text)];
  const encodedLength = [];
  for (let remaining = 2 + topic.length + text.length; remaining; remaining >>= 7) {
    const continuationBit = remaining > 127 ? 128 : 0;
    encodedLength.push((remaining & 127) | continuationBit);
  }
  const packet = Uint8Array.from([0x30, ...encodedLength, 0, topic.length, ...topic, ...text]);
  lastReport = report;
  broker!.dispatchEvent(new MessageEvent('message', { data: packet.buffer }));
  // React renders in microtasks. No timer runs between them, so all changes on the screen are due to this report.
  for (let microtask = 0; microtask < 5; microtask++) await Promise.resolve();
}

/** Texts that the app shows by mistake if it doesn't check a value. */
const nonsensePattern = /NaN|undefined|\[object |Infinity|\bnull\b/;
/** The texts of this kind that have appeared, each with a description of the report that was the cause. */
const nonsenseTexts = new Map<string, string>();
new MutationObserver(changes => {
  for (const { target, attributeName, addedNodes } of changes) {
    const texts = attributeName
      ? [(target as Element).getAttribute(attributeName)]
      : [target.nodeValue, ...[...addedNodes].map(node => node.textContent)];
    for (const text of texts) {
      if (!text || !nonsensePattern.test(text) || nonsenseTexts.has(text)) continue;
      const cause = `${lastReport?.topic} ${lastReport?.text.slice(0, 300)}`;
      nonsenseTexts.set(text, `"${text.slice(0, 80)}" after ${cause}`);
    }
  }
}).observe(document.body, { subtree: true, childList: true, characterData: true, attributes: true });

/**
 * Generates copies of a value, each with a change in a single place. `getReplacements` is called for the value itself
 * and for every value inside it, and returns the values that replace it.
 */
function* generateVariants(value: unknown, getReplacements: (value: unknown) => unknown[]): Generator {
  yield* getReplacements(value);
  if (typeof value !== 'object' || !value) return;
  // The rows of a list have the same format, so only the first two are changed.
  const isLaterRow = ([key, child]: [string, unknown]) => Number(key) > 1 && typeof child === 'object';
  const fields = Object.entries(value).filter(field => !isLaterRow(field));
  for (const [key, child] of fields)
    for (const replacedChild of generateVariants(child, getReplacements)) {
      const copy = Array.isArray(value) ? [...value] : { ...value };
      yield Object.assign(copy, { [key]: replacedChild });
    }
}

/** Replaces all values of a report, except its address and method, without which the app would ignore it. */
const replaceAllValues = (value: unknown, replacement: unknown, key?: string): unknown => {
  if (key === 'MAC' || key === 'method') return value;
  if (typeof value !== 'object' || !value) return replacement;
  if (Array.isArray(value)) return value.map(child => replaceAllValues(child, replacement));
  return Object.fromEntries(
    Object.entries(value).map(([name, child]) => [name, replaceAllValues(child, replacement, name)]),
  );
};

/** Values that the app may not expect in a report. Converting the last one to a string throws an error. */
const wrongValues: unknown[] = [
  undefined,
  null,
  true,
  '',
  'x',
  -1,
  1e308,
  [],
  [[]],
  { a: 1 },
  { toString: 1, valueOf: 1 },
];
/** Texts that aren't valid reports. */
const invalidReports = ['', '{', 'null', '7', '"x"', '[]', '[null]', '[[{}]]', '{}'];

/**
 * Creates a report that has every field the app may read, always with the same wrong value. So it also tests the
 * formats of reports that the device sends only after a query. `JSON.parse` below adds the fields.
 */
const createReportWithWrongFields = (baseReport: object, wrongIndex: number) => ({
  ...baseReport,
  everyField: wrongIndex,
});
const { parse } = JSON;
JSON.parse = (text, reviver) => {
  const value = parse(text, reviver) as Record<string | symbol, unknown> | null;
  if (typeof value?.['everyField'] !== 'number') return value;
  const wrongValue = wrongValues[value['everyField']];
  return new Proxy(value, {
    get: (target, key) => (key in target || typeof key === 'symbol' ? target[key] : wrongValue),
  });
};

function createBrokenReports(goodReport: Record<string, unknown>, isThorough: boolean): unknown[] {
  const { MAC, method } = goodReport;
  const getListReplacements = (value: unknown) =>
    Array.isArray(value) ? [...wrongValues, value.slice(0, 1), value.slice(0, 4)] : [];
  return [
    ...wrongValues.map(wrongValue => replaceAllValues(goodReport, wrongValue)),
    ...wrongValues.map((_, n) => createReportWithWrongFields({ MAC, method }, n)),
    ...generateVariants(goodReport, getListReplacements),
    // One wrong value can hide another: without a valid mode, for example, a screen shows no set point.
    ...(isThorough ? generateVariants(goodReport, () => [null, 'x', 1e308, wrongValues.at(-1)]) : []),
  ];
}

const opposites: Record<string, string> = { open: 'close', close: 'open' };
/** Returns other values of the same kind, which the device could report as well. */
const getOtherValidValues = (value: unknown): unknown[] => {
  if (typeof value === 'number') return [value === 1 ? 0 : value + 1];
  if (typeof value !== 'string') return [];
  if (/^\d+(\.\d+)?$/.test(value)) return [String(Number(value) + 1)];
  return value in opposites ? [opposites[value]] : [];
};

/** Sends both reports, and returns the texts that are on the screen after the first one, but not after the second. */
async function findTextsShownOnlyBy(changed: DeviceReport, usual: DeviceReport): Promise<string[]> {
  await sendReport(changed);
  const changedTexts = readTopScreen();
  await sendReport(usual);
  const usualTexts = readTopScreen();
  return changedTexts.filter(text => text && !usualTexts.includes(text));
}

/** The functions that a test calls through `page.evaluate`. */
export const reportInjector = {
  readTopScreen,

  /** Sends valid reports to the app, and waits until the screen shows them. */
  async sendReports(reports: DeviceReport[]) {
    for (const report of reports) await sendReport(report);
    await yieldToEventLoop();
  },

  /** Closes the alerts that reports have opened, for example about an error on the bus. */
  async closeAlerts() {
    const findButton = () => document.querySelector<HTMLElement>('[role=alertdialog] [role=button]');
    for (let button = findButton(); button; button = findButton()) {
      button.click();
      await yieldToEventLoop();
    }
  },

  /** Changes the values of reports until one change is visible on the screen. */
  async findVisibleChange(goodReports: DeviceReport[]): Promise<VisibleChange | undefined> {
    if (!broker) return undefined;
    for (const usual of goodReports) {
      await sendReport(usual);
      for (const report of generateVariants(JSON.parse(usual.text), getOtherValidValues)) {
        const changed = { topic: usual.topic, text: JSON.stringify(report) };
        let shows = await findTextsShownOnlyBy(changed, usual);
        if (!shows.length) continue;
        // Ignore texts that change with every report, such as a counter of reports.
        const textsShownAgain = await findTextsShownOnlyBy(changed, usual);
        shows = shows.filter(text => textsShownAgain.includes(text));
        if (shows.length) return { usual, changed, shows };
      }
    }
    return undefined;
  },

  /**
   * Sends broken versions of all reports to the app. Returns the invalid texts that appeared on the screen, even if
   * only for a moment. `thorough` adds reports with a single wrong value.
   */
  async sendBrokenReports({
    mac,
    topics,
    good,
    thorough,
  }: {
    mac: string;
    topics: string[];
    good: DeviceReport[];
    thorough: boolean;
  }) {
    const textsForAllTopics = [
      ...invalidReports,
      ...wrongValues.map((_, n) => JSON.stringify(createReportWithWrongFields({ MAC: mac }, n))),
    ];
    const reportsOnAllTopics = topics.flatMap(topic => textsForAllTopics.map(text => ({ topic, text })));
    const brokenReports = good.flatMap(({ topic, text }) =>
      createBrokenReports(JSON.parse(text), thorough).map(report => ({ topic, text: JSON.stringify(report) ?? '' })),
    );
    for (const report of [...reportsOnAllTopics, ...brokenReports]) {
      await sendReport(report);
      await yieldToEventLoop();
      // If the app considers the device offline, the next reports wouldn't change the screen.
      if (report.topic.includes('isonline'))
        for (const goodReport of good) if (goodReport.topic === report.topic) await sendReport(goodReport);
    }
    const foundNonsense = [...nonsenseTexts.values()];
    nonsenseTexts.clear();
    return foundNonsense;
  },
};
Object.assign(globalThis, { reportInjector });
