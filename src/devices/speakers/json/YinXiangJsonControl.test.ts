import { describe, expect, test, vi } from 'vitest';

import { BleModuleYinXiang } from '../../../shell/links/ble';
import { alerted, pass } from '../../../testing/adding';
import { openScreen, toasted } from '../../../testing/desk';
import { testSpeakers } from '../../../testing/speakers';
import { JSON_NOTIFY_UUID_ALT, JsonCmd } from './messages';
import { YinXiangJsonControl } from './YinXiangJsonControl';

function atSpeaker() {
  const desk = testSpeakers(BleModuleYinXiang);
  const screen = openScreen(YinXiangJsonControl, { lianJieMAC: 'J' });
  const say = (method: string, param?: unknown, more?: object) =>
    desk.radio.say('J', JSON.stringify({ method, param, ...more }));
  /** The ids run on from test to test. */
  const sent = () => desk.sent().map(text => text.replace(/"id":\d+,"time"/, '"id":1,"time"'));
  return { ...desk, screen, state: screen.state, say, sent };
}

async function connected() {
  const desk = atSpeaker();
  await pass(100);
  desk.sent();
  return desk;
}

type Act = (screen: YinXiangJsonControl) => unknown;

describe('requests', () => {
  test.each<[string, string, Act]>([
    ['setSource', '{"source":"sd"}', screen => screen.setSource('sd')],
    ['setLoop', '{"mode":"all"}', screen => screen.setLoop('all')],
    ['setEffect', '{"effect":"pop"}', screen => screen.setEffect('pop')],
    ['setVolume', '{"value":0}', screen => screen.setVolume(0)],
    ['play', '', screen => [(screen.state.playing = false), screen.togglePlay()]],
    ['pause', '', screen => [(screen.state.playing = true), screen.togglePlay()]],
    ['prev', '', screen => screen.skip('prev')],
    ['getTrackList', '{"page":1,"size":20}', screen => screen.openTracks()],
    ['playTrack', '{"id":"曲\\"3"}', screen => screen.playTrack({ given: '曲"3', id: '', name: '' })],
    ['getEq', '', screen => screen.openEq()],
    ['setEq', '{"values":[1,-8]}', screen => [screen.gains.reported([1, 2]), screen.setBand(1, -8)]],
    ['setEq', '{"values":[0,0,0,0,0,0,0,0,0,0]}', screen => screen.resetEq()],
    ['setPromptTone', '{"enable":true}', screen => screen.setPromptTone(true)],
    ['setPasswordEnabled', '{"enable":false}', screen => screen.setPasswordEnabled(false)],
    ['setDeviceName', '{"name":"Ab_1"}', ({ btName }) => [btName.type('A-b_ 1'), btName.save()]],
    ['setPassword', '{"password":"007"}', ({ btPassword }) => [btPassword.type('007'), btPassword.save()]],
  ])('%s %s', async (method, param, act) => {
    const { screen, sent } = await connected();
    act(screen);
    expect(sent()).toEqual([`{"method":"${method}","id":1,"time":1700000000100${param && `,"param":${param}`}}`]);
  });

  test('after the id 99999 comes 1', () => {
    while (!JsonCmd.next().includes('"id":99999,'));
    expect(JsonCmd.getEq()).toContain('"id":1,');
  });

  test('what does not fit or fails is said for 3 s, and the control stays', async () => {
    const { radio, screen, state, sent } = await connected();
    radio.works.write = false;
    screen.setSource('aux');
    await pass(2000);
    expect([state.source, state.errText]).toEqual(['aux', '写入失败，请重试']);
    radio.lose('J');
    Object.assign(radio, { mtu: 23, works: { ...radio.works, write: true } });
    void screen.connect();
    await pass(100 + 2999);
    expect([sent(), state.errText]).toEqual([[], '报文超过 20 字节']);
    await pass(1);
    expect(state.errText).toBe('');
  });
});

