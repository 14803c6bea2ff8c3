/**
 * The direct way to a device on the same network. Both sides learn each other's address through the broker; datagrams then
 * open the way and keep it open. The app has one socket, and the screen that started its link last has it.
 */
import { appInBackground } from '../../platform/appState';
import { lan, type LanSocket } from '../../platform/network/lan';
import { DateUtils } from '../dates';
import { addListener, type Subscription } from '../events';
import { globals } from '../globals';
import { runEvery, runAfter, stopwatch } from '../../platform/timers';
import { currentRollback } from './optimistic';
import { mqttClient, mqttInit } from './mqtt';
import { readReport, type Report } from './report';
import { settings } from '../settings';

/** A device's address on the bus behind a master unit; null when it has none. */
type Address = number | null;

/** Texts that ask a device for its address, and texts that keep the way open: exact to the byte. */
const findTexts = {
  compact: (mac: string) => `{method:"find",mac:"${mac}",commandContent:""}`,
  spaced: (mac: string) => `{method: "find", mac: "${mac}", commandContent: ""}`,
  quoted: (mac: string) => `{"method":"find", "mac": "${mac}", commandContent: ""}`,
  bare: (mac: string) => `{method: "find", mac: "${mac}"}`,
  bus: (mac: string, add: Address) => `{"method":"find", mac:"${mac}","add":${add}}`,
};
const plainAutoRsp = () => '{"method":"AutoRsp","param":1}';
const busAutoRsp = (add: Address) => `{"method":"AutoRsp","param":1,"add":${add},"time":${DateUtils.getTimeStamp()}}`;

interface Family {
  findText: (mac: string, add: Address) => string;
  /** Of the subscription to "returnport". */
  returnPortQos: 0 | 1;
  /** Opens the way and keeps it open; without it the fixed handshake does. */
  autoRsp?: (add: Address) => string;
  /** A new sender is answered with the same text; without it with the handshake. */
  answersWithAutoRsp?: true;
  /** The way is opened once for each device address instead of once for each screen. */
  greetsOncePerAddress?: true;
  /** The announcement ends with the bus address: the screen's own, or this one. */
  announcedAddress?: 'own' | 255;
  /** Which datagrams from a new address draw the commands there: any, readable ones, the device's own, its status. */
  followsSenderOf: 'any' | 'readable' | 'own' | 'status';
  /** The device names itself in each datagram. */
  includesMac?: true;
  /** The method of its status; other methods are left to the guests. */
  statusMethod?: string;
  /** The socket is kept while it is open, and given up once Bluetooth is in use. */
  releasesSocket?: true;
  /** Iphones choose the port. */
  iosChoosesPort?: true;
}

const handshakeDefaults = { returnPortQos: 0, followsSenderOf: 'any', includesMac: true } as const;
const families = {
  thermostat: { ...handshakeDefaults, findText: findTexts.compact },
  /** The second base screen, heat and cool, programs. */
  thermostatVariant: { ...handshakeDefaults, findText: findTexts.compact, iosChoosesPort: true },
  modeThermostat: { ...handshakeDefaults, findText: findTexts.spaced, iosChoosesPort: true },
  heatingPad: { ...handshakeDefaults, findText: findTexts.spaced },
  zdlk8: { ...handshakeDefaults, findText: findTexts.compact, autoRsp: plainAutoRsp, answersWithAutoRsp: true },
  motor: { ...handshakeDefaults, findText: findTexts.quoted },
  acMeter: { ...handshakeDefaults, findText: findTexts.quoted },
  classicPower: {
    findText: findTexts.bare,
    returnPortQos: 1,
    greetsOncePerAddress: true,
    followsSenderOf: 'readable',
    includesMac: true,
  },
  power: {
    findText: findTexts.bus,
    returnPortQos: 1,
    autoRsp: busAutoRsp,
    greetsOncePerAddress: true,
    announcedAddress: 'own',
    followsSenderOf: 'status',
    includesMac: true,
    statusMethod: 'pw_return',
  },
  group: {
    findText: findTexts.bus,
    returnPortQos: 1,
    autoRsp: busAutoRsp,
    greetsOncePerAddress: true,
    announcedAddress: 255,
    followsSenderOf: 'own',
    statusMethod: 'devlist',
    releasesSocket: true,
  },
  pwm: {
    findText: findTexts.spaced,
    returnPortQos: 0,
    autoRsp: busAutoRsp,
    greetsOncePerAddress: true,
    announcedAddress: 255,
    followsSenderOf: 'own',
    releasesSocket: true,
  },
} satisfies Record<string, Family>;
export type LanFamily = keyof typeof families;

