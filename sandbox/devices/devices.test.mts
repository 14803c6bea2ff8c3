// @vitest-environment node
import { expect, test, vi } from 'vitest';

import { settings } from '../../src/shell/settings.ts';
import type { SimulatedDevice } from '../types.mts';
import { setUpDeviceTests } from './setUpDeviceTests.mts';

/**
 * Drives simulated devices through messages and fake time, and checks what they publish. A test
 * finds a device by name, passes it a command with `send`, and reads the answers from
 * `simulation.published`, either directly or parsed by `getReports`. The tests read replies right
 * after `send`, and move the timers or the clock themselves only for later effects. They share
 * this one simulation and rely on starting with initial device states and an empty `published`, as
 * the exact message counts below show.
 */
const simulation = setUpDeviceTests();
/**
 * Only functions are taken out here. Tests assign a new array to `simulation.published`, so a
 * variable holding the old array would miss all later messages.
 */
const { findDevice, getReports, send } = simulation;

test('there is a device for every class and product that the app knows', () => {
  const records = simulation.devices.map(({ record }) => record);
  // An id may match either the class or the product of a record, because `settings.products` mixes
  // both kinds. Collecting names instead of a boolean makes a failure show which entries lack a
  // device.
  const missing = Object.entries(settings.products)
    .filter(([, id]) => !records.some(r => r.productClassifyBusinessId === id || r.productBusinessId === id))
    .map(([name]) => name);
  expect(missing).toEqual([]);
  // The MAC address is part of the topics, so two devices with the same address would receive each
  // other's commands and mix up their reports.
  expect(new Set(records.map(r => r.macAddress)).size).toBe(records.length);
});

/** The queries that the app's device list sends to every device. */
const queries = [
  ['findisonline', '{}'],
  ['findnowstatus', '{method: "getStatus", mac: "<mac>", commandContent: "","time":1}'],
  ['ServerProducerToClient', '{"method":"find"}'],
  ['APPWT', '{"method":"find","time":1}'],
  ['PowerRefresh', '{"method":"refresh", "MAC":"<mac>", "time":1}'],
] as const;

/**
 * Each row contains a device's name, the topic name of its status reports, the path of a value in the status, and the
 * expected value.
 */
const statusExamples = [
  ['Living room lamp', 'returnnowstatus', 'switch', 'open'],
  ['Dust extractor', 'ClientProducerToServer', 'param.0', 1],
  ['Study PC', 'ClientProducerToServer', 'param.0', 0],
  ['客厅地暖', 'PROWT', 'param.1', 'A'],
  ['Garage frost guard', 'PROWT', 'ERR', 5],
  ['番茄棚', 'PROWT', 'param.15', 2],
  ['Orchid room', 'PROWT', 'param.0', 2],
  ['Propagator', 'PROWT', 'param.1', 1],
  ['备用加热器', 'PROWT', 'param.2', 0],
  ['鲜切花冷库', 'PROWT', 'param.1', 2],
  ['育苗棚三路控制器', 'PROWT', 'param.1.8', 2],
  ['浴室温湿度', '/returnnowstatus', 'params.unit', 'C'],
  ['钢琴房', 'PROWT', 'param.1', 'C'],
  ['Bench supply', 'PROWT', 'param.16', 1],
  ['60V 老化电源', 'PROWT', 'param.34', 1],
  ['Rack supply 3', 'PROWT', 'param.39', 3],
  ['电镀电源', 'PowerRead', 'param.15', 1],
  ['Mains meter', 'PROWT', 'param.8', 1],
  ['Signal generator', 'PROWT', 'param.1', 1],
  ['单路信号源', 'PROWT', 'param.1', 0],
  ['Band saw', 'PROWT', 'param.4', 0],
  ["Grandma's heating pad", 'PROWT', 'param.20', 3],
] as const;

