/**
 * One connection to the broker: MQTT 3.1.1 over a WebSocket, as much of it as the app speaks. Nothing is sent twice and
 * nothing is kept for later: a command that could not go out must not reach a device minutes afterwards.
 */
import { joinedBytes } from '../bytes';
import { runEvery, runAfter, startTimeout, delayCommand, stopwatch } from '../../platform/timers';

type MessageListener = (topic: string, payload: Uint8Array, retained: boolean) => void;

const packetType = {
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
const subscriptionRefused = 0x80;

/** Seconds after which the broker counts a silent client as gone. */
const keepAliveSeconds = 60;
/** In ms: so long without a word from here, and it has hung up. */
const brokerIdleTimeout = keepAliveSeconds * 1500;
/**
 * A line that owes an answer and says nothing for so many ms has stalled. It is ended, and the next connection makes the
 * broker drop it with all that is still on its way.
 */
const stallTimeout = 5000;
/** A broker answers a frame only when all of it has come: on a slow line a long one would look like a stall. */
const maxFrameLength = 4096;
/** Far more than any device says. */
const maxPacketLength = 1 << 20;
/** Acknowledgements may wait so many ms for company: each frame costs a browser more than what is in it. */
const acknowledgementDelay = 4;

const encoder = new TextEncoder();
const decoder = new TextDecoder();
const noBytes: Uint8Array = new Uint8Array();

const uint16 = (value: number): Uint8Array => Uint8Array.of(value >> 8, value & 255);
const encodeString = (value: string): [Uint8Array, Uint8Array] => {
  const bytes = encoder.encode(value);
  return [uint16(bytes.length), bytes];
};

/** The number behind a packet's first byte, and where it ends; nothing while a part of it is missing. */
function readLength(bytes: Uint8Array, start: number): { value: number; end: number } | undefined {
  let value = 0;
  for (let n = 0; n < 4 && start + n < bytes.length; n++) {
    const byte = bytes[start + n]!;
    value |= (byte & 127) << (7 * n);
    if (byte < 128) return { value, end: start + n + 1 };
  }
  return undefined;
}

function encodePacket(type: number, flags: number, ...parts: Uint8Array[]): Uint8Array {
  const body = joinedBytes(parts);
  const header = [(type << 4) | flags];
  // The length comes in groups of seven bits, the lowest first.
  let remaining = body.length;
  do {
    header.push((remaining & 127) | (remaining > 127 ? 128 : 0));
    remaining >>= 7;
  } while (remaining);
  return joinedBytes([Uint8Array.from(header), body]);
}

export class MqttLink {
  private readonly socket: WebSocket;
  private isAccepted = false;
  private hasEnded = false;
  private pendingReady: { resolve(): void; reject(error: Error): void } | undefined;
  private readonly stopProbing: () => void;
  /** Publishes and pings that the broker has not answered yet. */
  private pendingAnswers = 0;
  private cancelStallTimeout: (() => void) | undefined;
  /** In ms since something went out. */
  private timeSinceSend = stopwatch();
  private lastId = 0;
  /** By packet, what to do if the broker never answers it. */
  private readonly rollbacks = new Map<number, () => void>();
  /** Topics whose subscription the broker has not answered yet, by packet. */
  private readonly pendingSubscriptions = new Map<number, string>();
  /** The begin of a packet whose end is still to come. */
  private incompletePacket = noBytes;
  private outgoingPackets: Uint8Array[] = [];
  private outgoingLength = 0;
  /** Packets too, byte by byte: there are many of them. */
  private acknowledgements: number[] = [];
  private cancelFlush: (() => void) | undefined;

  constructor(
    url: string,
    private readonly clientId: string,
    private readonly onMessage: MessageListener,
    openSocket = (address: string): WebSocket => new WebSocket(address, 'mqtt'),
  ) {
    this.socket = openSocket(url);
    this.socket.binaryType = 'arraybuffer';
    // Phones finish opening a socket that was closed on its way. A hello on it would cut off the connection that came after.
    this.socket.addEventListener('open', () => (this.hasEnded ? this.socket.close() : this.sendConnect()));
    this.socket.addEventListener('message', ({ data }) => {
      if (!this.hasEnded) this.readFrame(new Uint8Array(data as ArrayBuffer));
    });
    this.socket.addEventListener('close', () => this.end());
    this.socket.addEventListener('error', () => this.end());
    this.stopProbing = runEvery((keepAliveSeconds * 1000) / 2, () => this.probe());
  }

  /** From the broker's welcome until either side begins to close the connection. */
  get connected(): boolean {
    return this.isAccepted && !this.hasEnded && this.socket.readyState === 1;
  }

  /** Settles once: with the broker's welcome, or with the end of the attempt. */
  ready(timeout: number): Promise<void> {
    const stopTimer = runAfter(timeout, () => this.end());
    return new Promise<void>((resolve, reject) => (this.pendingReady = { resolve, reject })).finally(stopTimer);
  }

  end(): void {
    this.hasEnded = true;
    if (this.socket.readyState < 2) this.socket.close();
    this.stopProbing();
    this.cancelFlush?.();
    this.cancelStallTimeout?.();
    this.pendingReady?.reject(new Error('no broker'));
    this.pendingReady = undefined;
    const lostRollbacks = [...this.rollbacks.values()].toReversed();
    this.rollbacks.clear();
    for (const rollBack of lostRollbacks) rollBack();
  }

  publish(topic: string, payload: string, qos: 0 | 1, retained: boolean, onLost?: () => void): void {
    const id = qos ? [uint16(this.nextId())] : [];
    if (qos && onLost) this.rollbacks.set(this.lastId, onLost);
    this.send(
      encodePacket(
        packetType.publish,
        (qos << 1) | Number(retained),
        ...encodeString(topic),
        ...id,
        encoder.encode(payload),
      ),
    );
    if (qos) this.expectAnswer();
  }

  /** Finds out whether the line still carries anything, and ends it if not. */
  probe(): void {
    if (!this.connected) return;
    if (this.timeSinceSend() > brokerIdleTimeout) return this.end();
    this.send(encodePacket(packetType.pingreq, 0));
    this.pendingAnswers++;
    // Anew, also where an answer is owed already: after a return it may be on its way yet.
    this.restartStallTimeout();
  }

  subscribe(topic: string, qos: 0 | 1): void {
    const id = this.nextId();
    this.pendingSubscriptions.set(id, topic);
    this.send(encodePacket(packetType.subscribe, 2, uint16(id), ...encodeString(topic), Uint8Array.of(qos)));
  }

  private nextId(): number {
    return (this.lastId = (this.lastId % 0xffff) + 1);
  }

  private sendConnect(): void {
    const cleanSession = 2;
    const level = Uint8Array.of(4, cleanSession);
    this.send(
      encodePacket(
        packetType.connect,
        0,
        ...encodeString('MQTT'),
        level,
        uint16(keepAliveSeconds),
        ...encodeString(this.clientId),
      ),
    );
  }

  /** What is said in one breath goes out as one frame. */
  private send(packet: Uint8Array): void {
    if (this.outgoingLength + packet.length > maxFrameLength) this.flush();
    this.outgoingLength += packet.length;
    if (this.outgoingPackets.push(packet) === 1) queueMicrotask(() => this.flush());
  }

  private acknowledge(high: number, low: number): void {
    this.acknowledgements.push(packetType.puback << 4, 2, high, low);
    this.cancelFlush ??= delayCommand(acknowledgementDelay, () => this.flush());
  }

  private flush(): void {
    this.cancelFlush?.();
    this.cancelFlush = undefined;
    const frame = joinedBytes([...this.outgoingPackets, Uint8Array.from(this.acknowledgements)]);
    this.outgoingPackets = [];
    this.outgoingLength = 0;
    this.acknowledgements = [];
    if (!frame.length || this.hasEnded || this.socket.readyState !== 1) return;
    this.socket.send(frame);
    this.timeSinceSend = stopwatch();
  }

  private expectAnswer(): void {
    if (++this.pendingAnswers === 1) this.restartStallTimeout();
  }

  /** Starts the wait anew: a line that is slow but speaks is alive. */
  private restartStallTimeout(): void {
    this.cancelStallTimeout?.();
    this.cancelStallTimeout =
      this.pendingAnswers > 0 && !this.hasEnded ? startTimeout(stallTimeout, () => this.end()) : undefined;
  }

  /** A frame may hold many packets, and a packet many frames. */
  private readFrame(frame: Uint8Array): void {
    const bytes = this.incompletePacket.length ? joinedBytes([this.incompletePacket, frame]) : frame;
    let start = 0;
    while (!this.hasEnded) {
      const length = readLength(bytes, start + 1);
      // Four bytes that all want another one are no length.
      if (length ? length.value > maxPacketLength : bytes.length > start + 4) return this.endUnreadable();
      if (!length || length.end + length.value > bytes.length) break;
      const end = length.end + length.value;
      this.handlePacket(bytes[start]!, bytes.subarray(length.end, end));
      start = end;
    }
    this.incompletePacket = start < bytes.length ? bytes.subarray(start) : noBytes;
    if (this.cancelStallTimeout) this.restartStallTimeout();
  }

  /** After one such packet nobody knows where the next begins. */
  private endUnreadable(): void {
    console.warn('the broker sent a packet that cannot be read');
    this.end();
  }

  private handlePacket(header: number, body: Uint8Array): void {
    const type = header >> 4;
    if (!this.isAccepted)
      return type === packetType.connack && body.length === 2 ? this.handleConnack(body[1]!) : this.endUnreadable();
    if (type === packetType.publish) this.handlePublish(header, body);
    else if ((type === packetType.puback && body.length === 2) || (type === packetType.pingresp && !body.length)) {
      this.pendingAnswers = Math.max(0, this.pendingAnswers - 1);
      if (type === packetType.puback) this.rollbacks.delete((body[0]! << 8) | body[1]!);
    } else if (type === packetType.suback && body.length === 3) {
      const id = (body[0]! << 8) | body[1]!;
      if (body[2] === subscriptionRefused)
        console.warn(`the broker refuses the subscription to ${this.pendingSubscriptions.get(id)}`);
      this.pendingSubscriptions.delete(id);
    } else this.endUnreadable();
  }

  private handleConnack(code: number): void {
    if (code !== 0) {
      console.warn(`the broker refuses the app with code ${code}`);
      return this.end();
    }
    this.isAccepted = true;
    this.pendingReady?.resolve();
    this.pendingReady = undefined;
  }

  private handlePublish(header: number, body: Uint8Array): void {
    const qos = (header >> 1) & 3;
    const topicEnd = 2 + ((body[0]! << 8) | body[1]!);
    const payloadStart = topicEnd + (qos ? 2 : 0);
    // No subscription of the app asks for more than QoS 1.
    if (qos > 1 || topicEnd === 2 || payloadStart > body.length) return this.endUnreadable();
    if (qos) this.acknowledge(body[topicEnd]!, body[topicEnd + 1]!);
    this.onMessage(decoder.decode(body.subarray(2, topicEnd)), body.subarray(payloadStart), (header & 1) === 1);
  }
}
