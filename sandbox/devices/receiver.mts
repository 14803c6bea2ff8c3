/**
 * A receiver for a radio remote control with the keys ON (1), STOP (2) and OFF (3). The receiver must learn the signal
 * of a key before it reacts to that key.
 */
import { createCountdown } from './parts/countdown.mts';
import { toUpgradeResult } from './parts/firmwareHandlers.mts';
import type { BehaviourFactory } from './device.mts';
import { createFieldHandlers, isNumberIn, onOff, roundedNumberBetween } from './parts/ranges.mts';

const keyRange = roundedNumberBetween(1, 3);
/** Returns the bit that stands for the key in `learnedKeys`. */
const getKeyBit = (key: number) => 1 << (key - 1);

export const createReceiver = (): BehaviourFactory => device => {
  /**
   * `notice` is 1 if the receiver sends notices by WeChat. `learnedKeys` has one bit for each key, and `learningKey` is
   * the key whose signal the receiver is learning, or 0.
   */
  const state = { notice: 0, keysDisabled: 0, megahertz: 433.92, learnedKeys: getKeyBit(1), learningKey: 0 };
  /** While the remote control is away, the receiver can't learn any signal. */
  let isRemoteNearby = true;

  /** `runningKey` is the key whose action the receiver is carrying out, or 0. */
  const sendStatus = (runningKey: number) => {
    const { notice, keysDisabled, megahertz, learnedKeys, learningKey } = state;
    device.sendReport('PROWT', { param: [notice, keysDisabled, megahertz, runningKey, learnedKeys, learningKey] });
  };
  const reportStatus = () => sendStatus(0);
  /** Carries out the action of a key: adds an entry to the operation log, and reports the status with this key. */
  const runKeyAction = (key: number) => {
    // In the operation log, the codes 8 to 10 stand for the keys 1 to 3.
    device.switchLog.addEntry(key + 7);
    sendStatus(key);
  };
  const learnTimer = createCountdown(device, () => {
    state.learnedKeys |= getKeyBit(state.learningKey);
    setLearningKey(0);
  });
  /** Starts to learn the signal of the given key. If `key` is 0, the receiver stops learning. */
  const setLearningKey = (key: number) => {
    learnTimer.stop();
    state.learningKey = key;
    reportStatus();
    if (key && isRemoteNearby) learnTimer.start(5000);
  };

  return {
    reportStatus,
    reportsUpgradeProgress: true,
    reportUpgradeResult: err =>
      device.sendReport('ClientProducerToServer', { method: 'update', param: toUpgradeResult(err) }),
    controls: {
      remoteAtHand(isNearby: boolean) {
        isRemoteNearby = isNearby;
      },
      press(key: number) {
        if (!isNumberIn(key, keyRange)) throw new Error('the remote control has the keys 1 to 3');
        const isLearned = state.learnedKeys & getKeyBit(key);
        if (isLearned) runKeyAction(key);
      },
    },
    handlers: {
      APPWT: {
        find: reportStatus,
        send({ param }) {
          if (isNumberIn(param, keyRange)) runKeyAction(param);
        },
        learn({ param }) {
          if (isNumberIn(param, keyRange)) setLearningKey(param);
        },
        quitlearn: () => setLearningKey(0),
        ...createFieldHandlers(
          state,
          {
            fre: ['megahertz', roundedNumberBetween(310, 580, 2)],
            key: ['keysDisabled', onOff],
            wechat: ['notice', onOff],
          },
          reportStatus,
        ),
      },
    },
  };
};
