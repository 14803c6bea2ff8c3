/** The phone's place on the local network: its sockets, and the devices that answer them with datagrams. */
import { setTimeout as wait } from 'node:timers/promises';

import { settings } from '../../src/shell/settings.ts';
import { PATIENCE } from '../devices/device.mts';
import { read } from '../devices/parts/reader.mts';
import type { Answers, Surface, Tell } from './types.mts';

export interface LanDevice {
  /** The device of the account that is to be reached here. It says so on the broker when it is asked. */
  mac: string;
  /** As the device tells it; some write ":" between the numbers. */
  ip: string;
  port: number;
  /** Where its datagrams come from, when that is another address. */
  from?: string;
  /** What it says instead of its own reports, such as another device's or something that nobody can read. */
  text?: string;
}

export function playLan(
  { log, devices }: Surface,
  state: { ssid: string | null; lan: { address: string; devices: LanDevice[] } },
) {
  const sockets = new Map<number, { port: number; tell: Tell }>();
  let opened = 0;
  state.lan.devices = devices.flatMap(({ mac, lan }) => (lan ? [{ mac, ip: lan.IP, port: lan.PORT }] : []));
  let present = state.lan.devices.map(start);

  function start({ mac, ip, port, from, text }: LanDevice) {
    const device = devices.find(one => one.mac === mac);
    if (!device) throw new Error(`There is no device ${mac}`);
    const address = ip.replaceAll(':', '.');
    const host = from ?? address;
    /** The phone's ports that have called, and when they did so last. */
    const callers = new Map<number, number>();

    const say = (report: string) => {
      if (state.ssid === null) return;
      const value = Buffer.from(text ?? report).toString('base64');
      for (const [socket, { port: caller, tell }] of sockets)
        if (Date.now() - (callers.get(caller) ?? 0) < PATIENCE) tell('lan.datagram', { socket, host, port, value });
    };
    device.near.add(say);
    device.direct.lan = say;
    device.lan = { IP: ip, PORT: port };

    return {
      listens: (at: string, to: number) => to === port && (at === address || at === from),
      hear(caller: number, bytes: Buffer) {
        callers.set(caller, Date.now());
        const heard = bytes.toString();
        if (bytes.toString('hex') === settings.udpHandshake) device.greet();
        else if (!device.hear(`APPWT${mac}`, heard, 'lan') && read(heard)?.['method'] === 'AutoRsp') device.greet();
      },
      leave() {
        device.near.delete(say);
        device.forget('lan');
        delete device.direct.lan;
        delete device.lan;
      },
    };
  }

  /** Those who are on no network yet, and can only tell how long each datagram in the air is. */
  const overhearing = new Set<(to: string, length: number) => void>();

  function open(tell: Tell) {
    const own = (socket: number) => {
      const found = sockets.get(socket);
      if (found?.tell !== tell) throw new Error('The socket is closed');
      return found;
    };
    const answers: Answers<'lan'> = {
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
        for (const device of present) if (device.listens(host, port)) device.hear(caller, bytes);
        return null;
      },
      'lan.burst': async ({ socket, host, port, lengths, gapMs }) => {
        own(socket);
        if (state.ssid === null) throw new Error('The network cannot be reached');
        const to = `${host}:${port}`;
        log({ kind: 'burst', to, lengths, gapMs });
        await wait(lengths.length * gapMs, null, { ref: false });
        own(socket);
        for (const length of lengths) for (const overhear of overhearing) overhear(to, length);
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
      answers,
      close() {
        for (const [number, socket] of sockets) if (socket.tell === tell) sockets.delete(number);
      },
    };
  }

  return {
    open,
    overhearing,
    ports: () => [...sockets.values()].map(({ port }) => port),
    /** A datagram that nobody asked for reaches the phone's socket on this port. */
    deliver(to: number, host: string, bytes: Buffer) {
      for (const [socket, { port, tell }] of sockets)
        if (port === to) tell('lan.datagram', { socket, host, port: to, value: bytes.toString('base64') });
    },
    /** Puts those on the network that the state names, and takes all others off. */
    place() {
      for (const device of present) device.leave();
      present = [];
      present = state.lan.devices.map(start);
    },
  };
}