/** The way that commands take: 1 the broker, 2 Bluetooth, 3 the local network. */
export type ConnType = 1 | 2 | 3;

export type LanEndpoint = Pick<LanLink, 'remoteIP' | 'remotePort' | 'realIp' | 'udpIsConnect'>;

/** What the link needs of the screen that owns it. */
export interface LanScreen {
  macAddress: string;
  /** Second-generation power supplies only, whose page may change it. */
  addr?: () => Address;
  /** The screen's set-up on the broker; runs again when the broker was down as the link started. */
  connectQjMqtt: () => void;
  /** The device's status, as it came in a datagram. */
  onStatus: (status: Report) => void;
  /** Screens that send commands over the link as well. */
  transport?: { readonly connType: ConnType; changeConnType: (to: ConnType) => void };
}

const keepAliveInterval = 5000;
/** A link that has been silent for three keep-alives is no longer believed. */
export const onlineTimeout = 3 * keepAliveInterval;
/** In ms after a return: within that an iPhone hands over what came for the app while it was away. */
const backlogTime = 500;
const ipv4 = /^\d{1,3}(\.\d{1,3}){3}$/;
const handshake = Uint8Array.from(settings.udpHandshake.match(/../g) ?? [], (pair: string) => parseInt(pair, 16));

/** The app's one socket and who has it; without a socket while it is being opened. */
let socketHolder: { link: LanLink; socket?: LanSocket; address?: string } | undefined;

export class LanLink {
  /** Where the device says it is. */
  remoteIP = '';
  remotePort = 0;
  /** Where its datagrams come from, when that is another address. */
  realIp = '';
  /** The first datagram of this screen has gone out. */
  woShouWanCheng = false;
  /** The device is being heard. */
  udpIsConnect = false;

  private readonly family: Family;
  private readonly subpageListeners = new Set<(report: Report) => void>();
  /** The system has taken the socket; each keep-alive tries for a new one. */
  private hasLostSocket = false;
  private stopKeepAlive: (() => void) | undefined;
  private cancelOnlineTimeout: (() => void) | undefined;
  /** In ms since the device was heard. */
  private timeSinceReport = () => 0;
  private timeSinceCheck = () => Infinity;
  private checkSubscription: Subscription | undefined;

  constructor(
    family: LanFamily,
    private readonly screen: LanScreen,
  ) {
    this.family = families[family];
  }

  /** The link that has the app's socket. */
  static get holder(): LanLink | undefined {
    return socketHolder?.link;
  }

  private get busAddress(): Address {
    return this.family.announcedAddress === 255 ? 255 : (this.screen.addr?.() ?? null);
  }

  /** For "findport" and the MAC. */
  findText(): string {
    return this.family.findText(this.screen.macAddress, this.busAddress);
  }

  /** For the subscription to "returnport" and the MAC. */
  get returnPortQos(): 0 | 1 {
    return this.family.returnPortQos;
  }

  get udpSocketBound(): boolean {
    return socketHolder?.link === this;
  }

  private get socket(): LanSocket | undefined {
    return this.udpSocketBound ? socketHolder?.socket : undefined;
  }

  /** Goes on from the link of the screen beneath. One that is in use has heard nothing yet: its silence counts from now. */
  startFrom({ remoteIP = '', remotePort = 0, realIp = '' }: Partial<LanEndpoint>, inUse: boolean): void {
    Object.assign(this, { remoteIP, remotePort, realIp });
    if (inUse) this.markOnline();
  }

  /** Starts the link and its keep-alive. */
  open(): void {
    void this.udpOnMessage();
    this.stopKeepAlive?.();
    this.stopKeepAlive = runEvery(keepAliveInterval, () => this.keepAlive());
    this.checkSubscription ??= addListener('lineInDoubt', () => void this.checkConnection());
  }

