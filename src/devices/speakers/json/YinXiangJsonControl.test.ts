/*
 * Drives `YinXiangJsonControl` through a simulated radio and a clock that moves only with
 * `advanceTime`. A test opens the screen for the speaker "J", lets time pass until it is
 * connected, and then either acts as the user and compares the JSON that was written, or sends a
 * notification and compares the state of the screen. Switches in `radio.works` make single radio
 * operations fail. Many durations lie one millisecond before or after an expected event, so
 * changing a delay in the control usually means changing them too.
 */
import { describe, expect, test, vi } from 'vitest';

import { BleModuleYinXiang } from '../../../shell/links/BleModule';
import { userBlueDevicesStorageDB } from '../../../shell/storage';
import { alertMessages } from '../../../testing/provisioning';
import { openScreen, takeToast } from '../../../testing/mocks';
import { setUpSpeakerTest } from '../../../testing/setUpSpeakerTest';
import { advanceTime, flushPromises } from '../../../testing/time';
import { loadStoredSpeakers } from '../../kit/phone/storedSpeakers';
import { JSON_NOTIFY_UUID_ALT, JsonCmd } from './messages';
import { YinXiangJsonControl } from './YinXiangJsonControl';

/**
 * Returns before any time has passed. A test can therefore still change `radio.works` or add a
 * spy, and the first connection attempt will meet that condition.
 */
function openSpeaker() {
  const setup = setUpSpeakerTest(BleModuleYinXiang);
  const screen = openScreen(YinXiangJsonControl, { lianJieMAC: 'J' });
  // `JSON.stringify` leaves out `param` if it is undefined. The extra fields, such as `code` and
  // `message`, stand beside `method` and not inside `param`.
  const notify = (method: string, param?: unknown, extraFields?: object) =>
    setup.radio.sendNotification('J', JSON.stringify({ method, param, ...extraFields }));
  /**
   * Returns the requests that were sent since the last call. Replaces their ids by 1, because the ids continue from
   * test to test.
   */
  const takeRequests = () => setup.takeSentTexts().map(text => text.replace(/"id":\d+,"time"/, '"id":1,"time"'));
  return { ...setup, screen, state: screen.state, notify, takeRequests };
}

/**
 * After 100 ms the speaker is connected, but the first `getState` follows only one millisecond
 * later. A test that acts without advancing the time again thus finds nothing but its own
 * requests.
 */
async function openConnectedSpeaker() {
  const setup = openSpeaker();
  await advanceTime(100);
  setup.takeRequests();
  return setup;
}

/**
 * The result is ignored. This lets a case put several steps into an array, which run from left to
 * right.
 */
type Action = (screen: YinXiangJsonControl) => unknown;

