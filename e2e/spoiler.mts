/** Runs in the page: slips reports into the app's line to the broker, and watches what comes of them. */
import { look } from './look.mts';

export interface Said {
  topic: string;
  text: string;
}
/** A good report, the same with one value changed, and what only the second puts on the screen. */
export interface Telltale {
  usual: Said;
  changed: Said;
  shows: string[];
}

let broker: WebSocket | undefined;
const rememberBrokerSocket = (socket: WebSocket) => socket.protocol === 'mqtt' && (broker = socket);
// oxlint-disable-next-line typescript/unbound-method -- it is called on the socket again
const { send } = WebSocket.prototype;
WebSocket.prototype.send = function (this: WebSocket, data) {
  rememberBrokerSocket(this);
  send.call(this, data);
};

/** Lets what is drawn later have its turn, without a timer's least delay. */
const yieldToEventLoop = () =>
  new Promise(resolve => {
    const { port1, port2 } = new MessageChannel();
    port1.addEventListener('message', () => resolve(port1.close()));
    port1.start();
    port2.postMessage(null);
  });

let lastReport: Said | undefined;

/** As one packet from the broker. The screen has been drawn when this is over. */
async function feedReport(report: Said) {
  const [topic, text] = [report.topic, report.text].map(part => [...new TextEncoder().encode(part)]) as [
    number[],
    number[],
  ];
  const length = [];
  for (let remaining = 2 + topic.length + text.length; remaining; remaining >>= 7)
    length.push((remaining & 127) | (remaining > 127 ? 128 : 0));
  const packet = Uint8Array.from([0x30, ...length, 0, topic.length, ...topic, ...text]);
  lastReport = report;
  broker!.dispatchEvent(new MessageEvent('message', { data: packet.buffer }));
  // No timer gets between these: what has changed, this report has changed.
  for (let microtask = 0; microtask < 5; microtask++) await Promise.resolve();
}

const nonsensePattern = /NaN|undefined|\[object |Infinity|\bnull\b/;
const nonsenseTexts = new Map<string, string>();
new MutationObserver(changes => {
  for (const { target, attributeName, addedNodes } of changes) {
    const texts = attributeName
      ? [(target as Element).getAttribute(attributeName)]
      : [target.nodeValue, ...[...addedNodes].map(node => node.textContent)];
    for (const text of texts)
      if (text && nonsensePattern.test(text) && !nonsenseTexts.has(text))
        nonsenseTexts.set(text, `"${text.slice(0, 80)}" after ${lastReport?.topic} ${lastReport?.text.slice(0, 300)}`);
  }
}).observe(document.body, { subtree: true, childList: true, characterData: true, attributes: true });

/** The value with each of its places in turn given to `change`, which tells what may stand there instead. */
function* replaceEachValue(value: unknown, getReplacements: (value: unknown) => unknown[]): Generator {
  yield* getReplacements(value);
  if (typeof value !== 'object' || !value) return;
  // The rows of a list are alike.
  const fields = Object.entries(value).filter(([key, child]) => !(Number(key) > 1 && typeof child === 'object'));
  for (const [key, child] of fields)
    for (const replacedChild of replaceEachValue(child, getReplacements))
      yield Object.assign(Array.isArray(value) ? [...value] : { ...value }, { [key]: replacedChild });
}

/** The same report, still known by its name and method, with this in place of all of its values. */
const replaceAllValues = (value: unknown, replacement: unknown, key?: string): unknown => {
  if (key === 'MAC' || key === 'method') return value;
  if (typeof value !== 'object' || !value) return replacement;
  if (Array.isArray(value)) return value.map(child => replaceAllValues(child, replacement));
  return Object.fromEntries(
    Object.entries(value).map(([name, child]) => [name, replaceAllValues(child, replacement, name)]),
  );
};

/** The last one can't even be made a text. */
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
const invalidReports = ['', '{', 'null', '7', '"x"', '[]', '[null]', '[[{}]]', '{}'];

/** Some reports come only when asked for. This one stands for them all: whichever field is read, it is wrong. */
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
    ...replaceEachValue(goodReport, getListReplacements),
    // One wrong value may hide another: a screen that knows no mode shows no set value.
    ...(isThorough ? replaceEachValue(goodReport, () => [null, 'x', 1e308, wrongValues.at(-1)]) : []),
  ];
}

const opposites: Record<string, string> = { open: 'close', close: 'open' };
const getSimilarValues = (value: unknown): unknown[] => {
  if (typeof value === 'number') return [value === 1 ? 0 : value + 1];
  if (typeof value !== 'string') return [];
  return /^\d+(\.\d+)?$/.test(value) ? [String(Number(value) + 1)] : value in opposites ? [opposites[value]] : [];
};

async function findTextsShownOnlyBy(changed: Said, usual: Said): Promise<string[]> {
  await feedReport(changed);
  const changedTexts = look();
  await feedReport(usual);
  const usualTexts = look();
  return changedTexts.filter(text => text && !usualTexts.includes(text));
}

export const spoiler = {
  look,

  async feedAll(reports: Said[]) {
    for (const report of reports) await feedReport(report);
    await yieldToEventLoop();
  },

  /** What a report has raised, such as an error on the bus. */
  async answerAlerts() {
    for (let button; (button = document.querySelector<HTMLElement>('[role=alertdialog] [role=button]'));) {
      button.click();
      await yieldToEventLoop();
    }
  },

  /** The page's clock goes ahead. */
  passTime(ms: number) {
    const { now } = Date;
    Date.now = () => now() + ms;
  },

  async findTelltale(goodReports: Said[]): Promise<Telltale | undefined> {
    if (!broker) return undefined;
    for (const usual of goodReports) {
      await feedReport(usual);
      for (const report of replaceEachValue(JSON.parse(usual.text), getSimilarValues)) {
        const changed = { topic: usual.topic, text: JSON.stringify(report) };
        let shows = await findTextsShownOnlyBy(changed, usual);
        if (!shows.length) continue;
        // What counts reports is new each time.
        const textsShownAgain = await findTextsShownOnlyBy(changed, usual);
        shows = shows.filter(text => textsShownAgain.includes(text));
        if (shows.length) return { usual, changed, shows };
      }
    }
    return undefined;
  },

  /** Gives the nonsense that was on the page meanwhile, for however short a time. */
  async spoil({ mac, topics, good, thorough }: { mac: string; topics: string[]; good: Said[]; thorough: boolean }) {
    const reports = [
      ...topics.flatMap(topic =>
        [
          ...invalidReports,
          ...wrongValues.map((_, n) => JSON.stringify(createReportWithWrongFields({ MAC: mac }, n))),
        ].map(text => ({
          topic,
          text,
        })),
      ),
      ...good.flatMap(({ topic, text }) =>
        createBrokenReports(JSON.parse(text), thorough).map(report => ({ topic, text: JSON.stringify(report) ?? '' })),
      ),
    ];
    for (const report of reports) {
      await feedReport(report);
      await yieldToEventLoop();
      // A device that has been taken for offline would have nothing on its screen to spoil.
      if (report.topic.includes('isonline'))
        for (const goodReport of good) if (goodReport.topic === report.topic) await feedReport(goodReport);
    }
    const foundNonsense = [...nonsenseTexts.values()];
    nonsenseTexts.clear();
    return foundNonsense;
  },
};
Object.assign(globalThis, { spoiler });
