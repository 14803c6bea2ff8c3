// @vitest-environment node
import jpeg from 'jpeg-js';
import { describe, expect, test, vi } from 'vitest';

import { settings } from '../../../src/shell/settings.ts';
import { setUpSandboxTests } from '../../setUpSandboxTests.mts';
import { setUpDeviceTests } from '../setUpDeviceTests.mts';

describe('a weather clock', () => {
  const simulation = setUpDeviceTests();
  const clock = () => simulation.find('床头天气钟');
  const said = (method: string) => simulation.reports(clock(), 'PROWT').filter(report => report['method'] === method);
  const getLastReport = (method: string) => said(method).at(-1)!.param;
  const send = (method: string, param: unknown, index?: number) =>
    simulation.send(clock(), 'APPWT', JSON.stringify({ method, param, index, time: 1 }));

  test.each<[string, unknown, unknown, number | undefined, string, string, unknown]>([
    ['lightcolor', [360, 33, 7], [10, 150, 7], undefined, 'light', '3', 360],
    ['stop_sleep', 12, 13, undefined, 'sysinfo', '6.2', 12],
    ['bl', 73, 91, undefined, 'sysinfo', '4', 73],
    ['tm_unit', 1, 2, undefined, 'front', '2', 74.3],
    ['alarmset', ['"起"', 6, 5, 1, 1, 2, 0], ['x', 24, 0, 1, 1, 2, 0], 4, 'alarmlist', '4.0', '"起"'],
    ['tomatoset', ['Read', 30, 0, 1, 0], ['Read', '', 5, 1, 3], 0, 'tomatolist', '0', ['Read', 30, 0, 1, 3]],
    ['img_del', 0, 99, undefined, 'img', '0', 2],
  ])('%s is stored and answered; a wrong value changes nothing', (method, right, wrong, index, answer, at, value) => {
    send(method, right, index);
    send(method, wrong, index);
    expect(said(answer)).toHaveLength(2);
    for (const report of said(answer)) expect(report).toHaveProperty(`param.${at}`, value);
  });

  test('the supply with a display is a clock and stays a supply', () => {
    const supply = simulation.find('桌面时钟电源');
    for (const text of ['{"method":"tm_unit","param":1,"time":1}', '{"method":"find"}'])
      simulation.send(supply, 'APPWT', text);
    const reports = simulation.reports(supply, 'PROWT');
    expect(reports.map(report => report['method'])).toEqual(['sysinfo', 'front', 'pw_return']);
    expect([reports[0]!.param[2], reports[1]!.param[4], reports[1]!.param.length]).toEqual([1, 1, 11]);
  });

  test('says nothing by itself, nor to a quick reply', () => {
    send('qrep_s', '早', 2);
    vi.advanceTimersByTime(60_000);
    expect(simulation.reports(clock(), 'PROWT')).toEqual([]);
    send('qrep_f', undefined);
    expect(getLastReport('qrep')).toEqual(['hello', 'thank u', '早', '', '1']);
  });

  test('the focus timer pauses, finishes, rests and waits for the next cycle', () => {
    const passMinutes = (minutes: number) => simulation.clock.advance(minutes * 60_000);
    send('tomatoctl', 1);
    passMinutes(5);
    expect(said('tomato').map(({ param }) => param[6])).toEqual([1500, 1440, 1380, 1320, 1260, 1200]);
    send('tomatoctl', 0);
    passMinutes(60);
    send('tomatoctl', 1);
    expect(getLastReport('tomato')).toEqual([2, 0, 0, 0, 0, 25, 1200]);
    passMinutes(20);
    expect([getLastReport('tomato')[0], getLastReport('tomatolist')[0]]).toEqual([3, ['Reading', 25, 5, 1, 4]]);
    passMinutes(1);
    send('tomatoctl', 0);
    expect(getLastReport('tomato').slice(0, 6)).toEqual([2, 1, 0, 0, 0, 5]);
    clock().applyControl('endPeriod', true);
    expect(getLastReport('tomato')).toEqual([0, 0, 1, 0, 0, 25, 1500]);
    send('tomatoctl', 3);
    expect([getLastReport('tomato')[2], getLastReport('tomatolist')[0]]).toEqual([0, ['Reading', 25, 5, 1, 0]]);
  });

  test.each([
    ['ding', {}, { index: 6, state: 3, err: 0 }, 7],
    ['ding', { files: 6 }, { index: 5, state: 3, err: 0 }, 6],
    ['ding', { staysAt: 1 }, { index: 1, state: 2, err: 0 }, 1],
    ['ding', { failsAt: 2, err: 5 }, { index: 2, state: 4, err: 5 }, 2],
    ['unknown', {}, { index: 0, state: 4, err: 1 }, 0],
  ])('fetches the pack %s with %j', (pack, run, end, files) => {
    clock().applyControl('fontRun', run);
    send('font_all', `${settings.makerSite}/morvilentafont/${pack}/font16.bin`, 0);
    simulation.clock.advance(60_000);
    expect(said('font_upload').at(-1)).toMatchObject(end);
    expect(Object.keys(clock().files()).filter(name => name.startsWith('font'))).toHaveLength(files);
  });

  test('a paired one confirms texts to its partner, and no effects', () => {
    const partner = simulation.find('朋友的天气钟');
    clock().pairing = { id: '1', applicant: partner, recipient: clock(), status: 'pending' };
    clock().applyControl('pairing', 'accept');
    simulation.send(clock(), 'Interaction', '{"method":"text","content":"hi","time":1}');
    simulation.send(clock(), 'Interaction', '{"method":"sound","content":1,"time":1}');
    simulation.clock.advance(1000);
    expect(simulation.published.filter(({ topic }) => topic.startsWith('Interaction'))).toMatchObject([
      { topic: `Interaction${partner.mac}`, text: expect.stringContaining('"method":"reply"'), retain: true },
    ]);
  });
});

