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
const take = (socket: WebSocket) => socket.protocol === 'mqtt' && (broker = socket);
// oxlint-disable-next-line typescript/unbound-method -- it is called on the socket again
const { send } = WebSocket.prototype;
WebSocket.prototype.send = function (this: WebSocket, data) {
  take(this);
  send.call(this, data);
};

/** Lets what is drawn later have its turn, without a timer's least delay. */
const pause = () =>
  new Promise(resolve => {
    const { port1, port2 } = new MessageChannel();
    port1.addEventListener('message', () => resolve(port1.close()));
    port1.start();
    port2.postMessage(null);
  });

let last: Said | undefined;

/** As one packet from the broker. The screen has been drawn when this is over. */
async function feed(said: Said) {
  const [topic, text] = [said.topic, said.text].map(part => [...new TextEncoder().encode(part)]) as [
    number[],
    number[],
  ];
  const length = [];
  for (let left = 2 + topic.length + text.length; left; left >>= 7) length.push((left & 127) | (left > 127 ? 128 : 0));
  const packet = Uint8Array.from([0x30, ...length, 0, topic.length, ...topic, ...text]);
  last = said;
  broker!.dispatchEvent(new MessageEvent('message', { data: packet.buffer }));
  // No timer gets between these: what has changed, this report has changed.
  for (let turn = 0; turn < 5; turn++) await Promise.resolve();
}

const nonsense = /NaN|undefined|\[object |Infinity|\bnull\b/;
const faults = new Map<string, string>();
new MutationObserver(changes => {
  for (const { target, attributeName, addedNodes } of changes) {
    const texts = attributeName
      ? [(target as Element).getAttribute(attributeName)]
      : [target.nodeValue, ...[...addedNodes].map(node => node.textContent)];
    for (const text of texts)
      if (text && nonsense.test(text) && !faults.has(text))
        faults.set(text, `"${text.slice(0, 80)}" after ${last?.topic} ${last?.text.slice(0, 300)}`);
  }
}).observe(document.body, { subtree: true, childList: true, characterData: true, attributes: true });

/** The value with each of its places in turn given to `change`, which tells what may stand there instead. */
function* eachPlace(value: unknown, change: (value: unknown) => unknown[]): Generator {
  yield* change(value);
  if (typeof value !== 'object' || !value) return;
  // The rows of a list are alike.
  const places = Object.entries(value).filter(([key, inner]) => !(Number(key) > 1 && typeof inner === 'object'));
  for (const [key, inner] of places)
    for (const other of eachPlace(inner, change))
      yield Object.assign(Array.isArray(value) ? [...value] : { ...value }, { [key]: other });
}

/** The same report, still known by its name and method, with this in place of all of its values. */
const allPlaces = (value: unknown, wrong: unknown, key?: string): unknown => {
  if (key === 'MAC' || key === 'method') return value;
  if (typeof value !== 'object' || !value) return wrong;
  if (Array.isArray(value)) return value.map(inner => allPlaces(inner, wrong));
  return Object.fromEntries(Object.entries(value).map(([name, inner]) => [name, allPlaces(inner, wrong, name)]));
};

/** The last one can't even be made a text. */
const wrongs: unknown[] = [undefined, null, true, '', 'x', -1, 1e308, [], [[]], { a: 1 }, { toString: 1, valueOf: 1 }];
const unreadable = ['', '{', 'null', '7', '"x"', '[]', '[null]', '[[{}]]', '{}'];

/** Some reports come only when asked for. This one stands for them all: whichever field is read, it is wrong. */
const everyField = (good: object, wrong: number) => ({ ...good, everyField: wrong });
const { parse } = JSON;
JSON.parse = (text, reviver) => {
  const value = parse(text, reviver) as Record<string | symbol, unknown> | null;
  if (typeof value?.['everyField'] !== 'number') return value;
  const wrong = wrongs[value['everyField']];
  return new Proxy(value, { get: (known, key) => (key in known || typeof key === 'symbol' ? known[key] : wrong) });
};

function broken(good: Record<string, unknown>, thorough: boolean): unknown[] {
  const { MAC, method } = good;
  const lists = (value: unknown) => (Array.isArray(value) ? [...wrongs, value.slice(0, 1), value.slice(0, 4)] : []);
  return [
    ...wrongs.map(wrong => allPlaces(good, wrong)),
    ...wrongs.map((_, n) => everyField({ MAC, method }, n)),
    ...eachPlace(good, lists),
    // One wrong value may hide another: a screen that knows no mode shows no set value.
    ...(thorough ? eachPlace(good, () => [null, 'x', 1e308, wrongs.at(-1)]) : []),
  ];
}

const opposites: Record<string, string> = { open: 'close', close: 'open' };
const neighbours = (value: unknown): unknown[] => {
  if (typeof value === 'number') return [value === 1 ? 0 : value + 1];
  if (typeof value !== 'string') return [];
  return /^\d+(\.\d+)?$/.test(value) ? [String(Number(value) + 1)] : value in opposites ? [opposites[value]] : [];
};

async function shownOnlyBy(changed: Said, usual: Said): Promise<string[]> {
  await feed(changed);
  const seen = look();
  await feed(usual);
  const otherwise = look();
  return seen.filter(text => text && !otherwise.includes(text));
}

export const spoiler = {
  look,

  async feedAll(all: Said[]) {
    for (const said of all) await feed(said);
    await pause();
  },

  /** What a report has raised, such as an error on the bus. */
  async answerAlerts() {
    for (let button; (button = document.querySelector<HTMLElement>('[role=alertdialog] [role=button]'));) {
      button.click();
      await pause();
    }
  },

  /** The page's clock goes ahead. */
  passTime(ms: number) {
    const { now } = Date;
    Date.now = () => now() + ms;
  },

  async findTelltale(good: Said[]): Promise<Telltale | undefined> {
    if (!broker) return undefined;
    for (const usual of good) {
      await feed(usual);
      for (const report of eachPlace(JSON.parse(usual.text), neighbours)) {
        const changed = { topic: usual.topic, text: JSON.stringify(report) };
        let shows = await shownOnlyBy(changed, usual);
        if (!shows.length) continue;
        // What counts reports is new each time.
        const again = await shownOnlyBy(changed, usual);
        shows = shows.filter(text => again.includes(text));
        if (shows.length) return { usual, changed, shows };
      }
    }
    return undefined;
  },

  /** Gives the nonsense that was on the page meanwhile, for however short a time. */
  async spoil({ mac, topics, good, thorough }: { mac: string; topics: string[]; good: Said[]; thorough: boolean }) {
    const all = [
      ...topics.flatMap(topic =>
        [...unreadable, ...wrongs.map((_, n) => JSON.stringify(everyField({ MAC: mac }, n)))].map(text => ({
          topic,
          text,
        })),
      ),
      ...good.flatMap(({ topic, text }) =>
        broken(JSON.parse(text), thorough).map(report => ({ topic, text: JSON.stringify(report) ?? '' })),
      ),
    ];
    for (const said of all) {
      await feed(said);
      await pause();
      // A device that has been taken for offline would have nothing on its screen to spoil.
      if (said.topic.includes('isonline')) for (const one of good) if (one.topic === said.topic) await feed(one);
    }
    const found = [...faults.values()];
    faults.clear();
    return found;
  },
};
Object.assign(globalThis, { spoiler });
