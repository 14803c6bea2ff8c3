/**
 * The direct way to a device on the same network. Both sides learn each other's address through the broker; datagrams then
 * open the way and keep it open. The app has one socket, and the screen that started its link last has it.
 */
import { outOfSight } from '../../platform/away';
import { lan, type LanSocket } from '../../platform/network/lan';
import { DateUtils } from '../dates';
import { addListener, type Subscription } from '../events';
import { globals } from '../globals';
import { every, later, stopwatch } from '../../platform/waiting';
import { ifThisIsLost } from './early';
import { mqttClient, mqttInit } from './mqtt';
import { readReport, type Report } from './report';
import { settings } from '../settings';

/** A device's address on the bus behind a master unit; null when it has none. */
type Address = number | null;

/** Texts that ask a device for its address, and texts that keep the way open: exact to the byte. */
const finds = {
  compact: (mac: string) => `{method:"find",mac:"${mac}",commandContent:""}`,
  spaced: (mac: string) => `{method: "find", mac: "${mac}", commandContent: ""}`,
  quoted: (mac: string) => `{"method":"find", "mac": "${mac}", commandContent: ""}`,
  bare: (mac: string) => `{method: "find", mac: "${mac}"}`,
  bus: (mac: string, add: Address) => `{"method":"find", mac:"${mac}","add":${add}}`,
};
const plainAutoRsp = () => '{"method":"AutoRsp","param":1}';
const busAutoRsp = (add: Address) => `{"method":"AutoRsp","param":1,"add":${add},"time":${DateUtils.getTimeStamp()}}`;

interface Family {
  find: (mac: string, add: Address) => string;
  /** Of the subscription to "returnport". */
  qos: 0 | 1;
  /** Opens the way and keeps it open; without it the fixed handshake does. */
  autoRsp?: (add: Address) => string;
  /** A new sender is answered with the same text; without it with the handshake. */
  answersAlike?: true;
  /** The way is opened once for each device address instead of once for each screen. */
  perAddress?: true;
  /** The announcement ends with the bus address: the screen's own, or this one. */
  add?: 'own' | 255;
  /** Which datagrams from a new address draw the commands there: any, readable ones, the device's own, its status. */
  follows: 'any' | 'readable' | 'own' | 'status';
  /** The device names itself in each datagram. */
  named?: true;
  /** The method of its status; other methods are left to the guests. */
  status?: string;
  /** The socket is kept while it is open, and given up once Bluetooth is in use. */
  yields?: true;
  /** Iphones choose the port. */
  freePort?: true;
}

