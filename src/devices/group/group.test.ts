/*
 * Runs the slave list, its dialogs, the batch panel and the data group editor against a simulated
 * broker, Bluetooth radio and LAN, on a fake clock. A test opens the list through `master`, feeds
 * it rows as the master would report them, acts on the screen objects, and compares texts, toasts
 * and the exact messages sent. `brokerSteps`, `commands` and `toastAtTop` each use up what they
 * return, so a bare call drops what isn't of interest, and an empty result later shows that
 * nothing new has happened.
 */
import { autorun } from 'mobx';
import { beforeEach, describe, expect, test, vi } from 'vitest';

import { alerts } from '../../shell/alerts';
import { addListener, emit } from '../../shell/events';
import { speak } from '../../shell/i18n';
import { mqttInit } from '../../shell/links/mqtt';
import { brokerSteps, openDevicePage, openScreen, testBroker, toasted } from '../../testing/desk';
import { testBluetooth, testLan } from '../../testing/radios';
import { mac, timeless } from '../../testing/supply';
import { toasts } from '../../widgets/overlay/overlays';
import { fieldText, fieldUnit } from '../kit/dataGroups/groupRecord';
import type { BatchRow } from './batch/batchRows';
import { SlaveGroupEditor, type SlaveGroupParams } from './dataGroups/SlaveGroupEditor';
import { SlaveList } from './list/SlaveList';

let broker: ReturnType<typeof testBroker>;
let radio: ReturnType<typeof testBluetooth>;
let network: ReturnType<typeof testLan>;

// The alerts, toasts and language belong to modules and outlive a test, so they are reset here.
// The clock is faked before the links are created, so that timers started from then on obey
// `pass`. Vitest runs the returned function after each test.
beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockReturnValue();
  speak('en');
  alerts.clear();
  toasts.top = toasts.middle = undefined;
  [broker, radio, network] = [testBroker(), testBluetooth(), testLan()];
  return () => {
    vi.restoreAllMocks();
    vi.useRealTimers();
  };
});

/**
 * The async variant also lets promises settle between timers, which code that awaits a link needs
 * in order to get on.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
/**
 * The positions matter, because tests override them by number. As the cases below show, 0 is the
 * address, 3 the output voltage in hundredths (1250 reads 12.50), 4 the current in thousandths
 * (1500 reads 1.500), 11 a temperature in tenths (253 reads 25.30) and 15 a time in minutes (75
 * reads 01:15).
 */
const sample = [3, 0, 1, 1250, 1500, 18, 0, 1, 0, 2400, 0, 253, 8888, 150, 3000, 75, 1200, 2000];
/**
 * The sample is copied first, so a change for one row doesn't leak into others. The keys of
 * `changes` are positions: `row(3, { 15: 6000 })` is slave 3 with 6000 minutes.
 */
const row = (id: number, changes: Record<number, unknown> = {}) => Object.assign([...sample], { 0: id }, changes);
const [big, fahrenheit] = [{ 1: 1 }, { 10: 1 }];
const list = (...rows: unknown[]) => JSON.stringify({ method: 'devlist', param: rows, home_addr: 3 });
const say = (...rows: unknown[]) => broker.say(`PROWT${mac}`, list(...rows));
const request = 'APPWT 1 {"method":"devlist","param":[0]}';

/** Group commands since the last look, which must be in their envelope to the byte. */
const commands = () =>
  brokerSteps(mac).map(step => step.replace(/^APPWT 1 \{"method":"([\w-]+)","param":(\[[\d,]+\])\}$/, '$1 $2'));

/**
 * Clearing the toast after reading it keeps an old text from passing for a new one at the next
 * look.
 */
function toastAtTop() {
  const text = toasts.top?.text;
  toasts.top = undefined;
  return text;
}

/**
 * The messages of the opening are dropped at the end, so a test sees only what its own actions
 * cause. Steps that are due later, such as those after 500 ms, still show up.
 */
function master(...rows: unknown[]) {
  const screen = openDevicePage(SlaveList, { macAddress: mac });
  say(...rows);
  brokerSteps(mac);
  return screen;
}
const shownIds = ({ roster }: SlaveList) => roster.state.shown.map(({ id }) => id);

