import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { lan } from '../../platform/network/lan';
import { setVisibility } from '../../testing/leaveApp';
import { advanceTime, flushPromises } from '../../testing/time';
import { emit } from '../events';
import { globals } from '../globals';
import { type ConnType, type LanFamily, LanLink, transports } from './LanLink';
import { getRollbackOfCurrentCommand } from './optimisticUpdates';
import type { Report } from './report';

const mac = 'A4:CF:12:34:56:7B';
const time = 1_700_000_000;
const handshake = '\x01\x02\x03\x04\x05\x06\x07\x08\x09\x0a\x0b';

/** Everything that the app has sent, over the broker and as datagrams. */
const sent: string[] = [];
/** The phone's Wi-Fi connection. A socket can only send over the connection during which it was opened. */
const wifi = { connection: 1, refusesDatagrams: false };
/** The open sockets. */
const sockets: { port: number; onDatagram: (bytes: Uint8Array, host: string) => void; onLost: () => void }[] = [];
const broker = vi.hoisted(() => ({
  isConnected: true,
  waitingCallbacks: [] as (() => void)[],
  /** Call this if the broker hasn't acknowledged the last message. */
  reportLoss: undefined as (() => void) | undefined,
}));

vi.mock('./mqtt', () => ({
  mqttClient: {
    isConnected: () => broker.isConnected,
    publish(topic: string, text: string, qos = 1, retained = false) {
      sent.push(`${topic} ${text} ${qos} ${retained}`);
      broker.reportLoss = getRollbackOfCurrentCommand();
    },
  },
  mqttInit: (callback: () => void) => broker.waitingCallbacks.push(callback),
}));
vi.mock('../../platform/network/lan', () => ({
  lan: {
    getAddress: async () => '10.0.0.7',
    systemChoosesPort: true,
    async open(
      _address: string,
      port: number,
      onDatagram: (bytes: Uint8Array, host: string) => void,
      onLost: () => void,
    ) {
      const socket = { port: port || 40_000, onDatagram, onLost };
      const { connection } = wifi;
      sockets.push(socket);
      return {
        port: socket.port,
        async send(host: string, remotePort: number, bytes: Uint8Array) {
          if (wifi.refusesDatagrams || wifi.connection !== connection) throw new Error('Network is unreachable');
          sent.push(`${host}:${remotePort} ${new TextDecoder().decode(bytes)}`);
        },
        close: () => sockets.splice(sockets.indexOf(socket), 1),
      };
    },
  },
}));

beforeEach(() => {
  vi.useFakeTimers({ now: time * 1000 });
  vi.spyOn(Math, 'random').mockReturnValue(0.999_999);
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
});
const openLinks: LanLink[] = [];
afterEach(() => {
  openLinks.splice(0).forEach(link => link.close());
  vi.restoreAllMocks();
  vi.useRealTimers();
  sent.length = 0;
  broker.isConnected = true;
});

const familiesWithTransport = new Set<LanFamily>(['power', 'group', 'pwm']);

async function openLink(family: LanFamily, onStatus: (report: Report) => void = () => undefined) {
  const transport = {
    connType: transports.broker as ConnType,
    changeConnType: (to: ConnType) => void (transport.connType = to),
  };
  const link = new LanLink(family, {
    macAddress: mac,
    addr: () => 5,
    connectQjMqtt: () => sent.push('set-up'),
    onStatus,
    ...(familiesWithTransport.has(family) && { transport }),
  });
  openLinks.push(link);
  link.open();
  await flushPromises();
  return { link, transport };
}
const deliverDatagram = (text: string | Uint8Array, from = '10.0.0.50') =>
  sockets.at(-1)!.onDatagram(typeof text === 'string' ? new TextEncoder().encode(text) : text, from);