test.each(statusExamples)(
  '%s replies to the queries of the device list on "%s" only',
  (name, topicName, path, value) => {
    const device = findDevice(name);
    // Every device gets all five queries, including those meant for other device types, and has to
    // leave the foreign ones unanswered.
    for (const [queryTopicName, query] of queries) send(device, queryTopicName, query);
    expect(getReports(device, 'returnisonline')).toEqual([{ isOnLine: true, version: expect.stringMatching(/^V1/) }]);
    // Only the first report is compared, as a device may answer more than one of the queries. Dots
    // in the path step into nested values: `param.1.8` reads `param[1][8]`.
    expect(getReports(device, topicName)[0]).toHaveProperty(path, value);
    // Topics are matched by substring because they also contain the MAC address. What is left was
    // sent on a topic that the row doesn't expect.
    const others = simulation.published.filter(
      ({ topic }) => !topic.includes('returnisonline') && !topic.includes(topicName),
    );
    expect(others).toEqual([]);
  },
);

/**
 * Each row contains a device's name, the topic name and the text of a command, the path of a value in the reply, and
 * the expected value.
 */
const commandExamples = [
  [
    'Living room lamp',
    'ServerProducerToClient',
    '{"method":"operate","MAC":"<mac>","switch":"close"}',
    'switch',
    'close',
  ],
  ['Dust extractor', 'ServerProducerToClient', '{"method":"led",param: 1, "time":"1.5"}', 'param.7', 1],
  ['Study PC', 'ServerProducerToClient', '{"method":"wself","time":1.5,"param":["1","45"]}', 'param.5', 45],
  ['客厅地暖', 'APPWT', '{"method":"oprate","param":"M","time":1}', 'param.1', 'M'],
  ['Wine cellar', 'APPWT', '{"method":"stemp","param":"7.5","time":1}', 'param.6', 7.5],
  ['番茄棚', 'APPWT', '{"method":"relay","param":"close","time":1}', 'param.0', 0],
  ['Orchid room', 'APPWT', '{"method":"led","param":1,"time":1}', 'param.21', 1],
  ['Propagator', 'APPWT', '{"method":"relay","param":1,"time":1}', 'param.0', 1],
  ['备用加热器', 'APPWT', '{"method":"e_stop","param":1,"time":1}', 'param.2', 1],
  ['鲜切花冷库', 'APPWT', '{"method":"cy_modify","param":[12,30],"time":1}', 'param.22', 30],
  ['钢琴房', 'APPWT', '{"method":"shumi","param":[60.5,50],"time":1}', 'param.10', 605],
  ['Bench supply', 'APPWT', '{"method":"ONOFF","param":0,"add":null,"time":1}', 'param.0', 0],
  ['60V 老化电源', 'APPWT', '{"method":"DEVICE","param":1,"add":null,"time":1}', 'param.34', 0],
  ['Rack supply 3', 'APPWT', '{"method":"V-SET","param":900,"add":3,"time":1}', 'param.12', 900],
  ['电镀电源', 'PowerWrite', '{method: "ONOFF", param: 1, "time":1}', 'param.15', 0],
  ['Mains meter', 'APPWT', '{"method":"relay","param":"close","time":1}', 'param.8', 0],
  ['Signal generator', 'APPWT', '{"method":"CH2-FREQ","param":[2,125], "time":1}', 'param.14', 125],
  ['单路信号源', 'APPWT', '{"method":"ONOFF","param":1, "time":1}', 'param.1', 1],
  ['Band saw', 'APPWT', '{"method":"pwm_sw","param":open,"time":1}', 'param.4', 1],
  ["Grandma's heating pad", 'APPWT', '{"method":"t_off","param":2,"time":1}', 'param.8', 2],
  ['Kitchen clock', 'TimeSet', '{"method":"A-BL","param":[1,7,0,8,22,0,1],"time":1}', 'A-BL.1', 7],
  ['床头天气钟', 'APPWT', '{"method":"city","param":["上海","Shanghai"],"time":1}', 'param.5', 'Shanghai'],
] as const;

test.each(commandExamples)('%s carries out a command on "%s": %s', (name, topicName, text, path, value) => {
  send(findDevice(name), topicName, text);
  // Exactly one message means that the reply to the command already contains the new state,
  // without a second query.
  expect(simulation.published).toHaveLength(1);
  // Some commands in the table aren't strict JSON, for example `"param":open`, but replies must
  // be, since `JSON.parse` throws otherwise. Values can change their scale or type on the way: the
  // humidity row sends 60.5 and expects 605, and the "wself" row sends the text "45" and expects
  // the number 45.
  expect(JSON.parse(simulation.published[0]!.text)).toHaveProperty(path, value);
});

