/**
 * The direct connection to a device on the same local network (LAN). The phone and the device tell each other their
 * addresses through the broker. After that they exchange datagrams, and regular keep-alives maintain the connection.
 *
 * The app has one socket for this. It belongs to the screen that opened its link last.
 */
import { appInBackground } from '../../platform/appState';
import { lan, type LanSocket } from '../../platform/network/lan';
import { parseHex } from '../bytes';
import { DateUtils } from '../dates';
import { addListener, type Subscription } from '../events';
import { globals } from '../globals';
import { runEvery, runAfter, startStopwatch } from '../../platform/timers';
import { getRollbackOfCurrentCommand, rollBackIfLost } from './optimisticUpdates';
import { mqttClient, mqttInit } from './mqtt';
import { parseReport, type Report } from './report';
import { settings } from '../settings';

/** A device's address on the bus behind a master, or `null` if it has none. */
type BusAddress = number | null;

/**
 * The messages that ask a device for its LAN address. Each family of devices expects its own text, exact to the byte.
 */
const findPortQueries = {
  compact: (mac: string) => `{method:"find",mac:"${mac}",commandContent:""}`,
  spaced: (mac: string) => `{method: "find", mac: "${mac}", commandContent: ""}`,
  quoted: (mac: string) => `{"method":"find", "mac": "${mac}", commandContent: ""}`,
  withoutContent: (mac: string) => `{method: "find", mac: "${mac}"}`,
  withBusAddress: (mac: string, add: BusAddress) => `{"method":"find", mac:"${mac}","add":${add}}`,
};
/** Keep-alive messages. Devices expect exactly these bytes. */
const formatAutoRsp = () => '{"method":"AutoRsp","param":1}';
const formatAutoRspWithAddress = (add: BusAddress) =>
  `{"method":"AutoRsp","param":1,"add":${add},"time":${DateUtils.getTimeStamp()}}`;

interface Family {
  formatFindPortQuery: (mac: string, add: BusAddress) => string;
  /** QoS of the subscription to "returnport". */
  returnPortQos: 0 | 1;
  /**
   * Returns the text of the first datagram and of the keep-alives. If this is missing, the app sends a fixed handshake.
   */
  formatKeepAlive?: (add: BusAddress) => string;
  /** If a datagram arrives from a new address, the answer is the keep-alive text instead of the handshake. */
  answersWithKeepAlive?: true;
  /** The first datagram is sent once to each address, and not again by each screen. */
  greetsOncePerAddress?: true;
  /** The message with the phone's address also contains a bus address: that of the screen's device, or always 255. */
  announcedAddress?: 'own' | 255;
  /**
   * A device's datagrams may come from another address than the device has reported. The app then sends its datagrams
   * to the new address after any datagram, after one that can be parsed ("readable"), after one that doesn't contain
   * another device's MAC address ("own"), or only after the device's status.
   */
  followsSenderOf: 'any' | 'readable' | 'own' | 'status';
  /** The device includes its MAC address in each status. A status without a MAC address is ignored. */
  includesMac?: true;
  /** The `method` of a status. Messages with another method are passed only to subpages. */
  statusMethod?: string;
  /**
   * The socket is closed when commands go over Bluetooth. `udpOnMessage` doesn't replace a socket that is already open.
   */
  releasesSocket?: true;
  /** On iPhones, the system chooses the port. */
  iosChoosesPort?: true;
}

