// @vitest-environment node
import { describe, expect, test } from 'vitest';

import { settings } from '../../../src/shell/settings.ts';
import { setUpSandboxTests } from '../../setUpSandboxTests.mts';
import { createTouchDecoder } from './touchDecoder.mts';

/**
 * Wi-Fi credentials travel here as nothing but the lengths of datagrams. The first suite feeds
 * such lengths to the decoder alone. The second sends them, or calls the hotspot of a module,
 * through the phone of a whole sandbox, and then registers the modules. After the guide, DATA
 * comes in 24 groups of three, whose middle lengths count up from 296 to 319 and so give each
 * group its place.
 */
const GUIDE = [515, 514, 513, 512];
/** The network "Home" with the password "秘 1", from a phone at 10.0.0.7; worked out apart from the decoder. */
// prettier-ignore
const DATA = [
  153, 296, 250, 200, 297, 61, 176, 298, 231, 264, 299, 72, 175, 300, 75, 248, 301, 178,
  248, 302, 248, 168, 303, 88, 200, 304, 239, 182, 305, 159, 290, 306, 271, 193, 307, 128,
  138, 308, 72, 59, 309, 105, 284, 310, 80, 46, 311, 103, 110, 312, 277, 142, 313, 141,
  72, 314, 56, 152, 315, 280, 280, 316, 232, 200, 317, 72, 104, 318, 40, 56, 319, 264,
];
const sent = { ssid: 'Home', password: '秘 1', phone: '10.0.0.7', total: 18 };

describe('the Touch decoder', () => {
  // Drops one length out of `every`, beginning at index `from`. Dropping 0, 9, 18 … in one round
  // and 4, 13, 22 … in the next damages different groups, so each group comes whole in at least
  // one of the two rounds.
  const without = (every: number, from: number) => DATA.filter((_, i) => i % every !== from);
  // This replaces the group at index 27, which is 182, 305, 159. It keeps the middle length, so
  // the group is well-formed and in its place, and only the check over the whole can refuse it.
  const forged = [236, 305, 89];
  // One decoder gets all lengths of a case, one by one, and the first result that isn't empty
  // counts. The guide is a must: even two full rounds without it give nothing.
  test.each([
    ['one clean round', [...GUIDE, ...DATA], sent],
    ['every length twice', [...GUIDE, ...DATA].flatMap(length => [length, length]), sent],
    ['losses in every round', [515, 513, ...GUIDE, ...without(9, 0), ...without(9, 4)], sent],
    ['no guide', [...DATA, ...DATA], undefined],
    ['a byte that never comes', [...GUIDE, ...DATA.slice(0, -1)], undefined],
    ['a length that is off by one', [...GUIDE, ...DATA.with(27, DATA[27]! + 1)], undefined],
    ['a well-formed byte that spoils the XOR', [...GUIDE, ...DATA.toSpliced(27, 3, ...forged)], undefined],
  ])('%s', (_, lengths, credentials) => expect(lengths.map(createTouchDecoder()).find(Boolean)).toEqual(credentials));
});

