/**
 * The four-way fan controller. Its screen in the app only shows simulated values, so the device handles no messages.
 */
import type { BehaviourFactory } from './device.mts';

export const createFan = (): BehaviourFactory => () => ({ reportStatus() {}, handlers: {} });