describe('messages', () => {
  const track = { given: 3, id: '3', name: 'Tide' };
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
  ])('%s %j changes %j', async (method, param, changes, more = {}) => {
    const { screen, say } = await connected();
    const { state, btName, btPassword, gains } = screen;
    const told = () => ({ btName: btName.text, password: btPassword.text, eq: Object.values(gains.shown) });
    const all = () => ({ ...state, ...told(), toast: toasted() });
    const before = all();
    say(method, param, more);
    expect(all()).toEqual({ ...before, ...changes });
  });

  test('a report leaves the volume under the finger alone', async () => {
    const { screen, state, say } = await connected();
    screen.grabVolume();
    say('state', { volume: 3, loop: 'all' });
    expect([state.volume, state.loop]).toEqual([undefined, 'all']);
    screen.setVolume(9);
    say('state', { volume: 4 });
    expect(state.volume).toBe(4);
  });

  test.each<[string, [page: number, tracks: number][], object, number, boolean]>([
    [
      'more to come',
      [
        [1, 20],
        [2, 20],
      ],
      { total: 45 },
      40,
      true,
    ],
    [
      'a short last page',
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
      'an empty page',
      [
        [1, 20],
        [2, 0],
      ],
      { total: 45 },
      20,
      false,
    ],
    [
      'a page that comes twice',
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
      'the first page again',
      [
        [1, 20],
        [2, 20],
        [0, 20],
      ],
      {},
      20,
      false,
    ],
    ["the speaker's own word", [[1, 20]], { total: 20, hasMore: 1 }, 20, true],
  ])('paging with %s', async (_, pages, more, held, hasMore) => {
    const { screen, state, say } = await connected();
    for (const [page, length] of pages) {
      screen.moreTracks();
      say('trackList', { page, list: Array.from({ length }, (_none, id) => ({ id })), ...more });
    }
    expect([state.tracks.length, state.trackHasMore, state.trackLoading]).toEqual([held, hasMore, false]);
  });

  test('the password is in no line of the log, not even of half a text', async () => {
    const { radio, screen, say, logged } = await connected();
    say('state', { password: '4711', other: [{ password: 4711 }] });
    radio.say('J', '{"password":"4711",');
    radio.say('J', '"password":x4711}');
    radio.lose('J');
    radio.mtu = 23;
    void screen.connect();
    await pass(100);
    screen.btPassword.save();
    expect(logged()).toMatch(/收到 JSON:.*password[^]*JSON 解析失败:[^]*JSON 超过单帧上限:.*setPassword/);
    expect(logged().replaceAll(/"(id|time)":\d+/g, '')).not.toContain('4711');
  });
});

describe('the link', () => {
  test.each([
    ['ends', 0],
    ['fails', 800],
    ['hangs', 1500],
  ])('when the discovery %s, the state is asked for once, after %i ms', async (how, after) => {
    const { radio, sent } = atSpeaker();
    radio.works.discover = how !== 'fails';
    if (how === 'hangs') vi.spyOn(BleModuleYinXiang.manager, 'discover').mockReturnValue(new Promise(() => undefined));
    await pass(5000);
    expect(sent()).toEqual([`{"method":"getState","id":1,"time":${1_700_000_000_100 + after}}`]);
  });

  test.each([BleModuleYinXiang.variant.notify, JSON_NOTIFY_UUID_ALT])(
    'after reconnecting, what comes on %s counts once',
    async notifies => {
      const { radio, screen, state, say, logged } = atSpeaker();
      radio.notifies = notifies;
      await pass(100);
      screen.openTracks();
      screen.grabVolume();
      radio.lose('J');
      expect([state.connected, state.connecting]).toEqual([false, false]);
      void screen.connect();
      await pass(100);
      say('state', { volume: 5 });
      expect([state.connected, state.sheet, state.volume]).toEqual([true, 'tracks', 5]);
      expect(logged().match(/收到/g)).toHaveLength(1);
    },
  );

  test('an unreachable speaker is an alert', async () => {
    const { radio, state } = atSpeaker();
    radio.works.connect = false;
    await pass(100);
    expect([state.connecting, state.connected, alerted()]).toEqual([false, false, [expect.stringMatching(/failure/)]]);
  });

  test.each([
    [50, {}],
    [50, { connect: false }],
    [100, { write: false }],
    [500, { discover: false }],
  ])('closed after %i ms with %j it leaves nothing behind', async (after, works) => {
    const { radio, screen, leftovers } = atSpeaker();
    Object.assign(radio.works, works);
    await pass(after);
    screen.end();
    await pass(60);
    expect(leftovers()).toEqual([]);
  });
});
