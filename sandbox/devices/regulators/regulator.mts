/** The regulators of the model series: one temperature or one humidity. */
import type { BehaviourFactory } from '../device.mts';
import { createChannel, type ChannelSeed } from './channel.mts';
import { createSettingsHandlers } from './settings.mts';

export const createRegulator =
  ({ state: seed }: { state?: ChannelSeed } = {}): BehaviourFactory =>
  device => {
    const regulatorChannel = createChannel(device, 'PROWT', seed);
    const { state, handlers, reportStatus, simulate, controls } = regulatorChannel;
    device.simulate(state, simulate);
    return {
      reportStatus: reportStatus,
      handlers: { APPWT: { ...handlers, ...createSettingsHandlers(device, regulatorChannel) } },
      controls,
    };
  };