describe('around the clocks', () => {
  const sandbox = setUpSandboxTests();
  const [mine, theirs, friend] = ['A4:C1:38:00:00:0C', 'A4:C1:38:00:06:01', '+86-13800138001'];
  const upload = async (host: string, query: string, file: Buffer) => {
    const headers = { 'Content-Type': 'application/octet-stream' };
    const sent = { method: 'POST', headers, body: file.toString('base64') } as const;
    return JSON.parse((await sandbox.sendHttpRequest(`http://${host}/upload?${query}`, sent)).body.toString());
  };

  test('each keeps photos of its own form and size, while it is on the LAN', async () => {
    const pixels = Buffer.alloc(115_200, 'f800', 'hex');
    const bin = Buffer.concat([Buffer.from('04c0031e', 'hex'), pixels]);
    const photo = (width: number) => jpeg.encode({ width, height: 240, data: Buffer.alloc(width * 960) }).data;
    const slot = 'method=2&index=3&name=img';
    expect(await upload('10.0.0.60', slot, pixels)).toEqual({ err: 2 });
    expect((await sandbox.sendHttpRequest('http://10.0.0.60/photo/3.jpg')).status).toBe(404);
    expect(await upload('10.0.0.60', slot, bin)).toEqual({ err: 0 });
    expect((await sandbox.sendHttpRequest('http://10.0.0.60/photo/3.jpg')).body.equals(pixels)).toBe(true);
    expect(await upload('10.0.0.61', slot, photo(240))).toEqual({ err: 2 });
    expect(await upload('10.0.0.61', slot, photo(320))).toEqual({ err: 0 });
    expect(jpeg.decode((await sandbox.sendHttpRequest('http://10.0.0.61/photo/0.jpg')).body).width).toBe(320);
    await sandbox.control('phone', { lan: { devices: [] } });
    await expect(sandbox.sendHttpRequest('http://10.0.0.60/')).rejects.toThrow('network');
  });

  test('a font goes from the list of the maker to the clock', async () => {
    const { zh } = await (await fetch(`${sandbox.url}/site/maker/morvilentafont/setting.json?v=1`)).json();
    const font = Buffer.from(await (await fetch(`${zh[1].url}font45.bin`)).arrayBuffer());
    expect(font.toString('latin1')).toMatch(/^ding 45/);
    expect(await upload('10.0.0.60', 'method=0&index=4&name=font', font)).toEqual({ err: 0 });
    expect(await sandbox.fetchState(`device/${mine}/files`)).toMatchObject({ font4: font.toString('base64') });
    await sandbox.control('answer', { path: new URL(`${zh[1].url}font45.bin`).pathname, status: 500 });
    expect((await fetch(`${zh[1].url}font45.bin`)).status).toBe(500);
  });

  test('the weather differs by city, and only in its words by language', async () => {
    const weather = async (city: string, lang: string) =>
      JSON.stringify((await sandbox.callBackEnd(`weather/getWeatherInfo3?cityName=${city}&lang=${lang}`)).result);
    const numbers = (text: string) => text.match(/"-?\d+"/g);
    const [zh, en] = [await weather('Oslo', 'zh'), await weather('Oslo', 'en')];
    expect([zh.includes('风'), en.includes('风')]).toEqual([true, false]);
    expect(numbers(zh)).toEqual(numbers(en));
    expect(numbers(await weather('Lima', 'en'))).not.toEqual(numbers(en));
  });

  test('two accounts pair their clocks: refused, asked the other way, accepted, dissolved', async () => {
    const product = (await sandbox.devices()).find(({ mac }) => mac === mine)!.record.productBusinessId;
    const call = (name: string, mac: string, more = '') =>
      sandbox.callBackEnd(
        `deviceRelevance/${name}?userDeviceMac=${mac}${more}`,
        mac === theirs ? { phone: friend } : {},
      );
    const apply = (mac: string, to: string) =>
      call('applyDeviceRelevance', mac, `&productTypeId=${product}&releUserPhone=${encodeURIComponent(to)}`);
    const seen = async (mac: string) => (await call('getReleUserPhoneList', mac)).result as Record<string, string>;

    for (const to of ['+86-1', '+86-13800138000', '+1-owner@example.com'])
      expect((await apply(mine, to)).success).toBe(false);
    expect((await apply(mine, friend)).success).toBe(true);
    expect((await apply(mine, friend)).success).toBe(false);
    await expect(sandbox.control(`device/${mine}`, { pairing: 'accept' })).rejects.toThrow('no request');
    await sandbox.control(`device/${theirs}`, { pairing: 'refuse' });
    const refused = await seen(mine);
    expect(refused).toMatchObject({ releStatus: '2', releType: '0', userPhone: friend, userDeviceMac: theirs });

    await apply(theirs, '+86-13800138000');
    expect(await seen(mine)).toMatchObject({ releStatus: '0', releType: '1' });
    await sandbox.control(`device/${mine}`, { pairing: 'accept' });
    expect(await seen(theirs)).toMatchObject({ releStatus: '1', userPhone: '+86-13800138000', userDeviceMac: mine });
    expect((await seen(theirs))['businessId']).not.toBe(refused['businessId']);
    await call('cancelDeviceRelevance', mine);
    expect(await seen(theirs)).toBeNull();
  });
});
