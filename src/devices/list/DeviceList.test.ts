/*
 * Runs a whole `DeviceList` against a mocked back end, broker and navigation, and checks its
 * tiles, requests and messages. `beforeEach` builds fresh fixtures, and each test changes
 * `categories`, `devicesByCategory`, `backEnd.answers` or `broker` before or while the list loads.
 * Time is simulated, so nothing that waits goes on until a test advances the clock or flushes
 * promises. `liveDevices` is shared by all screens and holds reports back until a redraw, which is
 * why many tests call `redrawChanged` before they read a state.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { bluetoothGroupId, type UserDeviceClassify } from '../../accounts/categories';
import { permissions } from '../../platform/permissions';
import { alerts } from '../../shell/alerts';
import { BleModuleDianYuan } from '../../shell/links/BleModule';
import { emit } from '../../shell/events';
import { globals } from '../../shell/globals';
import { setLanguage } from '../../shell/i18n';
import { mqttClient } from '../../shell/links/mqtt';
import { type ProductSetting, settings } from '../../shell/settings';
import {
  noExpiry,
  storage,
  userBlueDevicesStorageDB,
  userLoginStorageDB,
  userXuanZhongFenLeiStorageDB,
} from '../../shell/storage';
import { mockBackEnd, mockBroker, mockNavigation, mockSecrets, clearToasts } from '../../testing/mocks';
import { advanceTime, flushPromises } from '../../testing/time';
import { toasts } from '../../widgets/overlay/overlays';
import { getChatHistory } from '../kit/chat/ChatHistory';
import type { DeviceRecord } from '../record';
import { DeviceList } from './DeviceList';
import { layOutRows } from './Grid';
import { liveDevices } from './liveDevices';
import { createTile } from './tiles/tiles';

const { products } = settings;
/**
 * The MAC address and the id are derived from the name, so a test can predict topics: "Lamp" gives
 * `M:Lamp` and thus `findisonlineM:Lamp`. The overrides come last and replace the defaults, which
 * describe a relay switch.
 */
const createDevice = (name: string, overrides: Partial<DeviceRecord> = {}): DeviceRecord => ({
  businessId: `b-${name}`,
  macAddress: `M:${name}`,
  nickName: name,
  controllerURL: 'SheBeiCaoZuo',
  productClassifyBusinessId: products.relaySwitchClassId,
  productBusinessId: 'p',
  ...overrides,
});
const path = '/api/userDevice/';
/**
 * The answers below read this variable at the time of each request. A test can therefore rename,
 * remove or replace categories between two reloads, as if another phone had done it.
 */
let categories: UserDeviceClassify[];

let broker: ReturnType<typeof mockBroker>;
let backEnd: ReturnType<typeof mockBackEnd>;
/** The devices of each category, or another response. Without an entry, the request fails. */
let devicesByCategory: Record<string, DeviceRecord[] | object>;
/**
 * Emptied by `afterEach`, which also runs after a failed test. A screen that stayed mounted would
 * react to the events and reports of the following tests.
 */
const openedScreens: DeviceList[] = [];

beforeEach(() => {
  // The clock starts a quarter of a second after a full second. The commands are expected to
  // contain 1700000000, so their time is in whole seconds, rounded down.
  vi.useFakeTimers({ now: 1_700_000_000_250 });
  setLanguage('en');
  clearToasts();
  alerts.clear();
  mockSecrets();
  // `liveDevices` outlives the screens, and many tests use the same MAC address `M:Lamp`. Without
  // this call, a test could start with the status that an earlier one has reported.
  liveDevices.forgetReports();
  categories = [
    { businessId: 'home', name: 'Home' },
    { businessId: 'shed', name: 'Shed' },
    { businessId: 'got', name: '接收到的分享设备' },
  ];
  // The topic for new shares contains the part after the country code: this account leads to
  // `newshare13800138000`.
  globals.curUserPhone = '+86-13800138000';
  broker = mockBroker();
  // Denied by default, so that a list with devices doesn't start a Bluetooth scan. The test of the
  // scan grants the permission itself.
  vi.spyOn(permissions, 'request').mockResolvedValue(['denied']);
  devicesByCategory = { home: [createDevice('Lamp'), createDevice('Fan')], shed: [createDevice('Saw')], got: [] };
  backEnd = mockBackEnd({
    [`${path}getAllUserDeviceClassify`]: () => ({ result: categories }),
    // An unknown id gives a successful answer with the result `null`, not a failed request. The
    // list then falls back to the first category instead of trying again.
    [`${path}getUserDeviceClassifyByClassifyId`]: ({ query }) => ({
      result: categories.find(({ businessId }) => businessId === query.classifyId) ?? null,
    }),
    [`${path}getDevicesByClassifyId`]: ({ query }) => {
      const devices = devicesByCategory[query.classifyId!];
      return Array.isArray(devices) ? { result: devices } : devices;
    },
  });
});
afterEach(async () => {
  for (const screen of openedScreens.splice(0)) screen.unmount();
  // What is stored on the phone isn't part of the mocks. A category, speakers or a login left
  // behind would decide what the next test's list opens with.
  await userXuanZhongFenLeiStorageDB.remove({ key: 'localClassifyId' });
  await userBlueDevicesStorageDB.remove({ key: 'localBlueDevice' });
  await storage.remove({ key: 'lastLoginUser' });
});

/**
 * Opens a list and gives it 20 simulated milliseconds, enough for the chain of requests from the
 * categories to the devices. The returned `devices` and `categories` are the live state objects,
 * so a test can read later changes from them.
 */
async function openList() {
  const navigation = mockNavigation<Record<string, unknown>>();
  const screen = new DeviceList(navigation);
  openedScreens.push(screen);
  screen.mount();
  await advanceTime(20);
  return { screen, navigation, devices: screen.devices.state, categories: screen.categories.state };
}
const shownNames = ({ devices }: DeviceList) => devices.state.resultData.map(({ nickName }) => nickName).join(' ');
const countRequests = (call: string) => backEnd.requests.filter(request => request.path === path + call).length;
/**
 * `isOnLine` is inserted as raw JSON, because devices may report it as a boolean or as a number.
 * The test of the joint appearance sends both `true` and 1.
 */
const reportOnline = (name: string, isOnLine: boolean | number) =>
  broker.deliver(`returnisonlineM:${name}`, `{"MAC":"M:${name}","isOnLine":${isOnLine},"version":"V1"}`);

test('opens with the first category, subscribes to each device, and sends it the queries of all families', async () => {
  // `isHaveChild: 1` adds a sixth query to the usual five: the one with the method "front" at the
  // end of `expectedMessages`. The other tests count five messages for a device without this
  // field.
  devicesByCategory.home = [createDevice('Lamp', { isHaveChild: 1 })];
  const { screen, devices, categories: categoryState } = await openList();
  expect([categoryState.dangQianFenLeiId, devices.isLoadComplete]).toEqual(['home', true]);
  expect(categoryState.sheBeiFenLeiData.at(-1)).toEqual({ businessId: bluetoothGroupId, name: 'My Bluetooth devices' });
  expect(shownNames(screen)).toBe('Lamp');
  // The number beside each topic is the MQTT quality of service: 0 for the online reports, 1 for
  // the others. Online and status reports have two topics each, with the MAC address at the end or
  // at the beginning.
  expect(broker.subscribed).toEqual([
    ['newshare13800138000', 1],
    ['returnisonlineM:Lamp', 0],
    ['M:Lamp/returnisonline', 0],
    ['returnnowstatusM:Lamp', 1],
    ['M:Lamp/returnnowstatus', 1],
    ['PowerReadM:Lamp', 1],
    ['PROWTM:Lamp', 1],
    ['ClientProducerToServerM:Lamp', 1],
  ]);
  // Compared as exact text, not as parsed objects. The formats differ in their spaces and in
  // whether the keys are quoted, so that `findnowstatus`, for example, isn't valid JSON.
  const expectedMessages = [
    ['findisonline', '{}'],
    ['findnowstatus', '{method: "getStatus", mac: "M:Lamp", commandContent: "","time":1700000000}'],
    ['ServerProducerToClient', '{"method":"find"}'],
    ['APPWT', '{"method":"find","time":1700000000}'],
    ['PowerRefresh', '{"method":"refresh", "MAC":"M:Lamp", "time":1700000000}'],
    ['APPWT', '{"method":"front","time":1700000000}'],
  ];
  expect(broker.sentMessages).toEqual(
    expectedMessages.map(([topic, text]) => ({ topic: `${topic}M:Lamp`, text, qos: 1, retained: false })),
  );

  // Emptied in place, because the mocked broker goes on adding to this same array. The first of
  // the two messages expected below answers the event `findnowstatus`, the second one comes from
  // the reload.
  broker.sentMessages.length = 0;
  emit('findnowstatus', 'M:Lamp');
  emit('refGetSheBeiFenLei');
  await advanceTime(20);
  // This reload only queries the channels again, because the device has already been queried.
  expect(broker.sentMessages.map(({ topic }) => topic)).toEqual(['findnowstatusM:Lamp', 'APPWTM:Lamp']);
  // This event makes the list query the device in full again, unlike `refGetSheBeiFenLei`: two
  // earlier messages and six new ones make eight.
  emit('refSheBeiFenLei');
  await advanceTime(20);
  expect(broker.sentMessages).toHaveLength(8);
});

