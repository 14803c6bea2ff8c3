/** A simulated device that regulates one temperature or one humidity. */
import type { BehaviourFactory } from '../device.mts';
import { createChannel, type ChannelSeed } from './channel.mts';
import { createSettingsHandlers } from './settings.mts';

export const createRegulator =
  (seed: ChannelSeed): BehaviourFactory =>
  device => {
    const regulatorChannel = createChannel(device, 'PROWT', seed);
    const { state, handlers, reportStatus, simulateStep, controls } = regulatorChannel;
    device.updateRegularly(state, simulateStep);
    return {
      reportStatus,
      handlers: { APPWT: { ...handlers, ...createSettingsHandlers(device, regulatorChannel) } },
      controls,
    };
  };
