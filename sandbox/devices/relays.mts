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
    const state = [Number(on), 2, 1, 0, 5, 0, 0, 0];
    /** Positions in the status array. The value at `led` is 0 if the LED is on. */
    const positions = { relay: 0, powerOn: 1, notices: 2, inching: 3, inchingSeconds: 4, led: 7 };
    const startReleaseTimer = createTimerStarter(device, () => setOn(false));
    const reportStatus = () => device.sendReport('ClientProducerToServer', { param: state });
    const setOn = (isOn: boolean) => {
      state[positions.relay] = Number(isOn);
      reportStatus();
      startReleaseTimer(isOn && state[positions.inching] ? state[positions.inchingSeconds]! * 1000 : 0);
    };
    device.switchLog.watchOutput({ isOn: () => state[positions.relay] });
    return {
      reportStatus,
      handlers: {
        ServerProducerToClient: {
          find: reportStatus,
          operate: message => setOn(message['switch'] === 'open'),
          ...createUncheckedWriteHandlers(
            state,
            { poweron: positions.powerOn, wechat: positions.notices, wself: positions.inching, led: positions.led },
            reportStatus,
          ),
        },
        ...(pwm && createPwmHandlers(device)),
      },
    };
  };

/** The states of a PC. The last four are temporary. */
const [OFF, ON, STARTING, SHUTTING_DOWN, FORCING_OFF, RESTARTING] = [0, 1, 2, 3, 4, 5];

export const createPcStick = (): BehaviourFactory => device => {
  const state = [OFF, 0, 1, 0, 0, 30];
  /** Positions in the status array. `startsWithPower` is whether the PC starts when the power returns. */
  const positions = { pc: 0, startsWithPower: 1, notices: 2, keyLock: 3, autoOff: 4, autoOffMinutes: 5 };
  let nextStates: number[] = [];
  const startStepTimer = createTimerStarter(device, () => goThroughStates(...nextStates));
  const startAutoOffTimer = createTimerStarter(device, () => goThroughStates(SHUTTING_DOWN, OFF));
  const reportStatus = () => device.sendReport('ClientProducerToServer', { param: state });
  /** Changes to the first state now, and to each further state after another 3 s. */
  const goThroughStates = (...states: number[]) => {
    const [firstState = OFF, ...furtherStates] = states;
    state[positions.pc] = firstState;
    nextStates = furtherStates;
    // The numbers of the temporary states are also the codes of these actions in the operation log.
    if (firstState >= STARTING) device.switchLog.addEntry(firstState);
    reportStatus();
    startStepTimer(nextStates.length ? 3000 : 0);
    const shutsDownLater = firstState === ON && state[positions.autoOff];
    startAutoOffTimer(shutsDownLater ? state[positions.autoOffMinutes]! * 60_000 : 0);
  };
  /**
   * For a command that only works while the PC is in `requiredState`. In other states, the stick only reports its
   * status.
   */
  const createTransition =
    (requiredState: number, ...states: number[]) =>
    () =>
      state[positions.pc] === requiredState ? goThroughStates(...states) : reportStatus();
  return {
    reportStatus,
    handlers: {
      ServerProducerToClient: {
        find: reportStatus,
        poweron: createTransition(OFF, STARTING, ON),
        softoff: createTransition(ON, SHUTTING_DOWN, OFF),
        restart: createTransition(ON, RESTARTING, ON),
        forceoff: () => (state[positions.pc] === OFF ? reportStatus() : goThroughStates(FORCING_OFF, OFF)),
        ...createUncheckedWriteHandlers(
          state,
          { boot: positions.startsWithPower, wechat: positions.notices, manual: positions.keyLock },
          reportStatus,
        ),
        // If the PC is on, the delay of the automatic shutdown starts again.
        ...createUncheckedWriteHandlers(state, { wself: positions.autoOff }, createTransition(ON, ON)),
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
  /** Switches the relays in turns, so that they have switched `count` times after each second. */
  const catchUp = () => {
    const dueCount = Math.floor(((Date.now() - startTime) * count) / 1000);
    // After an interruption, each relay switches only once.
    switchCount = Math.max(switchCount, dueCount - count);
    while (switchCount < dueCount) {
      toggleFunctions[switchCount % count]?.();
      switchCount++;
    }
  };
  if (count) environment.runEvery(20, catchUp);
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