describe('the cards', () => {
  // The texts are matched with `toContain`, so a case may give just the part that it is about.
  // Short rows are allowed: `[9]` gets dashes for what it lacks. A numeric string counts as a
  // number, while 'x', null and an object don't. Times are cut down, not rounded (59.9 minutes
  // read 00:59), don't go below 00:00, and don't wrap after a day (6000 minutes read 100:00).
  test.each<[unknown[], string]>([
    [sample, 'Slave 003|CV|25.30|℃|12.50|1.500|18.00|12.00|2.000|24.00|--|01:15|1.50|30.00'],
    [row(3, big), '|12.50|15.00|18.0|12.00|20.00|'],
    [row(3, { ...big, 5: 0, 16: 500 }), '|000.0|05.00|'],
    [row(3, { ...fahrenheit, 12: 802 }), '|℉|12.50|1.500|18.00|12.00|2.000|24.00|80.20|'],
    [[7, 0, 0], 'Slave 007||--.--||--.--|--.--|--.--|--.--|--.--|--.--|--.--|--:--|--.--|--.--'],
    [[9], 'Slave 009||--.--||'],
    [[4, 0, 1], 'Slave 004|CV|0.00|℃|00.00|0.000|00.00|'],
    [row(3, { 6: 13 }), '|BAF|'],
    [row(3, { 6: 15, 8: 3 }), '|MPPT|'],
    [row(3, { 8: 7 }), '003|--|'],
    [row(3, { 15: -5 }), '|00:00|'],
    [row(3, { 15: 59.9 }), '|00:59|'],
    [row(3, { 15: 6000 }), '|100:00|'],
    [row(3, { 3: '1250', 4: 'x', 5: null, 11: {}, 15: 'x' }), '|--|℃|12.50|--|--|12.00|2.000|24.00|--|00:00|'],
  ])('%j reads %s', (given, texts) => {
    // The string in front isn't a row and must be skipped, or the destructuring would pick it up
    // as the first card.
    const [slave] = master('no row', given).roster.state.shown;
    const { name, tag, tIn, tempUnit, outV, outI, outP } = slave!.face.get();
    expect([name, tag, tIn, tempUnit, outV, outI, outP, ...slave!.folded.get()].join('|')).toContain(texts);
  });

  test('a list redraws only the cards whose texts changed, also where an address stands twice', () => {
    const screen = master(row(1), row(2), row(2), [], []);
    const drawn: string[] = [];
    // Each autorun reads the face of one card and runs again only when that face changes, so
    // `drawn` records what a view would redraw. The keys must differ even where two rows have the
    // same address. Five cards and the list therefore give six distinct entries.
    const stops = screen.roster.state.shown.map(slave => autorun(() => slave.face.get() && drawn.push(slave.key)));
    stops.push(autorun(() => screen.roster.state.shown && screen.roster.state.counts && drawn.push('list')));
    expect(new Set(drawn.splice(0)).size).toBe(6);
    // Slave 1's time goes from 01:15 to 01:16, but that text is in the folded part, which the
    // autoruns don't read. The second row of slave 2 goes from 12.50 to 12.51 on its face, so it
    // is the only one redrawn.
    say(row(1, { 15: 76 }), row(2), row(2, { 3: 1251 }), [], []);
    expect(drawn).toEqual([screen.roster.state.shown[2]!.key]);
    stops.forEach(stop => stop());
  });

  test('counts, filters and search; a card that leaves the shown list folds and drops its question', () => {
    // Slave 5 is offline and still counts as an alarm, together with slave 21. Slave 12, with 2 as
    // its online state, counts as online but not as an alarm.
    const screen = master([5], row(1), row(12, { 2: 2 }), row(21, { 6: 2 }));
    const { roster } = screen;
    expect(roster.state.counts).toEqual({ all: 4, online: 3, alarm: 2 });
    const tripped = roster.state.shown[3]!;
    tripped.toggleCollapse();
    roster.state.clearing = tripped;
    roster.toggleFilter('alarm');
    expect(shownIds(screen)).toEqual([21, 5]);
    roster.toggleFilter('online');
    expect(shownIds(screen)).toEqual([1, 12, 21]);
    // Slave 21 is in both filtered lists, so its card is still unfolded and its question still
    // open. The search for 'SLAVE 00' matches 005 and 001 regardless of case, and only then does
    // slave 21 leave the list.
    expect([tripped.state.collapsed, roster.state.clearing]).toEqual([false, tripped]);
    roster.toggleFilter('online');
    roster.search('SLAVE 00');
    expect(shownIds(screen)).toEqual([5, 1]);
    expect([tripped.state.collapsed, roster.state.clearing]).toEqual([true, undefined]);

    // A `devlist` without `param` and a message with another method must leave the cards alone. An
    // empty `param`, as `say()` sends below, is a valid list and does clear them.
    broker.say(`PROWT${mac}`, '{"method":"devlist"}');
    broker.say(`PROWT${mac}`, '{"method":"pw_return","param":[]}');
    expect(shownIds(screen)).toEqual([5, 1]);
    say();
    expect(shownIds(screen)).toEqual([]);
  });

  test('the power button and the alarm tag', () => {
    // Position 7 is the output state that the button switches: 1 sends 0, and 0 sends 1. Slave 3
    // is offline by position 2, so it is sent 1 although its row has 1 there. A 5 is sent back as
    // it is, and slave 5, with 2, gets no command.
    const screen = master(row(1), row(2, { 7: 0 }), row(3, { 2: 0 }), row(4, { 7: 5 }), row(5, { 7: 2 }));
    for (const record of screen.roster.devices) screen.toggleDevice(record);
    screen.roster.state.clearing = screen.roster.state.shown[1];
    screen.qingChuBaoJingMa();
    // The first call has used up the question in `clearing`, so a second tap must not send another
    // `listclear`.
    screen.qingChuBaoJingMa();
    expect(commands()).toEqual(['listsw [1,0]', 'listsw [2,1]', 'listsw [3,1]', 'listsw [4,5]', 'listclear [2,1]']);
    expect(toastAtTop()).toBe('Cannot operate when powered off');
  });
});