  /** The device may have been silent for long, and the phone may have another address. */
  private async checkConnection(): Promise<void> {
    this.timeSinceCheck = stopwatch();
    if (this.timeSinceReport() > onlineTimeout) this.markOffline();
    const holderBefore = socketHolder;
    if (
      this.socket &&
      (await lan.address().catch(() => null)) !== holderBefore?.address &&
      socketHolder === holderBefore
    )
      this.onSocketLost();
    this.keepAlive();
  }

  /** Takes the socket, binds it, listens and announces the address. Also how a screen takes the link back from a child. */
  async udpOnMessage(): Promise<void> {
    if (this.family.releasesSocket && this.udpSocketBound) return;
    socketHolder?.link.releaseSocket();
    const newHolder: typeof socketHolder = { link: this };
    socketHolder = newHolder;
    try {
      const address = await lan.address();
      if (!address || socketHolder !== newHolder) return;
      const port = this.family.iosChoosesPort && lan.systemChoosesPort ? 0 : 50001 + Math.floor(Math.random() * 9999);
      const socket = await lan.open(
        address,
        port,
        (bytes, sender) => socketHolder === newHolder && this.onDatagram(bytes, sender),
        () => socketHolder === newHolder && this.onSocketLost(),
      );
      if (socketHolder !== newHolder) return socket.close();
      Object.assign(newHolder, { socket, address });
      this.hasLostSocket = false;
      this.sendFirstDatagram();
      this.senRealPort(address.split('.').map(Number), socket.port);
    } catch (error) {
      console.warn('no LAN link', error);
    } finally {
      if (socketHolder === newHolder && !newHolder.socket) socketHolder = undefined;
    }
  }

  senRealPort(octets: readonly number[], port: number): void {
    const add = this.family.announcedAddress ? `,"add":${this.busAddress}` : '';
    const text = `{"IP": [${octets.join(',')}], "PORT": ${port}${add}}`;
    if (mqttClient.isConnected()) return void mqttClient.publish(`appport${this.screen.macAddress}`, text, 1, false);
    mqttInit(() => {
      if (this.socket?.port !== port) return;
      this.senRealPort(octets, port);
      this.screen.connectQjMqtt();
    });
  }

  /** Takes the device's answer on "returnport". */
  returnPort({ IP, PORT }: Report): void {
    // Some devices write ":" between the numbers.
    const address = typeof IP === 'string' ? IP.replaceAll(':', '.') : '';
    const port = typeof PORT === 'object' ? NaN : Number(PORT);
    if (!ipv4.test(address) || !(port > 0 && port < 65536))
      return console.warn(`dropped the address ${JSON.stringify(IP)} ${JSON.stringify(PORT)}`);
    this.remoteIP = address;
    this.remotePort = port;
    this.sendFirstDatagram();
  }

  /** The first datagram, to the address just announced. */
  private sendFirstDatagram(): void {
    if (!this.remoteIP || !this.socket) return;
    const { dianYuanSocketIPList } = globals;
    if (this.family.greetsOncePerAddress ? dianYuanSocketIPList.includes(this.remoteIP) : this.woShouWanCheng) return;
    if (this.family.greetsOncePerAddress) dianYuanSocketIPList.push(this.remoteIP);
    this.woShouWanCheng = true;
    void this.transmit(this.keepAliveBytes(), this.remoteIP);
  }

  private keepAliveBytes(): Uint8Array {
    return this.family.autoRsp ? new TextEncoder().encode(this.family.autoRsp(this.busAddress)) : handshake;
  }

  private keepAlive(): void {
    if (this.hasLostSocket && !socketHolder) void this.udpOnMessage();
    this.sendXinTiao();
    if (!this.family.releasesSocket || this.screen.transport?.connType !== 2) return;
    this.releaseSocket();
    this.stopKeepAlive?.();
  }

  sendXinTiao(): void {
    if (this.family.releasesSocket && this.screen.transport?.connType === 2) return;
    void this.transmit(this.keepAliveBytes());
  }

