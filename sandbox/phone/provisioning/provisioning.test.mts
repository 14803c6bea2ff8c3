// @vitest-environment node
import { describe, expect, test } from 'vitest';

import { settings } from '../../../src/shell/settings.ts';
import { setUpSandboxTests } from '../../setUpSandboxTests.mts';
import { createTouchDecoder } from './touchDecoder.mts';

const GUIDE = [515, 514, 513, 512];
/** The lengths that encode `sentCredentials`. They were calculated independently of the decoder. */
// prettier-ignore
const DATA = [
  153, 296, 250, 200, 297, 61, 176, 298, 231, 264, 299, 72, 175, 300, 75, 248, 301, 178,
  248, 302, 248, 168, 303, 88, 200, 304, 239, 182, 305, 159, 290, 306, 271, 193, 307, 128,
  138, 308, 72, 59, 309, 105, 284, 310, 80, 46, 311, 103, 110, 312, 277, 142, 313, 141,
  72, 314, 56, 152, 315, 280, 280, 316, 232, 200, 317, 72, 104, 318, 40, 56, 319, 264,
];
const sentCredentials = { ssid: 'Home', password: '秘 1', phone: '10.0.0.7', total: 18 };

describe('the Touch decoder', () => {
  const dropLengths = (every: number, from: number) => DATA.filter((_, i) => i % every !== from);
  const forgedByte = [236, 305, 89];
  test.each([
    ['decodes a complete round', [...GUIDE, ...DATA], sentCredentials],
    [
      'decodes a round in which every datagram arrives twice',
      [...GUIDE, ...DATA].flatMap(length => [length, length]),
      sentCredentials,
    ],
    [
      'decodes two rounds with different losses',
      [515, 513, ...GUIDE, ...dropLengths(9, 0), ...dropLengths(9, 4)],
      sentCredentials,
    ],
    ['ignores data without the guide lengths', [...DATA, ...DATA], undefined],
    ['returns nothing while a byte is missing', [...GUIDE, ...DATA.slice(0, -1)], undefined],
    ['ignores a byte with a wrong checksum', [...GUIDE, ...DATA.with(27, DATA[27]! + 1)], undefined],
    ['refuses a message with a wrong XOR', [...GUIDE, ...DATA.toSpliced(27, 3, ...forgedByte)], undefined],
  ])('%s', (_, lengths, credentials) => expect(lengths.map(createTouchDecoder()).find(Boolean)).toEqual(credentials));
});