describe('the line', () => {
  const setUp = [request, '+PROWT 0', '+returnport 1', `findport 1 {"method":"find", mac:"${mac}","add":255}`];
  const heartbeat = '{"method":"AutoRsp","param":1,"add":255,"time":T}';
  // This isn't valid JSON: the keys have no quotes, and the address has colons where dots belong.
  // The app has to cope with it and send its heartbeat to the dotted address.
  const returnPort = () => broker.say(`returnport${mac}`, '{IP:"10:0:0:50",PORT:5000}');
  const toggle = (screen: SlaveList) => screen.toggleDevice(screen.roster.devices[0]!);
  async function overBluetooth() {
    radio.see('near', 'velmorax-7b');
    await pass(600);
  }

  test('it opens in its order, also after an outage, and again when a page above has closed', async () => {
    // The broker is down while the screen opens, so the opening messages can't go out at first.
    // Once it is back they must follow in full and in order, with the list request last, and the
    // failed start must not raise an alert.
    broker.up = broker.reachable = false;
    openDevicePage(SlaveList, { macAddress: mac });
    await pass(2000);
    broker.reachable = true;
    mqttInit();
    await pass(500);
    expect(brokerSteps(mac)).toEqual([...setUp, request]);
    emit('refChuMoPingLieBiao');
    await pass(500);
    expect(brokerSteps(mac)).toEqual([...setUp, request]);
    expect(alerts).toHaveLength(0);
  });

  test('from the LAN to Bluetooth to the broker, asking once at each fall; nothing is left in the end', async () => {
    const screen = master(row(1));
    await pass(500);
    expect(brokerSteps(mac)[0]).toMatch(/^appport 1 \{"IP": \[10,0,0,7\], "PORT": 5\d{4},"add":255\}$/);
    returnPort();
    expect(network.sent.map(([to, text]) => [to, timeless(text)])).toEqual([['10.0.0.50:5000', heartbeat]]);
    network.say(list(row(2)));
    // The LAN has delivered a list, so the broker's list with slave 9 must be ignored. The toggle
    // proves it: the command goes over the LAN and is for slave 2. After 15 seconds without
    // another LAN message, the broker is asked for the list, and only once.
    say(row(9));
    toggle(screen);
    expect(network.sent.at(-1)![1]).toBe('{"method":"listsw","param":[2,0]}');
    await pass(15_000);
    expect(brokerSteps(mac)).toEqual([request]);

    await pass(4500);
    await overBluetooth();
    radio.say('near', list(row(3)));
    toggle(screen);
    expect(radio.written.map(([, text]) => text)).toEqual([
      '{"method":"AutoRsp","add":255,"param":1}',
      '{"method":"listsw","param":[3,0]}',
    ]);
    // With the Bluetooth link gone, the broker's list counts at once. The loss causes one request
    // over the broker, and the toggle that follows goes there too, for slave 4.
    radio.lose('near');
    say(row(4));
    toggle(screen);
    expect(commands()).toEqual(['devlist [0]', 'listsw [4,0]']);

    await pass(5000);
    // The link is opened again so that `end` has something to close. Afterwards no scan, link,
    // socket or timer may remain, since a leftover timer would go on sending for a closed screen.
    await overBluetooth();
    const reloads = vi.fn();
    const listening = addListener('refSheBeiFenLei', reloads);
    screen.end();
    listening.remove();
    await pass(0);
    expect([radio.scanning, radio.links.size, network.sockets.size, vi.getTimerCount()]).toEqual([false, 0, 0, 0]);
    expect([reloads.mock.calls.length, commands(), alerts.length]).toEqual([1, [], 0]);
  });

  test('after a list over Bluetooth the broker counts again', async () => {
    const screen = master();
    await pass(500);
    returnPort();
    network.say(list(row(1)));
    await overBluetooth();
    // The LAN list still has priority here, although a Bluetooth link is up, so slave 2 is
    // ignored. Only a list that arrives over Bluetooth ends that priority, and from then on the
    // broker's list with slave 4 is accepted.
    say(row(2));
    expect(shownIds(screen)).toEqual([1]);
    radio.say('near', list(row(3)));
    say(row(4));
    expect(shownIds(screen)).toEqual([4]);
  });

  test("a list on the LAN has its heartbeat again after a slave's screen, though it went over Bluetooth meanwhile", async () => {
    const screen = master();
    await pass(500);
    returnPort();
    network.say(list(row(7)));
    screen.openSlave(7);
    await overBluetooth();
    await pass(5000);
    brokerSteps(mac);
    radio.lose('near', null);
    expect(brokerSteps(mac)).toEqual([]);
    emit('refChuMoPingLieBiao');
    await pass(0);
    network.say(list(row(7)));
    // Emptying the record leaves only what is sent from now on. One heartbeat in 5 seconds shows
    // that it has started again, and that no second timer from before is running beside it.
    network.sent.length = 0;
    await pass(5000);
    expect(network.sent.map(([, text]) => timeless(text))).toEqual([heartbeat]);
  });

  test('the doors', () => {
    // Slave 5 is offline, and slave 12 is online but can't be chosen, so none of the three tabs
    // has a slave to work with. With slaves 7 and 8 in the next list, the same tab opens its page.
    const screen = master([5], row(12, { ...big, 2: 2 }));
    for (const tab of ['dataGroups', 'batch', 'programs'] as const) {
      screen.setActiveTab(tab);
      expect(toastAtTop()).toBe('No online slaves');
    }
    screen.openSlave(0);
    expect([screen.place.opened, screen.batch.state.visible]).toEqual([[], false]);
    say([5], row(7, big), row(8));
    screen.setActiveTab('programs');
    screen.openSlave(7);
    screen.gengDuoCaoZuo();
    expect(screen.place.opened.map(([, params]) => params)).toMatchObject([
      { macAddress: mac, fixNumber: 100, connType: 1, bleName: 'velmorax-7b' },
      { shebeiValue: { macAddress: mac, deviceAddress: 7 }, addr: 7, title: 'Address 007', fromQunKong: true },
      { sheBeiBusinessId: 'b1', title: 'Device', chanPinLeiXing: 'ChuMoPing', addValue: 255, connType: 1 },
    ]);
  });
});

