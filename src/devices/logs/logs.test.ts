import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';

import type { ScreenNavigation, Screen } from '../../navigation/Screen';
import { files } from '../../platform/storage/files';
import { alerts, answerAlert } from '../../shell/alerts';
import { CryptoHelper } from '../../shell/backEnd/CryptoHelper';
import { setLanguage } from '../../shell/i18n';
import { type BackEndRequest, mockBackEnd, mockFiles, mockNavigation, takeToast } from '../../testing/mocks';
import { ActionLog, LevelActionLog } from './ActionLog';
import { CurveLog } from './CurveLog';
import { LevelLog, SampleLog } from './SampleLog';
import { SupplyLog } from './SupplyLog';

const now = new Date(2025, 2, 5, 9, 4, 7, 600);
const [midnight, second] = [new Date(2025, 2, 5).getTime() / 1000, Math.floor(now.getTime() / 1000)];
const count = '/api/userDevice/getCurUserLogSurplusCount';
const deduction = '/api/userDevice/aliRiZhiCount';
const refusal = { errorCode: 'Busy' };

/** The log, newest first, and what the service does in place of the page at an offset. */
let records: object[];
let oddAnswers: Record<string, object | undefined>;
let backEnd: ReturnType<typeof mockBackEnd>;
let folder: ReturnType<typeof mockFiles>;
const opened: Screen[] = [];

const samples = (n: number) =>
  Array.from({ length: n }, (_, i) => ({ __time__: second - 60 * i, wd: `${i}.50`, V: '12.00', A: '0.100' }));
const answerPage = ({ query: { offset = '', line } }: BackEndRequest) =>
  offset in oddAnswers ? oddAnswers[offset] : records.slice(Number(offset), Number(offset) + Number(line));

beforeEach(() => {
  vi.useFakeTimers({ now });
  setLanguage('en');
  alerts.clear();
  takeToast();
  [records, oddAnswers, folder] = [samples(2), {}, mockFiles()];
  backEnd = mockBackEnd({
    '/logstores/wenshidu': answerPage,
    '/logstores/dianyuan': answerPage,
    [count]: { result: 1000 },
    [deduction]: {},
  });
});
afterEach(() => opened.splice(0).forEach(screen => screen.unmount()));

const advanceTime = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
async function open<S extends Screen>(Class: new (navigation: ScreenNavigation<never>) => S, params = {}) {
  const navigation = mockNavigation({
    macAddress: 'A4:0B',
    nickName: 'Shed',
    sheBeiBusinessId: 'd',
    productBusinessId: 'p',
    ...params,
  });
  const screen = new Class(navigation as never);
  opened.push(screen);
  screen.mount();
  await advanceTime();
  return Object.assign(screen, { opened: navigation.openedRoutes });
}
const pageRequests = () => backEnd.requests.filter(({ path }) => path.startsWith('/logstores'));
const deductions = () =>
  backEnd.requests.filter(({ path }) => path === deduction).map(({ query }) => CryptoHelper.aesDecrypt(query.params!));
const alertTexts = () => alerts.map(({ title, message }) => title || message);

