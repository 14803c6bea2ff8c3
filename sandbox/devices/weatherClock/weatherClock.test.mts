// @vitest-environment node
import jpeg from 'jpeg-js';
import { describe, expect, test, vi } from 'vitest';

import { settings } from '../../../src/shell/settings.ts';
import { setUpSandboxTests } from '../../setUpSandboxTests.mts';
import { setUpDeviceTests } from '../setUpDeviceTests.mts';

// Commands go in as JSON on the topic APPWT and answers are read back from PROWT, so a clock is
// judged by its messages, plus its controls and stored files. Time is simulated, and a test has to
// advance it before timers go on. The second suite works through the whole sandbox instead, over
// HTTP and the back end, because uploads, weather and pairings involve the phone, accounts and
// several devices.
describe('a weather clock', () => {
  const simulation = setUpDeviceTests();
  const getClock = () => simulation.findDevice('床头天气钟');
  const getReports = (method: string) =>
    simulation.getReports(getClock(), 'PROWT').filter(report => report['method'] === method);
  // Without such a report this throws, because `param` is then read from undefined; a missing
  // answer can't pass unnoticed.
  const getLastReport = (method: string) => getReports(method).at(-1)!.param;
  // JSON.stringify leaves out keys that are undefined, so a command without an index, or without a
  // param like qrep_f, is sent without that key.
  const send = (method: string, param: unknown, index?: number) =>
    simulation.send(getClock(), 'APPWT', JSON.stringify({ method, param, index, time: 1 }));

  // The columns are the command, a valid and an invalid value, the index, the method of the reply,
  // the path inside its param and the value expected there. Path '6.2' means param[6][2]. The
  // expected value can differ from the one sent: tm_unit 1 is seen as 74.3 in front, and tomatoset
  // ends with 0 but is reported with 3, a number that the clock keeps itself.
  test.each<[string, unknown, unknown, number | undefined, string, string, unknown]>([
    ['lightcolor', [360, 33, 7], [10, 150, 7], undefined, 'light', '3', 360],
    ['stop_sleep', 12, 13, undefined, 'sysinfo', '6.2', 12],
    ['bl', 73, 91, undefined, 'sysinfo', '4', 73],
    ['tm_unit', 1, 2, undefined, 'front', '2', 74.3],
    ['alarmset', ['"起"', 6, 5, 1, 1, 2, 0], ['x', 24, 0, 1, 1, 2, 0], 4, 'alarmlist', '4.0', '"起"'],
    ['tomatoset', ['Read', 30, 0, 1, 0], ['Read', '', 5, 1, 3], 0, 'tomatolist', '0', ['Read', 30, 0, 1, 3]],
    ['img_del', 0, 99, undefined, 'img', '0', 2],
  ])(
    'stores and reports the value of %s, and ignores an invalid value',
    (method, validValue, invalidValue, index, replyMethod, path, expectedValue) => {
      send(method, validValue, index);
      send(method, invalidValue, index);
      // Both commands must be answered, and the second answer must still carry the first value.
      // That shows that an invalid value is refused without silence.
      expect(getReports(replyMethod)).toHaveLength(2);
      for (const report of getReports(replyMethod)) expect(report).toHaveProperty(`param.${path}`, expectedValue);
    },
  );

  test('a power supply with a clock display answers the commands of both', () => {
    const supply = simulation.findDevice('桌面时钟电源');
    for (const text of ['{"method":"tm_unit","param":1,"time":1}', '{"method":"find"}'])
      simulation.send(supply, 'APPWT', text);
    const reports = simulation.getReports(supply, 'PROWT');
    // A single tm_unit gives two reports, sysinfo and front, and find adds pw_return. The unit 1
    // must then appear at place 2 of the first and at place 4 of the second.
    expect(reports.map(report => report['method'])).toEqual(['sysinfo', 'front', 'pw_return']);
    expect([reports[0]!.param[2], reports[1]!.param[4], reports[1]!.param.length]).toEqual([1, 1, 11]);
  });

  test('sends no reports without a query, nor after storing a quick reply', () => {
    send('qrep_s', '早', 2);
    // Let a minute pass, so that a report sent by a timer would be in the list too.
    vi.advanceTimersByTime(60_000);
    expect(simulation.getReports(getClock(), 'PROWT')).toEqual([]);
    // Only this query brings the replies back. Index 2 counts from zero, so the stored text is the
    // third entry and its neighbours are unchanged.
    send('qrep_f', undefined);
    expect(getLastReport('qrep')).toEqual(['hello', 'thank u', '早', '', '1']);
  });

  test('the focus timer pauses, finishes, rests and waits for the next cycle', () => {
    const passMinutes = (minutes: number) => simulation.clock.advance(minutes * 60_000);
    send('tomatoctl', 1);
    passMinutes(5);
    // The last number is the seconds left: 25 × 60 = 1500 at the start, then 60 fewer per minute.
    // Five minutes therefore make six reports.
    expect(getReports('tomato').map(({ param }) => param[6])).toEqual([1500, 1440, 1380, 1320, 1260, 1200]);
    send('tomatoctl', 0);
    // An hour in the pause must not count: after it the timer still has 1200 seconds.
    passMinutes(60);
    send('tomatoctl', 1);
    expect(getLastReport('tomato')).toEqual([2, 0, 0, 0, 0, 25, 1200]);
    // These twenty minutes use up the 1200 seconds, so the focus period ends exactly here.
    passMinutes(20);
    expect([getLastReport('tomato')[0], getLastReport('tomatolist')[0]]).toEqual([3, ['Reading', 25, 5, 1, 4]]);
    passMinutes(1);
    send('tomatoctl', 0);
    // Place 5 holds the length of the period, now the 5 minutes of rest from the preset instead of
    // its 25. The seconds left are cut off, as they aren't the point here.
    expect(getLastReport('tomato').slice(0, 6)).toEqual([2, 1, 0, 0, 0, 5]);
    // Ending the rest by the control saves waiting for it. The timer then stands at a full 1500
    // seconds again, with 1 at place 2, which command 3 sets back to 0 together with the last
    // number of the preset.
    getClock().applyControl('endPeriod', true);
    expect(getLastReport('tomato')).toEqual([0, 0, 1, 0, 0, 25, 1500]);
    send('tomatoctl', 3);
    expect([getLastReport('tomato')[2], getLastReport('tomatolist')[0]]).toEqual([0, ['Reading', 25, 5, 1, 0]]);
  });

  // `index` counts files from zero, so a full run of seven ends at 6. A run that stays at or fails
  // at index n has stored only the files before it: failing at 2 leaves font files 0 and 1, hence
  // 2.
  test.each([
    ['ding', {}, { index: 6, state: 3, err: 0 }, 7],
    ['ding', { files: 6 }, { index: 5, state: 3, err: 0 }, 6],
    ['ding', { staysAt: 1 }, { index: 1, state: 2, err: 0 }, 1],
    ['ding', { failsAt: 2, err: 5 }, { index: 2, state: 4, err: 5 }, 2],
    ['unknown', {}, { index: 0, state: 4, err: 1 }, 0],
  ])('downloads the font pack %s with the options %j', (pack, run, end, files) => {
    getClock().applyControl('fontRun', run);
    // The command names only the first file; the clock has to get the others of the pack by
    // itself.
    send('font_all', `${settings.manufacturerSite}/morvilentafont/${pack}/font16.bin`, 0);
    simulation.clock.advance(60_000);
    expect(getReports('font_upload').at(-1)).toMatchObject(end);
    expect(Object.keys(getClock().getFiles()).filter(name => name.startsWith('font'))).toHaveLength(files);
  });

  test('a paired clock confirms texts to its partner, but no sounds', () => {
    const partner = simulation.findDevice('朋友的天气钟');
    // The pairing must be set before the control accepts it. It is put in directly here, without
    // the back end that the last test of this file uses.
    getClock().pairing = { id: '1', applicant: partner, recipient: getClock(), status: 'pending' };
    getClock().applyControl('pairing', 'accept');
    simulation.send(getClock(), 'Interaction', '{"method":"text","content":"hi","time":1}');
    simulation.send(getClock(), 'Interaction', '{"method":"sound","content":1,"time":1}');
    simulation.clock.advance(1000);
    // Matching an array also compares its length, so a second message, such as a reply to the
    // sound, would fail here.
    expect(simulation.published.filter(({ topic }) => topic.startsWith('Interaction'))).toMatchObject([
      { topic: `Interaction${partner.mac}`, text: expect.stringContaining('"method":"reply"'), retain: true },
    ]);
  });
});