describe('the dialogs', () => {
  const invalid = 'Please enter a valid slave address';
  const exists = 'Slave address already exists, please enter another address';

  // Each case has a single outcome: a command, a toast, or 'stays' for a dialog that remains open
  // without either. Text is read up to the first character that isn't a digit, so '12abc' gives
  // 12, and '005' clashes with the offline slave 5. Adding passes 300 on, while editing keeps the
  // dialog open at 248.
  test.each([
    ['add', ' 12 ', 'listadd [12]'],
    ['add', '12abc', 'listadd [12]'],
    ['add', '0', 'listadd [0]'],
    ['add', '300', 'listadd [300]'],
    ['add', 'abc', invalid],
    ['add', '9'.repeat(25), invalid],
    ['add', '005', exists],
    ['add', '  ', 'stays'],
    ['edit', '9', 'listmodify [7,9]'],
    ['edit', '7', exists],
    ['edit', '248', 'stays'],
    ['edit', '', 'stays'],
  ])('%s "%s": %s', (dialog, text, outcome) => {
    const { adding, actions } = master([5], row(7));
    if (dialog === 'add') {
      adding.openPanel();
      adding.state.address = text;
      adding.confirm();
    } else {
      actions.openPanel(7);
      actions.switchMode('edit');
      actions.state.address = text;
      actions.onConfirmEdit();
    }
    const isOpen = adding.state.visible || actions.state.mode !== undefined;
    // `filter(Boolean)` drops a missing toast and a closed dialog. A command or toast as the only
    // entry therefore also proves that the dialog has closed.
    const happened = [...commands(), toastAtTop(), isOpen && 'stays'].filter(Boolean);
    expect(happened).toEqual([outcome]);
  });

  test("the home card sends the slave's own address, not an abandoned one; removal asks first", () => {
    const { actions } = master(row(7));
    actions.openPanel(7);
    actions.switchMode('edit');
    // The 9 is typed but never confirmed, and going back to 'select' must abandon it. The home
    // command therefore carries 7.
    actions.state.address = '9';
    actions.switchMode('select');
    actions.onHomeData();
    actions.openPanel(7);
    expect(actions.deleteQuestion).toBe('Confirm to delete address 7 Slave?？');
    speak('zh');
    expect(actions.deleteQuestion).toBe('确定要删除地址为 7 的 从机吗？');
    actions.onConfirmDelete();
    // Address 0 stands for no slave here: the question leaves the number out, and `onHomeData`
    // sends nothing.
    actions.openPanel(0);
    expect(actions.deleteQuestion).toBe('确定要删除 从机 吗？');
    actions.onHomeData();
    expect(commands()).toEqual(['listhome [7]', 'listdel [7]']);
  });
});

