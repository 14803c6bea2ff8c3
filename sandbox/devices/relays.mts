/**
 * Single relays, offline controllers (relays with a different message format), and sticks that switch a PC on and off.
 */
import type { DeviceEnvironment } from '../types.mts';
import type { Device, BehaviourFactory, MessageHandlers, CommandHandler } from './device.mts';
import { createCountdown } from './parts/countdown.mts';
import { toArray } from './parts/ranges.mts';
import { createUncheckedWriteHandlers } from './parts/state.mts';

const toNumberOrZero = (value: unknown) => Number(value) || 0;

/** Creates the handlers for the PWM output that some of these devices have in addition to their relay. */
function createPwmHandlers(device: Device): MessageHandlers {
  const state = { switch: 1, duty: 40 };
  const report = () => device.sendReport('returnpwmduty', state);
  const createValueHandler =
    (name: keyof typeof state): CommandHandler =>
    message => {
      state[name] = toNumberOrZero(message[name]);
      report();
    };
  return { readpwmduty: report, setpwmduty: createValueHandler('duty'), setpwmswitch: createValueHandler('switch') };
}

/**
 * With `retained`, the broker keeps the last report of the relay's state, and sends it to clients that subscribe later.
 */
export const createRelay =
  ({ on = false, pwm = false, retained = false } = {}): BehaviourFactory =>
  device => {
    /**
     * `powerOnState` is the state of the relay when the power returns after a failure: 0 for off, 1 for on, and 2 for
     * the same state as before. If `inching` is 1, the relay switches itself off `inchingSeconds` after it was switched
     * on.
     */
    const state = { on, powerOnState: 2, inching: 0, inchingSeconds: 5 };
    const releaseTimer = createCountdown(device, () => switchRelay(false));
    const reportStatus = () => device.sendReport('returnnowstatus', { switch: state.on ? 'open' : 'close' }, retained);
    const switchRelay = (isOn: boolean) => {
      state.on = isOn;
      reportStatus();
      releaseTimer.stop();
      const { inching, inchingSeconds } = state;
      if (isOn && inching && inchingSeconds) releaseTimer.start(inchingSeconds * 1000);
    };
    const reportPowerOnState = () => device.sendReport('returnsdstatus', { state: state.powerOnState });
    const reportInching = () => device.sendReport('returnselflock', { param: [state.inching, state.inchingSeconds] });
    device.switchLog.watchOutput({ isOn: () => state.on });
    if (retained) reportStatus();
    return {
      reportStatus,
      handlers: {
        findnowstatus: reportStatus,
        ServerProducerToClient: { operate: message => switchRelay(message['switch'] === 'open') },
        findsdstatus: reportPowerOnState,
        updatesdstatus: message => {
          state.powerOnState = toNumberOrZero(message['state']);
          reportPowerOnState();
        },
        setselflock: {
          get: reportInching,
          update: ({ param }) => {
            const [inching, inchingSeconds] = toArray(param);
            state.inching = toNumberOrZero(inching);
            state.inchingSeconds = toNumberOrZero(inchingSeconds);
            reportInching();
          },
        },
        ...(pwm && createPwmHandlers(device)),
      },
    };
  };

/**
 * Creates an offline controller: a relay that reports its whole status as one list. "Offline" is only part of the
 * product's name. The device is controlled over the network like any other.
 */