test('shows a report at the next redraw, and deletes a retained one from the broker', async () => {
  const { screen } = await openList();
  await advanceTime(3500);
  const lastStatus = () => liveDevices.getState('M:Lamp').status;
  expect(lastStatus()).toBeUndefined();
  // The report is kept, but `getState` returns the old status until the next redraw, which comes
  // within the two seconds below.
  broker.deliver('returnnowstatusM:Lamp', '{"MAC":"M:Lamp","switch":"open"}');
  expect(lastStatus()).toBeUndefined();
  await advanceTime(2000);
  expect(lastStatus()).toBe('open');
  broker.sentMessages.length = 0;
  broker.subscribed.length = 0;
  broker.deliver('returnnowstatusM:Lamp', '{"MAC":"M:Lamp","switch":"close"}', true);
  expect(lastStatus()).toBe('open');
  // Opening the menu redraws at once. The status changes here although the clock stands still.
  screen.menu.open();
  expect(lastStatus()).toBe('close');
  // In MQTT, an empty retained message deletes the one that the broker has stored. It goes to both
  // topics of the status, since the report doesn't tell whether the other one holds a copy too.
  expect(broker.sentMessages).toEqual(
    ['returnnowstatusM:Lamp', 'M:Lamp/returnnowstatus'].map(topic => ({ topic, text: '', qos: 1, retained: true })),
  );
  // Another phone may have deleted it, too. Subscribing again would deliver a newer one, which all phones delete, and
  // so on.
  broker.deliver('M:Lamp/returnnowstatus', '');
  expect(broker.subscribed).toEqual([]);
  // With these MAC addresses, the app would delete the messages of other topics.
  broker.sentMessages.length = 0;
  // The values are fragments of JSON, so the inner quotes make strings of the first three, while 7
  // and null arrive as other types. None of them may end up in the topic of a deletion.
  for (const mac of ['"#"', '"a/+"', '""', '7', 'null'])
    broker.deliver('returnnowstatusM:Lamp', `{"MAC":${mac},"switch":"open"}`, true);
  expect(broker.sentMessages).toEqual([]);
});

test('collects the messages between weather clocks, because the broker only stores the last one', async () => {
  devicesByCategory.home = [createDevice('Clock', { productClassifyBusinessId: products.weatherClockClassId })];
  await openList();
  expect(broker.subscribed).toContainEqual(['InteractionM:Clock', 0]);
  // Both messages arrive before anything has asked for the chat. If the list didn't pass them on,
  // the history loaded below would lack at least "One".
  for (const content of ['One', 'Two'])
    broker.deliver('InteractionM:Clock', `{"method":"text","content":"${content}"}`);
  const history = getChatHistory('M:Clock');
  history.loadMessage('pairing');
  await flushPromises();
  expect(history.state.messageList).toMatchObject([{ message: 'One' }, { message: 'Two' }]);
});

test('reads the status from the reports of all families, and ignores unreadable ones', async () => {
  // Keeps the test's output quiet, and lets the last part count one line for each unreadable
  // report.
  const log = vi.spyOn(console, 'log').mockReturnValue();
  devicesByCategory.home = [
    createDevice('Heat', { productClassifyBusinessId: products.thermostatV2ClassId }),
    createDevice('Power'),
  ];
  const { screen } = await openList();
  // Applies the waiting reports at once instead of advancing the clock to the next redraw, so that
  // each check sees exactly the report before it.
  const drawnState = (name: string) => {
    liveDevices.redrawChanged();
    return liveDevices.getState(`M:${name}`);
  };
  // This report has no `MAC`, so the device can only be recognized by the topic.
  broker.deliver('ClientProducerToServerM:Power', '{"param":[1,0]}');
  expect(drawnState('Power').status).toEqual([1, 0]);
  broker.deliver('PowerReadM:Power', '{"MAC":"M:Power","param":[500],"ERR":5}');
  expect(drawnState('Power')).toMatchObject({ status: [500], comError: true });
  // A report without `param` changes the fault but keeps the last status: [500] stays, and `ERR` 0
  // ends the communication error.
  broker.deliver('PowerReadM:Power', '{"MAC":"M:Power","ERR":0}');
  expect(drawnState('Power')).toMatchObject({ status: [500], comError: false });
  broker.deliver('M:Power/returnnowstatus', '{"MAC":"M:Power","type":"wenshidu","params":{"temp":20}}');
  expect(drawnState('Power').status).toEqual({ temp: 20 });
  for (const name of ['Heat', 'Power'])
    broker.deliver(`PROWTM:${name}`, `{"MAC":"M:${name}","method":"find","param":[1,2],"ERR":3}`);
  // A thermostat keeps its fault inside the status array. `ERR` 3 becomes a 1 at position 15, and
  // the two reported values are extended to 16 entries. The same report leaves the other device's
  // status at [1, 2].
  expect((drawnState('Heat').status as unknown[])[15]).toBe(1);
  expect(drawnState('Power').status).toEqual([1, 2]);
  // The fault is also recognized while another category is shown.
  screen.categories.switchToCategory(categories[1]!);
  await advanceTime(20);
  broker.deliver('PROWTM:Heat', '{"MAC":"M:Heat","param":[2],"ERR":3}');
  expect((drawnState('Heat').status as unknown[])[15]).toBe(1);

  log.mockClear();
  // Unquoted text, JSON that isn't an object, and an empty report: each must be logged and dropped
  // without an exception, and the status from before must survive.
  for (const text of ['{a: open}', 'null', '']) broker.deliver('PROWTM:Heat', text);
  expect(log.mock.calls.map(([first]) => first as unknown)).toEqual(Array(3).fill('index error !!!!!!!!!'));
  // Used as a key of a plain object, `__proto__` would reach the prototype that other objects
  // share. The report must not change the state of any other device, so "Heat" still has its 16
  // entries.
  broker.deliver('PROWT__proto__', '{"MAC":"__proto__","param":[9]}');
  expect(drawnState('Heat').status).toHaveLength(16);
});

test('a second-generation supply reports a communication error with its status', async () => {
  devicesByCategory.home = [createDevice('X', { productClassifyBusinessId: products.powerSupplyClassId })];
  await openList();
  const hasErrorAfter = (report: object) => {
    broker.deliver('PROWTM:X', JSON.stringify({ MAC: 'M:X', ...report }));
    liveDevices.redrawChanged();
    return liveDevices.getState('M:X').comError;
  };
  expect(hasErrorAfter({ method: 'pw_return', param: [1500], ERR: 5 })).toBe(true);
  // A reply about settings contains no `ERR`, which says nothing about the fault. It therefore
  // stays until a status report brings `ERR` 0.
  expect(hasErrorAfter({ method: 'setting', param: [1] })).toBe(true);
  expect(hasErrorAfter({ method: 'pw_return', param: [1500], ERR: 0 })).toBe(false);
});

