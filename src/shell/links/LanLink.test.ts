import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { setVisibility } from '../../testing/leaveApp';
import { emit } from '../events';
import { globals } from '../globals';
import { type ConnType, type LanFamily, LanLink } from './LanLink';
import type { Report } from './report';

const mac = 'A4:CF:12:34:56:7B';
const time = 1_700_000_000;
const handshake = '\x01\x02\x03\x04\x05\x06\x07\x08\x09\x0a\x0b';

/** What went out, over the broker and as datagrams. */
const sent: string[] = [];
/** One entry for each open socket. */
const sockets: { port: number; heard: (bytes: Uint8Array, host: string) => void; lost: () => void }[] = [];
const broker = vi.hoisted(() => ({ up: true, waiting: [] as (() => void)[] }));

vi.mock('./mqtt', () => ({
  mqttClient: {
    isConnected: () => broker.up,
    publish: (topic: string, text: string, qos: number, retained: boolean) =>
      sent.push(`${topic} ${text} ${qos} ${retained}`),
  },
  mqttInit: (callback: () => void) => broker.waiting.push(callback),
}));
vi.mock('../../platform/network/lan', () => ({
  lan: {
    address: async () => '10.0.0.7',
    systemChoosesPort: true,
    async open(_address: string, port: number, heard: (bytes: Uint8Array, host: string) => void, lost: () => void) {
      const socket = { port: port || 40_000, heard, lost };
      sockets.push(socket);
      return {
        port: socket.port,
        send: async (host: string, to: number, bytes: Uint8Array) =>
          sent.push(`${host}:${to} ${new TextDecoder().decode(bytes)}`),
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
const open: LanLink[] = [];
afterEach(() => {
  open.splice(0).forEach(link => link.close());
  vi.restoreAllMocks();
  vi.useRealTimers();
  sent.length = 0;
  broker.up = true;
});

const switching = new Set<LanFamily>(['power', 'group', 'pwm']);

async function started(family: LanFamily, onStatus: (report: Report) => void = () => undefined) {
  const transport = { connType: 1 as ConnType, changeConnType: (to: ConnType) => void (transport.connType = to) };
  const link = new LanLink(family, {
    macAddress: mac,
    addr: () => 5,
    connectQjMqtt: () => sent.push('set-up'),
    onStatus,
    ...(switching.has(family) && { transport }),
  });
  open.push(link);
  link.open();
  await vi.advanceTimersByTimeAsync(0);
  return { link, transport };
}
const say = (text: string | Uint8Array, from = '10.0.0.50') =>
  sockets.at(-1)!.heard(typeof text === 'string' ? new TextEncoder().encode(text) : text, from);

const autoRsp = (add: string) => `{"method":"AutoRsp","param":1${add}}`;
// Family, question, end of the announcement, first datagram and keep-alive, answer to a new sender.
test.each<[LanFamily, string, string, string, string]>([
  ['thermostat', `{method:"find",mac:"${mac}",commandContent:""}`, '', handshake, handshake],
  ['thermostatVariant', `{method:"find",mac:"${mac}",commandContent:""}`, '', handshake, handshake],
  ['modeThermostat', `{method: "find", mac: "${mac}", commandContent: ""}`, '', handshake, handshake],
  ['heatingPad', `{method: "find", mac: "${mac}", commandContent: ""}`, '', handshake, handshake],
  ['zdlk8', `{method:"find",mac:"${mac}",commandContent:""}`, '', autoRsp(''), autoRsp('')],
  ['motor', `{"method":"find", "mac": "${mac}", commandContent: ""}`, '', handshake, handshake],
  ['acMeter', `{"method":"find", "mac": "${mac}", commandContent: ""}`, '', handshake, handshake],
  ['classicPower', `{method: "find", mac: "${mac}"}`, '', handshake, handshake],
  ['power', `{"method":"find", mac:"${mac}","add":5}`, ',"add":5', autoRsp(`,"add":5,"time":${time}`), handshake],
  ['group', `{"method":"find", mac:"${mac}","add":255}`, ',"add":255', autoRsp(`,"add":255,"time":${time}`), handshake],
  [
    'pwm',
    `{method: "find", mac: "${mac}", commandContent: ""}`,
    ',"add":255',
    autoRsp(`,"add":255,"time":${time}`),
    handshake,
  ],
])('%s: opens the way with its own texts and follows the device', async (family, find, add, first, answer) => {
  const reports: Report[] = [];
  const { link, transport } = await started(family, report => reports.push(report));
  const port = ['thermostatVariant', 'modeThermostat'].includes(family) ? 40_000 : 59_999;
  expect(link.findText()).toBe(find);
  expect(sent.splice(0)).toEqual([`appport${mac} {"IP": [10,0,0,7], "PORT": ${port}${add}} 1 false`]);

  link.sendUdpMessage('too early');
  link.returnPort({ IP: '10:0:0:50', PORT: 5000 });
  link.returnPort({ IP: '10.0.0.50', PORT: 5000 });
  expect(sent.splice(0)).toEqual([`10.0.0.50:5000 ${first}`]);

  const method = family === 'group' ? 'devlist' : 'pw_return';
  const report = { MAC: mac, method, param: [1] };
  say(JSON.stringify(report), '10.0.0.99');
  expect(sent.splice(0)).toEqual([`10.0.0.99:5000 ${answer}`]);
  expect(reports).toEqual([report]);
  expect(link.udpIsConnect).toBe(true);
  expect(transport.connType).toBe(switching.has(family) ? 3 : 1);

  link.sendUdpMessage('中');
  await vi.advanceTimersByTimeAsync(5000);
  expect(sent.splice(0)).toEqual(['10.0.0.99:5000 中', `10.0.0.99:5000 ${first.replace(`${time}`, `${time + 5}`)}`]);

  // Believed only while it is heard.
  await vi.advanceTimersByTimeAsync(10_000);
  expect([link.udpIsConnect, transport.connType]).toEqual([false, 1]);
});

test('commands never go to another device, and what is no report is one line on the console', async () => {
  const reported = vi.fn();
  const { link, transport } = await started('power', reported);
  link.returnPort({ IP: '10.0.0.50', PORT: 5000 });
  const own = JSON.stringify({ MAC: mac, method: 'pw_return' });
  const other = mac.toLowerCase();
  const dropped: [string | Uint8Array, ConnType][] = [
    [JSON.stringify({ MAC: other, method: 'pw_return' }), 3],
    [JSON.stringify({ method: 'pw_return' }), 3],
    ['', 1],
    ['open', 1],
    ['[1]', 1],
    ['null', 1],
    ['{"MAC":', 1],
    [new Uint8Array([0x7b, 0xff, 0x7d]), 1],
    ['['.repeat(30_000), 1],
    [JSON.stringify({ MAC: mac, method: 'pw_return', param: 'x'.repeat(40_000) }), 1],
  ];
  for (const [text, connType] of dropped) {
    say(own);
    sent.length = 0;
    reported.mockClear();
    vi.mocked(console.warn).mockClear();
    say(text, '10.0.0.66');
    link.sendUdpMessage('command');
    expect(sent).toEqual(['10.0.0.50:5000 command']);
    expect(reported).not.toHaveBeenCalled();
    expect(console.warn).toHaveBeenCalledOnce();
    expect(transport.connType).toBe(connType);
  }
  link.returnPort({ IP: 'elsewhere', PORT: 5000 });
  link.returnPort({});
  expect(link.remoteIP).toBe('10.0.0.50');
  reported.mockImplementation(() => {
    throw new Error('screen');
  });
  say(own);
  expect(transport.connType).toBe(1);
});

test('a thermostat answers strangers, but its own word brings the keep-alive back', async () => {
  const { link } = await started('thermostat');
  link.returnPort({ IP: '10.0.0.50', PORT: 5000 });
  say('{"MAC":"other"}', '10.0.0.66');
  expect(link.realIp).toBe('10.0.0.66');
  say(`{MAC:'${mac}',ERR:0}`);
  sent.length = 0;
  link.sendXinTiao();
  expect(sent).toEqual([`10.0.0.50:5000 ${handshake}`]);
});

test('one screen has the socket; it closes only its own, and takes it back when asked', async () => {
  const { link: list, transport } = await started('group');
  list.returnPort({ IP: '10.0.0.50', PORT: 5000 });
  say('{"method":"devlist"}');
  expect(transport.connType).toBe(3);
  const { link: slave } = await started('power');
  expect(sockets).toHaveLength(1);
  expect([list.udpSocketBound, slave.udpSocketBound, transport.connType]).toEqual([false, true, 1]);
  list.close();
  expect(sockets).toHaveLength(1);
  sent.length = 0;
  slave.close();
  expect(globals.dianYuanSocketIPList).toEqual([]);
  await list.udpOnMessage();
  expect(sent.map(text => text.split(' ')[0])).toEqual(['10.0.0.50:5000', `appport${mac}`]);

  // A screen that closes while its socket is being opened leaves none behind.
  const late = slave.udpOnMessage();
  slave.close();
  await late;
  expect(sockets).toEqual([]);
});

test('with Bluetooth in use the group and PWM screens give the socket up', async () => {
  const { link, transport } = await started('pwm');
  link.returnPort({ IP: '10.0.0.50', PORT: 5000 });
  sent.length = 0;
  transport.connType = 2;
  await vi.advanceTimersByTimeAsync(20_000);
  expect([sent, sockets]).toEqual([[], []]);
});

test('with the broker down the announcement waits, and dies with its screen', async () => {
  broker.up = false;
  await started('thermostat');
  const { link } = await started('motor');
  expect(sent).toEqual([]);
  broker.up = true;
  broker.waiting.splice(0).forEach(connected => connected());
  expect(sent.splice(0)).toEqual([`appport${mac} {"IP": [10,0,0,7], "PORT": 59999} 1 false`, 'set-up']);
  broker.up = false;
  await link.udpOnMessage();
  link.close();
  broker.waiting.splice(0).forEach(connected => connected());
  expect(sent).toEqual([]);
});

test('a page above hears every method, and its end ends nothing', async () => {
  const { link } = await started('power');
  const heard = vi.fn();
  const guest = link.listen(heard);
  say('{"method":"front","param":[]}');
  guest.remove();
  say('{"method":"front","param":[]}');
  expect(heard).toHaveBeenCalledExactlyOnceWith({ method: 'front', param: [] });
  expect(link.udpSocketBound).toBe(true);
});

test('a socket that the system has taken is replaced and announced with the next keep-alive', async () => {
  const { link, transport } = await started('pwm');
  say('{}');
  const [taken] = sockets;
  taken!.lost();
  expect([link.udpIsConnect, transport.connType]).toEqual([false, 1]);
  sent.length = 0;
  await vi.advanceTimersByTimeAsync(5000);
  expect(sockets).toHaveLength(1);
  expect(sockets[0]).not.toBe(taken);
  expect(sent).toEqual([expect.stringContaining(`appport${mac}`)]);
});

test.each(['before', 'after'])('what a phone hands over %s it tells of the return proves no way', async when => {
  const { link, transport } = await started('power');
  const own = JSON.stringify({ MAC: mac, method: 'pw_return' });
  link.returnPort({ IP: '10.0.0.50', PORT: 5000 });
  say(own);
  expect(transport.connType).toBe(3);
  setVisibility('hidden');
  await vi.advanceTimersByTimeAsync(20_000);
  if (when === 'before') say(own);
  setVisibility('visible');
  emit('lineInDoubt');
  if (when === 'after') say(own);
  expect(transport.connType).toBe(1);
  await vi.advanceTimersByTimeAsync(1000);
  say(own);
  expect(transport.connType).toBe(3);
});
