/** The receiver of a radio remote control: it carries out ON (1), STOP (2) and OFF (3), and learns their keys. */
import { deadline } from './parts/deadline.mts';
import type { Family } from './device.mts';
import { checkedFields, fits, onOff, stepped } from './parts/ranges.mts';

const KEY = stepped(1, 3);
const bitOf = (key: number) => 1 << (key - 1);

export const receiver = (): Family => device => {
  const state = { notice: 0, keysDisabled: 0, megahertz: 433.92, learned: bitOf(1), learning: 0 };
  let remoteAtHand = true;

  const tell = (running: number) => {
    // The log's numbers for ON, STOP and OFF begin at 8.
    if (running) device.switching.note(running + 7);
    const { notice, keysDisabled, megahertz, learned, learning } = state;
    device.say('PROWT', { param: [notice, keysDisabled, megahertz, running, learned, learning] });
  };
  const status = () => tell(0);
  const keyHeard = deadline(device, () => {
    state.learned |= bitOf(state.learning);
    learn(0);
  });
  /** 0 ends it. */
  const learn = (key: number) => {
    keyHeard.clear();
    state.learning = key;
    status();
    if (key && remoteAtHand) keyHeard.set(5000);
  };

  return {
    status,
    tellsProgress: true,
    upgraded: err => device.say('ClientProducerToServer', { method: 'update', param: err || 2 }),
    controls: {
      remoteAtHand: (is: boolean) => void (remoteAtHand = is),
      press(key: number) {
        if (!fits(key, KEY)) throw new Error('the remote control has the keys 1 to 3');
        if (state.learned & bitOf(key)) tell(key);
      },
    },
    hears: {
      APPWT: {
        find: status,
        send: ({ param }) => fits(param, KEY) && tell(param),
        learn: ({ param }) => fits(param, KEY) && learn(param),
        quitlearn: () => learn(0),
        ...checkedFields(
          state,
          { fre: ['megahertz', stepped(310, 580, 2)], key: ['keysDisabled', onOff], wechat: ['notice', onOff] },
          status,
        ),
      },
    },
  };
};