describe('requests', () => {
  // Some cases pin down less obvious rules. `togglePlay` chooses between "play" and "pause" by the
  // last known state. `playTrack` sends the `reportedId`, not the `id`, with its quotation mark
  // escaped. `setBandGain` sends all bands: after a report of [1, 2], setting band 1 to -8 sends
  // [1,-8]. The name "A-b_ 1" loses its hyphen and space, and the password "007" stays a text, so
  // its zeros survive.
  test.each<[string, string, Action]>([
    ['setSource', '{"source":"sd"}', screen => screen.setSource('sd')],
    ['setLoop', '{"mode":"all"}', screen => screen.setLoop('all')],
    ['setEffect', '{"effect":"pop"}', screen => screen.setEffect('pop')],
    ['setVolume', '{"value":0}', screen => screen.setVolume(0)],
    ['play', '', screen => [Object.assign(screen.state, { playing: false }), screen.togglePlay()]],
    ['pause', '', screen => [Object.assign(screen.state, { playing: true }), screen.togglePlay()]],
    ['prev', '', screen => screen.skipTrack('prev')],
    ['getTrackList', '{"page":1,"size":20}', screen => screen.openTracks()],
    ['playTrack', '{"id":"曲\\"3"}', screen => screen.playTrack({ reportedId: '曲"3', id: '', name: '' })],
    ['getEq', '', screen => screen.openEq()],
    ['setEq', '{"values":[1,-8]}', screen => [screen.gains.applyReport([1, 2]), screen.setBandGain(1, -8)]],
    ['setEq', '{"values":[0,0,0,0,0,0,0,0,0,0]}', screen => screen.resetEq()],
    ['setPromptTone', '{"enable":true}', screen => screen.setPromptTone(true)],
    ['setPasswordEnabled', '{"enable":false}', screen => screen.setPasswordEnabled(false)],
    ['setDeviceName', '{"name":"Ab_1"}', ({ btName }) => [btName.changeText('A-b_ 1'), btName.save()]],
    ['setPassword', '{"password":"007"}', ({ btPassword }) => [btPassword.changeText('007'), btPassword.save()]],
  ])('a user action sends the request %s %s', async (method, param, act) => {
    const { screen, takeRequests } = await openConnectedSpeaker();
    act(screen);
    // A request without parameters has no `param` field at all; an empty text in the table stands
    // for that.
    expect(takeRequests()).toEqual([
      `{"method":"${method}","id":1,"time":1700000000100${param && `,"param":${param}`}}`,
    ]);
  });

  test('request ids start again at 1 after 99999', () => {
    // Uses up ids until 99999 has been given out. The starting point depends on the tests that ran
    // before, so a fixed number of calls wouldn't work.
    while (!JsonCmd.next().includes('"id":99999,'));
    expect(JsonCmd.getEq()).toContain('"id":1,');
  });

  test('shows an error for 3 s if a request fails or is too long, and keeps the chosen value', async () => {
    const { radio, screen, state, takeRequests } = await openConnectedSpeaker();
    radio.works.write = false;
    screen.setSource('aux');
    await advanceTime(2000);
    // The source remains "aux" although the write failed: the choice is not rolled back.
    expect([state.source, state.errText]).toEqual(['aux', '写入失败，请重试']);
    radio.disconnect('J');
    // An MTU of 23 leaves 20 bytes for the data of one write, which is too little for any of these
    // JSON requests.
    Object.assign(radio, { mtu: 23, works: { ...radio.works, write: true } });
    void screen.connect();
    // The first 101 ms lead up to the automatic state query, which is already too long and causes
    // the error. The other 2999 ms end just before the error disappears.
    await advanceTime(101 + 2999);
    expect([takeRequests(), state.errText]).toEqual([[], '报文超过 20 字节']);
    await advanceTime(1);
    expect(state.errText).toBe('');
  });
});

