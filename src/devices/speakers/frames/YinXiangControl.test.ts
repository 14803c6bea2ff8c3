import { beforeEach, describe, expect, test, vi } from 'vitest';

import { answerAlert, alerts } from '../../../shell/alerts';
import { BluetoothManager } from '../../../shell/links/ble';
import { addListener } from '../../../shell/events';
import { userBlueDevicesStorageDB } from '../../../shell/storage';
import { alerted, pass } from '../../../testing/adding';
import { openScreen, toasted } from '../../../testing/desk';
import { putAway } from '../../../testing/putAway';
import { testSpeakers } from '../../../testing/speakers';
import { saveBlueDevice, speakers } from '../../kit/phone/storedSpeakers';
import { commands, frames, heads, randomNum, tokenV } from './outgoing';
import { YinXiangControl } from './YinXiangControl';

const token = tokenV(randomNum);
const short = (answer = token) => `7E 0B ${answer} 04 01 0C 0F 09 00 00`;
const long = (last: number) => `7E 0F ${token} 04 01 0C 0F 09 56 31 32 3${last} 00 00`;
const zeros = (count: number) => ' 00'.repeat(count);
const stored = async () => (await speakers())!.map(({ businessId }) => businessId);

beforeEach(() => userBlueDevicesStorageDB.remove({ key: 'localBlueDevice' }));

function atSpeaker(answer: string) {
  const desk = testSpeakers(BluetoothManager);
  desk.radio.readable = answer;
  const open = (lianJieMAC: string) => openScreen(YinXiangControl, { lianJieMAC });
  const screen = open('A');
  return {
    ...desk,
    open,
    screen,
    panel: screen.panel,
    tracks: screen.tracks,
    say: (hex: string) => desk.radio.sayHex('A', hex),
    /** Without their sums. */
    sent: () => desk.sent().map(frame => frame.slice(0, -6)),
  };
}

async function connected(answer = long(2)) {
  const desk = atSpeaker(answer);
  await pass(5000);
  desk.sent();
  return desk;
}

describe('connecting', () => {
  test('the handshake and three questions go out at their times; the speaker is remembered once', async () => {
    const { sent, panel, screen, open } = atSpeaker(long(1));
    await pass(100);
    expect([screen.state.isConnected, panel.state.yinliangji, panel.state.boFangMoShi]).toEqual([true, undefined, '']);
    const steps = [frames.handshake(randomNum), '7E 05 1E', '7E 05 1F', '7E 05 20'];
    for (const [n, step] of steps.entries()) {
      await pass(n ? 1199 : 999);
      expect(sent()).toEqual([]);
      await pass(1);
      expect(sent()).toEqual([step]);
    }
    expect(panel.state).toMatchObject({ boFangMoShi: '04', yinliangji: 12, dangQianBanBen: 'V1.2.1' });
    const reloaded = vi.fn<() => void>();
    const listening = addListener('refSheBeiFenLei', reloaded);
    screen.end();
    listening.remove();
    expect([reloaded.mock.calls.length, screen.place.closed]).toEqual([1, 0]);
    for (const id of ['A', 'B']) {
      const again = open(id);
      await pass(2000);
      again.end();
    }
    // Neither has advertised a name.
    expect((await speakers())!.map(({ nickName }) => nickName)).toEqual(['A', 'B']);
  });

  test('a phone that is put away meanwhile does not ask everything at once', async () => {
    const { sent } = atSpeaker(long(1));
    await pass(100);
    putAway('iPhone', 20_000);
    await pass(100);
    expect(sent()).toEqual([frames.handshake(randomNum)]);
    await pass(3600);
    expect(sent()).toEqual(['7E 05 1E', '7E 05 1F', '7E 05 20']);
  });

  test('a list that cannot be read is not written over', async () => {
    await saveBlueDevice('A', 'Kitchen');
    vi.spyOn(userBlueDevicesStorageDB, 'load').mockRejectedValueOnce(new Error('busy'));
    await saveBlueDevice('B', 'Bath');
    expect(await stored()).toEqual(['A']);
  });

  test.each([
    ['a wrong token', short('FFFF'), {}, []],
    ['another frame', '7E 09 1E 56 31 32 32 00 00', {}, []],
    ['a short answer', `7E 0B ${token}`, {}, []],
    ['a failed write', short(), { write: false }, []],
    ['a failed read', short(), { read: false }, ['read fail: the radio refuses']],
  ])('%s fails the handshake', async (_, answer, works, told) => {
    const { radio, screen } = atSpeaker(answer);
    Object.assign(radio.works, works);
    await pass(6000);
    screen.disconnect();
    expect([screen.place.closed, radio.links.size, await stored(), alerted()]).toEqual([1, 0, [], told]);
  });

  test('an unreachable speaker is an alert whose button goes back; without an id it goes back at once', async () => {
    const { radio, screen, open } = atSpeaker('');
    radio.works.connect = false;
    await pass(100);
    expect([screen.state.isZhiJieLianJieZhong, screen.place.closed]).toEqual([false, 0]);
    answerAlert(alerts[0]!.buttons[0]);
    expect([screen.place.closed, open('').place.closed]).toEqual([1, 1]);
  });

  test.each([0, 50, 500, 1300, 1605, 2205, 4000])('closed after %i ms it leaves nothing behind', async after => {
    const { screen, leftovers, sent } = atSpeaker(short());
    await pass(after);
    screen.panel.command(commands.boFang);
    screen.tracks.refresh();
    screen.end();
    sent();
    await pass(110);
    expect([leftovers(), sent()]).toEqual([[], []]);
  });

  test.each([1300, 1605])('the handshake that was left after %i ms does not reach the next speaker', async after => {
    const { screen, open, radio } = atSpeaker(short());
    await pass(after);
    screen.end();
    open('B');
    await pass(6000);
    expect([await stored(), [...radio.links], alerted()]).toEqual([['B'], ['B'], []]);
  });

  test.each([
    ['out of range', 1],
    [null, 0],
  ])('a link that ends with the error %s goes back %i times', async (error, times) => {
    const { radio, screen } = await connected();
    radio.lose('A', error);
    expect([screen.place.closed, screen.state.isConnected]).toEqual([times, !times]);
    screen.disconnect();
    expect(screen.place.closed).toBe(1);
  });
});

