import { expect, test, vi } from 'vitest';

import { lan } from '../../../platform/network/lan';
import { pause } from '../../../platform/timers';
import { globals } from '../../../shell/globals';
import { t } from '../../../shell/i18n';
import { takeToast } from '../../../testing/mocks';
import {
  alertMessages,
  categories,
  signInExpired,
  registrationPath,
  setUpProvisioningTest,
} from '../../../testing/provisioning';
import { advanceTime, flushPromises } from '../../../testing/time';
import { ConnectStep } from './ConnectStep';
import { crc8, encodeTouchMessage } from './touchEncoding';

/** The reply of a module that has received the network "Home" with the password "secret". */
const moduleReply = [19, 0xa4, 0xc1, 0x38, 0, 6, 0xa1, 10, 0, 0, 9];

function mockSocket() {
  const socket = {
    bursts: [] as { at: number; lengths: number[] }[],
    steps: [] as string[],
    failingBursts: 0,
    deliver(_bytes: number[]) {},
  };
  const startedAt = Date.now();
  let isSending = false;
  vi.spyOn(lan, 'getAddress').mockResolvedValue('10.0.0.7');
  vi.spyOn(lan, 'open').mockImplementation(async (address, port, onDatagram) => {
    socket.steps.push(`open ${address}:${port}`);
    socket.deliver = bytes => onDatagram(Uint8Array.from(bytes), '10.0.0.9');
    return {
      port,
      send: async () => null,
      async sendBurst(_host, _port, lengths, gap) {
        if (socket.failingBursts-- > 0) throw new Error('no buffer space');
        socket.bursts.push({ at: Date.now() - startedAt, lengths });
        isSending = true;
        await new Promise(resolve => setTimeout(resolve, lengths.length * gap));
        isSending = false;
        return null;
      },
      close: () => void socket.steps.push(isSending ? 'close too early' : 'close'),
    };
  });
  return socket;
}

async function openAndStart(params = {}, prepare?: (mocks: ReturnType<typeof setUpProvisioningTest>) => void) {
  const mocks = setUpProvisioningTest();
  const socket = mockSocket();
  prepare?.(mocks);
  const opened = await mocks.open(ConnectStep, params);
  // The user taps twice.
  void opened.screen.start();
  void opened.screen.start();
  await flushPromises();
  return { ...mocks, ...opened, socket };
}

test('encodes UTF-8 bytes, and refuses more bytes than it can number', () => {
  expect(crc8([...new TextEncoder().encode('123456789')])).toBe(0xa1);
  const encode = (password: string) =>
    encodeTouchMessage({ ssid: '家', bssid: '0:0:0:0:0:0', password, address: '10.0.0.7' });
  const { total, lengths } = encode('x'.repeat(110));
  expect([total, lengths.length, lengths.at(-2)]).toEqual([122, 384, 423]);
  expect(() => encode('x'.repeat(111))).toThrow('too long');
});

test('without a reply, it sends for 45 s, despite failed bursts, and gives up after 60 s', async () => {
  const { socket, screen, registrationTexts } = await openAndStart();
  socket.failingBursts = 3;
  socket.deliver(moduleReply.slice(1));
  socket.deliver([20, ...moduleReply.slice(1)]);
  await advanceTime(59_900);
  expect(screen.state.isLianJieZhong).toBe(true);
  for (const { at, lengths } of socket.bursts) expect(lengths[0] === 515).toBe(at % 6000 < 2000);
  expect(Math.ceil(socket.bursts.at(-1)!.at / 1000)).toBe(45);
  await advanceTime(100);
  expect([takeToast(), screen.state.isLianJieZhong, registrationTexts()]).toEqual([t('LIANJIE连接超时'), false, []]);
  expect(socket.steps).toEqual(['open null:18266', 'close']);
});

test('closing the screen stops sending after the current burst, and the next screen waits for the port', async () => {
  const { socket, screen, open } = await openAndStart();
  await advanceTime(3000);
  screen.unmount();
  const next = (await open(ConnectStep)).screen;
  void next.start();
  await advanceTime(1000);
  next.unmount();
  await advanceTime(200);
  expect(socket.steps).toEqual(['open null:18266', 'close', 'open null:18266', 'close']);
  expect([vi.getTimerCount(), takeToast()]).toEqual([0, undefined]);
});

