import { expect, test, vi } from 'vitest';

import { lan } from '../../../platform/network/lan';
import { pause } from '../../../platform/timers';
import { globals } from '../../../shell/globals';
import { t } from '../../../shell/i18n';
import { takeToast } from '../../../testing/mocks';
import { categories, advanceTime, signInExpired, registration, setUpAddingTest } from '../../../testing/adding';
import { SecondStep } from './SecondStep';
import { crc8, touchLengths } from './touchLengths';

/** For "Home" and "secret". */
const answer = [19, 0xa4, 0xc1, 0x38, 0, 6, 0xa1, 10, 0, 0, 9];

function mockAir() {
  const air = {
    bursts: [] as { at: number; lengths: number[] }[],
    steps: [] as string[],
    failingBursts: 0,
    deliver(_bytes: number[]) {},
  };
  const startedAt = Date.now();
  let isSending = false;
  vi.spyOn(lan, 'address').mockResolvedValue('10.0.0.7');
  vi.spyOn(lan, 'open').mockImplementation(async (address, port, onDatagram) => {
    air.steps.push(`open ${address}:${port}`);
    air.deliver = bytes => onDatagram(Uint8Array.from(bytes), '10.0.0.9');
    return {
      port,
      send: async () => null,
      async burst(_host, _port, lengths, gap) {
        if (air.failingBursts-- > 0) throw new Error('no buffer space');
        air.bursts.push({ at: Date.now() - startedAt, lengths });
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

async function startRun(params = {}, prepare?: (mocks: ReturnType<typeof setUpAddingTest>) => void) {
  const mocks = setUpAddingTest();
  const air = mockAir();
  prepare?.(mocks);
  const opened = await mocks.open(SecondStep, params);
  // A hasty finger.
  void opened.screen.start();
  void opened.screen.start();
  await advanceTime();
  return { ...mocks, ...opened, air };
}

test('the coding counts bytes, and ends with the last number', () => {
  expect(crc8([...new TextEncoder().encode('123456789')])).toBe(0xa1);
  const encode = (password: string) =>
    touchLengths({ ssid: '家', bssid: '0:0:0:0:0:0', password, address: '10.0.0.7' });
  const { total, lengths } = encode('x'.repeat(110));
  expect([total, lengths.length, lengths.at(-2)]).toEqual([122, 384, 423]);
  expect(() => encode('x'.repeat(111))).toThrow('too long');
});

test('without an answer it sends for 45 s, guide and data in turn, past failed bursts, and gives up after 60', async () => {
  const { air, screen, registrationTexts } = await startRun();
  air.failingBursts = 3;
  air.deliver(answer.slice(1));
  air.deliver([20, ...answer.slice(1)]);
  await advanceTime(59_900);
  expect(screen.state.isLianJieZhong).toBe(true);
  for (const { at, lengths } of air.bursts) expect(lengths[0] === 515).toBe(at % 6000 < 2000);
  expect(Math.ceil(air.bursts.at(-1)!.at / 1000)).toBe(45);
  await advanceTime(100);
  expect([takeToast(), screen.state.isLianJieZhong, registrationTexts()]).toEqual([t('LIANJIE连接超时'), false, []]);
  expect(air.steps).toEqual(['open null:18266', 'close']);
});

test('leaving ends the run after its burst, and the next one waits for the port', async () => {
  const { air, screen, open } = await startRun();
  await advanceTime(3000);
  screen.unmount();
  const next = (await open(SecondStep)).screen;
  void next.start();
  await advanceTime(1000);
  next.unmount();
  await advanceTime(200);
  expect(air.steps).toEqual(['open null:18266', 'close', 'open null:18266', 'close']);
  expect([vi.getTimerCount(), takeToast()]).toEqual([0, undefined]);
});

test.each([
  ['the preselected category', 'c2', 'c2', {}, []],
  ['the first for the local group', 'blue-device-group', 'c1', {}, [[categories[0]]]],
  ['a refusal', '', 'c1', signInExpired, [[categories[0]]]],
])('the MAC of the answer is registered: %s', async (_, shown, sent, reply, handedBack) => {
  const { air, screen, navigation, registrationTexts, returnData } = await startRun({}, mocks => {
    globals.dangQainFenZuId = shown;
    mocks.backEnd.answers[registration] = reply;
  });
  air.deliver(answer);
  await advanceTime(300);
  expect(registrationTexts()).toEqual([
    expect.stringMatching(`"${sent}".*nickName:"[0-9a-z]{4}",macAddress:"a4c1380006a1"`),
  ]);
  expect([screen.result.lianJieWanCheng, returnData.mock.calls, navigation.openedRoutes]).toEqual([
    reply !== signInExpired,
    handedBack,
    [],
  ]);
});

test('while the back end registers a module no second one is sought, also without the cover', async () => {
  const { air, screen, backEnd, registrationTexts } = await startRun();
  backEnd.answers[registration] = () => pause(20_000).then(() => ({ successMsg: ['Added'] }));
  air.deliver(answer);
  await advanceTime(1000);
  const { hide } = screen.waitingOverlay;
  hide?.();
  void screen.start();
  await advanceTime(1000);
  expect([hide, screen.waitingOverlay.hide]).toEqual([expect.any(Function), expect.any(Function)]);
  await advanceTime(20_000);
  expect([screen.result.lianJieWanCheng, screen.waitingOverlay.hide, registrationTexts().length]).toEqual([
    true,
    undefined,
    1,
  ]);
  expect(air.steps).toEqual(['open null:18266', 'close']);
});

test('a registration that is answered after leaving reloads the list once more', async () => {
  const { air, screen, backEnd, onReload, returnData } = await startRun({}, () => (globals.dangQainFenZuId = ''));
  backEnd.answers[registration] = () => {
    screen.unmount();
    return { successMsg: ['Added'] };
  };
  air.deliver(answer);
  await advanceTime(300);
  expect([onReload.mock.calls.length, returnData.mock.calls, takeToast()]).toEqual([2, [], undefined]);
});

test.each([
  ['5 GHz', 1, { band: '5' }, 'toast'],
  ['a refused permission', 1, { permission: 'never_ask_again' }, 'dialog run'],
  ['a refused permission', 2, { permission: 'denied' }, 'dialog'],
  ['Android', 2, {}, 'AndroidApScreen'],
  ['an iPhone', 2, { system: 'iphone' }, 'IosApScreen'],
])('the start with %s in mode %i', async (_, tianJiaSheBeiModel, phone, outcome) => {
  const { air, screen, navigation } = await startRun({ tianJiaSheBeiModel }, mocks =>
    Object.assign(mocks.phone, phone),
  );
  const seen = [
    takeToast() && 'toast',
    screen.question.state.requestLocationVissable && 'dialog',
    air.bursts.length && 'run',
    ...navigation.openedRoutes.map(([route]) => route),
  ];
  expect(seen.filter(Boolean).join(' ')).toBe(outcome);
  screen.unmount();
  await advanceTime(200);
});