describe('new modules', () => {
  const sandbox = setUpSandboxTests();
  const online = async (mac: string) => (await sandbox.devices()).find(d => d.mac === mac)!.online;
  // Modules need a moment to join the network, so the sandbox clock is moved on by four seconds.
  const wait = () => sandbox.control('clock', { seconds: 4 });
  const register = async (mac: string, quote = '"', phone?: string) => {
    const [category] = (await sandbox.callBackEnd('userDevice/getAllAddDeviceUserDeviceClassify', { phone }))
      .result as {
      businessId: string;
    }[];
    // The text is deliberately looser than JSON, with bare keys and a comma before the closing
    // brace. The quotation mark inside the name is escaped, and `quote` replaces that one too.
    const text = `{userClassifyBusinessId:"${category?.businessId}",productCode:"",nickName:"a\\"b",macAddress:"${mac}",}`;
    return sandbox.callBackEnd('userDevice/createUserDevice', { phone, params: text.replaceAll('"', quote) });
  };

  test('Touch: only the right password is answered, and after the registration the next one waits', async () => {
    const { socket } = await sandbox.phoneTab.call('lan.open', { port: 18266 });
    // The lengths carry the same password in each call. What changes is the real password of the
    // network, so the first burst is the wrong one.
    const send = async (password: string) => {
      await sandbox.control('phone', { wifi: { password } });
      const lengths = [...GUIDE, ...DATA];
      await sandbox.phoneTab.call('lan.burst', { socket, host: '255.255.255.255', port: 7001, lengths, gapMs: 0 });
      await wait();
    };
    const answer = async () =>
      Buffer.from((await sandbox.phoneTab.nextEvent('lan.datagram')).value, 'base64').toString('hex');
    await send('another');
    expect(await online('A4:C1:38:00:06:A1')).toBe(false);
    await send(sent.password);
    // Hex 12 is 18, the `total` that the decoder finds, and the module's own MAC address follows.
    expect(await answer()).toMatch(/^12a4c1380006a10a0000..$/);
    expect(await online('A4:C1:38:00:06:A1')).toBe(true);

    expect((await register('a4c1380006a1')).success).toBe(true);
    expect((await sandbox.devices()).find(({ mac }) => mac === 'A4:C1:38:00:06:A1')!.record.nickName).toBe('a"b');
    await send(sent.password);
    // The same burst now reaches another module, since the first one is no longer new.
    expect(await answer()).toMatch(/^12a4c1380601a1/);
  });

  describe('the hotspot', () => {
    const join = (password = settings.hotspotFactoryPassword) =>
      sandbox.phoneTab.call('wifi.join', { ssid: 'RavidoriVuzered', password });
    const config = async (password: string) => {
      // The password has a plus sign, quotes and a backslash: JSON has to escape the latter two,
      // and the encoding keeps the plus from becoming a space.
      const a = encodeURIComponent(JSON.stringify({ wifi_ssid: 'Home', wifi_password: password }));
      return JSON.parse((await sandbox.sendHttpRequest(`http://192.168.0.1/config?a=${a}`)).body.toString());
    };
    const probe = () => sandbox.sendHttpRequest(`${sandbox.url}/velmconfig/default.json?v=1`);
    const mac = 'A4:C1:38:00:06:A2';

    test('refuses a wrong password, takes the right one and goes', async () => {
      await sandbox.control('phone', { wifi: { password: 'a+"\\密' } });
      // Before joining, the address of the module leads nowhere.
      await expect(config('')).rejects.toThrow(/^network$/);
      await expect(join('00000000')).rejects.toThrow('refused');
      await join();
      // The hotspot has no way to the internet, so the phone can't reach the sandbox's own site
      // from it.
      await expect(probe()).rejects.toThrow(/^network$/);
      // A wrong password is answered and leaves the hotspot open; otherwise the second try
      // couldn't get through.
      expect(await config('wrong')).toEqual({ success: false, result: { mac } });
      expect(await config('a+"\\密')).toEqual({ success: true, result: { mac } });
      await wait();
      // After success the hotspot disappears, and the phone must be back in its home network
      // without being told.
      expect(await sandbox.fetchState('phone')).toMatchObject({ ssid: 'Home', bound: false });
      expect((await probe()).status).toBe(200);
      expect(await online(mac)).toBe(true);
    });

    test('on Android binding drops a joined one, and one joined by hand needs it', async () => {
      await join();
      // After this call the phone is back at Home, so an app that has joined by itself must not
      // bind.
      await sandbox.phoneTab.call('wifi.bind', {});
      expect((await sandbox.phoneTab.call('wifi.current', {})).ssid).toBe('Home');
      await sandbox.phoneTab.call('wifi.leave', {});
      await sandbox.control('phone', { ssid: 'RavidoriVuzered' });
      // Here the user has chosen the hotspot in the settings, and requests fail until the app
      // binds to it.
      await expect(config('')).rejects.toThrow('network');
      await sandbox.phoneTab.call('wifi.bind', {});
      await sandbox.control('answer', { path: '/config', body: { success: true } });
      expect(await config('')).toEqual({ success: true });
      await sandbox.control(`device/${mac}`, { silent: true });
      await expect(sandbox.sendHttpRequest('http://192.168.0.1/config', { timeout: 150 })).rejects.toThrow(/^timeout$/);
    });
  });

  test('the registration reads both quotings and takes only a free module, from a member', async () => {
    // The visitor is refused first, which must leave the module free for the member below.
    expect((await register('A4C13800F05C', "'", `+86-${settings.visitorAccount}`)).msg).toMatch('注册');
    expect((await register('A4C13800FFFF')).msg).toBe('设备不存在');
    expect((await register('A4C13800F05C', "'")).success).toBe(true);
    // The address has colons here and had none before, yet it must be recognised as the same
    // module, now taken.
    expect((await register('A4:C1:38:00:F0:5C', '"', '+86-13800138001')).msg).toBe('该设备已被绑定');
    const { result } = await sandbox.callBackEnd('userDevice/getAllAddDeviceUserDeviceClassify');
    expect(JSON.stringify(result)).not.toContain('分享');
  });
});