describe('weather clocks in the whole sandbox', () => {
  const sandbox = setUpSandboxTests();
  const [mine, theirs, friend] = ['A4:C1:38:00:00:0C', 'A4:C1:38:00:06:01', '+86-13800138001'];
  const upload = async (host: string, query: string, file: Buffer) => {
    const headers = { 'Content-Type': 'application/octet-stream' };
    const sent = { method: 'POST', headers, body: file.toString('base64') } as const;
    return JSON.parse((await sandbox.sendHttpRequest(`http://${host}/upload?${query}`, sent)).body.toString());
  };

  test('each clock accepts only photos of its own format and size, while it is on the LAN', async () => {
    const pixels = Buffer.alloc(115_200, 'f800', 'hex');
    const bin = Buffer.concat([Buffer.from('04c0031e', 'hex'), pixels]);
    // jpeg-js takes four bytes per pixel, so 240 rows need width × 240 × 4 = width × 960 bytes.
    const photo = (width: number) => jpeg.encode({ width, height: 240, data: Buffer.alloc(width * 960) }).data;
    const slot = 'method=2&index=3&name=img';
    // The bare pixels are refused, and nothing may be stored for them. With the four bytes in
    // front they are accepted, and the clock serves them without those bytes.
    expect(await upload('10.0.0.60', slot, pixels)).toEqual({ err: 2 });
    expect((await sandbox.sendHttpRequest('http://10.0.0.60/photo/3.jpg')).status).toBe(404);
    expect(await upload('10.0.0.60', slot, bin)).toEqual({ err: 0 });
    expect((await sandbox.sendHttpRequest('http://10.0.0.60/photo/3.jpg')).body.equals(pixels)).toBe(true);
    expect(await upload('10.0.0.61', slot, photo(240))).toEqual({ err: 2 });
    expect(await upload('10.0.0.61', slot, photo(320))).toEqual({ err: 0 });
    expect(jpeg.decode((await sandbox.sendHttpRequest('http://10.0.0.61/photo/0.jpg')).body).width).toBe(320);
    // An empty list takes both clocks off the local network, so the same address now fails like an
    // unreachable host.
    await sandbox.postControl('phone', { lan: { devices: [] } });
    await expect(sandbox.sendHttpRequest('http://10.0.0.60/')).rejects.toThrow('network');
  });

  test("a font from the manufacturer's list can be uploaded to the clock", async () => {
    const { zh } = await (await fetch(`${sandbox.url}/site/maker/morvilentafont/setting.json?v=1`)).json();
    const font = Buffer.from(await (await fetch(`${zh[1].url}font45.bin`)).arrayBuffer());
    // Latin-1 turns each byte into one character, so the start of a binary font can be matched as
    // text.
    expect(font.toString('latin1')).toMatch(/^ding 45/);
    expect(await upload('10.0.0.60', 'method=0&index=4&name=font', font)).toEqual({ err: 0 });
    expect(await sandbox.fetchState(`device/${mine}/files`)).toMatchObject({ font4: font.toString('base64') });
    // The prepared answer is found by path alone and takes precedence over the font that was
    // served before.
    await sandbox.postControl('answer', { path: new URL(`${zh[1].url}font45.bin`).pathname, status: 500 });
    expect((await fetch(`${zh[1].url}font45.bin`)).status).toBe(500);
  });

  test('the weather depends on the city, and the language changes only its texts', async () => {
    const weather = async (city: string, lang: string) =>
      JSON.stringify((await sandbox.callBackEnd(`weather/getWeatherInfo3?cityName=${city}&lang=${lang}`)).result);
    // Only whole numbers in quotes are compared. If there were none, both languages would give
    // null and agree, but the comparison with Lima would then fail.
    const numbers = (text: string) => text.match(/"-?\d+"/g);
    const [zh, en] = [await weather('Oslo', 'zh'), await weather('Oslo', 'en')];
    expect([zh.includes('风'), en.includes('风')]).toEqual([true, false]);
    expect(numbers(zh)).toEqual(numbers(en));
    expect(numbers(await weather('Lima', 'en'))).not.toEqual(numbers(en));
  });

  test('two accounts can refuse, accept and end a pairing of their clocks', async () => {
    const product = (await sandbox.fetchDevices()).find(({ mac }) => mac === mine)!.record.productBusinessId;
    // The address decides who asks: calls for the other clock are made from the friend's account,
    // the rest from the default one.
    const callPairing = (name: string, mac: string, more = '') =>
      sandbox.callBackEnd(
        `deviceRelevance/${name}?userDeviceMac=${mac}${more}`,
        mac === theirs ? { phone: friend } : {},
      );
    // The account starts with a plus sign, which would be read as a space in a query if it weren't
    // encoded.
    const requestPairing = (mac: string, to: string) =>
      callPairing('applyDeviceRelevance', mac, `&productTypeId=${product}&releUserPhone=${encodeURIComponent(to)}`);
    const getPairing = async (mac: string) =>
      (await callPairing('getReleUserPhoneList', mac)).result as Record<string, string>;

    for (const to of ['+86-1', '+86-13800138000', '+1-owner@example.com'])
      expect((await requestPairing(mine, to)).success).toBe(false);
    expect((await requestPairing(mine, friend)).success).toBe(true);
    // A second request fails while the first is still waiting for its answer.
    expect((await requestPairing(mine, friend)).success).toBe(false);
    // The clock that asked can't accept its own request; only the other one has something to
    // answer.
    await expect(sandbox.postControl(`device/${mine}`, { pairing: 'accept' })).rejects.toThrow('no request');
    await sandbox.postControl(`device/${theirs}`, { pairing: 'refuse' });
    const refused = await getPairing(mine);
    // Each side sees the other's account and clock. The type is 0 for the side that asked and 1
    // for the side that was asked; the status is 0 while waiting, 1 when accepted and 2 when
    // refused.
    expect(refused).toMatchObject({ releStatus: '2', releType: '0', userPhone: friend, userDeviceMac: theirs });

    await requestPairing(theirs, '+86-13800138000');
    expect(await getPairing(mine)).toMatchObject({ releStatus: '0', releType: '1' });
    await sandbox.postControl(`device/${mine}`, { pairing: 'accept' });
    expect(await getPairing(theirs)).toMatchObject({
      releStatus: '1',
      userPhone: '+86-13800138000',
      userDeviceMac: mine,
    });
    // The new request after the refusal is a record of its own, not the old one revived.
    expect((await getPairing(theirs))['businessId']).not.toBe(refused['businessId']);
    // One side is enough to end a pairing, and it is then gone for the other side too.
    await callPairing('cancelDeviceRelevance', mine);
    expect(await getPairing(theirs)).toBeNull();
  });
});
