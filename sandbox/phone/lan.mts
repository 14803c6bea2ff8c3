/**
 * The local network of the simulated phone: the app's UDP sockets, and the devices that exchange datagrams with them.
 */
import { setTimeout as wait } from 'node:timers/promises';

import { settings } from '../../src/shell/settings.ts';
import { REPORTING_TIMEOUT } from '../devices/device.mts';
import { parseMessage } from '../devices/parts/parseMessage.mts';
import type { CallHandlers, PhoneContext, SendEvent } from './types.mts';
import type { WifiState } from './wifi.mts';

export interface LanDevice {
  /** The MAC address of the device. */
  mac: string;
  /**
   * The IP address as the device reports it to the app over the broker. Some devices write "10:0:0:51" instead of
   * "10.0.0.51".
   */
  ip: string;
  port: number;
  /** The source address of the device's datagrams, if it differs from `ip`. */
  from?: string;
  /** Replaces the text of every datagram from the device, for example with an unreadable text. */
  text?: string;
}

export function simulateLan(
  { log, devices }: PhoneContext,
  state: WifiState & { lan: { address: string; devices: LanDevice[] } },
) {
  /** After the phone has left the network of a socket (`isCutOff`), the socket can receive, but no longer send. */
  const sockets = new Map<number, { port: number; sendEvent: SendEvent; isCutOff?: boolean }>();
  let socketCount = 0;
  state.lan.devices = devices.flatMap(({ mac, lan }) => (lan ? [{ mac, ip: lan.IP, port: lan.PORT }] : []));
  let connectedDevices = state.lan.devices.map(connectDevice);

  function connectDevice({ mac, ip, port, from, text }: LanDevice) {
    const device = devices.find(candidate => candidate.mac === mac);
    if (!device) throw new Error(`There is no device ${mac}`);
    const address = ip.replaceAll(':', '.');
    const host = from ?? address;
    /**
     * When the device last received a datagram from each port of the phone, in epoch milliseconds. The device only
     * sends reports to a port if it has recently received a datagram from this port.
     */
    const lastContactTimes = new Map<number, number>();

    /** Sends the report to each socket of the phone from which the device has recently received a datagram. */
    const sendReport = (report: string) => {
      if (state.ssid === null) return;
      const value = Buffer.from(text ?? report).toString('base64');
      for (const [socket, { port: phonePort, sendEvent }] of sockets) {
        const timeSinceContact = Date.now() - (lastContactTimes.get(phonePort) ?? 0);
        if (timeSinceContact < REPORTING_TIMEOUT) sendEvent('lan.datagram', { socket, host, port, value });
      }
    };
    device.reportListeners.add(sendReport);
    device.transportSenders.lan = sendReport;
    device.lan = { IP: ip, PORT: port };

    return {
      isListeningAt: (targetHost: string, targetPort: number) =>
        targetPort === port && (targetHost === address || targetHost === from),
      receive(phonePort: number, bytes: Buffer) {
        lastContactTimes.set(phonePort, Date.now());
        if (bytes.toString('hex') === settings.udpHandshake) {
          device.onLanHandshake();
          return;
        }
        const receivedText = bytes.toString();
        const isHandled = device.receive(`APPWT${mac}`, receivedText, 'lan');
        // The app keeps the connection alive with this message. Some devices have no handler for it.
        if (!isHandled && parseMessage(receivedText)?.['method'] === 'AutoRsp') device.onLanHandshake();
      },
      disconnect() {
        device.reportListeners.delete(sendReport);
        device.stopRepeatingReports('lan');
        delete device.transportSenders.lan;
        delete device.lan;
      },
    };
  }

  /**
   * Functions that run for each datagram of a burst. New modules use them to receive Wi-Fi credentials. The functions
   * only get the destination and the length of a datagram, because a new module can't read datagrams before it is
   * connected to the network.
   */
  const datagramObservers = new Set<(to: string, length: number) => void>();

  function connectTab(sendEvent: SendEvent) {
    /** Returns the tab's open socket with this number. Throws an error if there is none. */
    const requireSocket = (socket: number) => {
      const openSocket = sockets.get(socket);
      if (openSocket?.sendEvent !== sendEvent) throw new Error('The socket is closed');
      return openSocket;
    };
    /** Returns the open socket with this number. Throws an error if the phone can't reach the network. */
    const requireReachableSocket = (socket: number) => {
      const openSocket = requireSocket(socket);
      const isReachable = state.ssid !== null && state.wifi.localNetwork && !openSocket.isCutOff;
      if (!isReachable) throw new Error('The network cannot be reached');
      return openSocket;
    };
    const handlers: CallHandlers<'lan'> = {
      'lan.open': ({ port }) => {
        const usedPorts = new Set([...sockets.values()].map(socket => socket.port));
        if (usedPorts.has(port)) throw new Error(`Port ${port} is in use`);
        // Port 0 stands for any free port.
        let boundPort = port;
        while (!boundPort || usedPorts.has(boundPort)) boundPort = 49_152 + Math.floor(Math.random() * 800);
        socketCount++;
        sockets.set(socketCount, { port: boundPort, sendEvent });
        return { socket: socketCount, port: boundPort };
      },
      'lan.send': ({ socket, host, port, value }) => {
        const caller = requireReachableSocket(socket).port;
        const bytes = Buffer.from(value, 'base64');
        log({ kind: 'datagram', to: `${host}:${port}`, hex: bytes.toString('hex') });
        for (const device of connectedDevices) if (device.isListeningAt(host, port)) device.receive(caller, bytes);
        return null;
      },
      'lan.burst': async ({ socket, host, port, lengths, gapMs }) => {
        requireReachableSocket(socket);
        const to = `${host}:${port}`;
        log({ kind: 'burst', to, lengths, gapMs });
        await wait(lengths.length * gapMs, null, { ref: false });
        // The app may have closed the socket in the meantime.
        requireSocket(socket);
        for (const length of lengths) for (const observe of datagramObservers) observe(to, length);
        return null;
      },
      'lan.close': ({ socket }) => {
        requireSocket(socket);
        sockets.delete(socket);
        return null;
      },
      'lan.address': () => (state.ssid === null ? null : state.lan.address),
    };
    return {
      handlers,
      close() {
        for (const [number, socket] of sockets) if (socket.sendEvent === sendEvent) sockets.delete(number);
      },
    };
  }

  return {
    connectTab,
    datagramObservers,
    getOpenPorts: () => [...sockets.values()].map(({ port }) => port),
    /** Call this after the user has chosen a network, even if it is the same one. */
    onNetworkChosenByUser() {
      for (const socket of sockets.values()) socket.isCutOff = true;
    },
    /** Delivers a datagram from `host` to the app's socket on port `targetPort`. */
    deliverDatagram(targetPort: number, host: string, bytes: Buffer) {
      const value = bytes.toString('base64');
      for (const [socket, { port, sendEvent }] of sockets)
        if (port === targetPort) sendEvent('lan.datagram', { socket, host, port, value });
    },
    /** Connects the devices in `state.lan.devices` to the local network, and disconnects all others. */
    updateDevices() {
      for (const device of connectedDevices) device.disconnect();
      // `connectDevice` throws if a MAC address is unknown. The next update must not disconnect the same devices again.
      connectedDevices = [];
      connectedDevices = state.lan.devices.map(connectDevice);
    },
  };
}