const formatAutoRsp = (add: string) => `{"method":"AutoRsp","param":1${add}}`;
// The columns: the family, the query for the address, the end of the message with the phone's address, the first
// datagram (which is also the keep-alive), and the answer to a new sender.
test.each<[LanFamily, string, string, string, string]>([
  ['thermostat', `{method:"find",mac:"${mac}",commandContent:""}`, '', handshake, handshake],
  ['thermostatVariant', `{method:"find",mac:"${mac}",commandContent:""}`, '', handshake, handshake],
  ['modeThermostat', `{method: "find", mac: "${mac}", commandContent: ""}`, '', handshake, handshake],
  ['heatingPad', `{method: "find", mac: "${mac}", commandContent: ""}`, '', handshake, handshake],
  ['zdlk8', `{method:"find",mac:"${mac}",commandContent:""}`, '', formatAutoRsp(''), formatAutoRsp('')],
  ['motor', `{"method":"find", "mac": "${mac}", commandContent: ""}`, '', handshake, handshake],
  ['acMeter', `{"method":"find", "mac": "${mac}", commandContent: ""}`, '', handshake, handshake],
  ['classicPower', `{method: "find", mac: "${mac}"}`, '', handshake, handshake],
  ['power', `{"method":"find", mac:"${mac}","add":5}`, ',"add":5', formatAutoRsp(`,"add":5,"time":${time}`), handshake],
  [
    'group',
    `{"method":"find", mac:"${mac}","add":255}`,
    ',"add":255',
    formatAutoRsp(`,"add":255,"time":${time}`),
    handshake,
  ],
  [
    'pwm',
    `{method: "find", mac: "${mac}", commandContent: ""}`,
    ',"add":255',
    formatAutoRsp(`,"add":255,"time":${time}`),
    handshake,
  ],
])(
  '%s: connects with the texts of this family, and sends to the address that the datagrams come from',
  async (family, findPortQuery, announcedAddress, keepAlive, answer) => {
    const reports: Report[] = [];
    const { link, transport } = await openLink(family, report => reports.push(report));
    const port = ['thermostatVariant', 'modeThermostat'].includes(family) ? 40_000 : 59_999;
    expect(link.formatFindPortQuery()).toBe(findPortQuery);
    expect(sent.splice(0)).toEqual([`appport${mac} {"IP": [10,0,0,7], "PORT": ${port}${announcedAddress}} 1 false`]);

    link.sendUdpMessage('too early');
    link.handleReturnPort({ IP: '10:0:0:50', PORT: 5000 });
    link.handleReturnPort({ IP: '10.0.0.50', PORT: 5000 });
    expect(sent.splice(0)).toEqual([`10.0.0.50:5000 ${keepAlive}`]);

    const method = family === 'group' ? 'devlist' : 'pw_return';
    const report = { MAC: mac, method, param: [1] };
    deliverDatagram(JSON.stringify(report), '10.0.0.99');
    expect(sent.splice(0)).toEqual([`10.0.0.99:5000 ${answer}`]);
    expect(reports).toEqual([report]);
    expect(link.udpIsConnect).toBe(true);
    expect(transport.connType).toBe(familiesWithTransport.has(family) ? transports.lan : transports.broker);

    link.sendUdpMessage('中');
    await advanceTime(5000);
    expect(sent.splice(0)).toEqual([
      '10.0.0.99:5000 中',
      `10.0.0.99:5000 ${keepAlive.replace(`${time}`, `${time + 5}`)}`,
    ]);

    // A silent device counts as disconnected.
    await advanceTime(10_000);
    expect([link.udpIsConnect, transport.connType]).toEqual([false, transports.broker]);
  },
);

test('never sends commands to another device, and logs one warning for each invalid message', async () => {
  const onStatus = vi.fn();
  const { link, transport } = await openLink('power', onStatus);
  link.handleReturnPort({ IP: '10.0.0.50', PORT: 5000 });
  const ownStatus = JSON.stringify({ MAC: mac, method: 'pw_return' });
  const otherMac = mac.toLowerCase();
  const dropped: [string | Uint8Array, ConnType][] = [
    [JSON.stringify({ MAC: otherMac, method: 'pw_return' }), transports.lan],
    [JSON.stringify({ method: 'pw_return' }), transports.lan],
    ['', transports.broker],
    ['open', transports.broker],
    ['[1]', transports.broker],
    ['null', transports.broker],
    ['{"MAC":', transports.broker],
    [new Uint8Array([0x7b, 0xff, 0x7d]), transports.broker],
    ['['.repeat(30_000), transports.broker],
    [JSON.stringify({ MAC: mac, method: 'pw_return', param: 'x'.repeat(40_000) }), transports.broker],
  ];
  for (const [text, connType] of dropped) {
    deliverDatagram(ownStatus);
    sent.length = 0;
    onStatus.mockClear();
    vi.mocked(console.warn).mockClear();
    deliverDatagram(text, '10.0.0.66');
    link.sendUdpMessage('command');
    expect(sent).toEqual(['10.0.0.50:5000 command']);
    expect(onStatus).not.toHaveBeenCalled();
    expect(console.warn).toHaveBeenCalledOnce();
    expect(transport.connType).toBe(connType);
  }
  link.handleReturnPort({ IP: 'elsewhere', PORT: 5000 });
  link.handleReturnPort({});
  expect(link.remoteIP).toBe('10.0.0.50');
  onStatus.mockImplementation(() => {
    throw new Error('screen');
  });
  deliverDatagram(ownStatus);
  expect(transport.connType).toBe(transports.broker);
});

