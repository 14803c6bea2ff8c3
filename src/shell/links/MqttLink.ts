/**
 * One connection to the broker: the part of MQTT 3.1.1 over WebSocket that the app needs. Messages are never queued or
 * sent again, because a command must not reach a device minutes later.
 */
import { joinBytes } from '../bytes';
import { runEvery, runAfter, startTimeout, delayCommand, startStopwatch } from '../../platform/timers';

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
/** MQTT requires these flags in each packet that subscribes to a topic. */
const subscribeFlags = 2;
/** The broker's return code for a subscription that it rejects. */
const rejectedSubscription = 0x80;
/** Values of `readyState` of a WebSocket. */
const socketStates = { open: 1, closing: 2 };

/** The keep-alive interval that the app announces to the broker. */
const keepAliveSeconds = 60;
/**
 * How long a client may be silent before the broker disconnects it, in ms. This is one and a half keep-alive intervals.
 */
const brokerIdleTimeout = keepAliveSeconds * 1500;
/**
 * How long the broker may be silent while it still has to answer a message or a ping, in ms. After this time, the
 * connection counts as stalled, and the app closes it. When the app connects again with the same client ID, the
 * broker drops the old connection with all messages that are still being transferred.
 */
const stallTimeout = 5000;
/**
 * Packets are sent together in one frame up to this length, in bytes. The broker answers only after it has received the
 * whole frame, so on a slow connection, a long frame would look like a stalled connection.
 */
const maxFrameLength = 4096;
/** The length of the longest packet that is accepted, in bytes. Much longer than any message from a device. */
const maxPacketLength = 1 << 20;
/** How long acknowledgements wait to be sent together, in ms. In a browser, each frame costs more than its content. */
const acknowledgementDelay = 4;

const encoder = new TextEncoder();
const decoder = new TextDecoder();
const noBytes: Uint8Array = new Uint8Array();

const uint16 = (value: number): Uint8Array => Uint8Array.of(value >> 8, value & 255);
const encodeString = (value: string): [Uint8Array, Uint8Array] => {
  const bytes = encoder.encode(value);
  return [uint16(bytes.length), bytes];
};

const readUint16 = (bytes: Uint8Array, start: number): number => (bytes[start]! << 8) | bytes[start + 1]!;

/**
 * Reads the length of a packet's body, as `encodePacket` writes it. The body begins after the length. Returns
 * `undefined` if bytes are missing, or if the length is invalid.
 */
function readLength(bytes: Uint8Array, start: number): { bodyLength: number; bodyStart: number } | undefined {
  let bodyLength = 0;
  for (let n = 0; n < 4 && start + n < bytes.length; n++) {
    const byte = bytes[start + n]!;
    bodyLength |= (byte & 127) << (7 * n);
    const isLast = byte < 128;
    if (isLast) return { bodyLength, bodyStart: start + n + 1 };
  }
  return undefined;
}

/**
 * Returns a packet: a byte with the type and the flags, the length of the body, and the body, which consists of
 * `parts`.
 */
function encodePacket(type: number, flags: number, ...parts: Uint8Array[]): Uint8Array {
  const body = joinBytes(parts);
  const header = [(type << 4) | flags];
  // The length is sent in groups of seven bits, the lowest first. The eighth bit says that another group follows.
  let remaining = body.length;
  do {
    const group = remaining & 127;
    remaining >>= 7;
    header.push(remaining ? group | 128 : group);
  } while (remaining);
  return joinBytes([Uint8Array.from(header), body]);
}