export const createOfflineController =
  ({ on = false, pwm = false } = {}): BehaviourFactory =>
  device => {
    /**
     * Positions in the status array. `powerOn` and the inching settings have the same meaning as in `createRelay`. The
     * value at `led` is 0 if the LED is on.
     */
    const positions = { relay: 0, powerOn: 1, notices: 2, inching: 3, inchingSeconds: 4, led: 7 };
    const state = [Number(on), 2, 1, 0, 5, 0, 0, 0];
    const releaseTimer = createCountdown(device, () => switchRelay(false));
    const reportStatus = () => device.sendReport('ClientProducerToServer', { param: state });
    const switchRelay = (isOn: boolean) => {
      state[positions.relay] = Number(isOn);
      reportStatus();
      releaseTimer.stop();
      const inchingSeconds = state[positions.inching] ? state[positions.inchingSeconds] : 0;
      if (isOn && inchingSeconds) releaseTimer.start(inchingSeconds * 1000);
    };
    device.switchLog.watchOutput({ isOn: () => state[positions.relay] });
    return {
      reportStatus,
      handlers: {
        ServerProducerToClient: {
          find: reportStatus,
          operate: message => switchRelay(message['switch'] === 'open'),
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
  /**
   * Positions in the status array. `startsWithPower` says whether the PC starts when the power returns after a failure.
   */
  const positions = { pc: 0, startsWithPower: 1, notices: 2, keyLock: 3, autoOff: 4, autoOffMinutes: 5 };
  const state = [OFF, 0, 1, 0, 0, 30];
  let nextStates: number[] = [];
  const nextStateTimer = createCountdown(device, () => goThroughStates(nextStates));
  const autoOffTimer = createCountdown(device, () => goThroughStates([SHUTTING_DOWN, OFF]));
  const reportStatus = () => device.sendReport('ClientProducerToServer', { param: state });
  /** Changes the PC to the first state immediately, and then to the next state every 3 seconds. */
  const goThroughStates = ([firstState = OFF, ...furtherStates]: number[]) => {
    state[positions.pc] = firstState;
    nextStates = furtherStates;
    // In the operation log, the code of an action is the number of the temporary state that the action causes.
    if (firstState >= STARTING) device.switchLog.addEntry(firstState);
    reportStatus();

    nextStateTimer.stop();
    if (nextStates.length) nextStateTimer.start(3000);
    autoOffTimer.stop();
    const autoOffMinutes = state[positions.autoOff] ? state[positions.autoOffMinutes] : 0;
    if (firstState === ON && autoOffMinutes) autoOffTimer.start(autoOffMinutes * 60_000);
  };
  /**
   * Creates a command handler. If the PC is in `requiredState`, the handler takes the PC through `states`. Otherwise,
   * the handler only reports the status.
   */
  const createStateChangeHandler = (requiredState: number, states: number[]) => () => {
    if (state[positions.pc] === requiredState) goThroughStates(states);
    else reportStatus();
  };
  return {
    reportStatus,
    handlers: {
      ServerProducerToClient: {
        find: reportStatus,
        poweron: createStateChangeHandler(OFF, [STARTING, ON]),
        softoff: createStateChangeHandler(ON, [SHUTTING_DOWN, OFF]),
        restart: createStateChangeHandler(ON, [RESTARTING, ON]),
        forceoff() {
          if (state[positions.pc] === OFF) reportStatus();
          else goThroughStates([FORCING_OFF, OFF]);
        },
        ...createUncheckedWriteHandlers(
          state,
          { boot: positions.startsWithPower, wechat: positions.notices, manual: positions.keyLock },
          reportStatus,
        ),
        // If the PC is on, a change of these settings restarts the delay before the automatic shutdown.
        ...createUncheckedWriteHandlers(state, { wself: positions.autoOff }, createStateChangeHandler(ON, [ON])),
      },
    },
  };
};

/**
 * Returns the factory with which load tests create `count` relays. Each of these relays switches by itself once per
 * second. The relays take turns, so that their reports are spread evenly over the second.
 */
export function createLoadTestRelayFactory(count: number, environment: DeviceEnvironment): BehaviourFactory {
  const toggleFunctions: (() => void)[] = [];
  const startTime = Date.now();
  let switchCount = 0;
  /** Switches the relays whose turn has come since the last call. */
  const switchDueRelays = () => {
    const dueCount = Math.floor(((Date.now() - startTime) * count) / 1000);
    // If the process was blocked for more than a second, each relay still switches only once.
    switchCount = Math.max(switchCount, dueCount - count);
    while (switchCount < dueCount) {
      toggleFunctions[switchCount % count]?.();
      switchCount++;
    }
  };
  if (count) environment.runEvery(20, switchDueRelays);
  return device => {
    let on = false;
    const reportStatus = () => device.sendReport('returnnowstatus', { switch: on ? 'open' : 'close' });
    const switchRelay = (shouldBeOn: boolean) => {
      on = shouldBeOn;
      reportStatus();
    };
    toggleFunctions.push(() => switchRelay(!on));
    const operate: CommandHandler = message => switchRelay(message['switch'] === 'open');
    return { reportStatus, handlers: { findnowstatus: reportStatus, ServerProducerToClient: { operate } } };
  };
}
