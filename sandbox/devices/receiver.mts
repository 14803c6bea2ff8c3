/**
 * A receiver for radio remote controls. It executes the keys ON (1), STOP (2) and OFF (3), and learns their signals.
 */
import { createCountdown } from './parts/countdown.mts';
import type { BehaviourFactory } from './device.mts';
import { createFieldHandlers, isNumberIn, onOff, roundedNumberBetween } from './parts/ranges.mts';

const keyRange = roundedNumberBetween(1, 3);
/** A key's bit in the code of the learned keys. */
const getKeyBit = (key: number) => 1 << (key - 1);

export const createReceiver = (): BehaviourFactory => device => {
  const state = { notice: 0, keysDisabled: 0, megahertz: 433.92, learnedKeys: getKeyBit(1), learningKey: 0 };
  let isRemoteNearby = true;

  /** `runningKey` is the key that the receiver is executing, or 0. */
  const reportWithKey = (runningKey: number) => {
    // The operation log uses the codes 8 to 10 for the keys.
    if (runningKey) device.switchLog.addEntry(runningKey + 7);
    const { notice, keysDisabled, megahertz, learnedKeys, learningKey } = state;
    device.sendReport('PROWT', { param: [notice, keysDisabled, megahertz, runningKey, learnedKeys, learningKey] });
  };
  const reportStatus = () => reportWithKey(0);
  const learnTimer = createCountdown(device, () => {
    state.learnedKeys |= getKeyBit(state.learningKey);
    setLearningKey(0);
  });
  /** Starts to learn the signal of this key. 0 ends the learning. */
  const setLearningKey = (key: number) => {
    learnTimer.stop();
    state.learningKey = key;
    reportStatus();
    if (key && isRemoteNearby) learnTimer.start(5000);
  };

  return {
    reportStatus,
    reportsUpgradeProgress: true,
    reportUpgradeResult: err => device.sendReport('ClientProducerToServer', { method: 'update', param: err || 2 }),
    controls: {
      remoteAtHand(isNearby: boolean) {
        isRemoteNearby = isNearby;
      },
      press(key: number) {
        if (!isNumberIn(key, keyRange)) throw new Error('the remote control has the keys 1 to 3');
        if (state.learnedKeys & getKeyBit(key)) reportWithKey(key);
      },
    },
    handlers: {
      APPWT: {
        find: reportStatus,
        send({ param }) {
          if (isNumberIn(param, keyRange)) reportWithKey(param);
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