describe('messages', () => {
  // The speaker sent the id as a number. `reportedId` keeps it in that form, while `id` is its
  // text.
  const track = { reportedId: 3, id: '3', name: 'Tide' };
  // The optional last element adds fields beside `param`. The codes "0" and null count as success;
  // with 1 or "x", the parameters are ignored and only the error text changes, with a default text
  // if `message` isn't a string. Values of a wrong type are skipped one by one in a state, but one
  // bad gain among the first ten discards the whole equalizer report. An eleventh value has no
  // effect. In a track list, entries that aren't objects are dropped, while an object without a
  // usable name stays with an empty one.
  test.each<[method: string, param: unknown, changes: object, more?: object]>([
    ['state', { source: 'bt', volume: '7', playing: '0' }, { source: 'bt', volume: 7, playing: true }, { code: '0' }],
    ['state', { currentTrack: { id: 3, name: 'Tide' } }, { currentTrack: track }, { code: null }],
    ['state', { volume: 'loud', version: {}, loop: [], currentTrack: 5, other: 1 }, {}],
    ['state', { volume: null, currentTrack: null }, {}],
    ['state', 'text', {}],
    ['state', { source: 'bt' }, { errText: 'No card' }, { code: 1, message: 'No card' }],
    ['ack', { source: 'bt' }, { errText: '设备返回错误' }, { code: 'x', message: {} }],
    ['news', { promptTone: 1, password: '12' }, { promptTone: true, password: '12' }],
    ['news', { password: '12' }, {}],
    ['ack', { deviceName: 'Den' }, { btName: 'Den' }],
    ['ack', { for: 'setPassword' }, { toast: 'Operation succeeded' }],
    ['eq', { values: [1, '-2', 3, 4, 5, 6, 7, 8, 0, 0, 'x'] }, { eq: [1, -2, 3, 4, 5, 6, 7, 8, 0, 0] }],
    ['eq', { values: [1, {}] }, {}],
    ['eq', { values: 5 }, {}],
    ['trackList', { list: [null, 'x', { id: 3, name: 'Tide' }, { name: {} }] }, { tracks: [track, { name: '' }] }],
  ])('the message %s with %j changes only %j', async (method, param, changes, more = {}) => {
    const { screen, notify } = await openConnectedSpeaker();
    const { state, btName, btPassword, gains } = screen;
    const draftValues = () => ({ btName: btName.text, password: btPassword.text, eq: Object.values(gains.values) });
    // Covers the state, the drafts and the toast together, so that a message which changes
    // anything beyond the expected fields fails the test.
    const snapshot = () => ({ ...state, ...draftValues(), toast: takeToast() });
    const before = snapshot();
    notify(method, param, more);
    expect(snapshot()).toEqual({ ...before, ...changes });
  });

  test('stores the speaker for the device list when it has replied, and its new name when the speaker confirms it', async () => {
    // Removes what earlier tests may have stored, since the next check expects an empty list.
    await userBlueDevicesStorageDB.remove({ key: 'localBlueDevice' });
    const { screen, notify } = await openConnectedSpeaker();
    const findStored = async () => {
      // Storing runs asynchronously after the notification, so pending promises must finish before
      // the list is read.
      await flushPromises();
      return loadStoredSpeakers();
    };
    // Being connected is not enough to be stored; a message from the speaker is needed.
    expect(await findStored()).toEqual([]);
    // The name in the state wins over the `deviceName` of an ordinary state message. Only the
    // reply to `setDeviceName` replaces the stored name.
    screen.state.name = 'Velmorax-App-26';
    notify('state', { deviceName: 'VELMORAX' });
    const controllerURL = 'BlueYinXiangJsonControlScreen';
    expect(await findStored()).toMatchObject([{ businessId: 'J', nickName: 'Velmorax-App-26', controllerURL }]);
    notify('ack', { deviceName: 'Den', for: 'setDeviceName' });
    expect(await findStored()).toMatchObject([{ businessId: 'J', nickName: 'Den', controllerURL }]);
  });

  test('ignores the reported volume while the user drags the slider', async () => {
    const { screen, state, notify } = await openConnectedSpeaker();
    screen.onVolumeDragStart();
    notify('state', { volume: 3, loop: 'all' });
    // Only the volume is held back during the drag; the loop mode from the same message is
    // applied.
    expect([state.volume, state.loop]).toEqual([undefined, 'all']);
    // Setting the volume ends the drag, so the next report counts again.
    screen.setVolume(9);
    notify('state', { volume: 4 });
    expect(state.volume).toBe(4);
  });

  // Each case lists the pages in the order of their arrival, with their number of tracks, followed
  // by extra parameters, the expected count and whether more can be loaded. With a total of 45, 40
  // tracks mean that more follow, but an empty page ends the list even at 20. A repeated page adds
  // nothing, and a page 0 after page 2 starts the list again with its own 20 tracks. `hasMore`
  // takes precedence over a total that has been reached.
  test.each<[string, [page: number, tracks: number][], object, number, boolean]>([
    [
      'if more pages follow',
      [
        [1, 20],
        [2, 20],
      ],
      { total: 45 },
      40,
      true,
    ],
    [
      'if the last page is short',
      [
        [1, 20],
        [2, 20],
        [3, 5],
      ],
      { total: 45 },
      45,
      false,
    ],
    [
      'if a page is empty',
      [
        [1, 20],
        [2, 0],
      ],
      { total: 45 },
      20,
      false,
    ],
    [
      'if a page arrives twice',
      [
        [1, 20],
        [2, 20],
        [2, 20],
      ],
      { total: 45 },
      40,
      true,
    ],
    [
      'if the first page arrives again',
      [
        [1, 20],
        [2, 20],
        [0, 20],
      ],
      {},
      20,
      false,
    ],
    ['if the speaker says that there are more', [[1, 20]], { total: 20, hasMore: 1 }, 20, true],
  ])('loads the track list page by page %s', async (_, pages, extraParams, expectedCount, hasMore) => {
    const { screen, state, notify } = await openConnectedSpeaker();
    for (const [page, length] of pages) {
      screen.loadMoreTracks();
      // The ids start at 0 on each page, so pages 1 and 2 contain the same ids and still add up to
      // 40 tracks. A repeated page must therefore be recognized by its number, not by its ids.
      notify('trackList', { page, list: Array.from({ length }, (_none, id) => ({ id })), ...extraParams });
    }
    expect([state.tracks.length, state.trackHasMore, state.trackLoading]).toEqual([expectedCount, hasMore, false]);
  });

  test('never logs the password, not even from an incomplete message', async () => {
    const { radio, screen, notify, loggedText } = await openConnectedSpeaker();
    // Passwords have to be masked at any depth, and also if they are numbers.
    notify('state', { password: '4711', other: [{ password: 4711 }] });
    // This text and the next can't be parsed as JSON, so masking has to work on the raw text as
    // well.
    radio.sendNotification('J', '{"password":"4711",');
    radio.sendNotification('J', '"password":x4711}');
    radio.disconnect('J');
    // Makes the password request too long to be sent, which leads to the third kind of log entry.
    radio.mtu = 23;
    void screen.connect();
    await advanceTime(100);
    screen.btPassword.save();
    // Requires that all three kinds of entries were logged, in this order. Otherwise the next
    // check would also pass with an empty log.
    expect(loggedText()).toMatch(/收到 JSON:.*password[^]*JSON 解析失败:[^]*JSON 超过单帧上限:.*setPassword/);
    // Ids and times are removed first, because their digits could contain 4711 by chance.
    expect(loggedText().replaceAll(/"(id|time)":\d+/g, '')).not.toContain('4711');
  });
});

