// @vitest-environment node
import { beforeEach, expect, test } from 'vitest';

import { setUpCloudTests } from '../setUpCloudTests.mts';

const back = setUpCloudTests();
const { simulation, request, passMinutes, findBindingId } = back;
const LIGHT = '卧室调光灯';

// Ten seconds into a minute, so that none ends unasked.
beforeEach(() => simulation.clock.advance(70_000 - (simulation.clock.now() % 60_000)));

/** So many minutes from now, as the wall clock at UTC+8 will show it. */
const inMinutes = (minutes: number) =>
  new Date(simulation.clock.now() + (minutes + 480) * 60_000).toISOString().slice(0, 16).replace('T', ' ');
const create = (fields: string, name = LIGHT) =>
  request('device/createDingShi', `{${fields},userDeviceBusinessId:"${findBindingId(name)}"}`);
const once = (minutes: number, command = 'command-on') =>
  `type:"0",zhiXingCommandBusinessid:"${command}",zhiXingTime:"${inMinutes(minutes)}"`;
const list = (more = '', name = LIGHT) =>
  request('device/getAllDingShi', `{userDeviceBusinessId:"${findBindingId(name)}"${more}}`).result as Record<
    string,
    unknown
  >[];
const change = (path: string, { result }: { result: { businessId: string } }, more = '', token?: string) =>
  request(
    `device/${path}`,
    `{businessId:"${result.businessId}",userDeviceBusinessId:"${findBindingId(LIGHT)}"${more}}`,
    token,
  );
const switched = () => simulation.reports(simulation.find(LIGHT), 'returnnowstatus').map(report => report['switch']);
const getReports = () => simulation.reports(simulation.find(LIGHT), 'returntimerstate');

test('a once timer runs at its minute and is done; a change makes it run again', () => {
  const timer = create(once(5));
  passMinutes(4);
  expect(switched()).toEqual([]);
  passMinutes(1);
  expect([switched(), getReports()]).toEqual([['open'], [{ state: 1 }]]);
  const zhiXingTime = Math.floor(simulation.clock.now() / 60_000) * 60_000;
  expect(list()).toMatchObject([{ state: '0', zhiXingTime, zhiXingWanCheng: '1', zhiXingCommandName: 'On' }]);

  change('updateDingShi', timer, `,zhiXingTime:"${inMinutes(2)}"`);
  request('user/setLanguage?lang=zh_CN');
  expect(list()).toMatchObject([{ zhiXingWanCheng: '0', zhiXingCommandName: '开' }]);
  passMinutes(3000);
  expect(getReports()).toHaveLength(2);
});

test('saved within its minute it runs at once; past, disabled, deleted or without a command it switches nothing', () => {
  create(once(-1));
  change('updateDingShiState', create(once(1)), ',state:"1"');
  change('deleteDingShi', create(once(1)));
  create(once(1, ''));
  passMinutes(5);
  expect(switched()).toEqual([]);
  expect(list().map(record => record['zhiXingWanCheng'])).toEqual(['0', '0', '1']);
  create(once(0));
  passMinutes(0);
  expect(switched()).toEqual(['open']);
});

test('a weekly timer runs on its days only, week after week', () => {
  const tomorrow = new Date(simulation.clock.now() + 1445 * 60_000).getDay();
  const xingQi = '1'.padStart(tomorrow + 1, '0').padEnd(8, '0');
  create(`type:"1",zhiXingCommandBusinessid:"command-on",xingQi:"${xingQi}",kaiShiTime:"${inMinutes(5)}"`);
  // Hours to spare, for the week in which the clocks change.
  const runs = [20, 8, 6 * 24, 24].map(hours => (passMinutes(hours * 60), getReports().length));
  expect(runs).toEqual([0, 1, 1, 2]);
});

test('a loop goes round by the sum of its hours and minutes', () => {
  const commands = 'kaiShiZhiXingCommandid:"command-on",suiHouZhiXingCommandid:"command-off"';
  create(`type:"3",${commands},kaiShiTime:"${inMinutes(2)}",zhouQiShiChang:"1|75",suiHouShiJian:"0030",state:"0"`);
  expect([1, 1, 29, 1, 104, 1].map(minutes => (passMinutes(minutes), switched().length))).toEqual([0, 1, 1, 2, 2, 3]);
  expect(switched()).toEqual(['open', 'close', 'open']);
  expect([list().length, list(',type:"3"').length]).toEqual([0, 1]);
});

test('a thermostat keeps its channels apart, and stops when told', () => {
  const codes = (name: string) =>
    (request('userDevice/getDeviceCommand', `{businessId:"${findBindingId(name)}"}`).result as { code: string }[]).map(
      c => c.code,
    );
  expect([LIGHT, 'Study PC', 'Rain tank'].map(name => codes(name).join(''))).toEqual(['10', '150', '1023']);

  create(`${once(1, 'command-stop')},fenLu:"3"`, '客厅地暖');
  expect([list(',fenLu:1', '客厅地暖').length, list(',fenLu:3', '客厅地暖').length]).toEqual([0, 1]);
  passMinutes(1);
  expect(simulation.reports(simulation.find('客厅地暖'), 'PROWT').at(-1)!.param[18]).toBe(1);
});

test.each<[name: string, fenLu: string, word: string, place: number, byHand?: [word: string, text: string]]>([
  ['Dust extractor', '', 'ClientProducerToServer', 0],
  ['Guest room heater', '1', 'PROWT', 0],
  ['Orchid room', '1', 'PROWT', 29, ['APPWT', '{"method":"oprate","param":"M"}']],
  ['钢琴房', '2', 'PROWT', 8, ['APPWT', '{"method":"oprate","param":"M"}']],
  ['浴室温湿度', '2', '/returnjdqkg', 1, ['/setrhtempmodel', '{"commandContent":"S"}']],
  ['电镀电源', '', 'PowerRead', 16],
  ['Rack supply 3', '', 'PROWT', 16],
  ['Mains meter', '', 'PROWT', 8],
  ['Band saw', '', 'PROWT', 4],
])('%s understands the back end', (name, fenLu, topicName, position, byHand) => {
  if (byHand) simulation.send(simulation.find(name), ...byHand);
  const after = (command: string) => {
    create(`${once(1, command)},fenLu:"${fenLu}"`, name);
    passMinutes(1);
    return simulation.reports(simulation.find(name), topicName).at(-1)!.param[position];
  };
  expect(['command-off', 'command-on', 'command-off'].map(after)).toEqual([0, 1, 0]);
});

test("what cannot be read or run is refused, and so is another account's record", () => {
  const timer = create(once(5));
  const before = list();
  const answers = [
    create('type:"0"'),
    create('type:"0",zhiXingTime:"1704067200000"'),
    create(`type:"3",kaiShiTime:"${inMinutes(0)}",zhouQiShiChang:"0|0"`),
    change('updateDingShi', timer, ',state:"1",zhiXingTime:"2024-13-01 00:00"'),
    change('deleteDingShi', timer, '', '+86-13800138001'),
    request(
      'device/deleteDingShi',
      `{businessId:"${String(before[0]!['businessId'])}",userDeviceBusinessId:"${findBindingId('空压机')}"}`,
    ),
  ];
  expect(answers.filter(answer => answer.success)).toEqual([]);
  expect(list()).toEqual(before);
});

test('the seeded records leave the first hours alone', () => {
  passMinutes(12 * 60);
  expect(simulation.published.filter(({ topic }) => topic.startsWith('returntimerstate'))).toEqual([]);
});