const handshaken = { qos: 0, follows: 'any', named: true } as const;
const families = {
  thermostat: { ...handshaken, find: finds.compact },
  /** The second base screen, heat and cool, programs. */
  thermostatVariant: { ...handshaken, find: finds.compact, freePort: true },
  modeThermostat: { ...handshaken, find: finds.spaced, freePort: true },
  heatingPad: { ...handshaken, find: finds.spaced },
  zdlk8: { ...handshaken, find: finds.compact, autoRsp: plainAutoRsp, answersAlike: true },
  motor: { ...handshaken, find: finds.quoted },
  acMeter: { ...handshaken, find: finds.quoted },
  classicPower: { find: finds.bare, qos: 1, perAddress: true, follows: 'readable', named: true },
  power: {
    find: finds.bus,
    qos: 1,
    autoRsp: busAutoRsp,
    perAddress: true,
    add: 'own',
    follows: 'status',
    named: true,
    status: 'pw_return',
  },
  group: {
    find: finds.bus,
    qos: 1,
    autoRsp: busAutoRsp,
    perAddress: true,
    add: 255,
    follows: 'own',
    status: 'devlist',
    yields: true,
  },
  pwm: {
    find: finds.spaced,
    qos: 0,
    autoRsp: busAutoRsp,
    perAddress: true,
    add: 255,
    follows: 'own',
    yields: true,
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
  reported: (status: Report) => void;
  /** Screens that send commands over the link as well. */
  transport?: { readonly connType: ConnType; changeConnType: (to: ConnType) => void };
}

const beat = 5000;
/** A link that has been silent for three keep-alives is no longer believed. */
export const believedFor = 3 * beat;
/** In ms after a return: within that an iPhone hands over what came for the app while it was away. */
const handsOverWithin = 500;
const ipv4 = /^\d{1,3}(\.\d{1,3}){3}$/;
const handshake = Uint8Array.from(settings.udpHandshake.match(/../g) ?? [], (pair: string) => parseInt(pair, 16));

/** The app's one socket and who has it; without a socket while it is being opened. */
let held: { by: LanLink; socket?: LanSocket; address?: string } | undefined;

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
  private readonly guests = new Set<(report: Report) => void>();
  /** The system has taken the socket; each keep-alive tries for a new one. */
  private isLost = false;
  private stopBeating: (() => void) | undefined;
  private stopBelieving: (() => void) | undefined;
  /** In ms since the device was heard. */
  private silence = () => 0;
  private sinceDoubt = () => Infinity;
  private doubts: Subscription | undefined;

  constructor(
    family: LanFamily,
    private readonly screen: LanScreen,
  ) {
    this.family = families[family];
  }

  /** The link that has the app's socket. */
  static get holder(): LanLink | undefined {
    return held?.by;
  }

  private get add(): Address {
    return this.family.add === 255 ? 255 : (this.screen.addr?.() ?? null);
  }

  /** For "findport" and the MAC. */
  findText(): string {
    return this.family.find(this.screen.macAddress, this.add);
  }

  /** For the subscription to "returnport" and the MAC. */
  get returnPortQos(): 0 | 1 {
    return this.family.qos;
  }

  get udpSocketBound(): boolean {
    return held?.by === this;
  }

  private get socket(): LanSocket | undefined {
    return this.udpSocketBound ? held?.socket : undefined;
  }

  /** Goes on from the link of the screen beneath. One that is in use has heard nothing yet: its silence counts from now. */
  startFrom({ remoteIP = '', remotePort = 0, realIp = '' }: Partial<LanEndpoint>, inUse: boolean): void {
    Object.assign(this, { remoteIP, remotePort, realIp });
    if (inUse) this.believe();
  }

  /** Starts the link and its keep-alive. */
  open(): void {
    void this.udpOnMessage();
    this.stopBeating?.();
    this.stopBeating = every(beat, () => this.keepAlive());
    this.doubts ??= addListener('lineInDoubt', () => void this.doubt());
  }

  /** The device may have been silent for long, and the phone may have another address. */
  private async doubt(): Promise<void> {
    this.sinceDoubt = stopwatch();
    if (this.silence() > believedFor) this.unheard();
    const before = held;
    if (this.socket && (await lan.address().catch(() => null)) !== before?.address && held === before) this.lose();
    this.keepAlive();
  }

  /** Takes the socket, binds it, listens and announces the address. Also how a screen takes the link back from a child. */
  async udpOnMessage(): Promise<void> {
    if (this.family.yields && this.udpSocketBound) return;
    held?.by.giveUpSocket();
    const mine: typeof held = { by: this };
    held = mine;
    try {
      const address = await lan.address();
      if (!address || held !== mine) return;
      const port = this.family.freePort && lan.choosesPort ? 0 : 50001 + Math.floor(Math.random() * 9999);
      const socket = await lan.open(
        address,
        port,
        (bytes, sender) => held === mine && this.heard(bytes, sender),
        () => held === mine && this.lose(),
      );
      if (held !== mine) return socket.close();
      Object.assign(mine, { socket, address });
      this.isLost = false;
      this.greet();
      this.senRealPort(address.split('.').map(Number), socket.port);
    } catch (error) {
      console.warn('no LAN link', error);
    } finally {
      if (held === mine && !mine.socket) held = undefined;
    }
  }

  senRealPort(octets: readonly number[], port: number): void {
    const add = this.family.add ? `,"add":${this.add}` : '';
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
    this.greet();
  }

  /** The first datagram, to the address just announced. */
  private greet(): void {
    if (!this.remoteIP || !this.socket) return;
    const { dianYuanSocketIPList } = globals;
    if (this.family.perAddress ? dianYuanSocketIPList.includes(this.remoteIP) : this.woShouWanCheng) return;
    if (this.family.perAddress) dianYuanSocketIPList.push(this.remoteIP);
    this.woShouWanCheng = true;
    void this.transmit(this.keepAliveBytes(), this.remoteIP);
  }

  private keepAliveBytes(): Uint8Array {
    return this.family.autoRsp ? new TextEncoder().encode(this.family.autoRsp(this.add)) : handshake;
  }

  private keepAlive(): void {
    if (this.isLost && !held) void this.udpOnMessage();
    this.sendXinTiao();
    if (!this.family.yields || this.screen.transport?.connType !== 2) return;
    this.giveUpSocket();
    this.stopBeating?.();
  }

  sendXinTiao(): void {
    if (this.family.yields && this.screen.transport?.connType === 2) return;
    void this.transmit(this.keepAliveBytes());
  }

  /** One command, one datagram. Sends nothing until the device's address is known. */
  sendUdpMessage(text: string): void {
    const takeBack = ifThisIsLost();
    void this.transmit(new TextEncoder().encode(text)).then(left => left || takeBack?.());
  }

  /** Tells whether it left. */
  private async transmit(bytes: Uint8Array, to = this.realIp || this.remoteIP): Promise<boolean> {
    if (!this.remoteIP || !this.socket) return false;
    try {
      await this.socket.send(to, this.remotePort, bytes);
      return true;
    } catch (error) {
      console.warn('datagram not sent', error);
      if (this.socket) this.unheard();
      return false;
    }
  }

  private heard(bytes: Uint8Array, sender: string): void {
    const { follows, named, status } = this.family;
    if (follows === 'any') this.follow(sender);
    const report = readReport(bytes, sender);
    if (!report) return this.screen.transport?.changeConnType(1);
    if (follows === 'readable') this.follow(sender);
    const { MAC, method } = report;
    const dropped = () => console.warn(`dropped a datagram of another device from ${sender}`);
    if (MAC !== undefined && MAC !== this.screen.macAddress) return dropped();
    for (const guest of this.guests) this.tell(guest, report);
    if (follows === 'own') this.follow(sender);
    if (status && method !== status) return;
    if (named && MAC === undefined) return dropped();
    if (follows === 'status') this.follow(sender);
    // Where a stranger had drawn the sends away, the device's own word brings them back.
    if (sender === this.remoteIP) this.realIp = '';
    if (!this.mayBeOld) this.believe();
    if (!this.tell(own => this.screen.reported(own), report)) this.screen.transport?.changeConnType(1);
  }

  /** What was said while the phone was away proves no way: the device may have another address since. */
  private get mayBeOld(): boolean {
    return outOfSight.now || this.sinceDoubt() < handsOverWithin;
  }

  private tell(listener: (report: Report) => void, report: Report): boolean {
    try {
      listener(report);
      return true;
    } catch (error) {
      console.error('datagram', error);
      return false;
    }
  }

  /** Sends from now on go where the datagrams come from. */
  private follow(sender: string): void {
    if (sender === this.remoteIP) return;
    this.realIp = sender;
    void this.transmit(this.family.answersAlike ? this.keepAliveBytes() : handshake, sender);
  }

  private believe(): void {
    this.udpIsConnect = true;
    this.stopBelieving?.();
    this.stopBelieving = later(believedFor, () => this.unheard());
    this.silence = stopwatch();
    // Until the device's port is known, no command could take this way.
    if (this.remoteIP) this.screen.transport?.changeConnType(3);
  }

  private unheard(): void {
    this.stopBelieving?.();
    this.udpIsConnect = false;
    if (this.screen.transport?.connType === 3) this.screen.transport.changeConnType(1);
  }

  private lose(): void {
    this.giveUpSocket();
    this.isLost = true;
  }

  private giveUpSocket(): void {
    if (!this.udpSocketBound) return;
    held?.socket?.close();
    held = undefined;
    this.unheard();
  }

  /** A page above hears the device's datagrams too, whatever their method. It closes nothing. */
  listen(listener: (report: Report) => void): Subscription {
    this.guests.add(listener);
    return { remove: () => void this.guests.delete(listener) };
  }

  /** Route parameters for a page above. */
  handOver() {
    const { remoteIP, remotePort, realIp, udpIsConnect, screen } = this;
    const connType = screen.transport?.connType ?? 1;
    return { connType, remoteIP, remotePort, realIp, realPort: 0, udpIsConnect, socket: connType === 3 ? this : null };
  }

  /** Ends with its screen. Another screen's socket stays open. */
  close(): void {
    this.doubts?.remove();
    this.doubts = undefined;
    this.stopBeating?.();
    this.giveUpSocket();
    if (this.family.perAddress) globals.dianYuanSocketIPList.length = 0;
  }
}