test('a device replies after 50 to 200 ms, keeps commands in order, has its initial state after a reset, and ignores invalid messages', () => {
  const lamp = findDevice('Living room lamp');
  // The states alternate, so a swapped pair of replies would show. The last one is "close", which
  // lets the check after the reset tell the initial "open" from a state that was merely kept.
  const switchStates = Array.from({ length: 20 }, (_, i) => (i % 2 ? 'close' : 'open'));
  // This calls `receive` directly instead of `send`, so that no time passes between the 20
  // commands and their delays overlap.
  for (const switchState of switchStates)
    lamp.receive(`ServerProducerToClient${lamp.mac}`, `{"method":"operate","switch":"${switchState}"}`);
  vi.advanceTimersByTime(49);
  expect(simulation.published).toEqual([]);
  // 49 + 151 = 200 ms, the upper limit of the delay, so all 20 replies must have arrived by now.
  vi.advanceTimersByTime(151);
  expect(getReports(lamp, 'returnnowstatus').map(r => r['switch'])).toEqual(switchStates);

  simulation.reset();
  // The device is looked up again, because the reset may leave `lamp` pointing to an object that
  // is no longer part of the simulation. For `getReports`, the old object still identifies the
  // right topic.
  send(findDevice('Living room lamp'), 'findnowstatus', '{}');
  expect(getReports(lamp, 'returnnowstatus')).toEqual([{ switch: 'open' }]);

  simulation.published = [];
  // "constructor" is a name that every plain object inherits, so a bare lookup in a handler table
  // would find a function for it. The other texts are empty, incomplete, not an object, or have
  // trailing characters.
  for (const text of ['', '{', '[1]', '{"method":}', '{"method":"constructor"}', '{"method":"operate"} x', 'null'])
    send(findDevice('Living room lamp'), 'ServerProducerToClient', text);
  // This supply accepts commands with the address 3, as in the table above. A command for address
  // 4 must stay unanswered.
  send(findDevice('Rack supply 3'), 'APPWT', '{"method":"ONOFF","param":0,"add":4,"time":1}');
  expect(simulation.published).toEqual([]);
});

test('an inching relay switches off after its time, and a PC takes 3 s to start or stop, also if the test moves the clock', () => {
  const lamp = findDevice('卧室调光灯');
  send(lamp, 'setselflock', '{"method":"update","MAC":"<mac>","param":["1","125"]}');
  expect(getReports(lamp, 'returnselflock')).toEqual([{ param: [1, 125] }]);
  send(lamp, 'ServerProducerToClient', '{"method":"operate","MAC":"<mac>","switch":"open"}');
  // The relay is set to 125 s. The clock covers 124 s, when it must still be on, and the fake
  // timers cover the last second, so the delay has to hold across both ways of moving time.
  simulation.clock.advance(124_000);
  expect(getReports(lamp, 'returnnowstatus')).toEqual([{ switch: 'open' }]);
  vi.advanceTimersByTime(1000);
  expect(getReports(lamp, 'returnnowstatus').at(-1)).toEqual({ switch: 'close' });

  const stick = findDevice('Study PC');
  for (const method of ['poweron', 'softoff', 'forceoff', 'poweron', 'restart']) {
    send(stick, 'ServerProducerToClient', `{"method":"${method}","param":""}`);
    vi.advanceTimersByTime(3000);
  }
  const getStates = () => getReports(stick, 'ClientProducerToServer').map(r => r.param[0]);
  // By command: "poweron" gives 2, 1; "softoff" gives 3, 0; "forceoff" on the stopped PC gives a
  // single 0; "poweron" gives 2, 1 again; "restart" gives 5, 1. The PC is running afterwards,
  // which the shutdown timer below needs.
  expect(getStates()).toEqual([2, 1, 3, 0, 0, 2, 1, 5, 1]);

  send(stick, 'ServerProducerToClient', '{"method":"wself","param":["1","30"]}');
  simulation.published = [];
  // The timer is set to 30 minutes: nothing may happen after 29, and the two further minutes also
  // leave room for the 3 s that stopping takes.
  simulation.clock.advance(29 * 60_000);
  expect(getStates()).toEqual([]);
  simulation.clock.advance(2 * 60_000);
  expect(getStates()).toEqual([3, 0]);
});

