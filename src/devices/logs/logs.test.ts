import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';

import type { ScreenNavigation, Screen } from '../../navigation/Screen';
import { files } from '../../platform/storage/files';
import { alerts, answerAlert } from '../../shell/alerts';
import { CryptoHelper } from '../../shell/backEnd/CryptoHelper';
import { setLanguage } from '../../shell/i18n';
import {
  type BackEndRequest,
  mockBackEnd,
  mockFiles,
  mockNavigation,
  takeToast,
  clearToasts,
} from '../../testing/mocks';
import { advanceTime, flushPromises } from '../../testing/time';
import { ActionLog, LevelActionLog } from './ActionLog';
import { CurveLog } from './CurveLog';
import { LevelLog, SampleLog } from './SampleLog';
import { SupplyLog } from './SupplyLog';

const now = new Date(2025, 2, 5, 9, 4, 7, 600);
const [midnight, nowSeconds] = [new Date(2025, 2, 5).getTime() / 1000, Math.floor(now.getTime() / 1000)];
const countPath = '/api/userDevice/getCurUserLogSurplusCount';
const deductionPath = '/api/userDevice/aliRiZhiCount';
const refusal = { errorCode: 'Busy' };

/** The records of the log, newest first. */
let records: object[];
/** Responses that replace the page at an offset. `undefined` means that there is no response. */
let specialAnswers: Record<string, object | undefined>;
let backEnd: ReturnType<typeof mockBackEnd>;
let folder: ReturnType<typeof mockFiles>;
const openedScreens: Screen[] = [];

const samples = (n: number) =>
  Array.from({ length: n }, (_, i) => ({ __time__: nowSeconds - 60 * i, wd: `${i}.50`, V: '12.00', A: '0.100' }));
const answerPage = ({ query: { offset = '', line } }: BackEndRequest) =>
  offset in specialAnswers ? specialAnswers[offset] : records.slice(Number(offset), Number(offset) + Number(line));

beforeEach(() => {
  vi.useFakeTimers({ now });
  setLanguage('en');
  alerts.clear();
  clearToasts();
  [records, specialAnswers, folder] = [samples(2), {}, mockFiles()];
  backEnd = mockBackEnd({
    '/logstores/wenshidu': answerPage,
    '/logstores/dianyuan': answerPage,
    [countPath]: { result: 1000 },
    [deductionPath]: {},
  });
});
afterEach(() => openedScreens.splice(0).forEach(screen => screen.unmount()));

async function openScreen<S extends Screen>(Class: new (navigation: ScreenNavigation<never>) => S, params = {}) {
  const navigation = mockNavigation({
    macAddress: 'A4:0B',
    nickName: 'Shed',
    sheBeiBusinessId: 'd',
    productBusinessId: 'p',
    ...params,
  });
  const screen = new Class(navigation as never);
  openedScreens.push(screen);
  screen.mount();
  await flushPromises();
  return Object.assign(screen, { opened: navigation.openedRoutes });
}
const getPageRequests = () => backEnd.requests.filter(({ path }) => path.startsWith('/logstores'));
const getDeductions = () =>
  backEnd.requests
    .filter(({ path }) => path === deductionPath)
    .map(({ query }) => CryptoHelper.aesDecrypt(query.params!));
const getAlertTexts = () => alerts.map(({ title, message }) => title || message);

