/**
 * One connection to the broker: MQTT 3.1.1 over a WebSocket, as much of it as the app speaks. Nothing is sent twice and
 * nothing is kept for later: a command that could not go out must not reach a device minutes afterwards.
 */
import { joinedBytes } from '../bytes';
import { every, later, limit, orderPause, stopwatch } from '../../platform/waiting';

type Received = (topic: string, payload: Uint8Array, retained: boolean) => void;

const type = {
  connect: 1,
  connack: 2,
  publish: 3,
  puback: 4,
  subscribe: 8,
  suback: 9,
  pingreq: 12,
  pingresp: 13,
} as const;
/** What the broker answers to a subscription that it does not grant. */
const refused = 0x80;

/** Seconds after which the broker counts a silent client as gone. */
const keepAlive = 60;
/** In ms: so long without a word from here, and it has hung up. */
const hangsUpAfter = keepAlive * 1500;
/**
 * A line that owes an answer and says nothing for so many ms has stalled. It is ended, and the next connection makes the
 * broker drop it with all that is still on its way.
 */
const stalledAfter = 5000;
/** A broker answers a frame only when all of it has come: on a slow line a long one would look like a stall. */
const longestFrame = 4096;
/** Far more than any device says. */
const longestPacket = 1 << 20;
/** Acknowledgements may wait so many ms for company: each frame costs a browser more than what is in it. */
const patience = 4;

const encoder = new TextEncoder();
const decoder = new TextDecoder();
const nothing: Uint8Array = new Uint8Array();

const uint16 = (value: number): Uint8Array => Uint8Array.of(value >> 8, value & 255);
const text = (value: string): [Uint8Array, Uint8Array] => {
  const bytes = encoder.encode(value);
  return [uint16(bytes.length), bytes];
};

/** The number behind a packet's first byte, and where it ends; nothing while a part of it is missing. */
function lengthAt(bytes: Uint8Array, start: number): { value: number; end: number } | undefined {
  let value = 0;
  for (let n = 0; n < 4 && start + n < bytes.length; n++) {
    const byte = bytes[start + n]!;
    value |= (byte & 127) << (7 * n);
    if (byte < 128) return { value, end: start + n + 1 };
  }
  return undefined;
}

function packet(kind: number, flags: number, ...parts: Uint8Array[]): Uint8Array {
  const body = joinedBytes(parts);
  const head = [(kind << 4) | flags];
  // The length comes in groups of seven bits, the lowest first.
  let left = body.length;
  do {
    head.push((left & 127) | (left > 127 ? 128 : 0));
    left >>= 7;
  } while (left);
  return joinedBytes([Uint8Array.from(head), body]);
}

export class MqttLink {
  private readonly socket: WebSocket;
  private welcome = false;
  private over = false;
  private settle: { resolve(): void; reject(error: Error): void } | undefined;
  private readonly stopProbing: () => void;
  /** Publishes and pings that the broker has not answered yet. */
  private owed = 0;
  private stopStall: (() => void) | undefined;
  /** In ms since something went out. */
  private quiet = stopwatch();
  private lastId = 0;
  /** By packet, what to do if the broker never answers it. */
  private readonly unanswered = new Map<number, () => void>();
  /** Topics whose subscription the broker has not answered yet, by packet. */
  private readonly asked = new Map<number, string>();
  /** The begin of a packet whose end is still to come. */
  private rest = nothing;
  private waiting: Uint8Array[] = [];
  private waitingBytes = 0;
  /** Packets too, byte by byte: there are many of them. */
  private acknowledgements: number[] = [];
  private stopFlushing: (() => void) | undefined;

  constructor(
    url: string,
    private readonly clientId: string,
    private readonly received: Received,
    open = (address: string): WebSocket => new WebSocket(address, 'mqtt'),
  ) {
    this.socket = open(url);
    this.socket.binaryType = 'arraybuffer';
    // Phones finish opening a socket that was closed on its way. A hello on it would cut off the connection that came after.
    this.socket.addEventListener('open', () => (this.over ? this.socket.close() : this.hello()));
    this.socket.addEventListener('message', ({ data }) => {
      if (!this.over) this.read(new Uint8Array(data as ArrayBuffer));
    });
    this.socket.addEventListener('close', () => this.end());
    this.socket.addEventListener('error', () => this.end());
    this.stopProbing = every((keepAlive * 1000) / 2, () => this.probe());
  }

  /** From the broker's welcome until either side begins to close the connection. */
  get connected(): boolean {
    return this.welcome && !this.over && this.socket.readyState === 1;
  }

  /** Settles once: with the broker's welcome, or with the end of the attempt. */
  ready(timeout: number): Promise<void> {
    const stopTimer = later(timeout, () => this.end());
    return new Promise<void>((resolve, reject) => (this.settle = { resolve, reject })).finally(stopTimer);
  }

  end(): void {
    this.over = true;
    if (this.socket.readyState < 2) this.socket.close();
    this.stopProbing();
    this.stopFlushing?.();
    this.stopStall?.();
    this.settle?.reject(new Error('no broker'));
    this.settle = undefined;
    const lost = [...this.unanswered.values()].toReversed();
    this.unanswered.clear();
    for (const takeBack of lost) takeBack();
  }

