/** Single relays, offline controllers, and the sticks that start a PC. */
import type { DeviceEnvironment } from '../types.mts';
import type { Device, BehaviourFactory, MessageHandlers, CommandHandler } from './device.mts';
import { createCountdown } from './parts/countdown.mts';
import { createUncheckedWriteHandlers } from './parts/state.mts';

/**
 * Returns a function that starts a timer with this duration in ms. If the timer is already running, it starts again. 0
 * only stops it.
 */
function createTimerStarter(device: Device, onEnd: () => void) {
  const timer = createCountdown(device, onEnd);
  return (ms: number) => (ms ? timer.start(ms) : timer.stop());
}

/** The numbers may be strings. Invalid ones become 0. */
const parseNumberPair = (param: unknown): [number, number] =>
  Array.isArray(param) ? [Number(param[0]) || 0, Number(param[1]) || 0] : [0, 0];

/** For the PWM output that some relays and offline controllers have in addition to their relay. */
function createPwmHandlers(device: Device): MessageHandlers {
  const state = { switch: 1, duty: 40 };
  const report = () => device.sendReport('returnpwmduty', state);
  const createSetter =
    (name: keyof typeof state): CommandHandler =>
    message => {
      state[name] = Number(message[name]) || 0;
      report();
    };
  return { readpwmduty: report, setpwmduty: createSetter('duty'), setpwmswitch: createSetter('switch') };
}

/** `retained`: whether the broker keeps the last report of the relay's state. */
export const createRelay =
  ({ on = false, pwm = false, retained = false } = {}): BehaviourFactory =>
  device => {
    const state = { on, powerOnState: 2, inching: 0, inchingSeconds: 5 };
    const startReleaseTimer = createTimerStarter(device, () => setOn(false));
    const reportStatus = () => device.sendReport('returnnowstatus', { switch: state.on ? 'open' : 'close' }, retained);
    const setOn = (isOn: boolean) => {
      state.on = isOn;
      reportStatus();
      startReleaseTimer(isOn && state.inching ? state.inchingSeconds * 1000 : 0);
    };
    const reportPowerOnState = () => device.sendReport('returnsdstatus', { state: state.powerOnState });
    const reportInching = () => device.sendReport('returnselflock', { param: [state.inching, state.inchingSeconds] });
    device.switchLog.watchOutput({ isOn: () => state.on });
    if (retained) reportStatus();
    return {
      reportStatus,
      handlers: {
        findnowstatus: reportStatus,
        ServerProducerToClient: { operate: message => setOn(message['switch'] === 'open') },
        findsdstatus: reportPowerOnState,
        updatesdstatus: message => {
          state.powerOnState = Number(message['state']) || 0;
          reportPowerOnState();
        },
        setselflock: {
          get: reportInching,
          update: ({ param }) => {
            [state.inching, state.inchingSeconds] = parseNumberPair(param);
            reportInching();
          },
        },
        ...(pwm && createPwmHandlers(device)),
      },
    };
  };

export const createOfflineController =
  ({ on = false, pwm = false } = {}): BehaviourFactory =>
  device => {
    /**
     * By position: the relay, the power-on state, notices by WeChat, inching, the inching time in seconds, two unused
     * values, and the LED (0 is on).
     */
    const state = [Number(on), 2, 1, 0, 5, 0, 0, 0];
    const startReleaseTimer = createTimerStarter(device, () => setOn(false));
    const reportStatus = () => device.sendReport('ClientProducerToServer', { param: state });
    const setOn = (isOn: boolean) => {
      state[0] = Number(isOn);
      reportStatus();
      startReleaseTimer(isOn && state[3] ? state[4]! * 1000 : 0);
    };
    device.switchLog.watchOutput({ isOn: () => state[0] });
    return {
      reportStatus,
      handlers: {
        ServerProducerToClient: {
          find: reportStatus,
          operate: message => setOn(message['switch'] === 'open'),
          ...createUncheckedWriteHandlers(state, { poweron: 1, wechat: 2, wself: 3, led: 7 }, reportStatus),
        },
        ...(pwm && createPwmHandlers(device)),
      },
    };
  };

export const createPcStick = (): BehaviourFactory => device => {
  /**
   * By position: the state of the PC (0 off, 1 on, 2 starting, 3 shutting down, 4 forced off, 5 restarting), whether
   * the PC starts when power returns, notices by WeChat, the key lock, the automatic shutdown, and its delay in
   * minutes.
   */
  const state = [0, 0, 1, 0, 0, 30];
  let nextStates: number[] = [];
  const startStepTimer = createTimerStarter(device, () => goThroughStates(...nextStates));
  const startAutoOffTimer = createTimerStarter(device, () => goThroughStates(3, 0));
  const reportStatus = () => device.sendReport('ClientProducerToServer', { param: state });
  /** Changes to the first state now, and to each further state after another 3 s. */
  const goThroughStates = (...states: number[]) => {
    [state[0] = 0, ...nextStates] = states;
    // The codes of the temporary states 2 to 5 are also the codes of these actions in the operation log.
    if (state[0] >= 2) device.switchLog.addEntry(state[0]);
    reportStatus();
    startStepTimer(nextStates.length ? 3000 : 0);
    startAutoOffTimer(state[0] === 1 && state[4] ? state[5]! * 60_000 : 0);
  };
  /**
   * For a command that only works while the PC is in `requiredState`. In other states, the stick only reports its
   * status.
   */
  const createTransition =
    (requiredState: number, ...states: number[]) =>
    () =>
      state[0] === requiredState ? goThroughStates(...states) : reportStatus();
  return {
    reportStatus,
    handlers: {
      ServerProducerToClient: {
        find: reportStatus,
        poweron: createTransition(0, 2, 1),
        softoff: createTransition(1, 3, 0),
        restart: createTransition(1, 5, 1),
        forceoff: () => (state[0] ? goThroughStates(4, 0) : reportStatus()),
        ...createUncheckedWriteHandlers(state, { boot: 1, wechat: 2, manual: 3 }, reportStatus),
        // If the PC is on, the delay of the automatic shutdown starts again.
        ...createUncheckedWriteHandlers(state, { wself: 4 }, () =>
          state[0] === 1 ? goThroughStates(1) : reportStatus(),
        ),
      },
    },
  };
};

/**
 * For load tests. Each of these relays switches by itself once a second, evenly distributed over the second. Together
 * they send `count` reports per second.
 */
export function createLoadTestRelays(count: number, environment: DeviceEnvironment): BehaviourFactory {
  const toggleFunctions: (() => void)[] = [];
  const startTime = Date.now();
  let switchCount = 0;
  if (count)
    environment.runEvery(20, () => {
      const dueCount = Math.floor(((Date.now() - startTime) * count) / 1000);
      for (switchCount = Math.max(switchCount, dueCount - count); switchCount < dueCount; switchCount++)
        toggleFunctions[switchCount % count]?.();
    });
  return device => {
    let on = false;
    const reportStatus = () => device.sendReport('returnnowstatus', { switch: on ? 'open' : 'close' });
    const setOn = (shouldBeOn: boolean) => {
      on = shouldBeOn;
      reportStatus();
    };
    toggleFunctions.push(() => setOn(!on));
    const operate: CommandHandler = message => setOn(message['switch'] === 'open');
    return { reportStatus, handlers: { findnowstatus: reportStatus, ServerProducerToClient: { operate } } };
  };
}