// Each row gives a device class, changes to its record, the topic of its status, and the method
// that marks a report as status. `undefined` stands for a class whose status reports have no
// method.
test.each<[ProductSetting, Partial<DeviceRecord>, topic: string, statusMethod: string | undefined]>([
  ['powerSupplyClassId', {}, 'PROWT', 'pw_return'],
  ['pwmGeneratorClassId', {}, 'PROWT', 'pwm_return'],
  ['pwmGeneratorBClassId', {}, 'PROWT', 'pwm_return'],
  ['multiChannelClassId', {}, 'PROWT', 'front'],
  ['thermostatV2ClassId', { controllerURL: 'SheBeiCaoZuoWenDuZDLK8Screen' }, 'PROWT', 'tm_return'],
  ['thermostatV2bClassId', { controllerURL: 'SheBeiCaoZuoWenDuZGSK8Screen' }, 'PROWT', 'tm_return'],
  ['relaySwitchClassId', {}, 'ClientProducerToServer', undefined],
])('the tile of a %s (%j) only uses reports on %s with the method %s', async (deviceClass, record, topic, method) => {
  devicesByCategory.home = [createDevice('X', { productClassifyBusinessId: products[deviceClass], ...record })];
  const { screen } = await openList();
  // `JSON.stringify` omits `method` if it is `undefined`. That produces the reports of the relay
  // switch without a special case.
  const report = (reportedMethod: string | undefined, param: unknown) =>
    broker.deliver(`${topic}M:X`, JSON.stringify({ MAC: 'M:X', method: reportedMethod, param }));
  report(method, [1]);
  // Other phones query settings. These replies are no replies to the command of this phone either.
  screen.sendCommand('APPWT', 'M:X', () => '{}');
  // Classes with a method also get a report without one. The relay switch gets "rself" instead,
  // because a report without a method is its normal status. All of these must leave [1] in place.
  for (const other of ['setting', method ? undefined : 'rself']) report(other, [2]);
  liveDevices.redrawChanged();
  expect(liveDevices.getState('M:X').status).toEqual([1]);
  report(method, [3]);
  // No redraw is needed here, because this is the reply that the command above is waiting for. The
  // ignored reports must not have counted as that reply.
  expect(liveDevices.getState('M:X').status).toEqual([3]);
});

test('a thermostat reports its status with any method, but never on "ClientProducerToServer"', async () => {
  // The same class as in the table above, but with the default `controllerURL`. This tile also
  // takes the method "relay" as status, so the class alone doesn't decide which methods count.
  devicesByCategory.home = [createDevice('X', { productClassifyBusinessId: products.thermostatV2ClassId })];
  await openList();
  broker.deliver('PROWTM:X', '{"MAC":"M:X","method":"relay","param":[1]}');
  for (const method of ['"method":"rself",', ''])
    broker.deliver('ClientProducerToServerM:X', `{"MAC":"M:X",${method}"param":[0,5]}`);
  liveDevices.redrawChanged();
  expect(liveDevices.getState('M:X').status).toEqual([1]);
});