  /** One command, one datagram. Sends nothing until the device's address is known. */
  sendUdpMessage(text: string): void {
    const rollBack = currentRollback();
    void this.transmit(new TextEncoder().encode(text)).then(isSent => isSent || rollBack?.());
  }

  /** Tells whether it left. */
  private async transmit(bytes: Uint8Array, to = this.realIp || this.remoteIP): Promise<boolean> {
    if (!this.remoteIP || !this.socket) return false;
    try {
      await this.socket.send(to, this.remotePort, bytes);
      return true;
    } catch (error) {
      console.warn('datagram not sent', error);
      if (this.socket) this.markOffline();
      return false;
    }
  }

  private onDatagram(bytes: Uint8Array, sender: string): void {
    const { followsSenderOf, includesMac, statusMethod } = this.family;
    if (followsSenderOf === 'any') this.followSender(sender);
    const report = readReport(bytes, sender);
    if (!report) return this.screen.transport?.changeConnType(1);
    if (followsSenderOf === 'readable') this.followSender(sender);
    const { MAC, method } = report;
    const logDropped = () => console.warn(`dropped a datagram of another device from ${sender}`);
    if (MAC !== undefined && MAC !== this.screen.macAddress) return logDropped();
    for (const listener of this.subpageListeners) this.notify(listener, report);
    if (followsSenderOf === 'own') this.followSender(sender);
    if (statusMethod && method !== statusMethod) return;
    if (includesMac && MAC === undefined) return logDropped();
    if (followsSenderOf === 'status') this.followSender(sender);
    // Where a stranger had drawn the sends away, the device's own word brings them back.
    if (sender === this.remoteIP) this.realIp = '';
    if (!this.mayBeOutdated) this.markOnline();
    if (!this.notify(ownReport => this.screen.onStatus(ownReport), report)) this.screen.transport?.changeConnType(1);
  }

  /** What was said while the phone was away proves no way: the device may have another address since. */
  private get mayBeOutdated(): boolean {
    return appInBackground.value || this.timeSinceCheck() < backlogTime;
  }

  private notify(listener: (report: Report) => void, report: Report): boolean {
    try {
      listener(report);
      return true;
    } catch (error) {
      console.error('datagram', error);
      return false;
    }
  }

  /** Sends from now on go where the datagrams come from. */
  private followSender(sender: string): void {
    if (sender === this.remoteIP) return;
    this.realIp = sender;
    void this.transmit(this.family.answersWithAutoRsp ? this.keepAliveBytes() : handshake, sender);
  }

  private markOnline(): void {
    this.udpIsConnect = true;
    this.cancelOnlineTimeout?.();
    this.cancelOnlineTimeout = runAfter(onlineTimeout, () => this.markOffline());
    this.timeSinceReport = stopwatch();
    // Until the device's port is known, no command could take this way.
    if (this.remoteIP) this.screen.transport?.changeConnType(3);
  }

  private markOffline(): void {
    this.cancelOnlineTimeout?.();
    this.udpIsConnect = false;
    if (this.screen.transport?.connType === 3) this.screen.transport.changeConnType(1);
  }

  private onSocketLost(): void {
    this.releaseSocket();
    this.hasLostSocket = true;
  }

  private releaseSocket(): void {
    if (!this.udpSocketBound) return;
    socketHolder?.socket?.close();
    socketHolder = undefined;
    this.markOffline();
  }

  /** A page above hears the device's datagrams too, whatever their method. It closes nothing. */
  listen(listener: (report: Report) => void): Subscription {
    this.subpageListeners.add(listener);
    return { remove: () => void this.subpageListeners.delete(listener) };
  }

  /** Route parameters for a page above. */
  toRouteParams() {
    const { remoteIP, remotePort, realIp, udpIsConnect, screen } = this;
    const connType = screen.transport?.connType ?? 1;
    return { connType, remoteIP, remotePort, realIp, realPort: 0, udpIsConnect, socket: connType === 3 ? this : null };
  }

  /** Ends with its screen. Another screen's socket stays open. */
  close(): void {
    this.checkSubscription?.remove();
    this.checkSubscription = undefined;
    this.stopKeepAlive?.();
    this.releaseSocket();
    if (this.family.greetsOncePerAddress) globals.dianYuanSocketIPList.length = 0;
  }
}