describe('lists', () => {
  test.each([
    [SampleLog, { wenDuDanWei: 'C' }, 'wenshidu', 'WSD', ''],
    [SampleLog, { wenDuDanWei: '%' }, 'wenshidu', 'SD', ''],
    [SampleLog, {}, 'wenshidu', 'WSD', ''],
    [SupplyLog, {}, 'dianyuan', 'dianyuan', ''],
    [ActionLog, { addValue: null }, 'wenshidu', 'JDQ', ''],
    [ActionLog, { addValue: 0 }, 'wenshidu', 'JDQ', '%20and%20add%3A0'],
  ] as const)('%# asks for today, 20 at a time', async (Class, params, store, topic, add) => {
    (await open<SampleLog | SupplyLog | ActionLog>(Class, params)).list.loadMore();
    expect(backEnd.addresses).toEqual(
      [0, 20].map(
        offset =>
          `GET /logstores/${store}?from=${midnight}&line=20&offset=${offset}` +
          `&query=%2A%20and%20source%3A%20A4%5C%3A0B${add}&reverse=true&to=${second}&topic=${topic}&type=log`,
      ),
    );
  });

  test('a refused query is an alert with the answer, and no "no data"', async () => {
    oddAnswers = { 0: refusal };
    const { list } = await open(ActionLog);
    expect(alertTexts()).toEqual([expect.stringContaining('"errorCode":"Busy"')]);
    expect(list.state).toMatchObject({ list: [], wuShuJu: false, chuShiHuaJiaZai: false });
  });

  test('a page that was lost on the way is asked for until it is there', async () => {
    oddAnswers = { 0: undefined };
    const { list } = await open(ActionLog);
    expect(list.state).toMatchObject({ list: [], chuShiHuaJiaZai: true });
    oddAnswers = {};
    await advanceTime(1000);
    expect([list.state.list.length, list.state.chuShiHuaJiaZai, pageRequests().length]).toEqual([2, false, 2]);
  });

  test('causes and actions by their codes, as numbers too; a level has four of its own', async () => {
    records = [{ tp: 3, cz: 1 }, { tp: '9', cz: '12' }, { tp: '23', cz: '13' }, { tp: 'constructor' }, {}];
    const openAndDescribe = async (Class: typeof ActionLog) =>
      (await open(Class)).list.state.list.map(([cause, , action]) => `${cause}/${action}`);
    expect(await openAndDescribe(ActionLog)).toEqual(['APP/Relay ON', 'Alarm_OTP/ON', '23/', 'constructor/', '/']);
    expect((await openAndDescribe(LevelActionLog)).slice(0, 2)).toEqual(['APP/Relay ON', '液位过高/ON']);
  });

  test('taps on the head go from a guessed % to °C to °F; a hygrostat has no other unit; a level is a percentage in every unit', async () => {
    records = ['25', '23.50', -40, '0.25'].map(wd => ({ wd }));
    const describeLog = (screen: SampleLog) => {
      const cells = screen.list.state.list.map(sample => screen.formatValue(sample));
      return [screen.valueHeader, pageRequests().at(-1)!.query.topic, ...cells].join(' ');
    };
    expect((await open(SampleLog, { wenDuDanWei: '%' })).hasOneUnit).toBe(true);
    const screen = await open(SampleLog, { wenDuDanWei: '%', isUnitGuessed: true });
    expect(screen.hasOneUnit).toBe(false);
    const celsius = 'Temp℃ WSD 25 23.5 -40 0.25';
    for (const line of ['Humi% SD 25 23.5 -40 0.25', celsius, 'Temp℉ WSD 77 74.3 -40 32.5', celsius]) {
      expect(describeLog(screen)).toBe(line);
      screen.switchUnit();
      await advanceTime();
    }
    expect(describeLog(await open(LevelLog, { wenDuDanWei: '%' }))).toBe('% SD 25 23.5 -40 0.25');
    expect(describeLog(await open(LevelLog, { wenDuDanWei: 'F' }))).toBe('% WSD 25 23.5 -40 0.25');
  });

  test('the range: day, then time, seconds kept; a start after the end is refused; nothing loads by itself', async () => {
    const { range, list } = await open(ActionLog);
    range.openPicker('startTime');
    range.confirm(new Date(2025, 2, 6));
    expect([takeToast(), range.state.picker?.step]).toEqual([
      'The end time cannot be less than the start time',
      'time',
    ]);
    range.confirm(new Date(2000, 0, 1, 8, 30));
    range.openPicker('endTime');
    range.confirm(new Date(2025, 2, 7));
    range.confirm(new Date(2000, 0, 1, 1, 2));
    range.openPicker('endTime');
    range.confirm(new Date(2025, 2, 4));
    expect(takeToast()).toBeDefined();
    expect(pageRequests()).toHaveLength(1);
    list.loadMore();
    const { from, to } = pageRequests()[1]!.query;
    expect([from, to].map(at => new Date(Number(at) * 1000))).toEqual([
      new Date(2025, 2, 5, 8, 30),
      new Date(2025, 2, 7, 1, 2, 7),
    ]);
  });

  test('the curve runs from old to new, in numbers, and takes only the latest query', async () => {
    const screen = await open(CurveLog);
    const expectedChart = { xAxis: { data: ['3/5 09:03', '3/5 09:04'] }, series: [{ data: [1.5, 0.5] }] };
    expect(screen.state.chartOption).toMatchObject(expectedChart);
    oddAnswers = { 0: new Promise(resolve => setTimeout(resolve, 500, samples(7))) };
    void screen.chaXunShuJu();
    oddAnswers = {};
    void screen.chaXunShuJu();
    await advanceTime(500);
    expect([screen.state.chartOption, screen.logExport.state]).toMatchObject([
      expectedChart,
      { waitModalShow: true, exportSize: 2 },
    ]);

    oddAnswers = { 100: undefined };
    await screen.chaXunShuJu();
    expect([alertTexts(), screen.logExport.state.waitModalShow]).toEqual([['TypeError: no answer'], false]);
  });
});