const handshakeDefaults = { returnPortQos: 0, followsSenderOf: 'any', includesMac: true } as const;
const families = {
  thermostat: { ...handshakeDefaults, formatFindPortQuery: findPortQueries.compact },
  /** For the screens `SecondThermostat`, `HeatCoolThermostat` and `ProgramThermostat`. */
  thermostatVariant: { ...handshakeDefaults, formatFindPortQuery: findPortQueries.compact, iosChoosesPort: true },
  modeThermostat: { ...handshakeDefaults, formatFindPortQuery: findPortQueries.spaced, iosChoosesPort: true },
  heatingPad: { ...handshakeDefaults, formatFindPortQuery: findPortQueries.spaced },
  /** For ZDLK8 thermostats. */
  zdlk8: {
    ...handshakeDefaults,
    formatFindPortQuery: findPortQueries.compact,
    formatKeepAlive: formatAutoRsp,
    answersWithKeepAlive: true,
  },
  motor: { ...handshakeDefaults, formatFindPortQuery: findPortQueries.quoted },
  acMeter: { ...handshakeDefaults, formatFindPortQuery: findPortQueries.quoted },
  classicPower: {
    formatFindPortQuery: findPortQueries.withoutContent,
    returnPortQos: 1,
    greetsOncePerAddress: true,
    followsSenderOf: 'readable',
    includesMac: true,
  },
  power: {
    formatFindPortQuery: findPortQueries.withBusAddress,
    returnPortQos: 1,
    formatKeepAlive: formatAutoRspWithAddress,
    greetsOncePerAddress: true,
    announcedAddress: 'own',
    followsSenderOf: 'status',
    includesMac: true,
    statusMethod: 'pw_return',
  },
  group: {
    formatFindPortQuery: findPortQueries.withBusAddress,
    returnPortQos: 1,
    formatKeepAlive: formatAutoRspWithAddress,
    greetsOncePerAddress: true,
    announcedAddress: 255,
    followsSenderOf: 'own',
    statusMethod: 'devlist',
    releasesSocket: true,
  },
  pwm: {
    formatFindPortQuery: findPortQueries.spaced,
    returnPortQos: 0,
    formatKeepAlive: formatAutoRspWithAddress,
    greetsOncePerAddress: true,
    announcedAddress: 255,
    followsSenderOf: 'own',
    releasesSocket: true,
  },
} satisfies Record<string, Family>;
export type LanFamily = keyof typeof families;

/** The transports for commands. `connType` contains one of these numbers, also in route parameters. */
export const transports = { broker: 1, bluetooth: 2, lan: 3 } as const;
export type ConnType = (typeof transports)[keyof typeof transports];

export type LanEndpoint = Pick<LanLink, 'remoteIP' | 'remotePort' | 'realIp' | 'udpIsConnect'>;

/** The parts of a screen that its link needs. */
export interface LanScreen {
  macAddress: string;
  /** Only for second-generation power supplies. The address can change while the screen is open. */
  addr?: () => BusAddress;
  /**
   * Subscribes to the device's topics and sends the first queries. Runs again if the broker was disconnected when the
   * link was opened.
   */
  connectQjMqtt: () => void;
  /** Runs for each status that arrives in a datagram. */
  onStatus: (status: Report) => void;
  /** For screens that also send their commands over the LAN. */
  transport?: { readonly connType: ConnType; changeConnType: (to: ConnType) => void };
}

/** The time between two keep-alives, in ms. */
const keepAliveInterval = 5000;
/** How long a device may be silent before it counts as disconnected, in ms. */
export const onlineTimeout = 3 * keepAliveInterval;
/** How long after a return to the foreground an iPhone may deliver datagrams that arrived in the background, in ms. */
const backlogTime = 500;
/**
 * The shortest time between two answers to datagrams from an unexpected address, in ms. A device may reply to each
 * answer with its status. Without this limit, the app and the device would then send datagrams forever, as fast as the
 * network can.
 */
const minAnswerInterval = 1000;
const ipv4 = /^\d{1,3}(\.\d{1,3}){3}$/;
const handshake = Uint8Array.from(parseHex(settings.udpHandshake));

interface SocketHolder {
  link: LanLink;
  /** `undefined` while the socket is being opened. */
  socket?: LanSocket;
  /** The phone's address when the socket was opened. */
  address?: string;
}
/** The link that owns the app's socket. */
let socketHolder: SocketHolder | undefined;