test('the temperature rises while a thermostat heats, falls otherwise, and is reported every few seconds', () => {
  const heater = findDevice('Guest room heater');
  const getReadingsWhile = (relay: string) => {
    send(heater, 'APPWT', `{"method":"relay","param":"${relay}","time":1}`);
    // Drops the reply to the command, so that only the periodic reports of the next minute count.
    simulation.published = [];
    vi.advanceTimersByTime(60_000);
    return getReports(heater, 'PROWT').map(r => Number(r.param[3]));
  };
  // The order matters: heating runs first, so the cooling phase starts from the raised
  // temperature.
  const [warmer, colder] = [getReadingsWhile('open'), getReadingsWhile('close')];
  // Comparing with a sorted copy allows equal neighbours, but no step in the wrong direction.
  expect(warmer).toEqual(warmer.toSorted((a, b) => a - b));
  expect(colder).toEqual(colder.toSorted((a, b) => b - a));
  expect(warmer.at(-1)! - warmer[0]!).toBeGreaterThan(1);
  // At most 20 reports in 60 s means one every 3 s or slower on average.
  expect(warmer.length).toBeLessThanOrEqual(20);
});

test('selected commands or their replies can get lost, while other messages arrive', () => {
  const motor = findDevice('Band saw');
  const getDutiesAfter = (...texts: string[]) => {
    simulation.published = [];
    for (const text of texts) send(motor, 'APPWT', `{"method":${text},"time":1}`);
    return getReports(motor, 'PROWT').map(r => r.param[3]);
  };
  motor.misses = { times: 2, of: ['duty', 'dir'] };
  // The first and third commands are missed, which uses up both times. "find" isn't in the list,
  // so it arrives and still shows the initial 45, and the last command sets 62.
  expect(getDutiesAfter('"duty","param":60', '"find"', '"duty","param":61', '"duty","param":62')).toEqual([45, 62]);
  motor.losesAnswer = { times: 1, of: ['duty'] };
  // Here the command itself is carried out and only its reply is lost, so the later "find" reports
  // 70.
  expect(getDutiesAfter('"duty","param":70', '"find"')).toEqual([70]);
  // Without `of`, the next message of whatever method is missed, here the first "find".
  motor.misses = { times: 1 };
  expect(getDutiesAfter('"find"', '"find"')).toEqual([70]);
});

test('readings stay near their initial values, so that the history of a device has no jump', () => {
  const rooms = simulation.devices.filter(
    ({ role, online }) => online && /thermostat|hygrostat|level|cold|multi/.test(role),
  );
  const getReadings = () => {
    simulation.published = [];
    for (const device of rooms) device.reportStatus();
    return rooms.map(device => {
      const { param } = getReports(device, 'PROWT')[0]!;
      // Keeps the positions aligned but only looks at readings: the first value of a channel
      // array, or the plain value at position 3. Other entries become `false` and then 0, so
      // changes in them never count as a jump.
      return param.map((channel, i) => Number(Array.isArray(channel) ? channel[0] : i === 3 && channel));
    });
  };
  const before = getReadings();
  vi.advanceTimersByTime(600_000);
  const jumps = getReadings().map((param, i) =>
    Math.max(...param.map((reading, at) => Math.abs(reading - before[i]![at]!))),
  );
  expect(rooms.filter((_, i) => jumps[i]! > 1).map(({ record }) => record.nickName)).toEqual([]);
  // Guards the check above, which would also pass if the filter matched no devices.
  expect(rooms.length).toBeGreaterThan(20);
});

test('a device sends nothing while it is offline, and reports its status when it is online again', () => {
  const lamp = findDevice('Living room lamp');
  lamp.online = false;
  send(lamp, 'findnowstatus', '{}');
  // The single message is the offline notice, so the query got no answer. `retain` makes the
  // broker keep the notice for clients that subscribe later.
  expect(simulation.published).toMatchObject([{ topic: `returnisonline${lamp.mac}`, retain: true }]);
  expect(getReports(lamp, 'returnisonline')).toMatchObject([{ isOnLine: false }]);
  lamp.online = true;
  vi.advanceTimersByTime(200);
  expect(getReports(lamp, 'returnisonline').at(-1)).toMatchObject({ isOnLine: true });
  // One status report, sent without a new query. The query from the offline time isn't answered
  // afterwards.
  expect(getReports(lamp, 'returnnowstatus')).toEqual([{ switch: 'open' }]);
});