test('a thermostat link follows other senders, and returns to the reported address when the device sends from there', async () => {
  const { link } = await openLink('thermostat');
  link.handleReturnPort({ IP: '10.0.0.50', PORT: 5000 });
  deliverDatagram('{"MAC":"other"}', '10.0.0.66');
  expect(link.realIp).toBe('10.0.0.66');
  deliverDatagram(`{MAC:'${mac}',ERR:0}`);
  sent.length = 0;
  link.sendXinTiao();
  expect(sent).toEqual([`10.0.0.50:5000 ${handshake}`]);
});

test('answers datagrams from an unexpected address once per second, because the device may reply to each answer', async () => {
  const { link } = await openLink('thermostat');
  link.handleReturnPort({ IP: '10.0.0.50', PORT: 5000 });
  sent.length = 0;
  for (let ms = 0; ms < 3000; ms += 100) {
    deliverDatagram(`{MAC:'${mac}'}`, '10.0.0.66');
    vi.advanceTimersByTime(100);
  }
  expect(sent).toEqual(Array.from({ length: 3 }, () => `10.0.0.66:5000 ${handshake}`));
});

test('only one screen owns the socket: closing another screen leaves it open, and a screen can take it back', async () => {
  const { link: list, transport } = await openLink('group');
  list.handleReturnPort({ IP: '10.0.0.50', PORT: 5000 });
  deliverDatagram('{"method":"devlist"}');
  expect(transport.connType).toBe(transports.lan);
  const { link: slave } = await openLink('power');
  expect(sockets).toHaveLength(1);
  expect([list.udpSocketBound, slave.udpSocketBound, transport.connType]).toEqual([false, true, transports.broker]);
  list.close();
  expect(sockets).toHaveLength(1);
  sent.length = 0;
  slave.close();
  expect(globals.dianYuanSocketIPList).toEqual([]);
  await list.udpOnMessage();
  expect(sent.map(text => text.split(' ')[0])).toEqual(['10.0.0.50:5000', `appport${mac}`]);

  // If a screen closes while its socket is being opened, no socket stays open.
  const opening = slave.udpOnMessage();
  slave.close();
  await opening;
  expect(sockets).toEqual([]);
});

test('PWM screens close the socket while commands go over Bluetooth', async () => {
  const { link, transport } = await openLink('pwm');
  link.handleReturnPort({ IP: '10.0.0.50', PORT: 5000 });
  sent.length = 0;
  transport.connType = transports.bluetooth;
  await advanceTime(20_000);
  expect([sent, sockets]).toEqual([[], []]);
});

test('sends only the phone’s latest address once the broker is connected, unless the screen has closed', async () => {
  broker.isConnected = false;
  await openLink('thermostat');
  const { link } = await openLink('motor');
  // Opens another socket, as after a change of Wi-Fi. The first message is then outdated.
  await link.udpOnMessage();
  expect(sent).toEqual([]);
  broker.isConnected = true;
  broker.waitingCallbacks.splice(0).forEach(connected => connected());
  expect(sent.splice(0)).toEqual([`appport${mac} {"IP": [10,0,0,7], "PORT": 59999} 1 false`, 'set-up']);
  broker.isConnected = false;
  await link.udpOnMessage();
  link.close();
  broker.waitingCallbacks.splice(0).forEach(connected => connected());
  expect(sent).toEqual([]);
});