export class MqttLink {
  private readonly socket: WebSocket;
  /** Whether the broker has accepted the connection. */
  private isAccepted = false;
  private isClosed = false;
  /** Settles the promise of `waitUntilConnected`. `undefined` before the call and after the result. */
  private pendingReady: { resolve(): void; reject(error: Error): void } | undefined;
  private readonly stopPinging: () => void;
  /** The number of published messages and pings that the broker hasn't answered. */
  private pendingAnswerCount = 0;
  private cancelStallTimeout: (() => void) | undefined;
  /** Returns the time since the last frame was sent, in ms. */
  private timeSinceSend = startStopwatch();
  private lastId = 0;
  /** By packet ID: the functions that run if the broker never acknowledges a message. */
  private readonly rollbacks = new Map<number, () => void>();
  /** By packet ID: the topics of subscriptions that the broker hasn't answered. */
  private readonly pendingSubscriptions = new Map<number, string>();
  /** The beginning of a packet that hasn't arrived completely. */
  private incompletePacket = noBytes;
  private outgoingPackets: Uint8Array[] = [];
  private outgoingLength = 0;
  /**
   * The bytes of all acknowledgements that haven't been sent yet. There can be many, so their bytes are in a single
   * list instead of an array for each.
   */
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
    // Phones finish opening a socket even if it was closed before. Don't send a CONNECT packet then: the broker would
    // close the newer connection, which has the same client ID.
    this.socket.addEventListener('open', () => {
      if (this.isClosed) this.socket.close();
      else this.sendConnect();
    });
    this.socket.addEventListener('message', ({ data }) => {
      if (!this.isClosed) this.handleFrame(new Uint8Array(data as ArrayBuffer));
    });
    this.socket.addEventListener('close', () => this.close());
    this.socket.addEventListener('error', () => this.close());
    this.stopPinging = runEvery((keepAliveSeconds * 1000) / 2, () => this.ping());
  }

  /** True after the broker has accepted the connection, until either side begins to close it. */
  get connected(): boolean {
    return this.isAccepted && !this.isClosed && this.socket.readyState === socketStates.open;
  }

  /** Whether the broker hasn't answered all messages and pings yet. */
  get isAnswerPending(): boolean {
    return this.pendingAnswerCount > 0;
  }

  /**
   * Resolves when the broker accepts the connection. Rejects when the attempt fails or takes longer than `timeout` ms.
   */
  waitUntilConnected(timeout: number): Promise<void> {
    const stopTimer = runAfter(timeout, () => this.close());
    const ready = new Promise<void>((resolve, reject) => {
      this.pendingReady = { resolve, reject };
    });
    return ready.finally(stopTimer);
  }

  close(): void {
    this.isClosed = true;
    if (this.socket.readyState < socketStates.closing) this.socket.close();
    this.stopPinging();
    this.cancelFlush?.();
    this.cancelStallTimeout?.();
    this.pendingReady?.reject(new Error('no broker'));
    this.pendingReady = undefined;
    // Begin with the newest command, because the old value that its rollback restores may itself come from an earlier
    // optimistic update.
    const lostRollbacks = [...this.rollbacks.values()].toReversed();
    this.rollbacks.clear();
    for (const rollBack of lostRollbacks) rollBack();
  }

  publish(topic: string, payload: string, qos: 0 | 1, retained: boolean, onLost?: () => void): void {
    let idBytes = noBytes;
    if (qos) {
      const id = this.createPacketId();
      idBytes = uint16(id);
      if (onLost) this.rollbacks.set(id, onLost);
    }
    const flags = (qos << 1) | Number(retained);
    this.queuePacket(encodePacket(packetType.publish, flags, ...encodeString(topic), idBytes, encoder.encode(payload)));
    if (qos) this.expectAnswer();
  }

  /** Sends a ping, and closes the connection if the broker doesn't answer in time. */
  ping(): void {
    if (!this.connected) return;
    // After such a long silence of the app, the broker has already ended the connection.
    if (this.timeSinceSend() > brokerIdleTimeout) return this.close();
    this.queuePacket(encodePacket(packetType.pingreq, 0));
    this.pendingAnswerCount++;
    // Restart the timeout even if an earlier answer is still missing. That answer may arrive soon, for example after a
    // return to the foreground.
    this.restartStallTimeout();
  }

  subscribe(topic: string, qos: 0 | 1): void {
    const id = this.createPacketId();
    this.pendingSubscriptions.set(id, topic);
    this.queuePacket(
      encodePacket(packetType.subscribe, subscribeFlags, uint16(id), ...encodeString(topic), Uint8Array.of(qos)),
    );
  }

  private createPacketId(): number {
    this.lastId = (this.lastId % 0xffff) + 1;
    return this.lastId;
  }

  private sendConnect(): void {
    const protocolLevel = 4;
    const cleanSession = 2;
    this.queuePacket(
      encodePacket(
        packetType.connect,
        0,
        ...encodeString('MQTT'),
        Uint8Array.of(protocolLevel, cleanSession),
        uint16(keepAliveSeconds),
        ...encodeString(this.clientId),
      ),
    );
  }

  /** Sends a packet at the end of the current task, in one frame with all other packets of this task. */
  private queuePacket(packet: Uint8Array): void {
    if (this.outgoingLength + packet.length > maxFrameLength) this.flush();
    this.outgoingLength += packet.length;
    this.outgoingPackets.push(packet);
    const isFirst = this.outgoingPackets.length === 1;
    if (isFirst) queueMicrotask(() => this.flush());
  }

  private queueAcknowledgement(packetId: Uint8Array): void {
    this.acknowledgements.push(packetType.puback << 4, packetId.length, ...packetId);
    this.cancelFlush ??= delayCommand(acknowledgementDelay, () => this.flush());
  }

  private flush(): void {
    this.cancelFlush?.();
    this.cancelFlush = undefined;
    const frame = joinBytes([...this.outgoingPackets, Uint8Array.from(this.acknowledgements)]);
    this.outgoingPackets = [];
    this.outgoingLength = 0;
    this.acknowledgements = [];
    const canSend = !this.isClosed && this.socket.readyState === socketStates.open;
    if (!frame.length || !canSend) return;
    this.socket.send(frame);
    this.timeSinceSend = startStopwatch();
  }

  /** Counts a message that the broker must acknowledge. */
  private expectAnswer(): void {
    this.pendingAnswerCount++;
    if (this.pendingAnswerCount === 1) this.restartStallTimeout();
  }

  /** Counts an acknowledgement of the broker, or its answer to a ping. */
  private countAnswer(): void {
    this.pendingAnswerCount = Math.max(0, this.pendingAnswerCount - 1);
  }

  /**
   * Starts the `stallTimeout` again, or stops it if no answer is pending. While the timeout runs, every frame from the
   * broker restarts it, because a connection that is only slow hasn't stalled.
   */
  private restartStallTimeout(): void {
    this.cancelStallTimeout?.();
    this.cancelStallTimeout = undefined;
    if (this.pendingAnswerCount > 0 && !this.isClosed)
      this.cancelStallTimeout = startTimeout(stallTimeout, () => this.close());
  }

  /** A frame can contain several packets, and a packet can be split into several frames. */
  private handleFrame(frame: Uint8Array): void {
    const bytes = this.incompletePacket.length ? joinBytes([this.incompletePacket, frame]) : frame;
    let start = 0;
    while (!this.isClosed) {
      const length = readLength(bytes, start + 1);
      if (!length) {
        // A length has at most four bytes. If all four have arrived, the length is invalid.
        if (bytes.length > start + 4) return this.closeAfterInvalidPacket();
        break;
      }
      const { bodyLength, bodyStart } = length;
      if (bodyLength > maxPacketLength) return this.closeAfterInvalidPacket();
      const bodyEnd = bodyStart + bodyLength;
      if (bodyEnd > bytes.length) break;
      this.handlePacket(bytes[start]!, bytes.subarray(bodyStart, bodyEnd));
      start = bodyEnd;
    }
    this.incompletePacket = start < bytes.length ? bytes.subarray(start) : noBytes;
    const isWaitingForAnswer = this.cancelStallTimeout !== undefined;
    if (isWaitingForAnswer) this.restartStallTimeout();
  }

  /** After an invalid packet, the beginning of the next one is unknown. */
  private closeAfterInvalidPacket(): void {
    console.warn('the broker sent a packet that cannot be read');
    this.close();
  }

  private handlePacket(header: number, body: Uint8Array): void {
    const type = header >> 4;
    if (!this.isAccepted) {
      if (type === packetType.connack && body.length === 2) this.handleConnack(body[1]!);
      else this.closeAfterInvalidPacket();
      return;
    }
    if (type === packetType.publish) {
      this.handlePublish(header, body);
    } else if (type === packetType.puback && body.length === 2) {
      this.countAnswer();
      this.rollbacks.delete(readUint16(body, 0));
    } else if (type === packetType.pingresp && body.length === 0) {
      this.countAnswer();
    } else if (type === packetType.suback && body.length === 3) {
      this.handleSuback(readUint16(body, 0), body[2]!);
    } else {
      this.closeAfterInvalidPacket();
    }
  }

  private handleSuback(id: number, code: number): void {
    if (code === rejectedSubscription)
      console.warn(`the broker refuses the subscription to ${this.pendingSubscriptions.get(id)}`);
    this.pendingSubscriptions.delete(id);
  }

  private handleConnack(code: number): void {
    if (code !== 0) {
      console.warn(`the broker refuses the app with code ${code}`);
      return this.close();
    }
    this.isAccepted = true;
    this.pendingReady?.resolve();
    this.pendingReady = undefined;
  }

  private handlePublish(header: number, body: Uint8Array): void {
    const isRetained = (header & 1) === 1;
    const qos = (header >> 1) & 3;
    // The topic begins after its length, which has two bytes. With QoS 1, a packet ID of two bytes follows the topic.
    const topicStart = 2;
    const topicEnd = topicStart + readUint16(body, 0);
    const payloadStart = topicEnd + (qos ? 2 : 0);
    const isTopicEmpty = topicEnd === topicStart;
    // The app never subscribes with more than QoS 1.
    if (qos > 1 || isTopicEmpty || payloadStart > body.length) return this.closeAfterInvalidPacket();
    if (qos) this.queueAcknowledgement(body.subarray(topicEnd, payloadStart));
    const topic = decoder.decode(body.subarray(topicStart, topicEnd));
    this.onMessage(topic, body.subarray(payloadStart), isRetained);
  }
}
