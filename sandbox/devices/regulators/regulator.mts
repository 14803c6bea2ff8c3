/** The regulators of the model series: one temperature or one humidity. */
import type { Family } from '../device.mts';
import { channel, type Start } from './channel.mts';
import { ownSettings } from './ownSettings.mts';

export const controller =
  ({ state: start }: { state?: Start } = {}): Family =>
  device => {
    const own = channel(device, 'PROWT', start);
    const { state, hears, tell, live, controls } = own;
    device.live(state, live);
    return { status: tell, hears: { APPWT: { ...hears, ...ownSettings(device, own) } }, controls };
  };
