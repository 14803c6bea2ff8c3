/** Sends a network's credentials into the air until a module answers from that network. */
import { lan, type LanSocket } from '../../../platform/network/lan';
import { wifi } from '../../../platform/network/wifi';
import { limit, pause } from '../../../platform/waiting';
import { hexOf } from '../../../shell/bytes';
import { guideLengths, touchLengths } from './touchLengths';

const everybody = '255.255.255.255';
const modulePort = 7001;
const answerPort = 18_266;
const gap = 8;
const guideFor = 2000;
const dataFor = 4000;
const sendFor = 45_000;
const listenFor = 60_000;
/** A run stops only between two bursts, so each is short: whole guides, and whole bytes. */
const burstLength = 24;

const guideBurst = Array.from({ length: burstLength }, (_, n) => guideLengths[n % guideLengths.length]!);

/** The answer is the total, six bytes of MAC and four of address. */
const macIn = (answer: Uint8Array, total: number): string | undefined =>
  answer.length === 11 && answer[0] === total ? hexOf(answer.subarray(1, 7)) : undefined;

async function send(socket: LanSocket, data: number[], isOver: () => boolean): Promise<void> {
  const began = performance.now();
  let sent = 0;
  for (let time = 0; time < sendFor && !isOver(); time = performance.now() - began) {
    const isGuide = time % (guideFor + dataFor) < guideFor;
    if (isGuide) sent = 0;
    const lengths = isGuide ? guideBurst : guideBurst.map(() => data[sent++ % data.length]!);
    // A full send buffer, or an iPhone's open question about the local network: all is repeated anyway.
    await socket
      .burst(everybody, modulePort, lengths, gap)
      .catch(() => (isOver() ? undefined : pause(burstLength * gap)));
  }
}

let stop: (() => void) | undefined;
/** The run before holds the port until its last burst has returned. */
let portIsFree: Promise<unknown> = Promise.resolve();

export const Smartconfig = {
  getConnectedInfo: async () => ({ is5G: (await wifi.current()).band === '5' }),

  /** Gives the module's MAC as twelve lower-case hex digits. */
  startEspTouch(ssid: string, bssid: string, password: string): Promise<string> {
    stop?.();
    return new Promise((resolve, reject) => {
      let isOver = false;
      let ended!: () => void;
      const over = new Promise<void>(done => (ended = done));
      const end = (outcome: string | Error) => {
        isOver = true;
        stopLimit();
        ended();
        if (typeof outcome === 'string') resolve(outcome);
        else reject(outcome);
      };
      const stopLimit = limit(listenFor, () => end(new Error('no module answered')));
      stop = () => end(new Error('stopped'));

      async function run() {
        const address = await lan.address();
        if (!address) throw new Error('no local address');
        const { total, lengths } = touchLengths({ ssid, bssid, password, address });
        if (isOver) return;
        const heard = (answer: Uint8Array) => {
          const mac = macIn(answer, total);
          if (mac) end(mac);
        };
        const socket = await lan.open(null, answerPort, heard, () => end(new Error('the socket was lost')));
        try {
          await send(socket, lengths, () => isOver);
          await over;
        } finally {
          socket.close();
        }
      }
      portIsFree = portIsFree.then(run).catch((error: unknown) => end(new Error(String(error))));
    });
  },

  stopEspTouch: (): void => stop?.(),
};