export class LanLink {
  /** The address that the device has reported over the broker. */
  remoteIP = '';
  remotePort = 0;
  /** The address that the device's datagrams come from. Empty if this is `remoteIP`. */
  realIp = '';
  /** "Handshake completed": this screen's first datagram was sent. */
  woShouWanCheng = false;
  /** Whether the device has sent a datagram recently. */
  udpIsConnect = false;

  private readonly family: Family;
  private readonly subpageListeners = new Set<(report: Report) => void>();
  /** Whether the socket was closed because it no longer works. Each keep-alive then tries to open a new one. */
  private hasLostSocket = false;
  /**
   * The port of this link's last socket, or 0. A new socket uses the same port if possible, because the device sends to
   * this port until the broker delivers another one.
   */
  private lastPort = 0;
  /** The socket whose address was last sent to the device. `undefined` if this message was lost. */
  private announcedSocket: LanSocket | undefined;
  /** Whether the next failed datagram closes the socket and opens another one. */
  private replacesFailingSocket = true;
  private stopKeepAlive: (() => void) | undefined;
  private cancelOnlineTimeout: (() => void) | undefined;
  /** Returns the time since the device's last datagram, in ms. */
  private timeSinceReport = () => 0;
  /** Returns the time since the last `checkConnection`, in ms. */
  private timeSinceCheck = () => Infinity;
  private checkSubscription: Subscription | undefined;
  /** Returns the time since `followSender` last sent a datagram, in ms. */
  private timeSinceAnswer = () => Infinity;

  constructor(
    family: LanFamily,
    private readonly screen: LanScreen,
  ) {
    this.family = families[family];
  }

  /** The link that owns the app's socket. */
  static get socketHolder(): LanLink | undefined {
    return socketHolder?.link;
  }

  private get busAddress(): BusAddress {
    return this.family.announcedAddress === 255 ? 255 : (this.screen.addr?.() ?? null);
  }

  /** Returns the text that queries the device's LAN address. Send it to the topic "findport" + MAC. */
  formatFindPortQuery(): string {
    return this.family.formatFindPortQuery(this.screen.macAddress, this.busAddress);
  }

  /** The QoS for the subscription to "returnport" + MAC. */
  get returnPortQos(): 0 | 1 {
    return this.family.returnPortQos;
  }

  /** Whether the app's socket belongs to this link. */
  get udpSocketBound(): boolean {
    return socketHolder?.link === this;
  }

  private get socket(): LanSocket | undefined {
    return this.udpSocketBound ? socketHolder?.socket : undefined;
  }

  /**
   * Continues with the addresses from the link of the previous screen. If commands went over that link, the device
   * counts as connected until it has been silent for `onlineTimeout`.
   */
  takeOverAddresses({ remoteIP = '', remotePort = 0, realIp = '' }: Partial<LanEndpoint>, isInUse = false): void {
    Object.assign(this, { remoteIP, remotePort, realIp });
    if (isInUse) this.markOnline();
  }

  /** Opens the socket and starts the keep-alives. */
  open(): void {
    void this.udpOnMessage();
    this.stopKeepAlive?.();
    this.stopKeepAlive = runEvery(keepAliveInterval, () => this.maintainConnection());
    this.checkSubscription ??= addListener('lineInDoubt', () => void this.checkConnection());
  }

  /**
   * Checks whether the device and the socket can still be used. Runs after a change of network or a return to the
   * foreground: the device may have been silent for long, and the phone may have a new address.
   */
  private async checkConnection(): Promise<void> {
    this.timeSinceCheck = startStopwatch();
    this.replacesFailingSocket = true;
    if (this.timeSinceReport() > onlineTimeout) this.markOffline();
    if (this.socket) {
      const holderBefore = socketHolder;
      const address = await lan.getAddress().catch(() => null);
      const hasNewAddress = address !== holderBefore?.address;
      const isSameSocket = socketHolder === holderBefore;
      if (hasNewAddress && isSameSocket) this.closeLostSocket();
    }
    this.maintainConnection();
  }

