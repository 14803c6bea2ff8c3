import { expect, test, vi } from 'vitest';

import { lan } from '../../../platform/network/lan';
import { pause } from '../../../platform/waiting';
import { globals } from '../../../shell/globals';
import { t } from '../../../shell/i18n';
import { toasted } from '../../../testing/desk';
import { categories, pass, refusal, registration, testAdding } from '../../../testing/adding';
import { SecondStep } from './SecondStep';
import { crc8, touchLengths } from './touchLengths';

/** For "Home" and "secret". */
const answer = [19, 0xa4, 0xc1, 0x38, 0, 6, 0xa1, 10, 0, 0, 9];

function testAir() {
  const air = {
    bursts: [] as { at: number; lengths: number[] }[],
    steps: [] as string[],
    failingBursts: 0,
    say(_bytes: number[]) {},
  };
  const began = Date.now();
  let isSending = false;
  vi.spyOn(lan, 'address').mockResolvedValue('10.0.0.7');
  vi.spyOn(lan, 'open').mockImplementation(async (address, port, heard) => {
    air.steps.push(`open ${address}:${port}`);
    air.say = bytes => heard(Uint8Array.from(bytes), '10.0.0.9');
    return {
      port,
      send: async () => null,
      async burst(_host, _port, lengths, gap) {
        if (air.failingBursts-- > 0) throw new Error('no buffer space');
        air.bursts.push({ at: Date.now() - began, lengths });
        isSending = true;
        await new Promise(resolve => setTimeout(resolve, lengths.length * gap));
        isSending = false;
        return null;
      },
      close: () => void air.steps.push(isSending ? 'close too early' : 'close'),
    };
  });
  return air;
}

async function started(params = {}, prepare?: (desk: ReturnType<typeof testAdding>) => void) {
  const desk = testAdding();
  const air = testAir();
  prepare?.(desk);
  const opened = await desk.open(SecondStep, params);
  // A hasty finger.
  void opened.screen.start();
  void opened.screen.start();
  await pass();
  return { ...desk, ...opened, air };
}

test('the coding counts bytes, and ends with the last number', () => {
  expect(crc8([...new TextEncoder().encode('123456789')])).toBe(0xa1);
  const code = (password: string) => touchLengths({ ssid: '家', bssid: '0:0:0:0:0:0', password, address: '10.0.0.7' });
  const { total, lengths } = code('x'.repeat(110));
  expect([total, lengths.length, lengths.at(-2)]).toEqual([122, 384, 423]);
  expect(() => code('x'.repeat(111))).toThrow('too long');
});

test('without an answer it sends for 45 s, guide and data in turn, past failed bursts, and gives up after 60', async () => {
  const { air, screen, registered } = await started();
  air.failingBursts = 3;
  air.say(answer.slice(1));
  air.say([20, ...answer.slice(1)]);
  await pass(59_900);
  expect(screen.state.isLianJieZhong).toBe(true);
  for (const { at, lengths } of air.bursts) expect(lengths[0] === 515).toBe(at % 6000 < 2000);
  expect(Math.ceil(air.bursts.at(-1)!.at / 1000)).toBe(45);
  await pass(100);
  expect([toasted(), screen.state.isLianJieZhong, registered()]).toEqual([t('LIANJIE连接超时'), false, []]);
  expect(air.steps).toEqual(['open null:18266', 'close']);
});

test('leaving ends the run after its burst, and the next one waits for the port', async () => {
  const { air, screen, open } = await started();
  await pass(3000);
  screen.end();
  const next = (await open(SecondStep)).screen;
  void next.start();
  await pass(1000);
  next.end();
  await pass(200);
  expect(air.steps).toEqual(['open null:18266', 'close', 'open null:18266', 'close']);
  expect([vi.getTimerCount(), toasted()]).toEqual([0, undefined]);
});

test.each([
  ['the preselected category', 'c2', 'c2', {}, []],
  ['the first for the local group', 'blue-device-group', 'c1', {}, [[categories[0]]]],
  ['a refusal', '', 'c1', refusal, [[categories[0]]]],
])('the MAC of the answer is registered: %s', async (_, shown, sent, reply, handedBack) => {
  const { air, screen, place, registered, returnData } = await started({}, desk => {
    globals.dangQainFenZuId = shown;
    desk.backEnd.answers[registration] = reply;
  });
  air.say(answer);
  await pass(300);
  expect(registered()).toEqual([expect.stringMatching(`"${sent}".*nickName:"[0-9a-z]{4}",macAddress:"a4c1380006a1"`)]);
  expect([screen.result.lianJieWanCheng, returnData.mock.calls, place.opened]).toEqual([
    reply !== refusal,
    handedBack,
    [],
  ]);
});

test('while the back end registers a module no second one is sought, also without the cover', async () => {
  const { air, screen, backEnd, registered } = await started();
  backEnd.answers[registration] = () => pause(20_000).then(() => ({ successMsg: ['Added'] }));
  air.say(answer);
  await pass(1000);
  const { lift } = screen.awaited;
  lift?.();
  void screen.start();
  await pass(1000);
  expect([lift, screen.awaited.lift]).toEqual([expect.any(Function), expect.any(Function)]);
  await pass(20_000);
  expect([screen.result.lianJieWanCheng, screen.awaited.lift, registered().length]).toEqual([true, undefined, 1]);
  expect(air.steps).toEqual(['open null:18266', 'close']);
});

test('a registration that is answered after leaving reloads the list once more', async () => {
  const { air, screen, backEnd, reloads, returnData } = await started({}, () => (globals.dangQainFenZuId = ''));
  backEnd.answers[registration] = () => {
    screen.end();
    return { successMsg: ['Added'] };
  };
  air.say(answer);
  await pass(300);
  expect([reloads.mock.calls.length, returnData.mock.calls, toasted()]).toEqual([2, [], undefined]);
});

test.each([
  ['5 GHz', 1, { band: '5' }, 'toast'],
  ['a refused permission', 1, { permission: 'never_ask_again' }, 'dialog run'],
  ['a refused permission', 2, { permission: 'denied' }, 'dialog'],
  ['Android', 2, {}, 'AndroidApScreen'],
  ['an iPhone', 2, { system: 'iphone' }, 'IosApScreen'],
])('the start with %s in mode %i', async (_, tianJiaSheBeiModel, phone, outcome) => {
  const { air, screen, place } = await started({ tianJiaSheBeiModel }, desk => Object.assign(desk.phone, phone));
  const seen = [
    toasted() && 'toast',
    screen.question.state.requestLocationVissable && 'dialog',
    air.bursts.length && 'run',
    ...place.opened.map(([route]) => route),
  ];
  expect(seen.filter(Boolean).join(' ')).toBe(outcome);
  screen.end();
  await pass(200);
});