describe('lists', () => {
  test.each([
    [SampleLog, { wenDuDanWei: 'C' }, 'wenshidu', 'WSD', ''],
    [SampleLog, { wenDuDanWei: '%' }, 'wenshidu', 'SD', ''],
    [SampleLog, {}, 'wenshidu', 'WSD', ''],
    [SupplyLog, {}, 'dianyuan', 'dianyuan', ''],
    [ActionLog, { addValue: null }, 'wenshidu', 'JDQ', ''],
    [ActionLog, { addValue: 0 }, 'wenshidu', 'JDQ', '%20and%20add%3A0'],
  ] as const)('loads the records of today, 20 per page: case %#', async (Class, params, store, topic, add) => {
    (await openScreen<SampleLog | SupplyLog | ActionLog>(Class, params)).list.loadMore();
    expect(backEnd.requestLines).toEqual(
      [0, 20].map(
        offset =>
          `GET /logstores/${store}?from=${midnight}&line=20&offset=${offset}` +
          `&query=%2A%20and%20source%3A%20A4%5C%3A0B${add}&reverse=true&to=${nowSeconds}&topic=${topic}&type=log`,
      ),
    );
  });

  test('shows the response in an alert if the log service refuses a request, and does not say that there is no data', async () => {
    specialAnswers = { 0: refusal };
    const { list } = await openScreen(ActionLog);
    expect(getAlertTexts()).toEqual([expect.stringContaining('"errorCode":"Busy"')]);
    expect(list.state).toMatchObject({ list: [], wuShuJu: false, chuShiHuaJiaZai: false });
  });

  test('repeats the request for a page until there is a response', async () => {
    specialAnswers = { 0: undefined };
    const { list } = await openScreen(ActionLog);
    expect(list.state).toMatchObject({ list: [], chuShiHuaJiaZai: true });
    specialAnswers = {};
    await advanceTime(1000);
    expect([list.state.list.length, list.state.chuShiHuaJiaZai, getPageRequests().length]).toEqual([2, false, 2]);
  });

  test('shows causes and actions by their codes, some of which have another meaning for levels', async () => {
    records = [{ tp: 3, cz: 1 }, { tp: '9', cz: '12' }, { tp: '23', cz: '13' }, { tp: 'constructor' }, {}];
    const openAndDescribe = async (Class: typeof ActionLog) =>
      (await openScreen(Class)).list.state.list.map(([cause, , action]) => `${cause}/${action}`);
    expect(await openAndDescribe(ActionLog)).toEqual(['APP/Relay ON', 'Alarm_OTP/ON', '23/', 'constructor/', '/']);
    expect((await openAndDescribe(LevelActionLog)).slice(0, 2)).toEqual(['APP/Relay ON', '液位过高/ON']);
  });

  const describeLog = (screen: SampleLog) => {
    const cells = screen.list.state.list.map(sample => screen.formatValue(sample));
    return [screen.valueHeader, getPageRequests().at(-1)!.query.topic, ...cells].join(' ');
  };

  test('a tap on the table header changes the unit from °C to °F and back, but not for a hygrostat or a level', async () => {
    records = ['25', '23.50', -40, '0.25'].map(wd => ({ wd }));
    expect((await openScreen(SampleLog, { wenDuDanWei: '%' })).hasOneUnit).toBe(true);
    const screen = await openScreen(SampleLog, { wenDuDanWei: 'C' });
    expect(screen.hasOneUnit).toBe(false);
    const celsius = 'Temp℃ WSD 25 23.5 -40 0.25';
    for (const line of [celsius, 'Temp℉ WSD 77 74.3 -40 32.5', celsius]) {
      expect(describeLog(screen)).toBe(line);
      screen.switchUnit();
      await flushPromises();
    }
    expect(describeLog(await openScreen(LevelLog, { wenDuDanWei: '%' }))).toBe('% SD 25 23.5 -40 0.25');
    expect(describeLog(await openScreen(LevelLog, { wenDuDanWei: 'F' }))).toBe('% WSD 25 23.5 -40 0.25');
  });

  test('while the unit is unknown, shows temperatures, or humidities if there are no temperatures', async () => {
    const shownLogs: string[] = [];
    for (const loggedTopic of ['WSD', 'SD', 'none']) {
      backEnd.answers['/logstores/wenshidu'] = ({ query }: BackEndRequest) =>
        query.topic === loggedTopic && query.offset === '0' ? [{ wd: '25' }] : [];
      const screen = await openScreen(SampleLog);
      shownLogs.push(`${screen.valueHeader} ${screen.list.state.list.length}`);
    }
    expect(shownLogs).toEqual(['Temp℃ 1', 'Humi% 1', 'Temp℃ 0']);
  });

  test.each([1, 2])(
    'with an unknown unit, also finds humidities if the user taps "Query" while they load, and responses arrive in the wrong order: %i times',
    async taps => {
      const delays = [900, 500, 100];
      backEnd.answers['/logstores/wenshidu'] = ({ query }: BackEndRequest) =>
        new Promise(resolve => setTimeout(resolve, delays.shift() ?? 0, query.topic === 'SD' ? [{ wd: '25' }] : []));
      const screen = await openScreen(SampleLog);
      for (let n = 0; n < taps; n++) screen.list.reload();
      await advanceTime(2000);
      expect([screen.valueHeader, screen.list.state.list.length]).toEqual(['Humi%', 1]);
    },
  );

  test('the chart begins with the oldest value, and has the unit of the list', async () => {
    records = [{ wd: '25', __time__: nowSeconds }, { wd: '20', __time__: nowSeconds - 60 }, {}];
    const openAndDescribe = async (Class: typeof SampleLog, wenDuDanWei: string) => {
      const screen = await openScreen(Class, { wenDuDanWei });
      const values = screen.createChartPoints(screen.list.state.list).map(({ value }) => value);
      return [...values, screen.unitSign];
    };
    expect(await openAndDescribe(SampleLog, 'F')).toEqual([undefined, 68, 77, '℉']);
    expect(await openAndDescribe(SampleLog, 'C')).toEqual([undefined, 20, 25, '℃']);
    expect(await openAndDescribe(LevelLog, 'F')).toEqual([undefined, 20, 25, '%']);
  });

  test('the user picks the date, then the time; a start after the end is refused, and nothing loads before a query', async () => {
    const { range, list } = await openScreen(ActionLog);
    range.openPicker('startTime');
    range.onDateTimePicked(new Date(2025, 2, 6));
    expect([takeToast(), range.state.picker?.step]).toEqual([
      'The end time cannot be less than the start time',
      'time',
    ]);
    range.onDateTimePicked(new Date(2000, 0, 1, 8, 30));
    range.openPicker('endTime');
    range.onDateTimePicked(new Date(2025, 2, 7));
    range.onDateTimePicked(new Date(2000, 0, 1, 1, 2));
    range.openPicker('endTime');
    range.onDateTimePicked(new Date(2025, 2, 4));
    expect(takeToast()).toBeDefined();
    expect(getPageRequests()).toHaveLength(1);
    list.loadMore();
    const { from, to } = getPageRequests()[1]!.query;
    expect([from, to].map(at => new Date(Number(at) * 1000))).toEqual([
      new Date(2025, 2, 5, 8, 30),
      new Date(2025, 2, 7, 1, 2, 7),
    ]);
  });

  test('the end of the time range is the time of each query, until the user chooses it', async () => {
    const { range } = await openScreen(ActionLog);
    await advanceTime(600_000);
    range.openPicker('startTime');
    // Later than the opening of the screen.
    range.onDateTimePicked(now);
    range.onDateTimePicked(new Date(2025, 2, 5, 9, 10));
    expect([takeToast(), range.state.startTime]).toEqual([undefined, new Date(2025, 2, 5, 9, 10)]);
    await advanceTime(600_000);
    range.updateEnd();
    expect(range.unixSeconds.to).toBe(nowSeconds + 1200);
    range.openPicker('endTime');
    range.onDateTimePicked(now);
    range.onDateTimePicked(new Date(2025, 2, 5, 9, 12));
    await advanceTime(600_000);
    range.updateEnd();
    expect(range.state.endTime).toEqual(new Date(2025, 2, 5, 9, 12, range.state.endTime.getSeconds(), 600));
  });

  test('the curve is interrupted where records are missing', async () => {
    records = [0, 1, 2, 600, 601].map(minutes => ({ __time__: nowSeconds - 60 * minutes, wd: '20' }));
    const { chartOption } = (await openScreen(CurveLog)).state;
    const positions = [
      [0, 20],
      [1, 20],
      [2, null],
      [2, 20],
      [3, 20],
      [4, 20],
    ].map(value => ({ value }));
    expect(chartOption).toMatchObject({ series: [{ data: positions }] });
  });

  test('the curve starts with the oldest record, and ignores all queries except the last', async () => {
    const screen = await openScreen(CurveLog);
    const expectedChart = {
      xAxis: { data: ['3/5 09:03', '3/5 09:04'] },
      series: [{ data: [{ value: [0, 1.5] }, { value: [1, 0.5] }] }],
    };
    expect(screen.state.chartOption).toMatchObject(expectedChart);
    specialAnswers = { 0: new Promise(resolve => setTimeout(resolve, 500, samples(7))) };
    void screen.chaXunShuJu();
    specialAnswers = {};
    void screen.chaXunShuJu();
    await advanceTime(500);
    expect([screen.state.chartOption, screen.logExport.state]).toMatchObject([
      expectedChart,
      { waitModalShow: true, exportSize: 2 },
    ]);

    specialAnswers = { 100: undefined };
    await screen.chaXunShuJu();
    expect([getAlertTexts(), screen.logExport.state.waitModalShow]).toEqual([['Network error'], false]);
  });
});

