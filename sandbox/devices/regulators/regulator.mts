/** The regulators of the model series: one temperature or one humidity. */
import type { Family } from '../device.mts';
import { channel, type Start } from './channel.mts';

export const controller =
  ({ state: start }: { state?: Start } = {}): Family =>
  device => {
    const { state, hears, tell, live, controls } = channel(device, 'PROWT', start);
    device.live(state, live);
    return { status: tell, hears: { APPWT: hears }, controls };
  };
