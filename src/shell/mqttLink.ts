/**
 * One connection to the broker: MQTT 3.1.1 over a WebSocket, as much of it as the app speaks. Nothing is sent twice and
 * nothing is kept for later: a command that could not go out must not reach a device minutes afterwards.
 */
type Received = (topic: string, payload: Uint8Array, retained: boolean) => void;

const type = { connect: 1, connack: 2, publish: 3, puback: 4, subscribe: 8, suback: 9, pingreq: 12 } as const;
/** What the broker answers to a subscription that it does not grant. */
const refused = 0x80;

/** Seconds after which a silent client counts as gone; a broker that is silent for so long counts as gone too. */
const keepAlive = 60;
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

function join(parts: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  const all = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let at = 0;
  for (const part of parts) {
    all.set(part, at);
    at += part.length;
  }
  return all;
}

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
  const body = join(parts);
  const head = [(kind << 4) | flags];
  // The length comes in groups of seven bits, the lowest first.
  let left = body.length;
  do {
    head.push((left & 127) | (left > 127 ? 128 : 0));
    left >>= 7;
  } while (left);
  return join([Uint8Array.from(head), body]);
}

export class MqttLink {
  private readonly socket: WebSocket;
  private welcome = false;
  private over = false;
  private settle: { resolve(): void; reject(error: Error): void } | undefined;
  private readonly alive: ReturnType<typeof setInterval>;
  private heardSince = true;
  private lastId = 0;
  /** Topics whose subscription the broker has not answered yet, by packet. */
  private readonly asked = new Map<number, string>();
  /** The begin of a packet whose end is still to come. */
  private rest = nothing;
  private waiting: Uint8Array[] = [];
  /** Packets too, byte by byte: there are many of them. */
  private acknowledgements: number[] = [];
  private flushing: ReturnType<typeof setTimeout> | undefined;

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
    this.alive = setInterval(() => this.checkAlive(), (keepAlive * 1000) / 2);
  }

  /** From the broker's welcome until either side begins to close the connection. */
  get connected(): boolean {
    return this.welcome && !this.over && this.socket.readyState === 1;
  }

  /** Settles once: with the broker's welcome, or with the end of the attempt. */
  ready(timeout: number): Promise<void> {
    const late = setTimeout(() => this.end(), timeout);
    return new Promise<void>((resolve, reject) => (this.settle = { resolve, reject })).finally(() =>
      clearTimeout(late),
    );
  }

  end(): void {
    this.over = true;
    if (this.socket.readyState < 2) this.socket.close();
    clearInterval(this.alive);
    clearTimeout(this.flushing);
    this.settle?.reject(new Error('no broker'));
    this.settle = undefined;
  }

  publish(topic: string, payload: string, qos: 0 | 1, retained: boolean): void {
    const id = qos ? [uint16(this.nextId())] : [];
    this.send(packet(type.publish, (qos << 1) | Number(retained), ...text(topic), ...id, encoder.encode(payload)));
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
    if (this.waiting.push(what) === 1) queueMicrotask(() => this.flush());
  }

  private acknowledge(high: number, low: number): void {
    this.acknowledgements.push(type.puback << 4, 2, high, low);
    this.flushing ??= setTimeout(() => this.flush(), patience);
  }

  private flush(): void {
    clearTimeout(this.flushing);
    this.flushing = undefined;
    const all = join([...this.waiting, Uint8Array.from(this.acknowledgements)]);
    this.waiting = [];
    this.acknowledgements = [];
    if (this.socket.readyState === 1) this.socket.send(all);
  }

  private checkAlive(): void {
    if (!this.heardSince) return this.end();
    this.heardSince = false;
    if (this.connected) this.send(packet(type.pingreq, 0));
  }

  /** A frame may hold many packets, and a packet many frames. */
  private read(frame: Uint8Array): void {
    this.heardSince = true;
    const bytes = this.rest.length ? join([this.rest, frame]) : frame;
    let at = 0;
    for (;;) {
      const length = lengthAt(bytes, at + 1);
      // Four bytes that all want another one are no length: whoever speaks there is no broker.
      if (!length && bytes.length > at + 4) return this.end();
      if (!length || length.end + length.value > bytes.length) break;
      const end = length.end + length.value;
      this.take(bytes[at]!, bytes.subarray(length.end, end));
      at = end;
    }
    this.rest = at < bytes.length ? bytes.subarray(at) : nothing;
  }

  private take(head: number, body: Uint8Array): void {
    const kind = head >> 4;
    if (kind === type.publish) {
      let payload = 2 + ((body[0]! << 8) | body[1]!);
      const topic = decoder.decode(body.subarray(2, payload));
      if (head & 6) {
        this.acknowledge(body[payload]!, body[payload + 1]!);
        payload += 2;
      }
      this.received(topic, body.subarray(payload), (head & 1) === 1);
    } else if (kind === type.connack) {
      if (body[1] !== 0) {
        console.warn(`the broker refuses the app with code ${body[1]}`);
        return this.end();
      }
      this.welcome = true;
      this.settle?.resolve();
      this.settle = undefined;
    } else if (kind === type.suback) {
      const id = (body[0]! << 8) | body[1]!;
      if (body[2] === refused) console.warn(`the broker refuses the subscription to ${this.asked.get(id)}`);
      this.asked.delete(id);
    }
  }
}