  publish(topic: string, payload: string, qos: 0 | 1, retained: boolean, ifLost?: () => void): void {
    const id = qos ? [uint16(this.nextId())] : [];
    if (qos && ifLost) this.unanswered.set(this.lastId, ifLost);
    this.send(packet(type.publish, (qos << 1) | Number(retained), ...text(topic), ...id, encoder.encode(payload)));
    if (qos) this.expectAnswer();
  }

  /** Finds out whether the line still carries anything, and ends it if not. */
  probe(): void {
    if (!this.connected) return;
    if (this.quiet() > hangsUpAfter) return this.end();
    this.send(packet(type.pingreq, 0));
    this.owed++;
    // Anew, also where an answer is owed already: after a return it may be on its way yet.
    this.watch();
  }

  subscribe(topic: string, qos: 0 | 1): void {
    const id = this.nextId();
    this.asked.set(id, topic);
    this.send(packet(type.subscribe, 2, uint16(id), ...text(topic), Uint8Array.of(qos)));
  }

  private nextId(): number {
    return (this.lastId = (this.lastId % 0xffff) + 1);
  }

  private hello(): void {
    const cleanSession = 2;
    const level = Uint8Array.of(4, cleanSession);
    this.send(packet(type.connect, 0, ...text('MQTT'), level, uint16(keepAlive), ...text(this.clientId)));
  }

  /** What is said in one breath goes out as one frame. */
  private send(what: Uint8Array): void {
    if (this.waitingBytes + what.length > longestFrame) this.flush();
    this.waitingBytes += what.length;
    if (this.waiting.push(what) === 1) queueMicrotask(() => this.flush());
  }

  private acknowledge(high: number, low: number): void {
    this.acknowledgements.push(type.puback << 4, 2, high, low);
    this.stopFlushing ??= orderPause(patience, () => this.flush());
  }

  private flush(): void {
    this.stopFlushing?.();
    this.stopFlushing = undefined;
    const all = joinedBytes([...this.waiting, Uint8Array.from(this.acknowledgements)]);
    this.waiting = [];
    this.waitingBytes = 0;
    this.acknowledgements = [];
    if (!all.length || this.over || this.socket.readyState !== 1) return;
    this.socket.send(all);
    this.quiet = stopwatch();
  }

  private expectAnswer(): void {
    if (++this.owed === 1) this.watch();
  }

  /** Starts the wait anew: a line that is slow but speaks is alive. */
  private watch(): void {
    this.stopStall?.();
    this.stopStall = this.owed > 0 && !this.over ? limit(stalledAfter, () => this.end()) : undefined;
  }

  /** A frame may hold many packets, and a packet many frames. */
  private read(frame: Uint8Array): void {
    const bytes = this.rest.length ? joinedBytes([this.rest, frame]) : frame;
    let at = 0;
    while (!this.over) {
      const length = lengthAt(bytes, at + 1);
      // Four bytes that all want another one are no length.
      if (length ? length.value > longestPacket : bytes.length > at + 4) return this.unreadable();
      if (!length || length.end + length.value > bytes.length) break;
      const end = length.end + length.value;
      this.take(bytes[at]!, bytes.subarray(length.end, end));
      at = end;
    }
    this.rest = at < bytes.length ? bytes.subarray(at) : nothing;
    if (this.stopStall) this.watch();
  }

  /** After one such packet nobody knows where the next begins. */
  private unreadable(): void {
    console.warn('the broker sent a packet that cannot be read');
    this.end();
  }

  private take(head: number, body: Uint8Array): void {
    const kind = head >> 4;
    if (!this.welcome) return kind === type.connack && body.length === 2 ? this.greeted(body[1]!) : this.unreadable();
    if (kind === type.publish) this.takeMessage(head, body);
    else if ((kind === type.puback && body.length === 2) || (kind === type.pingresp && !body.length)) {
      this.owed = Math.max(0, this.owed - 1);
      if (kind === type.puback) this.unanswered.delete((body[0]! << 8) | body[1]!);
    } else if (kind === type.suback && body.length === 3) {
      const id = (body[0]! << 8) | body[1]!;
      if (body[2] === refused) console.warn(`the broker refuses the subscription to ${this.asked.get(id)}`);
      this.asked.delete(id);
    } else this.unreadable();
  }

  private greeted(code: number): void {
    if (code !== 0) {
      console.warn(`the broker refuses the app with code ${code}`);
      return this.end();
    }
    this.welcome = true;
    this.settle?.resolve();
    this.settle = undefined;
  }

  private takeMessage(head: number, body: Uint8Array): void {
    const qos = (head >> 1) & 3;
    const topicEnd = 2 + ((body[0]! << 8) | body[1]!);
    const payload = topicEnd + (qos ? 2 : 0);
    // No subscription of the app asks for more than QoS 1.
    if (qos > 1 || topicEnd === 2 || payload > body.length) return this.unreadable();
    if (qos) this.acknowledge(body[topicEnd]!, body[topicEnd + 1]!);
    this.received(decoder.decode(body.subarray(2, topicEnd)), body.subarray(payload), (head & 1) === 1);
  }
}