describe('the batch panel', () => {
  function panelOf(...rows: unknown[]) {
    const screen = master(...rows);
    screen.setActiveTab('batch');
    const { batch } = screen;
    const { choice } = batch;
    const all = [...batch.rows.common, ...batch.rows.advanced];
    // `_is` isn't used at run time. It lets TypeScript infer which kind of row the label belongs
    // to, so the caller gets the matching type.
    const named = <Is extends BatchRow['is']>(label: string, _is: Is) =>
      all.find(one => one.label === label) as Extract<BatchRow, { is: Is }>;
    const buttons = all.flatMap(one => ('buttons' in one ? one.buttons : []));
    const box = (label: string) => batch.valueOf(named(label, 'number')) + batch.unitOf(named(label, 'number'));
    return {
      batch,
      buttons,
      box,
      lit: () => buttons.filter(button => batch.isLit(button)).map(({ label }) => label),
      tap: (label: string) => batch.toggleSeg(buttons.find(button => button.label === label)!),
      // Without an `id`, `find` returns undefined, and `selectDev` takes that as all slaves. An
      // `id` that isn't in the list would have the same effect.
      choose: (id?: number) => choice.selectDev(choice.state.devices.find(slave => slave.id === id)),
      chips: () =>
        [...choice.chips.map(({ id }) => id), ...(choice.hasMore ? [`more ${choice.chosenElsewhere?.id ?? ''}`] : [])]
          .join(' ')
          .trim(),
      selected: (label: string) => batch.selected(named(label, 'select')),
      select: (label: string, place: number) => batch.setSelect(named(label, 'select'), place),
      /** Gives the keypad's digits before and behind the point. */
      type(label: string, text: string, unit?: string) {
        batch.edit(named(label, 'number'));
        const { maxIntegerDigits, decimalPlaces, allowNegative, value } = batch.keypad.state.row!;
        expect([allowNegative, value]).toEqual([false, '']);
        batch.keypad.handleConfirm(text, unit);
        return `${maxIntegerDigits}.${decimalPlaces}`;
      },
    };
  }

  // The two outcomes are for a small model with ℃ and a big one with ℉. Each has the keypad's
  // digits before and behind the point, the command, and the box afterwards. For 4.35 V, 4.35 ×
  // 100 is slightly below 435 in floating point, so the value must be rounded, not cut off. On the
  // big model 1.505 Ah is 150.5 steps and becomes 151. 2 KWh are 2000 Wh, hence 200000 or 20000.
  test.each([
    ['V-SET', '4.35', '3.2 listcv [255,435] 04.35V', '3.2 listcv [255,435] 04.35V'],
    ['I-SET', '1.5', '1.3 listcc [255,1500] 1.500A', '2.2 listcc [255,150] 01.50A'],
    ['S-LVP', '5', '3.2 S-LVP [255,500] 5V', '3.2 S-LVP [255,500] 5V'],
    ['S-OVP', '5.', '3.2 S-OVP [255,500] 05.00V', '3.2 S-OVP [255,500] 05.00V'],
    ['S-OCP', '0', '1.3 S-OCP [255,0] 0.000A', '2.2 S-OCP [255,0] 00.00A'],
    ['S-OPP', '120', '3.1 S-OPP [255,1200] 120W', '4.0 S-OPP [255,120] 120W'],
    ['S-OHP', '12', '5.0 S-OHP_H [255,12] 12m', '5.0 S-OHP_H [255,12] 12m'],
    ['S-OAH', '1.505', '5.3 S-OAH [255,1505] 1.505Ah', '5.3 S-OAH [255,151] 1.505Ah'],
    ['S-OWH', '1.234', '5.3 S-OWH [255,123] 1.234Wh', '5.3 S-OWH [255,12] 1.234Wh'],
    ['S-OWH', '2 KWh', '5.3 S-OWH [255,200000] 2KWh', '5.3 S-OWH [255,20000] 2KWh'],
    ['S-OTP', '45', '3.0 S-OTP [255,45] 45℃', '3.0 S-OTP [255,45] 45℉'],
    ['S-OOTP', '60', '3.0 S-ETP [255,60] 60℃', '3.0 S-ETP [255,60] 60℉'],
  ])('%s %s', (label, entry, ...expected) => {
    const panel = panelOf(row(1));
    const [text, unit] = entry.split(' ');
    const outcomes = [{}, { ...big, ...fahrenheit }].map(kind => {
      // Both online slaves are of the same kind, so one broadcast is enough. Slave 2 is offline
      // and must not split it.
      say(row(1, kind), [2], row(3, kind));
      return [panel.type(label, text!, unit), ...commands(), panel.box(label)].join(' ');
    });
    expect(outcomes).toEqual(expected);
  });

  test('buttons and selects send at once; a new opening keeps only the value boxes', () => {
    const panel = panelOf(row(1), row(7, big));
    for (const button of panel.buttons) panel.batch.toggleSeg(button);
    expect(commands().join(' ').replaceAll('255,', '')).toBe(
      'listsw [1] listsw [0] listclear [1] listclear [2] listclear [3] listclear [4] BUZZER [1] BUZZER [0] LOCK [1] LOCK [0] mppt-sw [1] mppt-sw [0]',
    );
    panel.choose(7);
    // OFF was lit by the loop above. Tapping it again puts its light out, which is why it is
    // missing from the list below, but the command still goes to slave 7.
    panel.tap('OFF');
    expect(panel.lit()).toEqual(['Alarm', 'Time', 'Ah', 'Wh', 'Disable', 'Unlock', 'MPPT Disable']);
    expect(panel.selected('Power-on Status')).toBe('Turn On Output');
    panel.select('Power-on Status', 1);
    // Place 0 is 'None', so place 4 recalls group 3. Choosing 'None' later sends nothing and shows
    // no toast.
    panel.select('Recall Data Group', 4);
    panel.type('S-OWH', '2', 'KWh');
    expect(toastAtTop()).toBe('Command has been sent');
    panel.select('Recall Data Group', 0);
    expect([toastAtTop(), panel.selected('Recall Data Group')]).toEqual([undefined, 'None']);
    panel.type('V-SET', '');
    expect([toastAtTop(), panel.batch.keypad.state.row?.title]).toEqual(['Value cannot be empty', 'V-SET']);
    expect(commands()).toEqual(['listsw [7,0]', 'S-INI [7,0]', 'listcall [7,3]', 'S-OWH [7,20000]']);

    // Opening the panel again also returns the choice to all slaves, as the 255 in the last
    // command shows.
    panel.batch.openPanel();
    expect([panel.lit(), panel.selected('Power-on Status'), panel.box('S-OWH')]).toEqual([
      [],
      'Turn On Output',
      '2KWh',
    ]);
    panel.tap('ON');
    expect(commands()).toEqual(['listsw [255,1]']);
  });

  test('slaves that differ in a unit get a value each, in their own', () => {
    const panel = panelOf(row(1), row(2, big), row(2, big), row(3, fahrenheit), [5]);
    // The user types in the units of slave 1, the first one online. Slave 2 needs 150.5 steps,
    // rounded to 151, and gets one command although it is listed twice. 45 ℃ become 113 ℉ for
    // slave 3, but a limit of 0 stays 0 and doesn't become 32. Voltages have the same scale
    // everywhere, so V-SET is broadcast.
    panel.type('I-SET', '1.505');
    panel.type('S-OTP', '45');
    panel.type('S-OOTP', '0');
    panel.type('V-SET', '5');
    expect(commands().join(' ')).toBe(
      'listcc [1,1505] listcc [2,151] listcc [3,1505] S-OTP [1,45] S-OTP [2,45] S-OTP [3,113] S-ETP [1,0] S-ETP [2,0] S-ETP [3,0] listcv [255,500]',
    );
    panel.choose(2);
    expect([panel.type('I-SET', '1.5'), ...commands()]).toEqual(['2.2', 'listcc [2,150]']);
    panel.choose(3);
    expect(panel.box('S-OTP')).toBe('113℉');

    // One that the panel does not offer would still obey a command to all.
    say(row(1), row(12, { ...big, 2: 2 }));
    panel.choose();
    panel.type('I-SET', '1.5');
    expect(commands()).toEqual(['listcc [1,1500]']);
  });

  test('with the broker down there is one alert and no trace, then or later', async () => {
    const panel = panelOf(row(1), row(2, big));
    await pass(500);
    brokerSteps(mac);
    broker.up = false;
    // The slaves differ in their current units, so this takes two commands, but the user gets one
    // alert for both.
    panel.type('I-SET', '1');
    expect(alerts.map(({ title, message }) => `${title}: ${message}`)).toEqual([
      'Error: Failed to send command, please check network connection',
    ]);
    panel.tap('ON');
    panel.select('Recall Data Group', 1);
    const traces = [toastAtTop(), panel.lit(), panel.box('I-SET'), panel.selected('Recall Data Group')];
    expect(traces).toEqual([undefined, [], '--.--A', 'None']);
    // Once the broker is back, the failed commands must not be sent after all, because a slave
    // would then switch long after the tap. Subscriptions are expected again and are filtered out.
    mqttInit();
    await pass(1000);
    expect(commands().filter(step => !step.startsWith('+'))).toEqual([]);
  });

  test('the chips follow the choice; a chosen slave that drops out stays chosen, in its units', () => {
    const panel = panelOf(...[1, 2, 3, 4, 5].map(id => row(id)), row(6, big));
    const after = (id?: number) => (panel.choose(id), panel.chips());
    // Six slaves and three chips make 3 the last possible start. Slave 5, at index 4, moves the
    // start there. Slave 3 comes directly before the first chip, so the chips stay and 'more'
    // shows it. Slave 2 is further away and moves the start to index 1, and slave 6 moves it back
    // to 3.
    expect([undefined, 5, 3, 2, 6].map(after)).toEqual([
      '1 2 3 more',
      '4 5 6 more',
      '4 5 6 more 3',
      '2 3 4 more',
      '4 5 6 more',
    ]);
    // Slave 6 is offline now but still gets the command alone, as 150 in its own units. Falling
    // back to a broadcast would change slaves 1 and 2.
    say(row(1), row(2), [6]);
    panel.type('I-SET', '1.5');
    expect([panel.chips(), ...commands()]).toEqual(['1 2 more 6', 'listcc [6,150]']);
    expect(after()).toBe('1 2');
  });
});