test('a Wi-Fi module stores settings, and replies to each message with all of them', () => {
  const heater = findDevice('客厅地暖');
  for (const text of ['"rd"', '"wechat","param":1', '"UTC","param":5.5', '"UTC","param":undefined'])
    send(heater, 'wifimodulewrite', `{"method":${text}}`);
  expect(getReports(heater, 'wifimodulereturn')).toEqual([
    { UTC: 8, wechat: 0 },
    { UTC: 8, wechat: 1 },
    { UTC: 5.5, wechat: 1 },
    { UTC: 5.5, wechat: 1 },
  ]);
});

/** Returns the command that upgrades the controller behind the Wi-Fi module to firmware version 1.2.0. */
const formatControllerUpgrade = (model: number) =>
  `{"method":"download","MAC":"<mac>","codeurl":"${settings.backEnd}/firmware/KP-${model}.bin","param":[${model},120]}`;
/**
 * The URL must equal the one in the device's record, because the module refuses the upgrade
 * otherwise.
 */
const formatModuleUpgrade = (method: string, { record }: SimulatedDevice) =>
  `{"method":"${method}","MAC":"<mac>","codeurl":"${record.guJianDownLoadUrl}"}`;
/**
 * A set keeps the order of first appearance, so the eleven progress reports with code 2 count as
 * one stage.
 */
const getStages = (device: SimulatedDevice) => [
  ...new Set(getReports(device, 'ClientProducerToServer').map(r => r['code'])),
];

test('an upgrade reports its progress and ends with the new version', () => {
  const lamp = findDevice('Living room lamp');
  send(lamp, 'ServerProducerToClient', formatModuleUpgrade('update', lamp));
  // A module upgrade has 12 reports, 500 ms apart: code 2 with `percent` from 0 to 10, then code
  // 3. It ends after about 6 s, and the module then stays offline for 3 s, so this moment lies
  // within the restart.
  vi.advanceTimersByTime(6500);
  expect(getReports(lamp, 'ClientProducerToServer')[4]).toEqual({ method: 'update', code: 2, percent: 4, err: 0 });
  expect(getStages(lamp)).toEqual([2, 3]);
  expect(getReports(lamp, 'returnupdate')).toEqual([{ update: 2 }]);
  expect(lamp.online).toBe(false);
  vi.advanceTimersByTime(3000);
  // The module takes over the new version before it goes online, so the online notice already
  // contains it.
  expect(getReports(lamp, 'returnisonline').at(-1)).toEqual({ isOnLine: true, version: lamp.record.guJianBanBen });

  const extractor = findDevice('Dust extractor');
  send(extractor, 'ServerProducerToClient', formatModuleUpgrade('upload', extractor));
  vi.advanceTimersByTime(6500);
  // "upload" runs through the same stages without reporting them. The result comes first and a
  // fresh status follows, both before the module goes offline.
  expect(getReports(extractor, 'ClientProducerToServer')).toEqual([
    { method: 'upload', param: 2 },
    { param: [1, 2, 1, 0, 5, 0, 0, 0] },
  ]);

  for (const [name, model, position, topicName, codes] of [
    ['Bench supply', 12010, 33, 'PROWT', [0, 1, 2, 3, 4, 5, 10]],
    ['Battery charger', 12010, 33, 'PowerRead', [1, 2, 3, 4, 5, 6, 7]],
    ['Garage frost guard', 1101, 21, 'PROWT', [1, 2, 3, 4, 5, 6, 7]],
    ['单路信号源', 1202, 1, 'PROWT', [0, 1, 2, 3, 4, 5, 10]],
  ] as const) {
    const device = findDevice(name);
    send(device, 'ServerProducerToClient', formatControllerUpgrade(model));
    vi.advanceTimersByTime(10_000);
    expect(getStages(device)).toEqual(codes);
    expect(getReports(device, topicName).at(-1)!.param[position]).toBe(120);
  }
});

