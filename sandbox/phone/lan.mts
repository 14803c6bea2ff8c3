/** The phone's place on the local network: its sockets, and the devices that answer them with datagrams. */
import { settings } from '../../src/shell/settings.ts';
import type { Build } from './firmware.mts';
import { powerSupply } from './powerSupply.mts';
import type { Answers, Tell } from './wire.mts';

export interface LanDevice {
  /** Where it says that it is. */
  ip: string;
  port: number;
  /** The MAC that it reports as its own. */
  mac: string;
  /** Where its datagrams come from, when that is another address. */
  from?: string;
  /** What it says whenever it speaks; without it the device is a power supply of the second generation. */
  text?: string;
}

interface Phone {
  log(entry: object): void;
  state: { ssid: string | null; lan: { address: string; devices: LanDevice[] } };
}

/** A device goes on reporting to a phone that has been silent for so long. */
const PATIENCE = 15_000;
const speakUp = Buffer.from('{"method":"AutoRsp","param":1}');
const repeats =
  (text: string): Build =>
  say => ({ hear: () => say(Buffer.from(text)), beat: () => say(Buffer.from(text)) });

export function playLan({ log, state }: Phone) {
  const sockets = new Map<number, { port: number; tell: Tell }>();
  let opened = 0;
  let devices: ReturnType<typeof start>[] = [];

  function start({ ip, port, mac, from = ip, text }: LanDevice) {
    /** The phone's ports that have called, and when they did so last. */
    const callers = new Map<number, number>();
    const inside = (text === undefined ? powerSupply(mac) : repeats(text))(bytes => {
      const value = bytes.toString('base64');
      setTimeout(() => {
        for (const [socket, { port: to, tell }] of sockets)
          if (Date.now() - (callers.get(to) ?? 0) < PATIENCE) tell('lan.datagram', { socket, host: from, port, value });
      }, 20).unref();
    });
    return {
      inside,
      hears: (host: string, to: number) => to === port && (host === ip || host === from),
      hear(caller: number, bytes: Buffer) {
        callers.set(caller, Date.now());
        inside.hear(bytes.toString('hex') === settings.udpHandshake ? speakUp : bytes);
      },
    };
  }

  function open(tell: Tell) {
    const own = (socket: number) => {
      const found = sockets.get(socket);
      if (found?.tell !== tell) throw new Error('The socket is closed');
      return found;
    };
    const calls: Answers<'lan'> = {
      'lan.open': ({ port }) => {
        const taken = new Set([...sockets.values()].map(socket => socket.port));
        if (taken.has(port)) throw new Error(`Port ${port} is in use`);
        while (!port || taken.has(port)) port = 49_152 + Math.floor(Math.random() * 800);
        sockets.set(++opened, { port, tell });
        return { socket: opened, port };
      },
      'lan.send': ({ socket, host, port, value }) => {
        const caller = own(socket).port;
        if (state.ssid === null) throw new Error('The network cannot be reached');
        const bytes = Buffer.from(value, 'base64');
        log({ kind: 'datagram', to: `${host}:${port}`, hex: bytes.toString('hex') });
        for (const device of devices) if (device.hears(host, port)) device.hear(caller, bytes);
        return null;
      },
      'lan.close': ({ socket }) => {
        own(socket);
        sockets.delete(socket);
        return null;
      },
      'lan.address': () => (state.ssid === null ? null : state.lan.address),
    };
    return {
      calls,
      close() {
        for (const [number, socket] of sockets) if (socket.tell === tell) sockets.delete(number);
      },
    };
  }

  return {
    open,
    /** The devices that are on now; those that were, start afresh. */
    place: () => (devices = state.lan.devices.map(start)),
    beat: () => devices.forEach(({ inside }) => inside.beat?.()),
  };
}