describe('the editor of data groups', () => {
  const group = [1200, 505, 1000, 3000, 1000, 5005, 10, 30, 2000, 100_000, 80, 1, 0];
  const reply = (param = group) => JSON.stringify({ method: 'gp_return', param });
  const find = (add: number, n = 0) => `APPWT 1 {"method":"gp_find","add":${add},"ground":${n},"MAC":"${mac}"}`;
  const write = (add: number, n: number, param: number[]) =>
    `APPWT 1 {"method":"gp_write","ground":${n},"add":${add},"MAC":"${mac}","param":[${param.join(',')}]}`;

  function editorAbove(screen: ReturnType<typeof master>) {
    screen.setActiveTab('dataGroups');
    return openScreen(SlaveGroupEditor, screen.place.opened[0]![1] as SlaveGroupParams);
  }

  test('slaves of one kind: it reads the first and writes to all, what is shown into the group that is marked', () => {
    const editor = editorAbove(master([1], row(4), row(5)));
    expect(brokerSteps(mac)).toEqual(['+PROWT 1', find(4)]);
    broker.say(`PROWT${mac}`, reply());
    say(row(4), row(5));
    // No reply for group 2 arrives, so the form still shows the values of group 0. They are
    // written to group 2 with the edited voltage, because the marked group decides the target.
    editor.form.select(2);
    editor.form.edit('V-SET');
    editor.form.keypad.handleConfirm('-1.5');
    editor.form.xiuGaiShuJuZu();
    expect(brokerSteps(mac)).toEqual([find(4, 2), write(255, 2, [-150, ...group.slice(1)]), find(4, 2)]);
    editor.end();
    expect(brokerSteps(mac).filter(step => step === request)).toHaveLength(1);
  });

  test('slaves that differ: each gets the group in its own units, with one read-back and one toast', () => {
    const { form } = editorAbove(master(row(1), row(2, big), row(3, fahrenheit)));
    broker.say(`PROWT${mac}`, reply());
    brokerSteps(mac);
    form.xiuGaiShuJuZu();
    expect(brokerSteps(mac)).toEqual([
      write(1, 0, group),
      write(2, 0, [1200, 51, 1000, 3000, 100, 501, 10, 30, 200, 10_000, 80, 1, 0]),
      write(3, 0, [1200, 505, 1000, 3000, 1000, 5005, 10, 30, 2000, 100_000, 176, 1, 0]),
      find(1),
    ]);
    const toastsOfReplies = [1, 2].map(() => (broker.say(`PROWT${mac}`, reply()), toasted()));
    expect(toastsOfReplies).toEqual(['Operation success', undefined]);
  });

  test("the other slaves' answers to a write never reach the form, also when the read-back is lost", async () => {
    const { form } = editorAbove(master(row(1), row(2, big)));
    const answer = (param: number[]) => broker.say(`PROWT${mac}`, reply(param));
    const ofBig = [1200, 51, 1000, 3000, 100, 501, 10, 30, 200, 10_000, 80, 1, 0];
    answer(group);
    await pass(500);
    brokerSteps(mac);
    form.xiuGaiShuJuZu();
    const first = brokerSteps(mac);
    answer(group);
    await pass(60_000);
    // This comes a minute after the read-back was due and has slave 2's units. The second submit
    // sends the same messages as the first, which proves that the form hasn't taken over its
    // numbers.
    answer([1100, ...ofBig.slice(1)]);
    await pass(60_000);
    form.xiuGaiShuJuZu();
    expect(brokerSteps(mac)).toEqual(first);

    const limited = [1100, ...group.slice(1)];
    // The answers of both slaves alternate, and only those in slave 1's units may reach the form.
    // Its voltage limit of 1100 must show, but not slave 2's 51.
    [limited, ofBig, limited, ofBig].forEach(answer);
    expect(form.state.record).toEqual(limited);
  });

  test('an answer that may be that of the slave chosen before is left out, and asked for again if no other comes', async () => {
    const { form, choice } = editorAbove(master(row(1), row(2, big)));
    choice.selectDev(choice.state.devices[1]);
    await pass(500);
    brokerSteps(mac);
    broker.say(`PROWT${mac}`, reply());
    // The wait is needed because the first reply was left out as ambiguous. Only after a fresh
    // query to slave 2 do the same numbers count as its answer.
    await pass(5000);
    expect([form.state.record, ...brokerSteps(mac)]).toEqual([[], find(2)]);
    broker.say(`PROWT${mac}`, reply());
    expect(form.state.record).toEqual(group);
  });

  test("another choice empties the form, so one slave's group never goes to another; it is read in its own units", () => {
    const { form, choice } = editorAbove(master(row(1), row(2, { ...big, ...fahrenheit })));
    broker.say(`PROWT${mac}`, reply());
    brokerSteps(mac);
    choice.selectDev(choice.state.devices[1]);
    form.edit('I-SET');
    form.xiuGaiShuJuZu();
    expect([form.keypad.state.row, toasted(), ...brokerSteps(mac)]).toEqual([undefined, 'Operation failed', find(2)]);
    broker.say(`PROWT${mac}`, reply());
    expect([fieldText(form.group, 'I-SET'), fieldUnit(form.group, 'S-OTP')]).toEqual(['05.05', 'ºF']);
    form.xiuGaiShuJuZu();
    expect(brokerSteps(mac)).toEqual([write(2, 0, group), find(2)]);
  });

  test('opened on Bluetooth it hears there too, and still sends over the broker', async () => {
    const screen = master(row(1));
    await pass(500);
    radio.see('near', 'velmorax-7b');
    await pass(600);
    brokerSteps(mac);
    const { form } = editorAbove(screen);
    await pass(0);
    radio.say('near', reply());
    // The group came in by radio, yet both queries and the subscription are among the broker's
    // steps.
    expect([form.state.record, ...brokerSteps(mac)]).toEqual([group, find(1), '+PROWT 1', find(1)]);
  });
});
