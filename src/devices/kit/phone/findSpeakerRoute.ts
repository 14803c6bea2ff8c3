/** Recognizes a Bluetooth speaker by the name that it advertises, and returns the route of its screen. */
import type { RouteName } from '../../../navigation/routes';

/**
 * Finds the route for the name that a Bluetooth device advertises. Returns `undefined` if the device isn't a known
 * speaker.
 */
export function findSpeakerRoute(name: string): RouteName | undefined {
  // The only speaker that is controlled with JSON messages. All others use binary frames.
  if (name.trim().toLowerCase() === 'velmorax-app-26') return 'BlueYinXiangJsonControlScreen';
  const isKnownSpeaker = /^(velmorax?-app|ko|bvn|qz)/i.test(name);
  return isKnownSpeaker ? 'BlueYinXiangControlScreen' : undefined;
}
