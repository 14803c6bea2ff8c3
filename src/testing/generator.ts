/** Mocks a PWM generator and opens its screens. */
import { beforeEach, onTestFinished, vi } from 'vitest';

import type { Screen } from '../navigation/Screen';
import { setLanguage } from '../shell/i18n';
import { takeBrokerCalls, mockBackEnd, mockBroker, mockNavigation, takeToast, discardBrokerCalls } from './mocks';
import { mockBluetooth, mockLan } from './radios';
import { toasts } from '../widgets/overlay/overlays';
import type { DeviceParams, DeviceRecord } from '../devices/record';
import { Generator } from '../devices/pwm/generator/Generator';
import type { GeneratorKind } from '../devices/pwm/generatorKinds';
import { PwmSettingPage } from '../devices/pwm/limits/PwmSettingPage';
import { PwmCaoZuo } from '../devices/pwm/operation/PwmCaoZuo';

export const mac = 'A4:C1:38:00:00:0F';
export const reportText = (method: string, param: unknown) => JSON.stringify({ method, param });

/** What the two kinds of generators report, in the order in which the app reads the values. */
export const samples = {
  dual: {
    status: [
      1, 1, 0, 0, 3, 20, 800, 10, 1, 77, 0, 5, 330, 1, 150, 506, 90, 0, 88, 1, 6, 0, 1, 0, 0, 1, 12, 45, 1, 3600,
    ],
    limits: [
      [0, 1, 3, 150, 1, 1000, 0, 50],
      [1, 100, 2, 100, 50, 950, 2, 33],
    ],
  },
  single: {
    status: [1, 0, 1, 2, 0, 500, 250, 1500, 5, 77, 1, 6, 1234, 0, 1, 1, 0, 90, 2],
    limits: [0, 500, 3, 150, 1, 1000, 0, 33, 1, 10_000, 100, 2000],
  },
};

function mountForTest<S extends Screen>(screen: S): S {
  screen.mount();
  onTestFinished(() => screen.unmount());
  return screen;
}

export function setUpGeneratorTests() {
  const createMocks = () => ({
    broker: mockBroker(),
    radio: mockBluetooth(),
    network: mockLan(),
    backEnd: mockBackEnd(),
  });
  const mocks = {} as ReturnType<typeof createMocks>;
  beforeEach(() => {
    vi.useFakeTimers({ now: 7000 });
    vi.spyOn(console, 'warn').mockReturnValue();
    setLanguage('en');
    Object.assign(mocks, createMocks());
    mocks.backEnd.answers['/api/user/getSysConfig'] = { result: null };
  });
  const sendReport = (method: string, param: unknown) => mocks.broker.deliver(`PROWT${mac}`, reportText(method, param));

  function openGenerator(kind: GeneratorKind, record: Partial<DeviceRecord> = {}) {
    const shebeiValue = { businessId: 'b1', macAddress: mac, nickName: 'Bench', ...record } as DeviceRecord;
    const navigation = mockNavigation<DeviceParams>({ shebeiValue });
    const screen = mountForTest(new Generator(navigation, kind));
    /** Mocks the navigation of the screen that the generator's screen has just opened. */
    const openedNavigation = () => mockNavigation<never>(navigation.openedRoutes.at(-1)![1] as never);
    return {
      screen,
      navigation,
      /**
       * Delivers the generator's sample status and its limits. `changes` replaces values of the status, by position.
       * Then discards the messages that the screen has sent so far.
       */
      reportSample(changes: Record<number, unknown> = {}, limits: unknown = samples[kind.name].limits) {
        sendReport('pwm_return', Object.assign([...samples[kind.name].status], changes));
        sendReport('CH-SETTING', limits);
        discardBrokerCalls();
      },
      openLimits(channel = 0) {
        screen.openLimits(screen.modes[0]!.rows[0]![channel]!);
        return mountForTest(new PwmSettingPage(openedNavigation(), kind));
      },
      openOperation() {
        navigation.params.navigateCaoZuoPress!();
        const operationNavigation = openedNavigation();
        return Object.assign(mountForTest(new PwmCaoZuo(operationNavigation, kind)), {
          opened: operationNavigation.openedRoutes,
        });
      },
    };
  }

  /** Returns the toast, if there is one, and the commands since the last call as "METHOD param". */
  function takeOutcome(): string {
    const toastText = toasts.top?.text ?? takeToast();
    toasts.top = undefined;
    const commands = takeBrokerCalls(mac).flatMap(call => {
      const [, method, param] = /^APPWT 1 {"method":"(.+)","param":(.+), ?"time":\d+}$/.exec(call) ?? [];
      return method ? `${method} ${param}` : [];
    });
    return [toastText, ...commands].filter(Boolean).join(' ');
  }
  return { mocks, sendReport, openGenerator, takeOutcome };
}