  /**
   * Opens the app's socket for this link, and tells the device the phone's address. A screen also calls this to get the
   * socket back from a subpage.
   */
  async udpOnMessage(): Promise<void> {
    if (this.family.releasesSocket && this.udpSocketBound) return;
    socketHolder?.link.releaseSocket();
    const newHolder: SocketHolder = { link: this };
    socketHolder = newHolder;
    // False once another screen has taken the socket, or this link has closed it.
    const isStillHolder = () => socketHolder === newHolder;
    try {
      const address = await lan.getAddress();
      if (!address || !isStillHolder()) return;
      const socket = await this.openSocket(address, isStillHolder);
      if (!isStillHolder()) return socket.close();
      this.lastPort = socket.port;
      Object.assign(newHolder, { socket, address });
      this.hasLostSocket = false;
      this.sendFirstDatagram();
      this.senRealPort();
    } catch (error) {
      console.warn('no LAN link', error);
    } finally {
      const hasFailed = isStillHolder() && !newHolder.socket;
      if (hasFailed) socketHolder = undefined;
    }
  }

  private openSocket(address: string, isStillHolder: () => boolean): Promise<LanSocket> {
    const onDatagram = (bytes: Uint8Array, sender: string) => {
      if (isStillHolder()) this.receiveDatagram(bytes, sender);
    };
    const onLost = () => {
      if (isStillHolder()) this.closeLostSocket();
    };
    const openPort = (port: number) => lan.open(address, port, onDatagram, onLost);
    // The first attempt fails if another app uses the port.
    return openPort(this.lastPort || this.choosePort()).catch(() => openPort(this.choosePort()));
  }

  /** Returns a random port, or 0 if the system should choose one. */
  private choosePort(): number {
    const systemChooses = this.family.iosChoosesPort && lan.systemChoosesPort;
    return systemChooses ? 0 : 50_001 + Math.floor(Math.random() * 9999);
  }

  /** Tells the device the phone's address, over the broker. */
  private senRealPort(): void {
    const { socket } = this;
    const address = socketHolder?.address;
    if (!socket || !address) return;
    if (mqttClient.isConnected()) {
      const add = this.family.announcedAddress ? `,"add":${this.busAddress}` : '';
      const text = `{"IP": [${address.replaceAll('.', ',')}], "PORT": ${socket.port}${add}}`;
      this.announcedSocket = socket;
      // After a change of Wi-Fi, the connection to the broker may be broken, although it hasn't been closed yet.
      rollBackIfLost({
        send: () => mqttClient.publish(`appport${this.screen.macAddress}`, text),
        onLost: () => (this.announcedSocket = undefined),
      });
      return;
    }
    mqttInit(() => {
      // While the message waited for the broker, the socket may have been closed or replaced.
      if (this.socket !== socket) return;
      this.senRealPort();
      this.screen.connectQjMqtt();
    });
  }

  /** Stores the address that the device has reported on "returnport". */
  handleReturnPort({ IP, PORT }: Report): void {
    // Some devices write colons between the numbers.
    const address = typeof IP === 'string' ? IP.replaceAll(':', '.') : '';
    // `Number` would also accept a list with one number.
    const port = typeof PORT === 'object' ? NaN : Number(PORT);
    if (!ipv4.test(address) || !(port > 0 && port < 65536))
      return console.warn(`dropped the address ${JSON.stringify(IP)} ${JSON.stringify(PORT)}`);
    this.remoteIP = address;
    this.remotePort = port;
    this.sendFirstDatagram();
  }

  /** Sends the first datagram to the device, unless it has already been sent. */
  private sendFirstDatagram(): void {
    if (!this.remoteIP || !this.socket) return;
    const { dianYuanSocketIPList } = globals;
    const { greetsOncePerAddress } = this.family;
    const isAlreadySent = greetsOncePerAddress ? dianYuanSocketIPList.includes(this.remoteIP) : this.woShouWanCheng;
    if (isAlreadySent) return;
    if (greetsOncePerAddress) dianYuanSocketIPList.push(this.remoteIP);
    this.woShouWanCheng = true;
    void this.sendDatagram(this.createKeepAlive(), this.remoteIP);
  }

