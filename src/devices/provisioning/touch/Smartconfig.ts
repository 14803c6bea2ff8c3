/** Sends a network's credentials into the air until a module answers from that network. */
import { lan, type LanSocket } from '../../../platform/network/lan';
import { wifi } from '../../../platform/network/wifi';
import { startTimeout, pause } from '../../../platform/timers';
import { hexOf } from '../../../shell/bytes';
import { guideLengths, touchLengths } from './touchLengths';

const broadcastAddress = '255.255.255.255';
const modulePort = 7001;
const answerPort = 18_266;
const datagramInterval = 8;
const guideDuration = 2000;
const dataDuration = 4000;
const sendDuration = 45_000;
const listenDuration = 60_000;
/** A run stops only between two bursts, so each is short: whole guides, and whole bytes. */
const burstLength = 24;

const guideBurst = Array.from({ length: burstLength }, (_, n) => guideLengths[n % guideLengths.length]!);

/** The answer is the total, six bytes of MAC and four of address. */
const parseMac = (answer: Uint8Array, total: number): string | undefined =>
  answer.length === 11 && answer[0] === total ? hexOf(answer.subarray(1, 7)) : undefined;

async function sendBursts(socket: LanSocket, data: number[], isOver: () => boolean): Promise<void> {
  const startedAt = performance.now();
  let sentCount = 0;
  for (let elapsed = 0; elapsed < sendDuration && !isOver(); elapsed = performance.now() - startedAt) {
    const isGuide = elapsed % (guideDuration + dataDuration) < guideDuration;
    if (isGuide) sentCount = 0;
    const lengths = isGuide ? guideBurst : guideBurst.map(() => data[sentCount++ % data.length]!);
    // A full send buffer, or an iPhone's open question about the local network: all is repeated anyway.
    await socket
      .burst(broadcastAddress, modulePort, lengths, datagramInterval)
      .catch(() => (isOver() ? undefined : pause(burstLength * datagramInterval)));
  }
}

let stopCurrentRun: (() => void) | undefined;
/** The run before holds the port until its last burst has returned. */
let previousRun: Promise<unknown> = Promise.resolve();

export const Smartconfig = {
  getConnectedInfo: async () => ({ is5G: (await wifi.current()).band === '5' }),

  /** Gives the module's MAC as twelve lower-case hex digits. */
  startEspTouch(ssid: string, bssid: string, password: string): Promise<string> {
    stopCurrentRun?.();
    return new Promise((resolve, reject) => {
      let isOver = false;
      let signalEnd!: () => void;
      const whenOver = new Promise<void>(resolveOver => (signalEnd = resolveOver));
      const finish = (result: string | Error) => {
        isOver = true;
        cancelTimeout();
        signalEnd();
        if (typeof result === 'string') resolve(result);
        else reject(result);
      };
      const cancelTimeout = startTimeout(listenDuration, () => finish(new Error('no module answered')));
      stopCurrentRun = () => finish(new Error('stopped'));

      async function run() {
        const address = await lan.address();
        if (!address) throw new Error('no local address');
        const { total, lengths } = touchLengths({ ssid, bssid, password, address });
        if (isOver) return;
        const onAnswer = (answer: Uint8Array) => {
          const mac = parseMac(answer, total);
          if (mac) finish(mac);
        };
        const socket = await lan.open(null, answerPort, onAnswer, () => finish(new Error('the socket was lost')));
        try {
          await sendBursts(socket, lengths, () => isOver);
          await whenOver;
        } finally {
          socket.close();
        }
      }
      previousRun = previousRun.then(run).catch((error: unknown) => finish(new Error(String(error))));
    });
  },

  stopEspTouch: (): void => stopCurrentRun?.(),
};