describe('frames', () => {
  test('without a version each command is read back, and no status moves the volume', async () => {
    const { radio, panel, say, screen } = await connected(short());
    radio.readable = '7E 0B 0000 14 02 1E 12 0A 00 00';
    panel.command(commands.laiYuanLanYa);
    await pass(310);
    say('7E 0B 0000 14 01 1D 12 0A 00 00');
    expect(panel.state).toMatchObject({ boFangMoShi: '14', boFangZhuangTai: '01', yinliangji: 12 });

    radio.readable = '7E 10 1F 01 00 0D 31 32 33 34 01';
    panel.command(commands.yinLiangJia);
    await pass(310);
    expect([panel.state.yinliangji, toasted()]).toEqual([13, undefined]);

    say('7E 09 1E 56 31 32 31 00 00');
    radio.reads = 0;
    panel.command(commands.boFang);
    await pass(1000);
    expect([radio.reads, screen.place.closed]).toEqual([0, 0]);
  });

  test('each word of a version from V1.2.2 on brings the follow-up query', async () => {
    const { say, sent } = await connected();
    for (const frame of [long(1), long(2), long(3), '7E 09 1E 56 31 32 32', short(), '7E 0F 00']) say(frame);
    await pass(300);
    expect(sent()).toEqual(['7E 05 24', '7E 05 24', '7E 05 24']);
  });

  test('volume and switches ask for the settings afterwards, and only the volume moves at once', async () => {
    const { screen, panel, sent } = await connected();
    screen.setVolume(10);
    panel.toggle(heads.togglePromptTone);
    await pass(299);
    expect([sent(), panel.state.yinliangji, panel.state.tishiyin]).toEqual([['7E 05 18'], 10, undefined]);
    await pass(1);
    expect(sent()).toEqual([`7E 0F 1D 0A${zeros(9)}`, '7E 05 1F', '7E 05 1F']);
  });

  test('name and password are filtered, stand until the speaker has taken them, and are never logged', async () => {
    const { panel, sent, say, logged } = await connected();
    const { lanyaName: name, lanyaMiMaValue: password } = panel;
    name.save();
    expect(toasted()).toBe('Cannot be empty');
    for (const [setting, typed, held, toast] of [
      [name, 'A b-c_é', 'Abc_', undefined],
      [name, 'Abcdefghijk', 'Abc_', 'Up to 10 characters'],
      [password, '97x53', '9753', undefined],
      [password, '97531', '9753', 'Up to 4 characters'],
    ] as const) {
      setting.type(typed);
      expect([setting.text, toasted()]).toEqual([held, toast]);
    }
    name.save();
    password.save();
    await pass(300);
    expect(sent()).toEqual([`7E 0F 1A 41 62 63 5F${zeros(6)}`, `7E 0F 1B 39 37 35 33${zeros(6)}`]);
    // The answer to a switch was under way before.
    const settings = (digits: string, taken = '01') => say(`7E 10 1F 01 01 0C ${digits} ${taken} 00 00 00 00 00`);
    settings('30 30 30 30', '00');
    expect(password.text).toBe('9753');
    settings('39 37 35 33');
    expect([password.text, toasted()]).toEqual(['9753', 'Operation succeeded']);
    settings('38 36 34 32');
    expect(password.text).toBe('8642');
    expect(logged()).not.toMatch(/9753|8642|39 ?37|38 ?36/);
  });

  test('each release of a band sends the gains as they stood, and nothing undoes a reset', async () => {
    const { screen, sent, say } = await connected();
    screen.openEqualizer();
    await pass(2000);
    expect([sent(), screen.state.junHengQiDaKai]).toEqual([['7E 05 26'], true]);
    say(`7E 10 25 03${zeros(12)}`);
    screen.changeEQ(1, -1);
    await pass(200);
    screen.changeEQ(2, 8);
    await pass(900);
    say(`7E 10 25 03 09${zeros(11)}`);
    screen.changeEQ(3, 1);
    await pass(200);
    expect(sent()).toEqual([`7E 0F 25 03 09${zeros(8)}`, `7E 0F 25 03 09 08${zeros(7)}`]);
    screen.resetEQ();
    await pass(1000);
    expect([sent(), Object.values(screen.gains.shown).slice(0, 4)]).toEqual([[`7E 0F 25${zeros(10)}`], [3, -1, 8, 1]]);
    say(`7E 10 25${zeros(13)}`);
    expect(Object.values(screen.gains.shown)).not.toContain(8);
  });

  test('tracks come in pieces and pages, among other frames', async () => {
    const { tracks, sent, say } = await connected();
    const page = async (end: string, ...ids: number[]) => {
      await pass(300);
      for (const id of ids) {
        say(`7E 16 21 00 00 00 00 00 00 00 0${id} 00 00 00 53 6F 6E 67 3${id} 00`);
        say('01 01');
        for (const other of [short(), '7E 0E 23 00 00 00 02 00 00 00 00 00 00 00', '7E 10 1F 01']) say(other);
      }
      say(`7E 09 ${end} 00 00 00 00 00 00`);
    };
    const names = () => tracks.state.geQuList.map(({ name }) => name).join();
    tracks.open();
    expect(tracks.state.chaKanLieBiao).toBe(false);
    await page('27', 1, 2, 3);
    expect(tracks.state).toMatchObject({ chaKanLieBiao: true, loadComplete: false, dangQianBoFangId: '00000002' });
    tracks.more();
    await page('22', 4, 5);
    expect([names(), tracks.state.loadComplete]).toEqual(['Song1,Song2,Song3,Song4,Song5', true]);

    tracks.play(tracks.state.geQuList[3]!);
    tracks.refresh();
    await pass(10_299);
    expect(tracks.state.nextPageShow).toBe(true);
    await pass(1);
    expect([tracks.state.nextPageShow, tracks.state.geQuList.length]).toEqual([false, 5]);
    const first = '7E 09 21 00 01 00 00';
    expect(sent()).toEqual([first, '7E 09 21 00 00 00 00', `7E 0F 23 00 00 00 04${zeros(6)}`, first]);
    tracks.refresh();
    await page('27', 6);
    expect(names()).toBe('Song6');
  });
});