  /** Returns the datagram that greets the device and keeps the connection alive. */
  private createKeepAlive(): Uint8Array {
    const { formatKeepAlive } = this.family;
    return formatKeepAlive ? new TextEncoder().encode(formatKeepAlive(this.busAddress)) : handshake;
  }

  /** Whether the link no longer needs its socket, because commands go over Bluetooth. */
  private get isReplacedByBluetooth(): boolean {
    return this.family.releasesSocket === true && this.screen.transport?.connType === transports.bluetooth;
  }

  /**
   * Sends a keep-alive, and opens a new socket if the last one was lost. Also tells the device the phone's address if
   * this wasn't possible before. If `releasesSocket` is set and commands go over Bluetooth, closes the socket instead.
   * Runs every `keepAliveInterval`, and after each `checkConnection`.
   */
  private maintainConnection(): void {
    if (this.hasLostSocket && !socketHolder) void this.udpOnMessage();
    this.sendXinTiao();
    if (this.isReplacedByBluetooth) {
      this.releaseSocket();
      this.stopKeepAlive?.();
    }
    // `senRealPort` waits only a few seconds for the broker, and its message can get lost.
    const isAnnounced = this.socket === this.announcedSocket;
    if (!isAnnounced && mqttClient.isConnected()) this.senRealPort();
  }

  /** "Send heartbeat": sends the keep-alive. */
  sendXinTiao(): void {
    if (this.isReplacedByBluetooth) return;
    void this.sendDatagram(this.createKeepAlive());
  }

  /** Sends a command as one datagram. Until the device's address is known, the command is lost. */
  sendUdpMessage(text: string): void {
    const rollBack = getRollbackOfCurrentCommand();
    const sendOrRollBack = async () => {
      const isSent = await this.sendDatagram(new TextEncoder().encode(text));
      if (!isSent) rollBack?.();
    };
    void sendOrRollBack();
  }

  /** Resolves to whether the datagram was sent. */
  private async sendDatagram(bytes: Uint8Array, to = this.realIp || this.remoteIP): Promise<boolean> {
    const { socket } = this;
    if (!this.remoteIP || !socket) return false;
    try {
      await socket.send(to, this.remotePort, bytes);
      this.replacesFailingSocket = true;
      return true;
    } catch (error) {
      console.warn('datagram not sent', error);
      if (this.socket === socket) this.recoverFromFailedSend();
      return false;
    }
  }

  /**
   * Lets commands go over the broker, and opens another socket. On Android, a socket can't send any more after the
   * phone has left the Wi-Fi, even if the phone has joined the same Wi-Fi again.
   */
  private recoverFromFailedSend(): void {
    this.markOffline();
    // Try only one new socket until a datagram was sent or the network has changed. If an iPhone user has denied access
    // to the local network, no socket can send.
    if (!this.replacesFailingSocket) return;
    this.replacesFailingSocket = false;
    this.closeLostSocket();
    void this.udpOnMessage();
  }

  /** Each step of this function may drop the datagram. `followsSenderOf` says after which step to follow its sender. */
  private receiveDatagram(bytes: Uint8Array, sender: string): void {
    const { followsSenderOf, includesMac, statusMethod } = this.family;
    if (followsSenderOf === 'any') this.followSender(sender);
    const report = parseReport(bytes, sender);
    // After an unreadable datagram, commands go over the broker until the next status arrives.
    if (!report) return this.screen.transport?.changeConnType(transports.broker);
    if (followsSenderOf === 'readable') this.followSender(sender);
    const { MAC, method } = report;
    const logDropped = () => console.warn(`dropped a datagram of another device from ${sender}`);
    if (MAC !== undefined && MAC !== this.screen.macAddress) return logDropped();
    for (const listener of this.subpageListeners) this.runListener(listener, report);
    if (followsSenderOf === 'own') this.followSender(sender);
    if (statusMethod && method !== statusMethod) return;
    if (includesMac && MAC === undefined) return logDropped();
    if (followsSenderOf === 'status') this.followSender(sender);
    // The device uses the address that it has reported, so stop sending to any other address.
    if (sender === this.remoteIP) this.realIp = '';
    if (!this.mayBeOutdated) this.markOnline();
    const isHandled = this.runListener(status => this.screen.onStatus(status), report);
    if (!isHandled) this.screen.transport?.changeConnType(transports.broker);
  }

