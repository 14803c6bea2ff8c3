/*
 * Runs the speaker's screen against a simulated radio and a simulated clock, and checks the frames
 * it sends, the state it shows and the speakers it stores. A test sets the reply that the radio
 * returns to a read, opens the screen, advances the time and feeds in notifications as hex digits.
 * The order matters: the reply must be set before the handshake reads it, and frames collected
 * during the connection must be dropped before a test compares its own. Stored speakers outlast a
 * screen, so they are removed before each test.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';

import { answerAlert, alerts } from '../../../shell/alerts';
import { BluetoothManager } from '../../../shell/links/BleModule';
import { addListener } from '../../../shell/events';
import { userBlueDevicesStorageDB } from '../../../shell/storage';
import { alertMessages } from '../../../testing/provisioning';
import { openScreen, takeToast } from '../../../testing/mocks';
import { leaveAppFor } from '../../../testing/leaveApp';
import { setUpSpeakerTest } from '../../../testing/setUpSpeakerTest';
import { advanceTime, flushPromises } from '../../../testing/time';
import { saveBlueDevice, loadStoredSpeakers } from '../../kit/phone/storedSpeakers';
import { commands, frames, newerCommands, randomNum, tokenV } from './outgoing';
import { YinXiangControl } from './YinXiangControl';

/**
 * Computed from the same `randomNum` that the screen uses in its handshake, so a reply with this
 * token counts as supported.
 */
const token = tokenV(randomNum);
/** The reply to the handshake. Old firmware sends the short one, which has no version. */
const shortAnswer = (answer = token) => `7E 0B ${answer} 04 01 0C 0F 09 00 00`;
/**
 * The bytes 56 31 32 3x are the text "V12x", which the app reports with dots: `longAnswer(1)`
 * gives V1.2.1. The argument must be a single digit, because it completes a hex byte.
 */
const longAnswer = (versionDigit: number) => `7E 0F ${token} 04 01 0C 0F 09 56 31 32 3${versionDigit} 00 00`;
/**
 * Each byte brings its own leading space, so the result can directly follow another byte:
 * `zeroBytes(2)` is " 00 00".
 */
const zeroBytes = (count: number) => ' 00'.repeat(count);
const storedIds = async () => (await loadStoredSpeakers())!.map(({ businessId }) => businessId);

beforeEach(() => userBlueDevicesStorageDB.remove({ key: 'localBlueDevice' }));

/**
 * Opening the screen starts the connection, so the reply is set first. `takeFrames` cuts off six
 * characters, which are the two checksum bytes with a space before each.
 */
function openSpeaker(answer: string) {
  const setup = setUpSpeakerTest(BluetoothManager);
  setup.radio.readResult = answer;
  const open = (lianJieMAC: string) => openScreen(YinXiangControl, { lianJieMAC });
  const screen = open('A');
  return {
    ...setup,
    open,
    screen,
    panel: screen.panel,
    tracks: screen.tracks,
    notify: (hex: string) => setup.radio.sendHexNotification('A', hex),
    /** Returns the frames that were sent since the last call, without their checksums. */
    takeFrames: () => setup.takeSentTexts().map(frame => frame.slice(0, -6)),
  };
}

/**
 * The last of the three queries goes out about 4700 ms after opening, so 5000 ms covers the whole
 * start. Taking the frames here leaves a test with just those that it causes itself.
 */
async function openConnectedSpeaker(answer = longAnswer(2)) {
  const setup = openSpeaker(answer);
  await advanceTime(5000);
  setup.takeFrames();
  return setup;
}

