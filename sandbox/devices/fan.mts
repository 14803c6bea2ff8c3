/** The four-way fan controller. Its screen runs on a simulation, so the module only tells that it is there. */
import type { Family } from './device.mts';

export const fan = (): Family => () => ({ status() {}, hears: {} });