  /**
   * Whether a datagram that is delivered now may have arrived earlier, while the app was in the background. Such a
   * datagram doesn't prove that the device can be reached, because addresses may have changed since.
   */
  private get mayBeOutdated(): boolean {
    return appInBackground.value || this.timeSinceCheck() < backlogTime;
  }

  /** Returns whether the listener has handled the report without an error. */
  private runListener(listener: (report: Report) => void, report: Report): boolean {
    try {
      listener(report);
      return true;
    } catch (error) {
      console.error('datagram', error);
      return false;
    }
  }

  /** Sends all further datagrams to the address `sender`, beginning with a handshake or a keep-alive. */
  private followSender(sender: string): void {
    if (sender === this.remoteIP) return;
    this.realIp = sender;
    if (this.timeSinceAnswer() < minAnswerInterval) return;
    this.timeSinceAnswer = startStopwatch();
    const answer = this.family.answersWithKeepAlive ? this.createKeepAlive() : handshake;
    void this.sendDatagram(answer, sender);
  }

  /** Runs when the device has sent a datagram. Commands go over the LAN from now on, if the screen supports this. */
  private markOnline(): void {
    this.udpIsConnect = true;
    this.cancelOnlineTimeout?.();
    this.cancelOnlineTimeout = runAfter(onlineTimeout, () => this.markOffline());
    this.timeSinceReport = startStopwatch();
    // A device reports its IP address and its port together. Until then, `remoteIP` is empty, and commands can't go
    // over the LAN.
    if (this.remoteIP) this.screen.transport?.changeConnType(transports.lan);
  }

  /** Runs when the device can't be reached over the LAN. Commands then go over the broker. */
  private markOffline(): void {
    this.cancelOnlineTimeout?.();
    this.udpIsConnect = false;
    if (this.screen.transport?.connType === transports.lan) this.screen.transport.changeConnType(transports.broker);
  }

  /** Closes a socket that no longer works. The next keep-alive opens a new one. */
  private closeLostSocket(): void {
    this.releaseSocket();
    this.hasLostSocket = true;
  }

  private releaseSocket(): void {
    if (!this.udpSocketBound) return;
    socketHolder?.socket?.close();
    socketHolder = undefined;
    this.markOffline();
  }

  /**
   * Passes all messages of the device to a subpage too, whatever their method. Removing the listener leaves the socket
   * open.
   */
  addReportListener(listener: (report: Report) => void): Subscription {
    this.subpageListeners.add(listener);
    return { remove: () => void this.subpageListeners.delete(listener) };
  }

  /** Route parameters for a subpage. */
  toRouteParams() {
    const { remoteIP, remotePort, realIp, udpIsConnect, screen } = this;
    const connType = screen.transport?.connType ?? transports.broker;
    const socket = connType === transports.lan ? this : null;
    return { connType, remoteIP, remotePort, realIp, realPort: 0, udpIsConnect, socket };
  }

  /** Call this when the screen closes. It doesn't close the socket of another screen. */
  close(): void {
    this.checkSubscription?.remove();
    this.checkSubscription = undefined;
    this.stopKeepAlive?.();
    this.releaseSocket();
    // The next screen greets the devices again.
    if (this.family.greetsOncePerAddress) globals.dianYuanSocketIPList.length = 0;
  }
}