/** Opens the list with a master. Its supplies have their voltage as address, so that the tile shows which one it is. */
async function openListWithMaster() {
  devicesByCategory.home = [
    createDevice('X', {
      productClassifyBusinessId: products.powerSupplyClassId,
      controllerURL: 'SheBeiCaoZuoIndexQunKongScreen',
    }),
  ];
  const { screen } = await openList();
  const deliver = (report: object) => broker.deliver('PROWTM:X', JSON.stringify(report));
  return {
    screen,
    reportSupply(address: number) {
      // `Object.assign` writes into positions 0 and 39 of an array of zeros. Position 0 is the
      // value that `getShownSupply` reads back, so a report of supply 2 can be recognized by a
      // displayed 2.
      const status = Object.assign(Array(41).fill(0), { 0: address, 39: address });
      deliver({ MAC: 'M:X', method: 'pw_return', param: status });
    },
    // `home_addr` names the supply on the master's own display. The list contains no MAC address,
    // so it is assigned to the device by its topic.
    reportList: (homeAddress: number, ...rows: number[][]) =>
      deliver({ method: 'devlist', param: rows, home_addr: homeAddress }),
    getShownSupply() {
      liveDevices.redrawChanged();
      return (liveDevices.getState('M:X').status as number[] | undefined)?.[0];
    },
    /** Returns the methods of the messages to the master since the last call. */
    takeQueries: () =>
      broker.sentMessages.splice(0).map(({ text }) => {
        // Turns a message into its method and, if it has one, the address after it: "find" with
        // `"add":null` becomes "find null", which asks for the supply on the display, and a
        // request for the list becomes just "devlist".
        const [, method, address = ''] = /^\{"method":"(\w+)"(?:,"add":(\w+))?/.exec(text) ?? [];
        return `${method} ${address}`.trim();
      }),
  };
}

test('the tile of a master keeps the supply on its display while another phone opens other supplies', async () => {
  const { reportSupply, reportList, getShownSupply, takeQueries } = await openListWithMaster();
  takeQueries();
  // The other phone has opened supply 2 before this phone knows which one is on the display.
  reportSupply(2);
  // Supply 2 is shown for now, since nothing better is known. The tile also asks for the supply on
  // the display, because the report alone doesn't tell whether that is supply 2.
  expect([getShownSupply(), takeQueries()]).toEqual([2, ['find null']]);
  reportList(1);
  reportSupply(1);
  expect([getShownSupply(), takeQueries()]).toEqual([1, ['find null']]);

  // The master reports only the opened supply and the list, so the tile needs a query now and then.
  for (let seconds = 0; seconds < 60; seconds += 4) {
    // 15 rounds of four seconds make a minute. Every list names supply 1 and every report comes
    // from supply 2, so the tile would be right only by ignoring these reports.
    reportList(1);
    reportSupply(2);
    await advanceTime(4000);
  }
  // Four queries in 60 seconds, not one in each of the 15 rounds: the tile must not flood a master
  // that another phone is using.
  expect([getShownSupply(), takeQueries()]).toEqual([1, Array(4).fill('find null')]);
});

test('the tile of a master follows a change of the supply on its display, even if the master does not announce it', async () => {
  const { reportSupply, reportList, getShownSupply, takeQueries } = await openListWithMaster();
  reportList(1);
  reportSupply(1);
  await advanceTime(10_000);
  takeQueries();
  // An unexpected address may mean that the display has changed, so the tile asks. The answer from
  // supply 1 shows that it hasn't, and no further query follows in the next ten seconds.
  reportSupply(2);
  expect(takeQueries()).toEqual(['find null']);
  reportSupply(1);
  await advanceTime(10_000);
  expect(takeQueries()).toEqual([]);
  // Now supply 1 doesn't reply, because supply 2 has taken its place.
  reportSupply(2);
  await advanceTime(1000);
  expect(takeQueries()).toEqual(['find null']);
  await advanceTime(4000);
  // After the query has gone unanswered for some seconds, the tile asks for the list. It goes on
  // showing supply 1 until that list names another one.
  expect([getShownSupply(), takeQueries()]).toEqual([1, ['devlist']]);
  reportList(2);
  reportSupply(2);
  expect([getShownSupply(), takeQueries()]).toEqual([2, ['find null']]);

  // Now supply 2 doesn't reply, because it is broken. Supply 3 is open on another phone, and must go on reporting.
  await advanceTime(10_000);
  reportSupply(3);
  await advanceTime(5000);
  expect(takeQueries()).toEqual(['find null', 'devlist']);
  reportList(2);
  // The list confirms supply 2, so the tile keeps it although it is silent. The last query names
  // supply 3, because the tile's own query has drawn the master's attention away from the supply
  // that the other phone has open.
  expect([getShownSupply(), takeQueries()]).toEqual([2, ['find 3']]);
});

test('the tile of a master that sends its list only on request shows the supply on its display', async () => {
  const { screen, reportSupply, reportList, getShownSupply, takeQueries } = await openListWithMaster();
  takeQueries();
  // Supply 2 was open on another phone before this list opened.
  reportSupply(2);
  await advanceTime(4000);
  // Nothing has told the tile yet which supply is on the display. It asks for that supply first,
  // and for the list when only supply 2 has been heard.
  expect(takeQueries()).toEqual(['find null', 'devlist']);
  // A row of the list starts with the supply's address. Position 2 says whether it is online,
  // which the end of this test sets to 0.
  const row = [1, 0, 1];
  reportList(1, row);
  // The list gives the address of the display. The tile now asks for supply 2 again, for the other
  // phone, and for the supply on the display, for itself.
  expect(takeQueries()).toEqual(['find 2', 'find null']);
  reportSupply(1);
  reportSupply(2);
  expect(getShownSupply()).toBe(1);

  // Supply 1 goes offline. The master doesn't report that, and the user taps the tile's button.
  await advanceTime(10_000);
  screen.sendCommand('APPWT', 'M:X', () => '');
  takeQueries();
  // Tells the list that the command got no reply. The key of the navigation says which screen the
  // event is meant for.
  emit('unanswered', screen.navigation.key);
  await advanceTime(4000);
  expect(takeQueries().slice(-2)).toEqual(['find null', 'devlist']);
  reportList(1, row.with(2, 0));
  // The list has marked supply 1 as offline. Its last values would be misleading, so the tile
  // shows no status at all, and doesn't fall back to supply 2 either.
  expect(getShownSupply()).toBeUndefined();
});

test('a master is queried when its list shows a change of the supply on its display, but not after every list', async () => {
  const { reportSupply, reportList, getShownSupply, takeQueries } = await openListWithMaster();
  const row = [1, 0, 1, 1200, 1500, 18, 0, 1, 0, 2400, 0, 253, 8888, 150, 3000, 75, 1200, 2000];
  const otherRow = row.with(0, 2);
  reportList(1, otherRow, row);
  takeQueries();
  // Tries the positions one by one. The unchanged list comes first as a baseline, and its queries
  // are discarded; then one field becomes 9 in both rows. Position 0 of the second row must stay
  // 1, or the supply on the display would be missing from the list. Positions that cause no query
  // give an empty array, which `flatMap` drops.
  const watchedPositions = row.flatMap((_, position) => {
    reportList(1, otherRow, row);
    takeQueries();
    reportList(1, otherRow.with(position, 9), row.with(position, position ? 9 : 1));
    return takeQueries().length ? position : [];
  });
  // These are online, alarm, output, set voltage and set current.
  expect(watchedPositions).toEqual([2, 6, 7, 16, 17]);

  reportList(1, row);
  reportSupply(1);
  expect(getShownSupply()).toBe(1);
  // An offline supply doesn't reply to the query.
  reportList(1, row.with(2, 0));
  expect(getShownSupply()).toBeUndefined();
});

test('a device that is online, but has not reported its status, is queried once more', async () => {
  const clocks = [products.timeClockClassId, products.weatherClockClassId].map((productClassifyBusinessId, n) =>
    createDevice(`Clock ${n}`, { productClassifyBusinessId }),
  );
  devicesByCategory.home = [...['Lamp', 'Fan', 'Saw'].map(name => createDevice(name)), ...clocks];
  await openList();
  // Clocks never report a status.
  for (const name of ['Lamp', 'Fan', 'Clock 0', 'Clock 1']) reportOnline(name, true);
  broker.deliver('returnnowstatusM:Fan', '{"MAC":"M:Fan","switch":"close"}');
  broker.sentMessages.length = 0;
  await advanceTime(20_000);
  // Only the lamp meets both conditions: the saw hasn't said that it is online, and the fan has
  // reported its status. The five messages in 20 seconds are a single round of queries.
  expect(broker.sentMessages.map(({ topic }) => topic)).toEqual(
    ['findisonline', 'findnowstatus', 'ServerProducerToClient', 'APPWT', 'PowerRefresh'].map(topic => `${topic}M:Lamp`),
  );
});

test('two categories with the same name are different tabs', async () => {
  // `handleTabPress` must compare ids. If it compared names, it would take this tap for one on the
  // selected tab and do nothing.
  categories[1]!.name = 'Home';
  const { screen } = await openList();
  screen.categories.handleTabPress(categories[1]!);
  await advanceTime(20);
  expect(shownNames(screen)).toBe('Saw');
});

test('a tile finds out whether its device is online if reports contradict each other', async () => {
  await openList();
  const isShownOnline = async () => {
    await advanceTime(5000);
    return liveDevices.getState('M:Lamp').online;
  };
  reportOnline('Lamp', true);
  await advanceTime(3000);
  broker.sentMessages.length = 0;
  reportOnline('Lamp', false);
  // A report that contradicts a recent one isn't believed at once. The list asks the device
  // itself, and decides by what arrives in the following seconds.
  expect(broker.sentMessages).toMatchObject([{ topic: 'findisonlineM:Lamp' }]);
  reportOnline('Lamp', true);
  reportOnline('Lamp', false);
  await advanceTime(1000);
  reportOnline('Lamp', true);
  expect(await isShownOnline()).toBe(true);
  // Several short interruptions, and then no answer.
  for (const isOnline of [false, true, false, true, false]) reportOnline('Lamp', isOnline);
  // The reports end with offline, and the question stays unanswered. Silence confirms the last
  // report, so the tile is off after five seconds.
  expect(await isShownOnline()).toBe(false);
});

test('the tile of a dead device stays off when the list loads again, even if the broker has stored "online"', async () => {
  await openList();
  // The last argument marks the message as retained: the broker repeats a stored state, which may
  // be older than what the device has reported since.
  const deliverStoredReport = () => broker.deliver('returnisonlineM:Lamp', '{"MAC":"M:Lamp","isOnLine":true}', true);
  reportOnline('Lamp', false);
  emit('refSheBeiFenLei');
  await advanceTime(20);
  deliverStoredReport();
  await advanceTime(5000);
  expect(liveDevices.getState('M:Lamp').online).toBe(false);
  // After a reconnect, the stored report may be newer than the last one.
  emit('mqttChongLian');
  await advanceTime(20);
  deliverStoredReport();
  await advanceTime(5000);
  expect(liveDevices.getState('M:Lamp').online).toBe(true);
});

test('online states appear together: when nearly all devices have replied, or after three seconds', async () => {
  const many = Array.from({ length: 10 }, (_, n) => createDevice(String(n)));
  // Earlier tests have increased the count, which is never reset. Compensate for that.
  const previousCount = (liveDevices as unknown as { onlineChangeCount: number }).onlineChangeCount;
  liveDevices.requestedDeviceCount = previousCount;
  devicesByCategory.home = many;
  const { screen, devices } = await openList();
  const countOnline = () => {
    liveDevices.redrawChanged();
    return many.filter(({ macAddress }) => liveDevices.getState(macAddress).online).length;
  };
  for (let n = 0; n < 7; n++) reportOnline(String(n), true);
  // Seven replies out of ten aren't enough, so no tile shows a state yet. The eighth reveals all
  // eight at once.
  expect(countOnline()).toBe(0);
  expect(liveDevices.getState('M:0').isOnlineUnknown).toBe(true);
  reportOnline('7', 1);
  expect(countOnline()).toBe(8);
  await advanceTime(3000);
  // After three seconds the wait is over: a device that hasn't replied counts as offline instead
  // of unknown.
  expect(liveDevices.getState('M:9')).toMatchObject({ online: false, isOnlineUnknown: false });

  const countShown = () => devices.resultData.filter(device => screen.menu.isDeviceShown(device)).length;
  const counts = [countShown()];
  for (const toggle of [
    () => screen.menu.toggleShowAll(),
    () => screen.menu.toggleShowError(),
    () => screen.menu.toggleShowAll(),
  ]) {
    toggle();
    counts.push(countShown());
  }
  // Eight of the ten devices are online. All are shown at first, then the eight that are online,
  // then none; the last change leaves two, as many as are offline.
  expect(counts).toEqual([10, 8, 0, 2]);
});

test('late responses never appear in another category, and neither do errors', async () => {
  const { screen, devices, categories: categoryState } = await openList();
  const answers: [string, (answer: object | undefined) => void][] = [];
  const originalFetch = fetch;
  // Holds back each request for devices until the test calls its entry in `answers`, so that the
  // order of the responses can be chosen freely. Other requests go through to the mocked back end.
  vi.stubGlobal('fetch', async (address: string, init: RequestInit) => {
    if (!address.includes('getDevicesByClassifyId')) return originalFetch(address, init);
    const answer = await new Promise<object | undefined>(resolve => answers.push([address.split('=')[1]!, resolve]));
    // `fetch` rejects with a `TypeError` if there is no connection. Resolving an entry with
    // `undefined` therefore imitates a network failure.
    if (!answer) throw new TypeError('no answer');
    return new Response(JSON.stringify(answer));
  });
  // Alternates between the two categories 20 times and ends with "shed". The switch after the loop
  // selects "home" again, so many old requests have the same category id as the last one.
  for (let n = 0; n < 20; n++) screen.categories.switchToCategory(categories[n % 2]!);
  screen.categories.switchToCategory(categories[0]!);
  await flushPromises();
  expect(devices).toMatchObject({ isLoadComplete: false, resultData: [] });
  expect(categoryState.dangQianFenLeiName).toBe('Home');
  const [last, ...others] = answers.toReversed();
  last![1]({ success: true, result: [createDevice('Lamp')] });
  await flushPromises();
  // The old responses arrive after the valid one. Those for "home" belong to the visible category,
  // so comparing the category isn't enough to recognize them: the list must know which request was
  // the last. Those for "shed" fail, and must not open the retry page.
  for (const [id, answer] of others)
    answer(id === 'shed' ? undefined : { success: true, result: [createDevice('Old')] });
  await flushPromises();
  expect(shownNames(screen)).toBe('Lamp');
  expect(devices).toMatchObject({ isLoadComplete: true, requestFail: false });
});

test('an empty category stays visible if the back end does not answer whether it still exists', async () => {
  const { screen, devices } = await openList();
  devicesByCategory.shed = [];
  // The category is shown as empty first, which makes the list load the categories again. That
  // request now fails, even when it is repeated.
  Object.assign(backEnd.answers, { [`${path}getAllUserDeviceClassify`]: undefined });
  screen.categories.switchToCategory(categories[1]!);
  // Far longer than the seven seconds after which the retry page appears in a list that has never
  // loaded.
  await advanceTime(30_000);
  expect(devices).toMatchObject({ isLoadComplete: true, requestFail: false });
});

test('restores the last category, unless it no longer exists or the user has selected another one', async () => {
  const saveLastCategory = (data: string) =>
    userXuanZhongFenLeiStorageDB.save({ key: 'localClassifyId', data, expires: noExpiry });
  await saveLastCategory('shed');
  const { screen } = await openList();
  expect(shownNames(screen)).toBe('Saw');
  await saveLastCategory('gone');
  // This event restores the stored category even though another one is selected. For "gone" the
  // back end answers with `null`, so the first category is opened.
  emit('refSheBeiFenLeiShanChuFenLei');
  await advanceTime(20);
  expect(shownNames(screen)).toBe('Lamp Fan');

  await saveLastCategory('shed');
  const originalAnswer = backEnd.answers[`${path}getUserDeviceClassifyByClassifyId`] as (request: object) => object;
  // Imitates a tap while the request is under way. The answer still names "shed", but the
  // selection is no longer the one from before the request, so the answer must not replace "got".
  backEnd.answers[`${path}getUserDeviceClassifyByClassifyId`] = (request: object) => {
    screen.categories.switchToCategory(categories[2]!);
    return originalAnswer(request);
  };
  emit('refSheBeiFenLeiShanChuFenLei');
  await advanceTime(20);
  expect(screen.categories.state).toMatchObject({
    dangQianFenLeiId: 'got',
    dangQianFenLeiName: 'device witch share to me',
  });

  // The category for received shares disappears.
  backEnd.answers[`${path}getUserDeviceClassifyByClassifyId`] = originalAnswer;
  // Removes "got", which is both selected and stored. The reload finds neither, and ends at the
  // first category.
  categories.pop();
  emit('refGetSheBeiFenLei');
  await advanceTime(20);
  expect(shownNames(screen)).toBe('Lamp Fan');

  // Another phone has deleted a category whose tab is still visible.
  devicesByCategory.shed = [];
  // `pop` removes "shed" from the back end before the tap on its tab. The empty result causes a
  // check of the categories, which finds that this one is gone and opens the first.
  screen.categories.switchToCategory(categories.pop()!);
  await advanceTime(20);
  expect(shownNames(screen)).toBe('Lamp Fan');
});

test('shows a retry page without the back end, retries automatically, and keeps existing tiles', async () => {
  const all = backEnd.answers[`${path}getAllUserDeviceClassify`]!;
  delete backEnd.answers[`${path}getAllUserDeviceClassify`];
  const { screen, devices } = await openList();
  // At first, the request is repeated without showing the retry page.
  await advanceTime(6900);
  expect([countRequests('getAllUserDeviceClassify'), devices.requestFail]).toEqual([3, false]);
  await advanceTime(100);
  // The retry page appears with the fourth failed request, seven seconds after the first. Shorter
  // failures remain invisible to the user.
  expect([countRequests('getAllUserDeviceClassify'), devices.requestFail]).toEqual([4, true]);
  screen.retry();
  await advanceTime(20);
  // A tap sends a request immediately, but the page stays until one succeeds. Otherwise it would
  // flicker with every attempt.
  expect([countRequests('getAllUserDeviceClassify'), devices.requestFail]).toEqual([5, true]);
  backEnd.answers[`${path}getAllUserDeviceClassify`] = all;
  await advanceTime(1000);
  expect([shownNames(screen), devices.requestFail]).toEqual(['Lamp Fan', false]);
  emit('refGetSheBeiFenLei');
  // The request goes out as soon as the event is emitted. Its response is still to come, so the
  // refusal set below already applies to the devices that this reload asks for.
  expect(countRequests('getAllUserDeviceClassify')).toBe(7);

  // If the back end refuses the request, the list shows its message and keeps the tiles.
  devicesByCategory.home = { success: false, errorMsg: ['Busy'] };
  await advanceTime(20);
  expect([toasts.middle?.text, devices.isLoadComplete, shownNames(screen)]).toEqual(['Busy', false, 'Lamp Fan']);
  delete devicesByCategory.home;
  emit('refGetSheBeiFenLei');
  await advanceTime(20);
  // Without a response, the tiles that are there remain, and no retry page covers them. Requests
  // continue in the background, and the next one brings the new content.
  expect([devices.requestFail, shownNames(screen)]).toEqual([false, 'Lamp Fan']);
  devicesByCategory.home = [createDevice('Fan')];
  await advanceTime(1000);
  expect(shownNames(screen)).toBe('Fan');
  // No entry exists for "gone", so its requests fail. The tiles of the previous category must not
  // stay under the new tab, and with an empty list the retry page does appear.
  screen.categories.switchToCategory({ businessId: 'gone', name: 'Gone' });
  await advanceTime(7020);
  expect([devices.requestFail, shownNames(screen)]).toEqual([true, '']);
});

test.each(['getAllUserDeviceClassify', 'getUserDeviceClassifyByClassifyId', 'getDevicesByClassifyId'])(
  'after an error of %s, tries again every five seconds, and shows the retry page from the second error on',
  async call => {
    // Without a stored category, the list would go straight to the first one and never send
    // `getUserDeviceClassifyByClassifyId`, so that the second case would test nothing.
    await userXuanZhongFenLeiStorageDB.save({ key: 'localClassifyId', data: 'home', expires: noExpiry });
    const normalAnswer = backEnd.answers[path + call]!;
    backEnd.answers[path + call] = { success: false, errorMsg: ['Busy'] };
    const { screen, devices } = await openList();
    expect([toasts.middle?.text, devices.requestFail]).toEqual(['Busy', false]);
    clearToasts();
    await advanceTime(5000);
    // The repeated error has no message of its own; the page takes its place. A message every five
    // seconds would disturb the user.
    expect([toasts.middle, devices.requestFail]).toEqual([undefined, true]);
    backEnd.answers[path + call] = normalAnswer;
    await advanceTime(5000);
    expect([shownNames(screen), devices.requestFail, devices.isLoadComplete]).toEqual(['Lamp Fan', false, true]);
  },
);

test('after several taps on the retry page, still tries again only every five seconds', async () => {
  await userXuanZhongFenLeiStorageDB.save({ key: 'localClassifyId', data: 'home', expires: noExpiry });
  backEnd.answers[`${path}getUserDeviceClassifyByClassifyId`] = { success: false, errorMsg: ['Busy'] };
  const { screen } = await openList();
  // Each tap starts loading again and gets another error. If each of these errors kept its own
  // timer, five chains of requests would run side by side. 20 seconds with one chain give four
  // requests.
  for (let taps = 0; taps < 5; taps++) {
    screen.retry();
    await advanceTime(500);
  }
  backEnd.requests.length = 0;
  await advanceTime(20_000);
  expect(countRequests('getUserDeviceClassifyByClassifyId')).toBe(4);
});

test('opens the sign-in screen and does not try again if the login has expired, also after another error', async () => {
  backEnd.answers[`${path}getDevicesByClassifyId`] = { success: false, errorMsg: ['Busy'] };
  const { navigation } = await openList();
  // This text of the back end asks the user to sign in again, and the list recognizes it. The
  // second request gets it and opens the screen once; in the remaining time no third request
  // follows.
  backEnd.answers[`${path}getDevicesByClassifyId`] = { success: false, errorMsg: ['请重新登录'] };
  await advanceTime(20_000);
  expect([navigation.openedRoutes.length, countRequests('getDevicesByClassifyId')]).toEqual([1, 2]);
});

test('ignores invalid records, and reads records with invalid fields as far as possible', async () => {
  // `as never` gets the invalid records past the type check. `null` is dropped, while an object as
  // a name becomes an empty text, so that its category stays reachable.
  categories = [null, categories[0], { businessId: 'odd', name: {} }] as never;
  const odd = { ...createDevice('Odd'), macAddress: 7, nickName: {}, childDevices: [null, { nickName: [] }] };
  // Only objects count as devices: `null`, a text and an array are dropped. The odd record stays,
  // with its number converted to a text and its invalid names emptied.
  devicesByCategory.home = [null, createDevice('Lamp'), 'text', [], odd, createDevice('Fan')];
  const { devices, categories: categoryState } = await openList();
  expect(categoryState.sheBeiFenLeiData.map(({ name }) => name)).toEqual(['Home', '', 'My Bluetooth devices']);
  expect(devices.resultData).toMatchObject([
    { nickName: 'Lamp' },
    { macAddress: '7', nickName: '', childDevices: [{ nickName: '' }] },
    { nickName: 'Fan' },
  ]);
  // "Fan" comes after all the invalid records. Its subscription shows that none of them has
  // interrupted the loop over the devices.
  expect(broker.subscribed).toContainEqual(['returnisonlineM:Fan', 0]);
});

test('reloads three times if a record has no product, then shows the record to the user', async () => {
  const incompleteRecord = { ...createDevice('Half', { productBusinessId: '' }), macAddress: undefined };
  devicesByCategory.home = [createDevice('Lamp'), incompleteRecord as unknown as DeviceRecord];
  const { screen, devices } = await openList();
  // One normal request and three repetitions. The limit matters, because a record that stays
  // incomplete would otherwise make the list reload endlessly.
  expect(countRequests('getDevicesByClassifyId')).toBe(4);
  expect(shownNames(screen)).toBe('Lamp Half');
  expect(alerts.map(({ message }) => (JSON.parse(message) as DeviceRecord).nickName)).toEqual(['Half']);
  screen.menu.toggleShowError();
  expect(devices.resultData.map(device => screen.menu.isDeviceShown(device))).toEqual([true, true]);
  // The record has no MAC address either. Inserted into a topic without a check, it would give
  // names such as `returnisonlineMundefined`-like texts.
  expect(broker.subscribed.filter(([topic]) => topic.includes('undefined'))).toEqual([]);
});

test('shows the devices without the broker too, and queries them again after a reconnect', async () => {
  broker.isConnected = false;
  // Not only disconnected: connecting fails as well, until the test makes the broker reachable
  // again. The tiles come from the back end and must not wait for it.
  broker.isReachable = false;
  const { screen, devices } = await openList();
  expect(shownNames(screen)).toBe('Lamp Fan');
  broker.isReachable = true;
  vi.mocked(mqttClient.connect).mockClear();
  emit('refSheBeiFenLei');
  await advanceTime(20);
  // The first load couldn't subscribe. The reload makes up for that, with one subscription and not
  // one for each attempt.
  expect(broker.subscribed.filter(([topic]) => topic === 'returnisonlineM:Fan')).toHaveLength(1);

  reportOnline('Lamp', true);
  await advanceTime(5000);
  broker.sentMessages.length = 0;
  // Removing the fan makes the moment of the response visible: as long as it is displayed, the
  // list still shows the devices from before the reconnect.
  devicesByCategory.home = [createDevice('Lamp')];
  emit('mqttChongLian');
  expect(shownNames(screen)).toBe('Lamp Fan');
  // The queries don't wait for the back end, and aren't repeated after its response.
  const countQueries = () => broker.sentMessages.filter(({ topic }) => topic.endsWith('M:Lamp')).length;
  expect(countQueries()).toBe(5);
  await advanceTime(20);
  expect(countQueries()).toBe(5);
  expect(shownNames(screen)).toBe('Lamp');
  // The reload keeps what is known of a device, so its tile doesn't fall back to an unknown state.
  expect(liveDevices.getState('M:Lamp').online).toBe(true);
  expect(devices.requestFail).toBe(false);
});

test('after quick taps, shows each reply immediately, and later reports at the next redraw', async () => {
  const { screen } = await openList();
  const getStatusAfter = (report: string) => {
    broker.deliver('returnnowstatusM', `{"MAC":"M","switch":"${report}"}`);
    return liveDevices.getState('M').status;
  };
  // Two taps mean two expected replies. Each of the next two reports is shown without a redraw, so
  // the tile follows both.
  screen.kaiGuan('M', 1);
  screen.kaiGuan('M', 0);
  expect(['close', 'open'].map(getStatusAfter)).toEqual(['close', 'open']);
  // The first report after ten seconds may still be a late reply.
  await advanceTime(11_000);
  // The first report still counts as a reply and is shown at once. After that no reply is
  // expected, so "open" waits for the next redraw, and the tile stays at "close".
  expect(['close', 'open'].map(getStatusAfter)).toEqual(['close', 'close']);
});

test('taps on tiles wait up to five seconds for the connection, and their commands contain the time of sending', async () => {
  const { screen } = await openList();
  let acceptConnection = () => {};
  // Connecting now takes until the test calls `acceptConnection`. The callback sets `isConnected`
  // before it resolves, because waiting commands go on as soon as the promise is fulfilled.
  vi.mocked(mqttClient.connect).mockImplementation(
    () =>
      new Promise(resolve => {
        acceptConnection = () => {
          broker.isConnected = true;
          resolve();
        };
      }),
  );
  const tapTiles = () => {
    for (const [deviceClass, status] of [
      ['relaySwitchClassId', 'open'],
      ['motorControllerClassId', undefined],
      ['powerSupplyClassId', Array(33).fill(1)],
      ['pwmGeneratorClassId', [1, 0]],
    ] as const) {
      // The device isn't part of the list. Its tile is created directly, with the status that each
      // class reports, so that a single MAC address covers the commands of several families.
      const record = createDevice('M', { macAddress: 'M', productClassifyBusinessId: products[deviceClass] });
      const state = { online: true, isOnlineUnknown: false, status, comError: false, inRange: false };
      createTile(record, state)!.control!.onTap(screen);
    }
    screen.chaXunDianLiuDianYa('M');
  };
  const loseConnection = () => {
    broker.isConnected = false;
    broker.sentMessages.length = 0;
  };

  loseConnection();
  tapTiles();
  await advanceTime(4000);
  // After four seconds the commands are still waiting: nothing has been sent, and the user hasn't
  // been told of a failure.
  expect([broker.sentMessages, alerts]).toEqual([[], []]);
  acceptConnection();
  await flushPromises();
  // The times end in 4 although the taps were at 0: each text is created when it is sent. The
  // state to switch to is fixed by the tap, such as "close" for a relay that was "open". Five
  // actions lead to six messages.
  expect(broker.sentMessages.slice(0, 6).map(({ topic, text }) => `${topic} ${text}`)).toEqual([
    'ServerProducerToClientM {"method":"operate","MAC":"M","switch":"close"}',
    'APPWTM {"method":"pwm_sw","param":close,"time":1700000004}',
    'PowerWriteM {method: "ONOFF", param: 0, "time":1700000004}',
    'APPWTM {"method":"ONOFF","param":0,"add":null,"time":1700000004}',
    'APPWTM {"method":"ONOFF","param":1, "time":1700000004}',
    'PowerRefreshM {"method":"refresh", "MAC": "M", "time":1700000004}',
  ]);

  await advanceTime(6000);
  loseConnection();
  tapTiles();
  await advanceTime(5000);
  // One alert for all the commands that have waited in vain, not one for each.
  expect(alerts.map(({ message }) => message)).toEqual(['Failed to send command, please check network connection']);
  // The connection comes back after the alert. The commands must be discarded by then, or devices
  // would switch although the user has been told that it failed.
  acceptConnection();
  await advanceTime(20);
  expect(broker.sentMessages.filter(({ text }) => text.includes('ONOFF'))).toEqual([]);
});

test('queries a power meter once in five seconds at most', async () => {
  const { screen } = await openList();
  const countQueries = () => broker.sentMessages.filter(({ topic }) => topic === 'PowerRefreshM').length;
  screen.chaXunDianLiuDianYa('M');
  screen.chaXunDianLiuDianYa('M');
  // The second call sends nothing, and explains this with a message. One second more than the
  // limit later, a query is sent again.
  expect([countQueries(), toasts.middle?.text]).toEqual([1, 'Refresh interval is more than 5 seconds']);
  await advanceTime(6000);
  screen.chaXunDianLiuDianYa('M');
  expect(countQueries()).toBe(2);
});

test('each search looks through the whole category, and clearing it shows all devices with their present names', async () => {
  devicesByCategory.home = ['Lamp', 'Lamp 2', 'Fan', 'lamp'].map(name => createDevice(name));
  const { screen } = await openList();
  const { search } = screen.devices;
  // The search starts when its field loses the focus. A temporary field sends that event, which
  // bubbles up through the document as it does from the real one.
  const leaveField = () => {
    const field = document.body.appendChild(document.createElement('input'));
    field.dispatchEvent(new FocusEvent('focusout', { bubbles: true }));
    field.remove();
  };
  const found: string[] = [];
  const searchFor = (text: string) => {
    search.setText(text);
    leaveField();
    found.push(shownNames(screen));
  };
  // Upper case and the space at the end don't matter. "2" and "Fan" are found although the search
  // before them had removed those tiles, so a search doesn't work on the results of the last one.
  for (const text of ['LAMP ', '2', 'Lmap', 'Fan']) searchFor(text);
  expect(found).toEqual(['Lamp Lamp 2 lamp', 'Lamp 2', '', 'Fan']);
  // The fan is displayed and stays, although "Vent" no longer matches the search. The lamp is
  // hidden at this moment, and must have its new name when the search is cleared.
  emit('renamed', { businessId: 'b-Fan', nickName: 'Vent' });
  emit('renamed', { businessId: 'b-Lamp', nickName: 'Light' });
  expect(shownNames(screen)).toBe('Vent');
  // Tapping the clear button removes the focus from the field first.
  leaveField();
  search.clear();
  expect(shownNames(screen)).toBe('Light Lamp 2 Vent lamp');
  searchFor('Lmap');
  // A search without results doesn't make the category empty. `Categories` would otherwise take it
  // for one that has been deleted, and load all categories again.
  expect(screen.devices.isEmpty).toBe(false);
});

test('a reload and another category end a search, but not one that the user has started while they were loading', async () => {
  const { screen } = await openList();
  const { search } = screen.devices;
  const searchFor = (text: string) => {
    search.setText(text);
    search.searchDeviceOnJsArray();
  };
  const shownTexts = () => [search.state.dangQianSouSuoTiaoJian, shownNames(screen)];
  for (const load of [() => emit('refSheBeiFenLei'), () => screen.categories.switchToCategory(categories[0]!)]) {
    searchFor('Fan');
    // The user has emptied the field, but the keyboard is still open.
    search.setText('');
    load();
    // Checked before any response: the reload itself ends the old search, and all known tiles
    // return at once.
    expect(shownTexts()).toEqual(['', 'Lamp Fan']);
    searchFor('Lamp');
    await advanceTime(20);
    // This search began while the devices were loading. The response must neither empty the field
    // nor show the tiles that don't match.
    expect(shownTexts()).toEqual(['Lamp', 'Lamp']);
  }
});

test('announces a new share, but does not subscribe if the account is empty or contains a wildcard', async () => {
  const { screen } = await openList();
  devicesByCategory.home = [createDevice('Gift')];
  // The content of the message isn't JSON. Its arrival alone announces the share and reloads the
  // list.
  broker.deliver('newshare13800138000', 'x');
  await advanceTime(20);
  expect([screen.shares.state.newShareDeviceVisable, shownNames(screen)]).toEqual([true, 'Gift']);
  // `+` and `#` are wildcards in MQTT subscriptions, so these accounts would subscribe to the
  // shares of others. With an empty account the topic would be just `newshare`.
  for (const account of ['+1-a+b@example.com', '+1-#@example.com', '']) {
    broker.subscribed.length = 0;
    globals.curUserPhone = account;
    emit('refSheBeiFenLei');
    await advanceTime(20);
    expect(broker.subscribed.filter(([topic]) => topic.startsWith('newshare'))).toEqual([]);
  }
});

test('many new shares at once cause only one reload, and another one for those that arrive meanwhile', async () => {
  await openList();
  const before = countRequests('getAllUserDeviceClassify');
  // The first message starts a reload. The other 49 arrive before it ends, and together cause the
  // second one, which is needed because the first may have missed their devices.
  for (let n = 0; n < 50; n++) broker.deliver('newshare13800138000', '{}');
  await advanceTime(1000);
  expect(countRequests('getAllUserDeviceClassify') - before).toBe(2);
  broker.deliver('newshare13800138000', '{}');
  await advanceTime(20);
  expect(countRequests('getAllUserDeviceClassify') - before).toBe(3);
});

test('does not use a MAC address in topics if it contains characters that are invalid there', async () => {
  // The first two names contain wildcards, and MQTT forbids the null character in topics. The
  // devices are still displayed, but nothing is sent or subscribed for them.
  devicesByCategory.home = [createDevice('Lamp'), ...['+', 'a#', '\0'].map(name => createDevice(name))];
  const { devices } = await openList();
  expect(devices.resultData).toHaveLength(4);
  const topics = [...broker.subscribed.map(([topic]) => topic), ...broker.sentMessages.map(({ topic }) => topic)];
  expect(topics.filter(topic => !/Lamp|newshare/.test(topic))).toEqual([]);
});

test('moves a device to another category, and can create a new category for it', async () => {
  const { screen, navigation } = await openList();
  const { moveDialog } = screen;
  const { state } = moveDialog;
  const { answers } = backEnd;
  answers[`${path}updateUserDeviceClassifyId`] = { successMsg: ['Moved'] };
  answers[`${path}createUserDeviceClassify`] = {};
  screen.yiDongSheBei(createDevice('Lamp'));
  await flushPromises();
  expect(state.selectFenLeiVisable).toBe(true);
  // The mocked back end doesn't move anything itself, so the test removes the lamp from the
  // category before the list reloads.
  devicesByCategory.home = [createDevice('Fan')];
  // Not awaited, since the move may wait for timers, and these only run when the clock is advanced
  // on the next line.
  void moveDialog.selectFenLei(categories[1]!);
  await advanceTime(20);
  expect([state.selectFenLeiVisable, toasts.middle?.text, shownNames(screen)]).toEqual([false, 'Moved', 'Fan']);
  const { newCategory } = moveDialog;
  newCategory.openDialog();
  await newCategory.tianJiaXinFenLei();
  // Without a name, the dialog stays open, so the user can go on typing, and no request is sent.
  expect([newCategory.state.tianJiaXinFenLei, toasts.middle?.text]).toEqual([
    true,
    'Please fill in the category name!',
  ]);
  newCategory.state.xinJianSheBeiMingCheng = 'My "den"';
  void newCategory.tianJiaXinFenLei();
  await advanceTime(20);
  expect(newCategory.state).toEqual({ tianJiaXinFenLei: false, xinJianSheBeiMingCheng: '' });
  const texts = backEnd.requests.flatMap(({ text }) => text ?? []);
  // The back end expects objects with unquoted keys, so these bodies are compared as text. The
  // quotes in the name must be escaped, or they would end the text early. Requests without a body
  // are skipped by `flatMap`.
  expect(texts).toEqual(['{businessId:"b-Lamp",userClassifyBusinessId:"shed"}', '{name:"My \\"den\\""}']);
  delete answers[`${path}updateUserDeviceClassifyId`];
  await moveDialog.selectFenLei(categories[1]!);
  expect(alerts[0]?.message).toMatch(/^ERR00020/);

  screen.tianJiaSheBei();
  // The screen for adding a device learns from these globals which category is selected.
  expect([globals.dangQainFenZuId, globals.dangQainFenZuName]).toEqual(['home', 'Home']);
  const [route, params] = navigation.openedRoutes[0]!;
  expect(route).toBe('TianJiaSheBeiScreen');
  broker.sentMessages.length = 0;
  // Calls the callback that the list has passed with the route, as the screen would after adding a
  // device to another category. The list must switch to that category and query its devices.
  (params as { returnData(category: object): void }).returnData(categories[1]!);
  await advanceTime(20);
  expect(shownNames(screen)).toBe('Saw');
  expect(broker.sentMessages[0]?.topic).toBe('findisonlineM:Saw');
});

test('shows a visitor only the speakers that are stored on this phone, and opens them by their Bluetooth id', async () => {
  const speaker = (id: string) => ({ MAC: id, businessId: id, nickName: id, productBusinessId: 'blue-device-product' });
  const saveSpeakers = (...ids: string[]) =>
    userBlueDevicesStorageDB.save({ key: 'localBlueDevice', data: ids.map(speaker), expires: noExpiry });
  await saveSpeakers('S1', 'S2');
  // Nothing but the account in the stored login marks the user as a visitor.
  const phone = `+86-${settings.visitorAccount}`;
  await userLoginStorageDB.save({ key: 'lastLoginUser', data: { phone, loginToken: 't' }, expires: noExpiry });
  const { screen, navigation, devices, categories: categoryState } = await openList();
  expect([categoryState.dangQianFenLeiId, devices.isLoadComplete]).toEqual([bluetoothGroupId, true]);
  expect(categoryState.sheBeiFenLeiData).toHaveLength(1);
  expect(shownNames(screen)).toBe('S1 S2');
  expect(broker.sentMessages).toEqual([]);
  screen.openDevice(devices.resultData[0]!);
  screen.openDevice({ ...devices.resultData[0]!, controllerURL: 'BlueYinXiangJsonControlScreen' });
  // Both screens get the Bluetooth id as `lianJieMAC`. The record's `controllerURL` decides which
  // of them opens.
  expect(navigation.openedRoutes).toEqual([
    ['BlueYinXiangScreen', { lianJieMAC: 'S1' }],
    ['BlueYinXiangJsonControlScreen', { lianJieMAC: 'S1' }],
  ]);
  screen.removeBlueDeviceLocalStorage('S1');
  await advanceTime(20);
  expect(shownNames(screen)).toBe('S2');
  await saveSpeakers('S2', 'S3');
  emit('refSheBeiFenLei');
  screen.yiDongSheBei(devices.resultData[0]!);
  await advanceTime(20);
  expect(shownNames(screen)).toBe('S2 S3');
  // The one request comes from opening the list, where it checks the login. The reload has only
  // read the storage, and the dialog for moving a device stays closed, because a visitor has no
  // categories to move it to.
  expect([countRequests('getAllUserDeviceClassify'), screen.moveDialog.state.selectFenLeiVisable]).toEqual([1, false]);
});

test('scans once for power supplies, when the list has devices and the user allows it', async () => {
  const { manager, deviceMap } = BleModuleDianYuan;
  // This supply is connected from the start. It must count as in range although the scan never
  // finds it.
  deviceMap.set('velmorax-42', 'linked');
  vi.spyOn(manager, 'isConnected').mockResolvedValue(true);
  const stop = vi.fn();
  const scan = vi.spyOn(manager, 'scan').mockReturnValue({ remove: stop });
  devicesByCategory.home = [];
  const { screen } = await openList();
  await advanceTime(4000);
  // An empty list has no use for the scan, so the user isn't asked for a permission.
  expect(permissions.request).not.toHaveBeenCalled();
  devicesByCategory.home = ['A1:3F', 'A1:42', 'A1:3f'].map(name => createDevice(name));
  emit('refGetSheBeiFenLei');
  await advanceTime(2000);
  // The refusal leads to an explanation instead of a scan. The retry below asks again, and this
  // time the user agrees.
  expect([screen.phoneSettingsPrompt.state.requestLocationVissable, scan.mock.calls.length]).toEqual([true, 0]);
  expect(screen.phoneSettingsPrompt.state.scanTiShi).toMatch(/^The app needs to request Bluetooth permission/);

  vi.mocked(permissions.request).mockResolvedValue(['granted']);
  screen.retry();
  await advanceTime(2000);
  const [onDeviceFound] = scan.mock.calls[0]!;
  // No name, a foreign name, a name without the ending, and the same supply twice: the scan
  // delivers all of these, and only the last two entries may mark a device.
  for (const name of [null, 'Speaker-3F', 'velmorax', 'velmorax-3f', 'velmorax-3f'])
    onDeviceFound({ id: `id of ${name}`, name, localName: name, rssi: -50 });
  liveDevices.redrawChanged();
  // A supply belongs to the device whose MAC address has the same ending. The ending of the name
  // is converted to upper case first, so "3f" matches `A1:3F` but not `A1:3f`.
  expect(['A1:3F', 'A1:42', 'A1:3f'].map(name => liveDevices.getState(`M:${name}`).inRange)).toEqual([
    true,
    true,
    false,
  ]);
  expect(deviceMap.get('velmorax-3F')).toBe('id of velmorax-3f');
  await advanceTime(10_000);
  // The scan has been stopped after some time, and hasn't been started again.
  expect([stop.mock.calls.length, scan.mock.calls.length]).toEqual([1, 1]);
  deviceMap.clear();
});

test('a closed list sends nothing, and the next one queries all devices again', async () => {
  const { screen } = await openList();
  screen.unmount();
  broker.sentMessages.length = 0;
  const before = backEnd.requests.length;
  // After `unmount`, events and broker messages must find no listener. A closed list that still
  // reacted would send every query twice once the next one is open.
  emit('refSheBeiFenLei');
  emit('tianJiaSheBei');
  broker.deliver('newshare13800138000', '');
  await advanceTime(5000);
  expect([backEnd.requests.length, broker.sentMessages.length]).toEqual([before, 0]);
  await openList();
  // Two devices with five queries each. That the closed list has already queried them doesn't
  // count for a new one.
  expect(broker.sentMessages).toHaveLength(10);
});

test('a multi-channel device fills a whole row', () => {
  const many = { productClassifyBusinessId: products.multiChannelClassId };
  const rows = layOutRows([
    createDevice('1'),
    createDevice('2', many),
    createDevice('3'),
    createDevice('4'),
    createDevice('5'),
  ]);
  // Two normal devices fit side by side. "1" stays alone because the next device needs a whole
  // row, and "5" because none follows.
  expect(rows.map(({ devices }) => devices.map(({ nickName }) => nickName).join(''))).toEqual(['1', '2', '34', '5']);
  // The rows start at 12. Normal rows are 132 high and the multi-channel row 162: 12 + 132 = 144,
  // 144 + 162 = 306, 306 + 132 = 438.
  expect(rows.map(({ top }) => top)).toEqual([12, 144, 306, 438]);
});