describe('exports', () => {
  type ExportScreen = new (navigation: ScreenNavigation<never>) => SampleLog | SupplyLog | CurveLog;
  const temperatures = 'Company:velMorax,F=32+C*1.8\r\nDate,Time,Temp(C)\r\n3/5,09:04:07,0.50\r\n3/5,09:03:07,1.50\r\n';

  test.each<[ExportScreen, string]>([
    [SampleLog, temperatures],
    [CurveLog, temperatures],
    [SupplyLog, 'Company:velMorax\r\nDate,Time,V,A\r\n3/5,09:04:07,12.00,0.100\r\n3/5,09:03:07,12.00,0.100\r\n'],
  ])('%# the file, the toast, and 2 s later the share sheet and one deduction', async (Class, text) => {
    const screen = await open(Class, { wenDuDanWei: 'F' });
    void screen.daoChuShuJu();
    await advanceTime(1);
    expect([...folder.saved]).toEqual([['Shed20250305090407.csv', `\uFEFF${text}`]]);
    expect([takeToast(), folder.shared, deductions()]).toEqual(['export success,total count：2', [], []]);
    await advanceTime(2000);
    expect(backEnd.addresses.at(-1) === `POST ${count}`).toBe(Class === CurveLog);
    screen.unmount();
    expect([folder.shared.length, deductions()]).toEqual([1, ['{"mc":"A4:0B","tp":"1","dt":"13579","cc":"2"}']]);
  });

  const refused = expect.stringContaining('Busy') as string;
  const tooFew = 'not enough remaining times';
  const troubles = {
    refused: () => (oddAnswers = { 200: refusal }),
    cut: () => (oddAnswers = { 200: undefined }),
    unwritable: () => (folder.isWritable = false),
    expired: () => (backEnd.answers[count] = { success: false, result: null }),
  };
  // Of 250 records; a number is the account's credits.
  test.each<[ExportScreen, keyof typeof troubles | number, rows: number | undefined, string[]]>([
    [SampleLog, 'refused', 200, [refused]],
    [SampleLog, 'cut', undefined, []],
    [SampleLog, 'unwritable', undefined, []],
    [SampleLog, 0, 250, []],
    [SupplyLog, 'refused', 200, [refused]],
    [SupplyLog, 'cut', undefined, []],
    [SupplyLog, 'unwritable', undefined, ['Export failed']],
    [SupplyLog, 250, 250, []],
    [SupplyLog, 249, undefined, [tooFew]],
    [SupplyLog, 'expired', undefined, ['Export failed']],
    [CurveLog, 'refused', 200, [refused]],
    [CurveLog, 'cut', undefined, ['TypeError: no answer']],
    [CurveLog, 'unwritable', undefined, []],
    [CurveLog, 249, undefined, [tooFew]],
    // The count from its opening stays in force.
    [CurveLog, 'expired', 250, []],
  ])('%# with %2$s', async (Class, trouble, rows, said) => {
    records = samples(250);
    const screen = await open(Class);
    if (typeof trouble === 'number') backEnd.answers[count] = { result: trouble };
    else troubles[trouble]();
    void screen.daoChuShuJu();
    await advanceTime(2001);
    const outcome = rows === undefined ? [] : [rows];
    expect([...folder.saved.values()].map(text => text.split('\r\n').length - 3)).toEqual(outcome);
    expect(deductions().map(text => Number(/"cc":"(\d+)"/.exec(text)![1]))).toEqual(outcome);
    expect([alertTexts(), screen.logExport.state.waitModalShow]).toEqual([said, false]);
  });

  test.each<[ExportScreen, number, string, object]>([
    [SupplyLog, 0, 'SheBeiCaoZuoGouMaiPinCiScreen', { sheBeiBusinessId: 'd', productBusinessId: 'p' }],
    [SupplyLog, -3, 'SheBeiCaoZuoGouMaiPinCiScreen', { sheBeiBusinessId: 'd', productBusinessId: 'p' }],
    [CurveLog, 99, 'SheBeiCaoZuoAliSlsPinCiScreen', { macAddress: 'A4:0B' }],
  ])('%# too few credits refuse even an empty range, and "Buy now" leads on', async (Class, result, ...door) => {
    records = [];
    backEnd.answers[count] = { result };
    const screen = await open(Class);
    await screen.daoChuShuJu();
    answerAlert(alerts[0]!.buttons[1]);
    expect([screen.opened, folder.saved.size]).toEqual([[door], 0]);
  });

  test('closing stops the gathering; once the file is there it sends the deduction at once, without a share sheet', async () => {
    records = samples(250);
    oddAnswers = { 100: new Promise(resolve => setTimeout(resolve, 500, records.slice(100, 200))) };
    const gathering = await open(SampleLog);
    void gathering.daoChuShuJu();
    await advanceTime(1);
    gathering.unmount();
    await advanceTime(3000);
    expect([pageRequests().at(-1)!.query.offset, folder.saved.size, deductions()]).toEqual(['100', 0, []]);

    const written = await open(SampleLog);
    void written.daoChuShuJu();
    await advanceTime(1);
    written.unmount();
    expect(deductions()).toHaveLength(1);

    const writing = await open(SampleLog);
    vi.mocked(files.save).mockImplementation(async name => (writing.unmount(), name));
    void writing.daoChuShuJu();
    await advanceTime(3000);
    expect([deductions().length, folder.shared]).toEqual([2, []]);
  });
});