describe('exports', () => {
  type ExportScreen = new (navigation: ScreenNavigation<never>) => SampleLog | SupplyLog | CurveLog;
  const values = '3/5,09:04:07,0.50\r\n3/5,09:03:07,1.50\r\n';
  const temperatures = `Company:velMorax,F=32+C*1.8\r\nDate,Time,Temp(C)\r\n${values}`;

  test.each<[ExportScreen, string, unit?: string]>([
    [SampleLog, temperatures],
    [SampleLog, `Company:velMorax\r\nDate,Time,Humidity(%)\r\n${values}`, '%'],
    [LevelLog, `Company:velMorax\r\nDate,Time,Level(%)\r\n${values}`],
    [CurveLog, temperatures],
    [SupplyLog, 'Company:velMorax\r\nDate,Time,V,A\r\n3/5,09:04:07,12.00,0.100\r\n3/5,09:03:07,12.00,0.100\r\n'],
  ])(
    'writes the file and shows a toast, then shares the file and deducts the credits after two seconds: case %#',
    async (Class, text, wenDuDanWei = 'F') => {
      const screen = await openScreen(Class, { wenDuDanWei });
      void screen.daoChuShuJu();
      await advanceTime(1);
      expect([...folder.saved]).toEqual([['Shed20250305090407.csv', `\uFEFF${text}`]]);
      expect([takeToast(), folder.shared, getDeductions()]).toEqual(['export success,total count：2', [], []]);
      await advanceTime(2000);
      expect(backEnd.requestLines.at(-1) === `POST ${countPath}`).toBe(Class === CurveLog);
      screen.unmount();
      expect([folder.shared.length, getDeductions()]).toEqual([1, ['{"mc":"A4:0B","tp":"1","dt":"13579","cc":"2"}']]);
    },
  );

  test('with an unknown unit, also exports humidities, even before the list has found them', async () => {
    backEnd.answers['/logstores/wenshidu'] = (request: BackEndRequest) =>
      request.query.topic === 'SD' ? answerPage(request) : [];
    const screen = await openScreen(SampleLog);
    // As it is until the list has found the humidities.
    screen.state.wenDuDianWei = 'C';
    void screen.daoChuShuJu();
    await advanceTime(1);
    expect([...folder.saved.values()]).toEqual([`\uFEFFCompany:velMorax\r\nDate,Time,Humidity(%)\r\n${values}`]);
  });

  const refused = expect.stringContaining('Busy') as string;
  const tooFew = 'not enough remaining times';
  const problems = {
    refused: () => (specialAnswers = { 200: refusal }),
    cut: () => (specialAnswers = { 200: undefined }),
    unwritable: () => (folder.isWritable = false),
    expired: () => (backEnd.answers[countPath] = { success: false, result: null }),
  };
  // The log has 250 records. A number as `problem` is the number of credits that are left.
  test.each<[ExportScreen, keyof typeof problems | number, rows: number | undefined, string[]]>([
    [SampleLog, 'refused', 200, [refused]],
    [SampleLog, 'cut', undefined, ['Network error']],
    [SampleLog, 'unwritable', undefined, ['Export failed']],
    [SampleLog, 0, 250, []],
    [SupplyLog, 'refused', 200, [refused]],
    [SupplyLog, 'cut', undefined, ['Network error']],
    [SupplyLog, 'unwritable', undefined, ['Export failed']],
    [SupplyLog, 250, 250, []],
    [SupplyLog, 249, undefined, [tooFew]],
    [SupplyLog, 'expired', undefined, ['Export failed']],
    [CurveLog, 'refused', 200, [refused]],
    [CurveLog, 'cut', undefined, ['Network error']],
    [CurveLog, 'unwritable', undefined, ['Export failed']],
    [CurveLog, 249, undefined, [tooFew]],
    // This screen still knows the number of credits from when it was opened.
    [CurveLog, 'expired', 250, []],
  ])(
    'exports the right rows and shows the right alerts if there is a problem: case %#',
    async (Class, problem, rows, alertTexts) => {
      records = samples(250);
      const screen = await openScreen(Class);
      if (typeof problem === 'number') backEnd.answers[countPath] = { result: problem };
      else problems[problem]();
      void screen.daoChuShuJu();
      await advanceTime(2001);
      const outcome = rows === undefined ? [] : [rows];
      expect([...folder.saved.values()].map(text => text.split('\r\n').length - 3)).toEqual(outcome);
      expect(getDeductions().map(text => Number(/"cc":"(\d+)"/.exec(text)![1]))).toEqual(outcome);
      expect([getAlertTexts(), screen.logExport.state.waitModalShow]).toEqual([alertTexts, false]);
    },
  );

  test.each<[ExportScreen, number, string, object]>([
    [SupplyLog, 0, 'SheBeiCaoZuoGouMaiPinCiScreen', { sheBeiBusinessId: 'd', productBusinessId: 'p' }],
    [SupplyLog, -3, 'SheBeiCaoZuoGouMaiPinCiScreen', { sheBeiBusinessId: 'd', productBusinessId: 'p' }],
    [CurveLog, 99, 'SheBeiCaoZuoAliSlsPinCiScreen', { macAddress: 'A4:0B' }],
  ])(
    'refuses to export even an empty range with too few credits, and "Buy now" opens the right screen: case %#',
    async (Class, result, ...route) => {
      records = [];
      backEnd.answers[countPath] = { result };
      const screen = await openScreen(Class);
      await screen.daoChuShuJu();
      answerAlert(alerts[0]!.buttons[1]);
      expect([screen.opened, folder.saved.size]).toEqual([[route], 0]);
    },
  );

  test.each([
    [99, 'You have less than 100 times left to export'],
    [100, ''],
  ])('with %i credits for more rows, the message is %j', async (result, message) => {
    records = samples(250);
    backEnd.answers[countPath] = { result };
    await (await openScreen(SupplyLog)).daoChuShuJu();
    expect(alerts.at(-1)).toMatchObject({ title: 'not enough remaining times', message });
  });

  test('stops loading when the screen closes; if the file exists by then, only deducts the credits', async () => {
    records = samples(250);
    specialAnswers = { 100: new Promise(resolve => setTimeout(resolve, 500, records.slice(100, 200))) };
    const loadingScreen = await openScreen(SampleLog);
    void loadingScreen.daoChuShuJu();
    await advanceTime(1);
    loadingScreen.unmount();
    await advanceTime(3000);
    expect([getPageRequests().at(-1)!.query.offset, folder.saved.size, getDeductions()]).toEqual(['100', 0, []]);

    const savedScreen = await openScreen(SampleLog);
    void savedScreen.daoChuShuJu();
    await advanceTime(1);
    savedScreen.unmount();
    expect(getDeductions()).toHaveLength(1);

    const savingScreen = await openScreen(SampleLog);
    vi.mocked(files.save).mockImplementation(async name => {
      savingScreen.unmount();
      return name;
    });
    void savingScreen.daoChuShuJu();
    await advanceTime(3000);
    expect([getDeductions().length, folder.shared]).toEqual([2, []]);
  });
});
