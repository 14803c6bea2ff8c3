// @vitest-environment node
import { beforeEach, expect, test } from 'vitest';

import { setUpBackEndTests } from '../setUpBackEndTests.mts';

const setup = setUpBackEndTests();
const { simulation, request, passMinutes, findBindingId } = setup;
const LIGHT = '卧室调光灯';

// Start 10 s after a full minute, so that the next minute begins only when a test moves the clock.
beforeEach(() => simulation.clock.advance(70_000 - (simulation.clock.now() % 60_000)));

/** Formats the time that is this many minutes from now. Like the app, uses the time zone UTC+8. */
const formatTimeIn = (minutes: number) =>
  new Date(simulation.clock.now() + (minutes + 480) * 60_000).toISOString().slice(0, 16).replace('T', ' ');
/**
 * The field names are unquoted, so the request text is an object literal and not strict JSON.
 */
const createTimer = (fields: string, name = LIGHT) =>
  request('device/createDingShi', `{${fields},userDeviceBusinessId:"${findBindingId(name)}"}`);
/**
 * Negative minutes give a time in the past, 0 gives the current minute, and an empty command
 * stands for a timer without one.
 */
const singleTimerFields = (minutes: number, command = 'command-on') =>
  `type:"0",zhiXingCommandBusinessid:"${command}",zhiXingTime:"${formatTimeIn(minutes)}"`;
/**
 * `more` is put right behind the id, so it must begin with a comma, as in `,type:"3"`.
 */
const fetchTimers = (more = '', name = LIGHT) =>
  request('device/getAllDingShi', `{userDeviceBusinessId:"${findBindingId(name)}"${more}}`).result as Record<
    string,
    unknown
  >[];
/**
 * Takes the whole response of `createTimer`, so that the two calls can be nested. Another
 * account's token can be given to try a change from outside.
 */
const changeTimer = (path: string, { result }: { result: { businessId: string } }, more = '', token?: string) =>
  request(
    `device/${path}`,
    `{businessId:"${result.businessId}",userDeviceBusinessId:"${findBindingId(LIGHT)}"${more}}`,
    token,
  );
const getSwitchReports = () =>
  simulation.getReports(simulation.findDevice(LIGHT), 'returnnowstatus').map(report => report['switch']);
/**
 * A timer report is sent for each run, even if the command is empty and the device does nothing.
 * It therefore counts runs, while `getSwitchReports` counts what the device did.
 */
const getTimerReports = () => simulation.getReports(simulation.findDevice(LIGHT), 'returntimerstate');

test('a timer that is set for a certain time runs once, and again after it was changed', () => {
  const timer = createTimer(singleTimerFields(5));
  passMinutes(4);
  expect(getSwitchReports()).toEqual([]);
  passMinutes(1);
  expect([getSwitchReports(), getTimerReports()]).toEqual([['open'], [{ state: 1 }]]);
  // Requests carry no seconds, so the stored time is the start of the current minute and not the
  // exact time of the clock.
  const zhiXingTime = Math.floor(simulation.clock.now() / 60_000) * 60_000;
  expect(fetchTimers()).toMatchObject([{ state: '0', zhiXingTime, zhiXingWanCheng: '1', zhiXingCommandName: 'On' }]);

  changeTimer('updateDingShi', timer, `,zhiXingTime:"${formatTimeIn(2)}"`);
  // The command's name is looked up at each fetch, so a change of language also shows on records
  // that were saved before.
  request('user/setLanguage?lang=zh_CN');
  expect(fetchTimers()).toMatchObject([{ zhiXingWanCheng: '0', zhiXingCommandName: '开' }]);
  // This is 50 hours, enough to show that the changed timer runs once more and does not repeat
  // daily.
  passMinutes(3000);
  expect(getTimerReports()).toHaveLength(2);
});

test('a timer that is due when it is saved runs at once, but a past, disabled, deleted or empty timer switches nothing', () => {
  // A timer is due only in its exact minute, so one that was missed is not made up for later.
  createTimer(singleTimerFields(-1));
  changeTimer('updateDingShiState', createTimer(singleTimerFields(1)), ',state:"1"');
  changeTimer('deleteDingShi', createTimer(singleTimerFields(1)));
  createTimer(singleTimerFields(1, ''));
  passMinutes(5);
  expect(getSwitchReports()).toEqual([]);
  // The records left are the past, the disabled and the empty timer, in this order. The empty one
  // counts as run, because its due command is an empty id and not `undefined`.
  expect(fetchTimers().map(record => record['zhiXingWanCheng'])).toEqual(['0', '0', '1']);
  createTimer(singleTimerFields(0));
  // No new minute begins here, so the run can only come from saving the timer.
  passMinutes(0);
  expect(getSwitchReports()).toEqual(['open']);
});

test('a weekly timer runs only on its weekdays, every week', () => {
  // The timer's time is 5 minutes from now, and 1445 minutes are a day and 5 minutes, so this is
  // the weekday of its first run, even just before midnight.
  const tomorrow = new Date(simulation.clock.now() + 1445 * 60_000).getDay();
  // For Wednesday, which is 3, `padStart` gives "0001" and `padEnd` makes it "00010000".
  const xingQi = '1'.padStart(tomorrow + 1, '0').padEnd(8, '0');
  createTimer(`type:"1",zhiXingCommandBusinessid:"command-on",xingQi:"${xingQi}",kaiShiTime:"${formatTimeIn(5)}"`);
  // The test waits a few hours longer than necessary, in case daylight saving time starts or ends in this week.
  const runs = [20, 8, 6 * 24, 24].map(hours => {
    passMinutes(hours * 60);
    return getTimerReports().length;
  });
  // The first run is due after 24 h 5 min and the second after 192 h 5 min. The checks come after
  // 20, 28, 172 and 196 hours, so they see 0, 1, 1 and 2 runs.
  expect(runs).toEqual([0, 1, 1, 2]);
});

