/** The regulators of the model series: one temperature or one humidity. */
import type { Family } from '../device.mts';
import { writes } from '../state.mts';
import { channel, places } from './channel.mts';

export const controller =
  ({ state: start }: { state?: Record<number, unknown> } = {}): Family =>
  device => {
    const { state, settle, live } = channel(device, start);
    const status = () => {
      settle();
      device.say('PROWT', { method: 'tm_return', param: state, ERR: 0 });
    };
    device.live(state, live);
    return { status, hears: { APPWT: { find: status, ...writes(state, places, status) } } };
  };