test('sends the phone’s address again if the message was lost, or the broker was away for long', async () => {
  const message = `appport${mac} {"IP": [10,0,0,7], "PORT": 59999} 1 false`;
  const { link } = await openLink('motor');
  broker.reportLoss!();
  await advanceTime(10_000);
  expect(sent.splice(0)).toEqual([message, message]);

  broker.isConnected = false;
  await link.udpOnMessage();
  // `mqttInit` gives up.
  broker.waitingCallbacks.length = 0;
  await advanceTime(10_000);
  broker.isConnected = true;
  await advanceTime(10_000);
  expect(sent).toEqual([message]);
});

test('a subpage receives messages with any method, and the socket stays open when it closes', async () => {
  const { link } = await openLink('power');
  const listener = vi.fn();
  const subscription = link.addReportListener(listener);
  deliverDatagram('{"method":"front","param":[]}');
  subscription.remove();
  deliverDatagram('{"method":"front","param":[]}');
  expect(listener).toHaveBeenCalledExactlyOnceWith({ method: 'front', param: [] });
  expect(link.udpSocketBound).toBe(true);
});

test('replaces a socket that the system has closed at the next keep-alive, and keeps its port', async () => {
  const { link, transport } = await openLink('pwm');
  deliverDatagram('{}');
  const [lostSocket] = sockets;
  lostSocket!.onLost();
  expect([link.udpIsConnect, transport.connType]).toEqual([false, transports.broker]);
  sent.length = 0;
  vi.mocked(Math.random).mockReturnValue(0);
  await advanceTime(5000);
  expect(sockets).toHaveLength(1);
  expect(sockets[0]).not.toBe(lostSocket);
  expect(sent).toEqual([expect.stringMatching(`appport${mac} .*"PORT": ${lostSocket!.port}`)]);
});

test('chooses another port if the first one is in use', async () => {
  vi.mocked(Math.random).mockReturnValueOnce(0).mockReturnValueOnce(0.5);
  const open = vi.spyOn(lan, 'open').mockRejectedValueOnce(new Error('The port is in use'));
  await openLink('power');
  expect([open.mock.calls.map(([, port]) => port), sockets.map(({ port }) => port)]).toEqual([[50001, 55000], [55000]]);
});

test('opens another socket after the phone has joined the same Wi-Fi again, and only one while every datagram fails', async () => {
  const { link, transport } = await openLink('power');
  link.handleReturnPort({ IP: '10.0.0.50', PORT: 5000 });
  deliverDatagram(JSON.stringify({ MAC: mac, method: 'pw_return' }));
  for (const reason of ['the app returns', 'the user sends a command']) {
    wifi.connection++;
    sent.length = 0;
    if (reason === 'the app returns') emit('lineInDoubt');
    else link.sendUdpMessage('lost');
    await flushPromises();
    expect([sockets.length, transport.connType, ...sent]).toEqual([
      1,
      transports.broker,
      expect.stringContaining(`appport${mac}`),
    ]);
    await advanceTime(5000);
    deliverDatagram(JSON.stringify({ MAC: mac, method: 'pw_return' }));
    link.sendUdpMessage('command');
    expect([transport.connType, sent.at(-1)]).toEqual([transports.lan, '10.0.0.50:5000 command']);
  }

  wifi.refusesDatagrams = true;
  sent.length = 0;
  await advanceTime(60_000);
  expect([sockets.length, sent.length]).toEqual([1, 1]);
  wifi.refusesDatagrams = false;
});

test.each(['before', 'after'])(
  'ignores old datagrams that a phone delivers %s the event for the return to the foreground',
  async when => {
    const { link, transport } = await openLink('power');
    const ownStatus = JSON.stringify({ MAC: mac, method: 'pw_return' });
    link.handleReturnPort({ IP: '10.0.0.50', PORT: 5000 });
    deliverDatagram(ownStatus);
    expect(transport.connType).toBe(transports.lan);
    setVisibility('hidden');
    await advanceTime(20_000);
    if (when === 'before') deliverDatagram(ownStatus);
    setVisibility('visible');
    emit('lineInDoubt');
    if (when === 'after') deliverDatagram(ownStatus);
    expect(transport.connType).toBe(transports.broker);
    await advanceTime(1000);
    deliverDatagram(ownStatus);
    expect(transport.connType).toBe(transports.lan);
  },
);
