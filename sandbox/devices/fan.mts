/** The four-way fan controller. Its screen runs on a simulation, so the module only tells that it is there. */
import type { BehaviourFactory } from './device.mts';

export const createFan = (): BehaviourFactory => () => ({ reportStatus() {}, handlers: {} });