describe('connecting', () => {
  test('sends the handshake and three queries with pauses, and stores the speaker once', async () => {
    const { takeFrames, panel, screen, open } = openSpeaker(longAnswer(1));
    // The connection is up by now, but the handshake is still to come, so nothing is known about
    // the volume or the source.
    await advanceTime(100);
    expect([screen.state.isConnected, panel.state.yinliangji, panel.state.boFangMoShi]).toEqual([true, undefined, '']);
    const steps = [frames.startHandshake(randomNum), '7E 05 1E', '7E 05 1F', '7E 05 20'];
    // Stopping 1 ms early pins down each pause: 999 + 1 ms before the handshake and 1199 + 1 ms
    // before each query. A shorter or longer pause fails.
    for (const [n, step] of steps.entries()) {
      await advanceTime(n ? 1199 : 999);
      expect(takeFrames()).toEqual([]);
      await advanceTime(1);
      expect(takeFrames()).toEqual([step]);
    }
    expect(panel.state).toMatchObject({ boFangMoShi: '04', yinliangji: 12, dangQianBanBen: 'V1.2.1' });
    const onReload = vi.fn<() => void>();
    const reloadListener = addListener('refSheBeiFenLei', onReload);
    screen.unmount();
    reloadListener.remove();
    expect([onReload.mock.calls.length, screen.navigation.closeCount]).toEqual([1, 0]);
    // The reply to the handshake is read after about 1600 ms, so 2000 ms is enough to store a
    // speaker. Opening A a second time must not add a second entry.
    for (const id of ['A', 'B']) {
      const again = open(id);
      await advanceTime(2000);
      again.unmount();
    }
    // Neither speaker advertises a name, so their IDs are used.
    expect((await loadStoredSpeakers())!.map(({ nickName }) => nickName)).toEqual(['A', 'B']);
  });

  test('keeps the pauses between the queries after the app was in the background', async () => {
    const { takeFrames } = openSpeaker(longAnswer(1));
    await advanceTime(100);
    // The handshake's timer falls due during the absence. The first query must still wait 1200 ms
    // after the handshake, so the three queries need 3600 ms more.
    leaveAppFor('iPhone', 20_000);
    await advanceTime(100);
    expect(takeFrames()).toEqual([frames.startHandshake(randomNum)]);
    await advanceTime(3600);
    expect(takeFrames()).toEqual(['7E 05 1E', '7E 05 1F', '7E 05 20']);
  });

  test('the list shows a new name as soon as the speaker confirms it', async () => {
    // Both are stored before the connection. Connecting to A stores it again without an advertised
    // name, and that must keep "Kitchen".
    await saveBlueDevice('A', 'Kitchen');
    await saveBlueDevice('B', 'Bath');
    const { notify } = await openConnectedSpeaker();
    const findNames = async () => {
      await flushPromises();
      return (await loadStoredSpeakers())!.map(({ nickName }) => nickName);
    };
    // 44 65 6E is "Den", padded with zeros to ten bytes. The byte after the name tells whether the
    // speaker confirms a change: 00 leaves the list as it is, and 01 renames A.
    const sendName = (confirmation: string) => notify(`7E 10 20 44 65 6E${zeroBytes(7)} ${confirmation} 00 00`);
    sendName('00');
    expect(await findNames()).toEqual(['Kitchen', 'Bath']);
    sendName('01');
    expect(await findNames()).toEqual(['Den', 'Bath']);
  });

  test('does not overwrite the stored speakers if they cannot be read', async () => {
    await saveBlueDevice('A', 'Kitchen');
    // The rejection applies to one load, the one inside the next save. Writing a list with just B
    // at that point would lose A; the later check reads the storage normally again.
    vi.spyOn(userBlueDevicesStorageDB, 'load').mockRejectedValueOnce(new Error('busy'));
    await saveBlueDevice('B', 'Bath');
    expect(await storedIds()).toEqual(['A']);
  });

  test.each([
    ['a wrong token', shortAnswer('FFFF'), {}, []],
    ['another frame', '7E 09 1E 56 31 32 32 00 00', {}, []],
    ['a short answer', `7E 0B ${token}`, {}, []],
    ['a failed write', shortAnswer(), { write: false }, []],
    ['a failed read', shortAnswer(), { read: false }, ['read fail: the radio refuses']],
  ])(
    'after %s in the handshake, disconnects and does not store the speaker',
    async (_, answer, failures, expectedAlerts) => {
      const { radio, screen } = openSpeaker(answer);
      Object.assign(radio.works, failures);
      await advanceTime(6000);
      // The failed handshake has already disconnected, so this second call must do nothing: the
      // screen is closed once, not twice.
      screen.disconnect();
      expect([screen.navigation.closeCount, radio.links.size, await storedIds(), alertMessages()]).toEqual([
        1,
        0,
        [],
        expectedAlerts,
      ]);
    },
  );

  test('closes after an alert if the speaker cannot be reached, and at once if there is no Bluetooth ID', async () => {
    const { radio, screen, open } = openSpeaker('');
    radio.works.connect = false;
    await advanceTime(100);
    expect([screen.state.isZhiJieLianJieZhong, screen.navigation.closeCount]).toEqual([false, 0]);
    // The screen stays open behind the alert until its button is pressed. An empty ID takes
    // another path: `onOpen` closes that screen without trying to connect.
    answerAlert(alerts[0]!.buttons[0]);
    expect([screen.navigation.closeCount, open('').navigation.closeCount]).toEqual([1, 1]);
  });

  // The times fall into different phases: 0 and 50 while connecting, 500 before the handshake,
  // 1300 between the handshake and reading its reply, 1605 just after that read, and the rest
  // between queries.
  test.each([0, 50, 500, 1300, 1605, 2205, 4000])(
    'stops everything and sends nothing more when it is closed after %i ms',
    async after => {
      const { screen, findLeftovers, takeFrames } = openSpeaker(shortAnswer());
      await advanceTime(after);
      screen.panel.sendCommand(commands.boFang);
      screen.tracks.reload();
      screen.unmount();
      // Drops what was sent before the screen closed, so the last check sees just the frames that
      // follow.
      takeFrames();
      await advanceTime(110);
      expect([findLeftovers(), takeFrames()]).toEqual([[], []]);
    },
  );

  // At 1300 ms the reply to A's handshake is still unread, and at 1605 ms its read has just begun.
  // Neither may store A or end the connection to B.
  test.each([1300, 1605])(
    'a handshake that was interrupted after %i ms does not affect the next speaker',
    async after => {
      const { screen, open, radio } = openSpeaker(shortAnswer());
      await advanceTime(after);
      screen.unmount();
      open('B');
      await advanceTime(6000);
      expect([await storedIds(), [...radio.links], alertMessages()]).toEqual([['B'], ['B'], []]);
    },
  );

  test.each([
    ['out of range', 1],
    [null, 0],
  ])('if the connection ends with the error %s, closes the screen %i times', async (error, times) => {
    const { radio, screen } = await openConnectedSpeaker();
    radio.disconnect('A', error);
    // `!times` is the expected connection state: one close means disconnected, none means still
    // connected. The explicit disconnect afterwards brings both cases to exactly one close.
    expect([screen.navigation.closeCount, screen.state.isConnected]).toEqual([times, !times]);
    screen.disconnect();
    expect(screen.navigation.closeCount).toBe(1);
  });
});

