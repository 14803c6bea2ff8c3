/** A PWM generator that says what it is told to, and its pages opened as a person would. */
import { beforeEach, onTestFinished, vi } from 'vitest';

import type { Screen } from '../navigation/Screen';
import { speak } from '../shell/i18n';
import { brokerSteps, testBackEnd, testBroker, testPlace } from './desk';
import { testBluetooth, testLan } from './radios';
import { toasts } from '../widgets/overlay/overlays';
import type { DeviceParams, DeviceRecord } from '../devices/record';
import { Generator } from '../devices/pwm/generator/Generator';
import type { Kind } from '../devices/pwm/kinds';
import { PwmSettingPage } from '../devices/pwm/limits/PwmSettingPage';
import { PwmCaoZuo } from '../devices/pwm/operation/PwmCaoZuo';

export const mac = 'A4:C1:38:00:00:0F';
export const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
export const report = (method: string, param: unknown) => JSON.stringify({ method, param });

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

function begun<S extends Screen>(screen: S): S {
  screen.begin();
  onTestFinished(() => screen.end());
  return screen;
}

export function testGenerator() {
  const surroundings = () => ({
    broker: testBroker(),
    radio: testBluetooth(),
    network: testLan(),
    backEnd: testBackEnd(),
  });
  const desk = {} as ReturnType<typeof surroundings>;
  beforeEach(() => {
    vi.useFakeTimers({ now: 7000 });
    vi.spyOn(console, 'warn').mockReturnValue();
    speak('en');
    Object.assign(desk, surroundings());
    desk.backEnd.answers['/api/user/getSysConfig'] = { result: null };
  });
  const say = (method: string, param: unknown) => desk.broker.say(`PROWT${mac}`, report(method, param));

  function open(kind: Kind, record: Partial<DeviceRecord> = {}) {
    const shebeiValue = { businessId: 'b1', macAddress: mac, nickName: 'Bench', ...record } as DeviceRecord;
    const place = testPlace<DeviceParams>({ shebeiValue });
    const screen = begun(new Generator(place, kind));
    const handed = () => testPlace<never>(place.opened.at(-1)![1] as never);
    return {
      screen,
      place,
      /** With its sample status, changed in these slots, and its limits. */
      load(slots: Record<number, unknown> = {}, limits: unknown = samples[kind.name].limits) {
        say('pwm_return', Object.assign([...samples[kind.name].status], slots));
        say('CH-SETTING', limits);
        brokerSteps(mac);
      },
      toLimits(channel = 0) {
        screen.openLimits(screen.modes[0]!.lines[0]![channel]!);
        return begun(new PwmSettingPage(handed(), kind));
      },
      toOperation() {
        place.params.navigateCaoZuoPress!();
        const above = handed();
        return Object.assign(begun(new PwmCaoZuo(above, kind)), { opened: above.opened });
      },
    };
  }

  /** The refusal at the top, or else the commands since the last look as "METHOD param". */
  function outcome(): string {
    const refusal = toasts.top?.text;
    toasts.top = undefined;
    const commands = brokerSteps(mac).flatMap(
      step => /^APPWT 1 {"method":"(.+)","param":(.+), ?"time":\d+}$/.exec(step)?.slice(1) ?? [],
    );
    return [refusal, ...commands].filter(Boolean).join(' ');
  }
  return { desk, say, open, outcome };
}
