/**
 * Sends a Wi-Fi network's name and password to nearby modules with ESP-Touch, until a module joins the network and
 * replies.
 */
import { lan, type LanSocket } from '../../../platform/network/lan';
import { wifi } from '../../../platform/network/wifi';
import { startTimeout, pause } from '../../../platform/timers';
import { formatHex } from '../../../shell/bytes';
import { guideLengths, encodeTouchMessage, type TouchMessage } from './touchEncoding';

const broadcastAddress = '255.255.255.255';
const modulePort = 7001;
/** The local port on which the module's reply arrives. */
const answerPort = 18_266;

// All in ms.
const datagramInterval = 8;
const guideDuration = 2000;
const dataDuration = 4000;
const sendDuration = 45_000;
const listenDuration = 60_000;
/**
 * The number of datagrams in a burst. Sending can stop only between two bursts, so they are short. A multiple of 4 and
 * 3, because the guide has 4 datagrams and each byte takes 3.
 */
const burstLength = 24;

/**
 * Returns the lengths of the next `burstLength` datagrams, starting at `start`. After the end, continues from the
 * beginning.
 */
const takeBurst = (lengths: readonly number[], start: number): number[] =>
  Array.from({ length: burstLength }, (_, n) => lengths[(start + n) % lengths.length]!);

/**
 * Reads the MAC from a module's reply: the `total` of `encodeTouchMessage`, six bytes of MAC and four of IP address.
 */
const parseMac = (answer: Uint8Array, total: number): string | undefined =>
  answer.length === 11 && answer[0] === total ? formatHex(answer.subarray(1, 7)) : undefined;

/**
 * Alternates between the guide (see `guideLengths`) and the data, until the time is over or `isFinished` returns true.
 */
async function sendBursts(socket: LanSocket, dataLengths: number[], isFinished: () => boolean): Promise<void> {
  const startedAt = performance.now();
  /** How many datagrams with data were sent since the last guide. */
  let sentCount = 0;
  for (let elapsed = 0; elapsed < sendDuration && !isFinished(); elapsed = performance.now() - startedAt) {
    const isGuide = elapsed % (guideDuration + dataDuration) < guideDuration;
    const burst = isGuide ? takeBurst(guideLengths, 0) : takeBurst(dataLengths, sentCount);
    sentCount = isGuide ? 0 : sentCount + burstLength;
    // Sending can fail while the send buffer is full, or while an iPhone asks for access to the local network. Ignore
    // this, because everything is repeated anyway.
    await socket
      .sendBurst(broadcastAddress, modulePort, burst, datagramInterval)
      .catch(() => (isFinished() ? undefined : pause(burstLength * datagramInterval)));
  }
}

/** One call of `startEspTouch`. */
interface Run {
  isFinished: () => boolean;
  /** Resolves when `finish` is called. */
  finished: Promise<void>;
  /** Ends the run with the module's MAC address or with an error. */
  finish: (result: string | Error) => void;
}

/** Opens the port for the module's reply, then sends the network's name and password until the run is finished. */
async function sendUntilFinished(
  network: Omit<TouchMessage, 'address'>,
  { isFinished, finished, finish }: Run,
): Promise<void> {
  const address = await lan.getAddress();
  if (!address) throw new Error('no local address');
  const { total, lengths } = encodeTouchMessage({ ...network, address });
  if (isFinished()) return;
  const onDatagram = (answer: Uint8Array) => {
    const mac = parseMac(answer, total);
    if (mac) finish(mac);
  };
  const socket = await lan.open(null, answerPort, onDatagram, () => finish(new Error('the socket was lost')));
  try {
    await sendBursts(socket, lengths, isFinished);
    await finished;
  } finally {
    socket.close();
  }
}

let stopCurrentRun: (() => void) | undefined;
/** Settles when the previous run has closed its socket. Only then can the next run use the port. */
let previousRun: Promise<unknown> = Promise.resolve();

export const Smartconfig = {
  getConnectedInfo: async () => ({ is5G: (await wifi.getCurrentNetwork()).band === '5' }),

  /**
   * Resolves to the module's MAC as twelve lower-case hex digits. Rejects if no module replies in time. Stops an
   * earlier run.
   */
  startEspTouch(ssid: string, bssid: string, password: string): Promise<string> {
    stopCurrentRun?.();
    return new Promise((resolve, reject) => {
      let isFinished = false;
      let resolveFinished!: () => void;
      const finished = new Promise<void>(onFinish => (resolveFinished = onFinish));
      const finish = (result: string | Error) => {
        isFinished = true;
        cancelTimeout();
        resolveFinished();
        if (typeof result === 'string') resolve(result);
        else reject(result);
      };
      const cancelTimeout = startTimeout(listenDuration, () => finish(new Error('no module answered')));
      stopCurrentRun = () => finish(new Error('stopped'));

      const run: Run = { isFinished: () => isFinished, finished, finish };
      previousRun = previousRun
        .then(() => sendUntilFinished({ ssid, bssid, password }, run))
        .catch((error: unknown) => finish(new Error(String(error))));
    });
  },

  stopEspTouch: (): void => stopCurrentRun?.(),
};