test.each([
  ['in the selected category', 'c2', 'c2', {}, []],
  ['in the first category if the Bluetooth category is selected', 'blue-device-group', 'c1', {}, [[categories[0]]]],
  ['but the back end refuses', '', 'c1', signInExpired, [[categories[0]]]],
])('registers the MAC from the module’s reply, %s', async (_, selectedId, sentId, reply, shownCategories) => {
  const { socket, screen, navigation, registrationTexts, returnData } = await openAndStart({}, mocks => {
    globals.dangQainFenZuId = selectedId;
    mocks.backEnd.answers[registrationPath] = reply;
  });
  socket.deliver(moduleReply);
  await advanceTime(300);
  expect(registrationTexts()).toEqual([
    expect.stringMatching(`"${sentId}".*nickName:"[0-9a-z]{4}",macAddress:"a4c1380006a1"`),
  ]);
  expect([screen.result.lianJieWanCheng, returnData.mock.calls, navigation.openedRoutes]).toEqual([
    reply !== signInExpired,
    shownCategories,
    [],
  ]);
});

test('a tap during the registration only shows the overlay again, and does not search for another module', async () => {
  const { socket, screen, backEnd, registrationTexts } = await openAndStart();
  backEnd.answers[registrationPath] = () => pause(20_000).then(() => ({ successMsg: ['Added'] }));
  socket.deliver(moduleReply);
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
  expect(socket.steps).toEqual(['open null:18266', 'close']);
});

test('after a lost registration, a tap registers the module again, without another search', async () => {
  const { socket, screen, backEnd, registrationTexts } = await openAndStart();
  delete backEnd.answers[registrationPath];
  socket.deliver(moduleReply);
  await advanceTime(1000);
  expect(alertMessages()).toEqual([t('未收到答复')]);
  backEnd.answers[registrationPath] = {};
  void screen.start();
  await advanceTime(1000);
  expect([screen.result.lianJieWanCheng, registrationTexts().length]).toEqual([true, 2]);
  expect(socket.steps).toEqual(['open null:18266', 'close']);
});

test('reloads the device list again if the registration succeeds after the screen has closed', async () => {
  const { socket, screen, backEnd, onReload, returnData } = await openAndStart(
    {},
    () => (globals.dangQainFenZuId = ''),
  );
  backEnd.answers[registrationPath] = () => {
    screen.unmount();
    return { successMsg: ['Added'] };
  };
  socket.deliver(moduleReply);
  await advanceTime(300);
  expect([onReload.mock.calls.length, returnData.mock.calls, takeToast()]).toEqual([2, [], undefined]);
});

test.each([
  ['5 GHz', 1, { band: '5' }, 'toast'],
  ['a refused permission', 1, { permission: 'never_ask_again' }, 'dialog run'],
  ['a refused permission', 2, { permission: 'denied' }, 'dialog'],
  ['a refused permission for nearby devices', 2, { refusedPermission: 'nearbyWifi' }, 'dialog'],
  ['Android', 2, {}, 'AndroidApScreen'],
  ['Android while the location is off', 2, { isLocationOn: false }, 'alert'],
  ['an iPhone', 2, { system: 'iphone', isLocationOn: false }, 'IosApScreen'],
])(
  'with %s in mode %i, a tap on the start button opens or shows the right thing',
  async (_, tianJiaSheBeiModel, phone, outcome) => {
    const { socket, screen, navigation } = await openAndStart({ tianJiaSheBeiModel }, mocks =>
      Object.assign(mocks.phone, phone),
    );
    const seen = [
      takeToast() && 'toast',
      alertMessages().includes(t('请先打开位置信息')) && 'alert',
      screen.phoneSettingsPrompt.state.requestLocationVissable && 'dialog',
      socket.bursts.length && 'run',
      ...navigation.openedRoutes.map(([route]) => route),
    ];
    expect(seen.filter(Boolean).join(' ')).toBe(outcome);
    screen.unmount();
    await advanceTime(200);
  },
);