test('an upgrade fails once at a chosen stage, fails for a wrong URL, and reports nothing while the device is silent', () => {
  const supply = findDevice('Bench supply');
  const getLastReport = () => getReports(supply, 'ClientProducerToServer').at(-1);
  const runUpgrade = (text: string) => {
    simulation.published = [];
    send(supply, 'ServerProducerToClient', text);
    // A device ignores an upgrade command while another upgrade is running, so each run needs time
    // to end. A module needs about 9 s including its restart.
    vi.advanceTimersByTime(12_000);
  };
  supply.fail = { stage: 4, err: 9 };
  runUpgrade(formatControllerUpgrade(12010));
  expect(getLastReport()).toMatchObject({ method: 'iap', code: 4, err: 9 });
  supply.fail = { stage: 2, err: 5 };
  runUpgrade(formatModuleUpgrade('update', supply));
  expect(getLastReport()).toMatchObject({ method: 'update', code: 2, err: 5 });
  // The failure at stage 2 applies to the first report already, and its `err` of 5 becomes the
  // result. It is cleared after that, so it can't affect the next run.
  expect(getReports(supply, 'returnupdate')).toEqual([{ update: 5 }]);
  runUpgrade('{"method":"update","MAC":"<mac>","codeurl":"undefined"}');
  // A wrong URL ends the upgrade at its first report, which keeps `percent: 0` but gets code 4.
  // The module doesn't restart, so it stays online.
  expect(getReports(supply, 'ClientProducerToServer')).toEqual([{ method: 'update', code: 4, percent: 0, err: 0 }]);
  expect(supply.online).toBe(true);

  supply.silent = true;
  runUpgrade(formatControllerUpgrade(12010));
  expect(getReports(supply, 'ClientProducerToServer')).toEqual([]);
  supply.silent = false;
  runUpgrade(formatControllerUpgrade(12010));
  expect(getLastReport()).toMatchObject({ code: 10, err: 0 });
});

test('an upgrade whose last reports are lost still changes the version, and a paused upgrade can continue', () => {
  const supply = findDevice('Bench supply');
  supply.upgradeRestsAt = { stage: 4, percent: 2 };
  supply.losesUpgradeFrom = 4;
  send(supply, 'ServerProducerToClient', formatControllerUpgrade(12010));
  vi.advanceTimersByTime(12_000);
  expect(getReports(supply, 'PROWT').at(-1)!.param[33]).toBe(109);
  supply.upgradeRestsAt = undefined;
  vi.advanceTimersByTime(12_000);
  expect(getStages(supply)).toEqual([0, 1, 2, 3]);
  expect(getReports(supply, 'PROWT').at(-1)!.param[33]).toBe(120);

  supply.losesUpgradeFrom = 99;
  simulation.published = [];
  send(supply, 'ServerProducerToClient', formatModuleUpgrade('update', supply));
  vi.advanceTimersByTime(12_000);
  expect(getStages(supply)).toEqual([2, 3]);
  expect(getReports(supply, 'returnupdate')).toEqual([]);
  expect(getReports(supply, 'returnisonline').at(-1)).toEqual({ isOnLine: true, version: supply.record.guJianBanBen });
});

test('each relay for load tests reports once a second, evenly distributed', () => {
  simulation.reset(500);
  const [first, second] = simulation.devices.filter(d => d.category === 'Load') as [SimulatedDevice, SimulatedDevice];
  second.online = false;
  simulation.published = [];
  const started = Date.now();
  vi.advanceTimersByTime(10_000);
  const switches = simulation.published.filter(({ topic }) => topic.startsWith('returnnowstatus'));
  // The reset created 500 relays and one is offline: 499 relays × 10 s = 4990 reports.
  expect(switches.length).toBe(4990);
  // Counts the reports in each quarter of a second. A report 1730 ms after the start has the
  // remainder 730, and 730 / 250 rounds down to quarter 2.
  const quarters = [0, 1, 2, 3].map(
    q => switches.filter(({ time }) => Math.floor(((time - started) % 1000) / 250) === q).length,
  );
  // An even spread has about 1250 reports in each quarter. If all relays reported at the same
  // moment, one quarter would contain all 4990.
  expect(Math.max(...quarters) - Math.min(...quarters)).toBeLessThan(200);
  expect(getReports(first, 'returnnowstatus').map(r => r['switch'])).toEqual(
    Array.from({ length: 10 }, (_, i) => (i % 2 ? 'close' : 'open')),
  );
});