describe('new modules', () => {
  const sandbox = setUpSandboxTests();
  const isOnline = async (mac: string) => (await sandbox.fetchDevices()).find(d => d.mac === mac)!.online;
  const passFourSeconds = () => sandbox.postControl('clock', { seconds: 4 });
  const registerModule = async (mac: string, quote = '"', phone?: string) => {
    const [category] = (await sandbox.callBackEnd('userDevice/getAllAddDeviceUserDeviceClassify', { phone }))
      .result as {
      businessId: string;
    }[];
    const text = `{userClassifyBusinessId:"${category?.businessId}",productCode:"",nickName:"a\\"b",macAddress:"${mac}",}`;
    return sandbox.callBackEnd('userDevice/createUserDevice', { phone, params: text.replaceAll('"', quote) });
  };

  test('Touch setup only gets an answer for the right password, and after the registration from the next module', async () => {
    const { socket } = await sandbox.phoneTab.call('lan.open', { port: 18266 });
    const sendWithHomePassword = async (password: string) => {
      await sandbox.postControl('phone', { wifi: { password } });
      const lengths = [...GUIDE, ...DATA];
      await sandbox.phoneTab.call('lan.burst', { socket, host: '255.255.255.255', port: 7001, lengths, gapMs: 0 });
      await passFourSeconds();
    };
    const receiveAnswer = async () =>
      Buffer.from((await sandbox.phoneTab.nextEvent('lan.datagram')).value, 'base64').toString('hex');
    await sendWithHomePassword('another');
    expect(await isOnline('A4:C1:38:00:06:A1')).toBe(false);
    await sendWithHomePassword(sentCredentials.password);
    expect(await receiveAnswer()).toMatch(/^12a4c1380006a10a0000..$/);
    expect(await isOnline('A4:C1:38:00:06:A1')).toBe(true);

    expect((await registerModule('a4c1380006a1')).success).toBe(true);
    expect((await sandbox.fetchDevices()).find(({ mac }) => mac === 'A4:C1:38:00:06:A1')!.record.nickName).toBe('a"b');
    await sendWithHomePassword(sentCredentials.password);
    expect(await receiveAnswer()).toMatch(/^12a4c1380601a1/);
  });

  describe('the hotspot', () => {
    const joinHotspot = (password = settings.hotspotFactoryPassword) =>
      sandbox.phoneTab.call('wifi.join', { ssid: 'RavidoriVuzered', password });
    const sendCredentials = async (password: string) => {
      const a = encodeURIComponent(JSON.stringify({ wifi_ssid: 'Home', wifi_password: password }));
      return JSON.parse((await sandbox.sendHttpRequest(`http://192.168.0.1/config?a=${a}`)).body.toString());
    };
    const requestInternet = () => sandbox.sendHttpRequest(`${sandbox.url}/velmconfig/default.json?v=1`);
    const mac = 'A4:C1:38:00:06:A2';

    test('refuses a wrong password, and disappears after the right one. Android then waits until the app releases it', async () => {
      await sandbox.postControl('phone', { wifi: { password: 'a+"\\密' } });
      await expect(sendCredentials('')).rejects.toThrow(/^network$/);
      await expect(joinHotspot('00000000')).rejects.toThrow('refused');
      await joinHotspot();
      await expect(requestInternet()).rejects.toThrow(/^network$/);
      expect(await sendCredentials('wrong')).toEqual({ success: false, result: { mac } });
      expect(await sendCredentials('a+"\\密')).toEqual({ success: true, result: { mac } });
      await passFourSeconds();
      expect(await sandbox.fetchState('phone')).toMatchObject({ ssid: null, bound: true });
      await sandbox.phoneTab.call('wifi.leave', {});
      expect(await sandbox.fetchState('phone')).toMatchObject({ ssid: 'Home', bound: false });
      expect((await requestInternet()).status).toBe(200);
      expect(await isOnline(mac)).toBe(true);
    });

    test('on Android, binding leaves a hotspot that the app has joined, but is needed if the user has joined it in the settings', async () => {
      await joinHotspot();
      await sandbox.phoneTab.call('wifi.bind', {});
      expect((await sandbox.phoneTab.call('wifi.current', {})).ssid).toBe('Home');
      await sandbox.phoneTab.call('wifi.leave', {});
      await sandbox.postControl('phone', { ssid: 'RavidoriVuzered' });
      await expect(sendCredentials('')).rejects.toThrow('network');
      await sandbox.phoneTab.call('wifi.bind', {});
      await sandbox.postControl('answer', { path: '/config', body: { success: true } });
      expect(await sendCredentials('')).toEqual({ success: true });
      await sandbox.postControl(`device/${mac}`, { silent: true });
      await expect(sandbox.sendHttpRequest('http://192.168.0.1/config', { timeout: 150 })).rejects.toThrow(/^timeout$/);
    });
  });

  test('the registration accepts both kinds of quotes, but no visitors and no unknown or already registered modules', async () => {
    expect((await registerModule('A4C13800F05C', "'", `+86-${settings.visitorAccount}`)).msg).toMatch('注册');
    expect((await registerModule('A4C13800FFFF')).msg).toBe('设备不存在');
    expect((await registerModule('A4C13800F05C', "'")).success).toBe(true);
    expect((await registerModule('A4:C1:38:00:F0:5C', '"', '+86-13800138001')).msg).toBe('该设备已被绑定');
    const { result } = await sandbox.callBackEnd('userDevice/getAllAddDeviceUserDeviceClassify');
    expect(JSON.stringify(result)).not.toContain('分享');
  });
});