test('the period of a loop is the sum of its hours and minutes', () => {
  const commands = 'kaiShiZhiXingCommandid:"command-on",suiHouZhiXingCommandid:"command-off"';
  createTimer(
    `type:"3",${commands},kaiShiTime:"${formatTimeIn(2)}",zhouQiShiChang:"1|75",suiHouShiJian:"0030",state:"0"`,
  );
  const reportCounts = [1, 1, 29, 1, 104, 1].map(minutes => {
    passMinutes(minutes);
    return getSwitchReports().length;
  });
  // The period "1|75" is 60 + 75 = 135 minutes. The loop starts at minute 2, sends its second
  // command at minute 32 and begins again at minute 137. The checks are at minutes 1, 2, 31, 32,
  // 136 and 137, just before and at each command.
  expect(reportCounts).toEqual([0, 1, 1, 2, 2, 3]);
  expect(getSwitchReports()).toEqual(['open', 'close', 'open']);
  // Without a type, the list leaves out loops, so the same record appears only when type 3 is
  // asked for.
  expect([fetchTimers().length, fetchTimers(',type:"3"').length]).toEqual([0, 1]);
});

test('a thermostat has separate timers for each output, and one can trigger the emergency stop', () => {
  const fetchCommandCodes = (name: string) =>
    (request('userDevice/getDeviceCommand', `{businessId:"${findBindingId(name)}"}`).result as { code: string }[]).map(
      c => c.code,
    );
  // The codes are compared in the order in which the device's commands are listed, so a reordered
  // list fails too.
  expect([LIGHT, 'Study PC', 'Rain tank'].map(name => fetchCommandCodes(name).join(''))).toEqual(['10', '150', '1023']);

  createTimer(`${singleTimerFields(1, 'command-stop')},fenLu:"3"`, '客厅地暖');
  // The output is sent as a number here, although the record keeps it as text.
  expect([fetchTimers(',fenLu:1', '客厅地暖').length, fetchTimers(',fenLu:3', '客厅地暖').length]).toEqual([0, 1]);
  passMinutes(1);
  expect(simulation.getReports(simulation.findDevice('客厅地暖'), 'PROWT').at(-1)!.param[18]).toBe(1);
});

type ModeCommand = [topicName: string, text: string];
/**
 * `position` is the index of the output's state in the `param` list of a report. Some devices only switch their outputs
 * in manual mode, so the test first sends the command `selectManualMode`.
 */
test.each<[name: string, fenLu: string, topicName: string, position: number, selectManualMode?: ModeCommand]>([
  ['Dust extractor', '', 'ClientProducerToServer', 0],
  ['Guest room heater', '1', 'PROWT', 0],
  ['Orchid room', '1', 'PROWT', 29, ['APPWT', '{"method":"oprate","param":"M"}']],
  ['钢琴房', '2', 'PROWT', 8, ['APPWT', '{"method":"oprate","param":"M"}']],
  ['浴室温湿度', '2', '/returnjdqkg', 1, ['/setrhtempmodel', '{"commandContent":"S"}']],
  ['电镀电源', '', 'PowerRead', 16],
  ['Rack supply 3', '', 'PROWT', 16],
  ['Mains meter', '', 'PROWT', 8],
  ['Band saw', '', 'PROWT', 4],
])('%s carries out the commands of its timers', (name, fenLu, topicName, position, selectManualMode) => {
  if (selectManualMode) simulation.send(simulation.findDevice(name), ...selectManualMode);
  const runTimedCommand = (command: string) => {
    createTimer(`${singleTimerFields(1, command)},fenLu:"${fenLu}"`, name);
    passMinutes(1);
    // Only the latest report counts, since earlier commands have left reports of their own.
    return simulation.getReports(simulation.findDevice(name), topicName).at(-1)!.param[position];
  };
  // The runs follow one another, each with a new timer. Beginning with "off" makes sure that the 1
  // comes from the "on" command and not from the device's first state.
  expect(['command-off', 'command-on', 'command-off'].map(runTimedCommand)).toEqual([0, 1, 0]);
});

test("invalid records are refused, and so are changes to another account's or device's record", () => {
  const timer = createTimer(singleTimerFields(5));
  // Taken before the refused requests, to be compared with the list after them.
  const before = fetchTimers();
  const responses = [
    createTimer('type:"0"'),
    createTimer('type:"0",zhiXingTime:"1704067200000"'),
    createTimer(`type:"3",kaiShiTime:"${formatTimeIn(0)}",zhouQiShiChang:"0|0"`),
    changeTimer('updateDingShi', timer, ',state:"1",zhiXingTime:"2024-13-01 00:00"'),
    changeTimer('deleteDingShi', timer, '', '+86-13800138001'),
    request(
      'device/deleteDingShi',
      `{businessId:"${String(before[0]!['businessId'])}",userDeviceBusinessId:"${findBindingId('空压机')}"}`,
    ),
  ];
  // Filtering, instead of checking one by one, makes a failure show the responses that were
  // wrongly accepted.
  expect(responses.filter(response => response.success)).toEqual([]);
  // This also covers the update with a valid `state` and an impossible month: neither value may be
  // stored. The refused new records must not be in the list either.
  expect(fetchTimers()).toEqual(before);
});

test('the timers of a new sandbox do not run in the first 12 hours', () => {
  passMinutes(12 * 60);
  // The topic ends with a device's MAC address, so comparing only its beginning covers all
  // devices.
  expect(simulation.published.filter(({ topic }) => topic.startsWith('returntimerstate'))).toEqual([]);
});