describe('frames', () => {
  test('reads the reply to each command while no version is known, and ignores the volume in a status', async () => {
    const { radio, panel, notify, screen } = await openConnectedSpeaker(shortAnswer());
    // The third byte after 0000 would be a volume of 30 (1E), and 29 (1D) in the notification
    // below. Both are ignored, so the 12 from the handshake stays.
    radio.readResult = '7E 0B 0000 14 02 1E 12 0A 00 00';
    panel.sendCommand(commands.laiYuanLanYa);
    await advanceTime(310);
    notify('7E 0B 0000 14 01 1D 12 0A 00 00');
    expect(panel.state).toMatchObject({ boFangMoShi: '14', boFangZhuangTai: '01', yinliangji: 12 });

    // A settings frame does carry the volume: 0D is 13. It ends with a confirmation, but replies
    // that are read show no toast; notifications do.
    radio.readResult = '7E 10 1F 01 00 0D 31 32 33 34 01';
    panel.sendCommand(commands.yinLiangJia);
    await advanceTime(310);
    expect([panel.state.yinliangji, takeToast()]).toEqual([13, undefined]);

    // Once a version is known, `write` no longer reads after sending, so the count stays 0.
    notify('7E 09 1E 56 31 32 31 00 00');
    radio.readCount = 0;
    panel.sendCommand(commands.boFang);
    await advanceTime(1000);
    expect([radio.readCount, screen.navigation.closeCount]).toEqual([0, 0]);
  });

  test('sends the follow-up query whenever a version from V1.2.2 on is reported', async () => {
    const { notify, takeFrames } = await openConnectedSpeaker();
    // Three of these frames carry V1.2.2 or later and cause a query each. V1.2.1 is too old, and
    // the last two frames contain no version, so they cause none although a newer one is already
    // known.
    for (const frame of [
      longAnswer(1),
      longAnswer(2),
      longAnswer(3),
      '7E 09 1E 56 31 32 32',
      shortAnswer(),
      '7E 0F 00',
    ])
      notify(frame);
    await advanceTime(300);
    expect(takeFrames()).toEqual(['7E 05 24', '7E 05 24', '7E 05 24']);
  });

  test('queries the settings after changes of the volume or a switch, and shows only the volume at once', async () => {
    const { screen, panel, takeFrames } = await openConnectedSpeaker();
    screen.setVolume(10);
    panel.toggleSetting(newerCommands.togglePromptTone);
    await advanceTime(299);
    // The toggle goes out at once, while the volume and both queries wait 300 ms. The switch stays
    // `undefined`, because no report has arrived.
    expect([takeFrames(), panel.state.yinliangji, panel.state.tishiyin]).toEqual([['7E 05 18'], 10, undefined]);
    await advanceTime(1);
    expect(takeFrames()).toEqual([`7E 0F 1D 0A${zeroBytes(9)}`, '7E 05 1F', '7E 05 1F']);
  });

  test('filters name and password, keeps them until the speaker reports them, and never logs the password', async () => {
    const { panel, takeFrames, notify, loggedText } = await openConnectedSpeaker();
    const { lanyaName: name, lanyaMiMaValue: password } = panel;
    name.save();
    expect(takeToast()).toBe('Cannot be empty');
    // Characters that aren't allowed are dropped silently, but a text that is too long is refused
    // as a whole, so the earlier text stays.
    for (const [setting, typed, expectedText, toast] of [
      [name, 'A b-c_é', 'Abc_', undefined],
      [name, 'Abcdefghijk', 'Abc_', 'Up to 10 characters'],
      [password, '97x53', '9753', undefined],
      [password, '97531', '9753', 'Up to 4 characters'],
    ] as const) {
      setting.changeText(typed);
      expect([setting.text, takeToast()]).toEqual([expectedText, toast]);
    }
    name.save();
    password.save();
    await advanceTime(300);
    expect(takeFrames()).toEqual([`7E 0F 1A 41 62 63 5F${zeroBytes(6)}`, `7E 0F 1B 39 37 35 33${zeroBytes(6)}`]);
    // A reply to an earlier query still contains the old password.
    const sendSettings = (digits: string, confirmation = '01') =>
      notify(`7E 10 1F 01 01 0C ${digits} ${confirmation} 00 00 00 00 00`);
    sendSettings('30 30 30 30', '00');
    expect(password.text).toBe('9753');
    sendSettings('39 37 35 33');
    expect([password.text, takeToast()]).toEqual(['9753', 'Operation succeeded']);
    // No change is waiting any more, so the speaker's value replaces the text.
    sendSettings('38 36 34 32');
    expect(password.text).toBe('8642');
    // The pattern also covers the digits as hex bytes, with or without a space, because logged
    // frames would reveal the password too.
    expect(loggedText()).not.toMatch(/9753|8642|39 ?37|38 ?36/);
  });

  test('sends all gains after each change of a band, and a reset cancels changes that are not sent yet', async () => {
    const { screen, takeFrames, notify } = await openConnectedSpeaker();
    screen.openEqualizer();
    await advanceTime(2000);
    expect([takeFrames(), screen.state.junHengQiDaKai]).toEqual([['7E 05 26'], true]);
    notify(`7E 10 25 03${zeroBytes(12)}`);
    // This change is due after 1000 ms and the next one after 1200 ms. The first frame has band 1
    // as 09, which is -1, but not yet the 8 of band 2. The report in between still has 0 for band
    // 2 and must not undo it.
    screen.changeEQ(1, -1);
    await advanceTime(200);
    screen.changeEQ(2, 8);
    await advanceTime(900);
    notify(`7E 10 25 03 09${zeroBytes(11)}`);
    screen.changeEQ(3, 1);
    await advanceTime(200);
    expect(takeFrames()).toEqual([`7E 0F 25 03 09${zeroBytes(8)}`, `7E 0F 25 03 09 08${zeroBytes(7)}`]);
    // The change of band 3 would be due 800 ms from now. The reset cancels it, so a single frame
    // with ten zeros follows, while the sliders keep 3, -1, 8 and 1 until the report.
    screen.resetEQ();
    await advanceTime(1000);
    expect([takeFrames(), Object.values(screen.gains.values).slice(0, 4)]).toEqual([
      [`7E 0F 25${zeroBytes(10)}`],
      [3, -1, 8, 1],
    ]);
    notify(`7E 10 25${zeroBytes(13)}`);
    expect(Object.values(screen.gains.values)).not.toContain(8);
  });

  test('assembles the track list from partial notifications and several pages, mixed with other frames', async () => {
    const { tracks, takeFrames, notify } = await openConnectedSpeaker();
    const sendPage = async (endCode: string, ...ids: number[]) => {
      // The request goes out after 300 ms and empties the buffer, so the page must not arrive
      // earlier. Each track is split over two notifications, with unrelated frames between the
      // tracks.
      await advanceTime(300);
      for (const id of ids) {
        notify(`7E 16 21 00 00 00 00 00 00 00 0${id} 00 00 00 53 6F 6E 67 3${id} 00`);
        notify('01 01');
        for (const other of [shortAnswer(), '7E 0E 23 00 00 00 02 00 00 00 00 00 00 00', '7E 10 1F 01']) notify(other);
      }
      notify(`7E 09 ${endCode} 00 00 00 00 00 00`);
    };
    const names = () => tracks.state.geQuList.map(({ name }) => name).join();
    tracks.openSheet();
    expect(tracks.state.chaKanLieBiao).toBe(false);
    await sendPage('27', 1, 2, 3);
    expect(tracks.state).toMatchObject({ chaKanLieBiao: true, loadComplete: false, dangQianBoFangId: '00000002' });
    tracks.loadMore();
    await sendPage('22', 4, 5);
    expect([names(), tracks.state.loadComplete]).toEqual(['Song1,Song2,Song3,Song4,Song5', true]);

    tracks.play(tracks.state.geQuList[3]!);
    tracks.reload();
    // The request starts after 300 ms and may take 10,000 ms, so loading ends at 10,300 ms. The
    // five earlier tracks remain, because a reload replaces them when its first page arrives.
    await advanceTime(10_299);
    expect(tracks.state.nextPageShow).toBe(true);
    await advanceTime(1);
    expect([tracks.state.nextPageShow, tracks.state.geQuList.length]).toEqual([false, 5]);
    const first = '7E 09 21 00 01 00 00';
    expect(takeFrames()).toEqual([first, '7E 09 21 00 00 00 00', `7E 0F 23 00 00 00 04${zeroBytes(6)}`, first]);
    tracks.reload();
    await sendPage('27', 6);
    expect(names()).toBe('Song6');
  });
});
