/** The receiver of a radio remote control: it carries out ON (1), STOP (2) and OFF (3), and learns their keys. */
import { deadline } from './parts/deadline.mts';
import type { BehaviourFactory } from './device.mts';
import { createFieldHandlers, isNumberIn, onOff, roundedBetween } from './parts/ranges.mts';

const KEY = roundedBetween(1, 3);
const toBit = (key: number) => 1 << (key - 1);

export const createReceiver = (): BehaviourFactory => device => {
  const state = { notice: 0, keysDisabled: 0, megahertz: 433.92, learned: toBit(1), learning: 0 };
  let isRemoteNearby = true;

  const report = (runningKey: number) => {
    // The log's numbers for ON, STOP and OFF begin at 8.
    if (runningKey) device.switchLog.addEntry(runningKey + 7);
    const { notice, keysDisabled, megahertz, learned, learning } = state;
    device.sendReport('PROWT', { param: [notice, keysDisabled, megahertz, runningKey, learned, learning] });
  };
  const reportStatus = () => report(0);
  const learnTimer = deadline(device, () => {
    state.learned |= toBit(state.learning);
    setLearning(0);
  });
  /** 0 ends it. */
  const setLearning = (key: number) => {
    learnTimer.clear();
    state.learning = key;
    reportStatus();
    if (key && isRemoteNearby) learnTimer.set(5000);
  };

  return {
    reportStatus,
    reportsUpgradeProgress: true,
    reportUpgradeResult: err => device.sendReport('ClientProducerToServer', { method: 'update', param: err || 2 }),
    controls: {
      remoteAtHand: (is: boolean) => void (isRemoteNearby = is),
      press(key: number) {
        if (!isNumberIn(key, KEY)) throw new Error('the remote control has the keys 1 to 3');
        if (state.learned & toBit(key)) report(key);
      },
    },
    handlers: {
      APPWT: {
        find: reportStatus,
        send: ({ param }) => isNumberIn(param, KEY) && report(param),
        learn: ({ param }) => isNumberIn(param, KEY) && setLearning(param),
        quitlearn: () => setLearning(0),
        ...createFieldHandlers(
          state,
          { fre: ['megahertz', roundedBetween(310, 580, 2)], key: ['keysDisabled', onOff], wechat: ['notice', onOff] },
          reportStatus,
        ),
      },
    },
  };
};
