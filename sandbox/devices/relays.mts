/** Single relays, offline controllers and the sticks that switch a PC on. */
import type { DeviceEnvironment } from '../types.mts';
import type { Device, BehaviourFactory, MessageHandlers, CommandHandler } from './device.mts';
import { deadline } from './parts/deadline.mts';
import { createRawWriteHandlers } from './parts/state.mts';

/** A deadline that every call sets anew; 0 only calls it off. */
function createCountdown(device: Device, onEnd: () => void) {
  const timer = deadline(device, onEnd);
  return (ms: number) => (ms ? timer.set(ms) : timer.clear());
}

/** Two numbers, which may come as texts. */
const parsePair = (param: unknown): [number, number] =>
  Array.isArray(param) ? [Number(param[0]) || 0, Number(param[1]) || 0] : [0, 0];

/** The PWM output that one relay product has beside its switch. */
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

/** `retained`: the broker keeps its last switch report. */
export const createRelay =
  ({ on = false, pwm = false, retained = false } = {}): BehaviourFactory =>
  device => {
    const state = { on, atPowerUp: 2, inching: 0, seconds: 5 };
    const startReleaseTimer = createCountdown(device, () => setOn(false));
    const reportStatus = () => device.sendReport('returnnowstatus', { switch: state.on ? 'open' : 'close' }, retained);
    const setOn = (isOn: boolean) => {
      state.on = isOn;
      reportStatus();
      startReleaseTimer(isOn && state.inching ? state.seconds * 1000 : 0);
    };
    const reportPowerOn = () => device.sendReport('returnsdstatus', { state: state.atPowerUp });
    const reportInching = () => device.sendReport('returnselflock', { param: [state.inching, state.seconds] });
    device.switchLog.watchOutput({ isOn: () => state.on });
    if (retained) reportStatus();
    return {
      reportStatus,
      handlers: {
        findnowstatus: reportStatus,
        ServerProducerToClient: { operate: message => setOn(message['switch'] === 'open') },
        findsdstatus: reportPowerOn,
        updatesdstatus: message => {
          state.atPowerUp = Number(message['state']) || 0;
          reportPowerOn();
        },
        setselflock: {
          get: reportInching,
          update: ({ param }) => {
            [state.inching, state.seconds] = parsePair(param);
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
    /** Relay, state at power-up, notice, inching, its seconds, two unused, LED (0 = lit). */
    const state = [Number(on), 2, 1, 0, 5, 0, 0, 0];
    const startReleaseTimer = createCountdown(device, () => setOn(false));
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
          ...createRawWriteHandlers(state, { poweron: 1, wechat: 2, wself: 3, led: 7 }, reportStatus),
        },
        ...(pwm && createPwmHandlers(device)),
      },
    };
  };

export const createPcStick = (): BehaviourFactory => device => {
  /** PC (0 off, 1 on, 2 starts, 3 shuts down, 4 forced off, 5 restarts), boot, notice, key lock, auto-off, minutes. */
  const state = [0, 0, 1, 0, 0, 30];
  let nextStates: number[] = [];
  const startStepTimer = createCountdown(device, () => goThroughStates(...nextStates));
  const startAutoOffTimer = createCountdown(device, () => goThroughStates(3, 0));
  const reportStatus = () => device.sendReport('ClientProducerToServer', { param: state });
  /** Goes to the first state, and 3 s later to the next. */
  const goThroughStates = (...states: number[]) => {
    [state[0] = 0, ...nextStates] = states;
    // The log has the same numbers for what the PC is told to do.
    if (state[0] >= 2) device.switchLog.addEntry(state[0]);
    reportStatus();
    startStepTimer(nextStates.length ? 3000 : 0);
    startAutoOffTimer(state[0] === 1 && state[4] ? state[5]! * 60_000 : 0);
  };
  /** A command that only makes sense while the PC is in the given state; otherwise the stick says how things are. */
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
        ...createRawWriteHandlers(state, { boot: 1, wechat: 2, manual: 3 }, reportStatus),
        // The time counts from here when the PC is on.
        ...createRawWriteHandlers(state, { wself: 4 }, () => (state[0] === 1 ? goThroughStates(1) : reportStatus())),
      },
    },
  };
};

/** Relays that switch once a second, evenly spread, so that they report `count` times a second together. */
export function createLoadRelays(count: number, world: DeviceEnvironment): BehaviourFactory {
  const switches: (() => void)[] = [];
  const startTime = Date.now();
  let switchCount = 0;
  if (count)
    world.runEvery(20, () => {
      const dueCount = Math.floor(((Date.now() - startTime) * count) / 1000);
      for (switchCount = Math.max(switchCount, dueCount - count); switchCount < dueCount; switchCount++)
        switches[switchCount % count]?.();
    });
  return device => {
    let on = false;
    const reportStatus = () => device.sendReport('returnnowstatus', { switch: on ? 'open' : 'close' });
    const setOn = (shouldBeOn: boolean) => {
      on = shouldBeOn;
      reportStatus();
    };
    switches.push(() => setOn(!on));
    const operate: CommandHandler = message => setOn(message['switch'] === 'open');
    return { reportStatus, handlers: { findnowstatus: reportStatus, ServerProducerToClient: { operate } } };
  };
}