describe('the connection', () => {
  // The number is the extra wait before the first query: none after a successful discovery, 800 ms
  // after a failed one, and 1500 ms if it never ends. The query is sent in each case.
  test.each([
    ['succeeds', 0],
    ['fails', 800],
    ['hangs', 1500],
  ])(
    'if the service discovery %s, queries the state after %i ms, and repeats this until it arrives',
    async (outcome, after) => {
      const { radio, notify, takeRequests } = openSpeaker();
      radio.works.discover = outcome !== 'fails';
      if (outcome === 'hangs')
        vi.spyOn(BleModuleYinXiang.manager, 'discoverCharacteristics').mockReturnValue(new Promise(() => undefined));
      await advanceTime(100 + after);
      expect(takeRequests()).toEqual([]);
      // The first step of 1 ms proves that the query comes right after the wait. Each further step
      // of 2001 ms must contain exactly one repetition.
      for (const duration of [1, 2001, 2001]) {
        await advanceTime(duration);
        expect(takeRequests()).toEqual([expect.stringContaining('"getState"')]);
      }
      // An "ack" doesn't stop the repetition, even if it contains state fields. Only a "state"
      // message does.
      notify('ack', { volume: 5 });
      await advanceTime(2001);
      expect(takeRequests()).toHaveLength(1);
      notify('state', { volume: 5 });
      await advanceTime(5000);
      expect(takeRequests()).toEqual([]);
    },
  );

  test('does not repeat the query while an Android phone holds back all writes during its search for services', async () => {
    openSpeaker();
    // The promise never settles. The next query has to wait for the previous write, or queries
    // would pile up and all go out together later.
    const write = vi.spyOn(BleModuleYinXiang.manager, 'write').mockReturnValue(new Promise(() => undefined));
    await advanceTime(10_000);
    expect(write).toHaveBeenCalledOnce();
  });

  test('asks a speaker that never replies ten times for its state, and again after a reconnect', async () => {
    const { radio, screen, takeRequests } = openSpeaker();
    await advanceTime(60_000);
    expect(takeRequests()).toHaveLength(10);
    // The limit of ten queries applies to each connection, so the count must start again here.
    radio.disconnect('J');
    void screen.connect();
    await advanceTime(60_000);
    expect(takeRequests()).toHaveLength(10);
  });

  test('receives the state even if the speaker replies at once', async () => {
    const { radio, state, notify } = openSpeaker();
    // Replies while the write is still in progress. The control must therefore be ready to receive
    // before it sends its first query.
    radio.onWrite = () => notify('state', { volume: 5 });
    await advanceTime(101);
    expect(state.volume).toBe(5);
  });

  test('repairs itself if the phone does not know the services at first, and then handles each message once', async () => {
    const { radio, state, notify, loggedText } = openSpeaker();
    Object.assign(radio.works, { subscribe: false, write: false });
    await advanceTime(1000);
    // Failures during this early phase are retried silently, without an error for the user.
    expect(state.errText).toBe('');
    Object.assign(radio.works, { subscribe: true, write: true });
    await advanceTime(5000);
    notify('state', { volume: 5 });
    // Several attempts to subscribe may have been made by now. A single log entry shows that only
    // one of them handles the message.
    expect([state.volume, loggedText().match(/收到/g)]).toEqual([5, ['收到']]);
  });

  // Speakers may notify on either of two characteristics, and both must survive a reconnect
  // without a second handler.
  test.each([BleModuleYinXiang.variant.notify, JSON_NOTIFY_UUID_ALT])(
    'after a reconnect, handles each notification on %s only once',
    async notifyUuid => {
      const { radio, screen, state, notify, loggedText } = openSpeaker();
      radio.notifyUuid = notifyUuid;
      await advanceTime(100);
      screen.openTracks();
      // This drag never ends, because the connection is lost first. The volume 5 is accepted below
      // only if the drag is forgotten by then, while the open track sheet is kept.
      screen.onVolumeDragStart();
      radio.disconnect('J');
      expect([state.connected, state.connecting]).toEqual([false, false]);
      void screen.connect();
      await advanceTime(100);
      notify('state', { volume: 5 });
      expect([state.connected, state.sheet, state.volume]).toEqual([true, 'tracks', 5]);
      expect(loggedText().match(/收到/g)).toHaveLength(1);
    },
  );

  test('shows an alert if the speaker cannot be reached', async () => {
    const { radio, state } = openSpeaker();
    radio.works.connect = false;
    await advanceTime(100);
    expect([state.connecting, state.connected, alertMessages()]).toEqual([
      false,
      false,
      [expect.stringMatching(/failure/)],
    ]);
  });

  // The times hit different phases: 50 ms is before the connection is ready, 100 ms is just before
  // the first query, and 500 ms is within the 800 ms wait after a failed discovery.
  test.each([
    [50, {}],
    [50, { connect: false }],
    [100, { write: false }],
    [500, { discover: false }],
  ])('stops everything when it is closed after %i ms, with the radio settings %j', async (after, failures) => {
    const { radio, screen, findLeftovers } = openSpeaker();
    Object.assign(radio.works, failures);
    await advanceTime(after);
    screen.unmount();
    // Gives operations that were already running time to finish, since they must not start
    // anything new after the screen is closed.
    await advanceTime(60);
    expect(findLeftovers()).toEqual([]);
  });
});
