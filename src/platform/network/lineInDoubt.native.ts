/** The moments after which a connection may be dead without having closed: another network, or the app back in sight. */
import { outOfSight } from '../away';
import type { onLineInDoubt as inBrowser } from './lineInDoubt';
import { NetInfo } from './netInfo';

export const onLineInDoubt = (listener => {
  outOfSight.onChange(isOut => isOut || listener());
  let was: string | undefined;
  // Phones also tell of every change in a network's strength.
  NetInfo.addEventListener(({ type, isConnected, details }) => {
    const { ipAddress, ssid } = (details ?? {}) as { ipAddress?: string | null; ssid?: string | null };
    const is = [type, isConnected, ipAddress, ssid].join();
    if (was !== undefined && is !== was) listener();
    was = is;
  });
}) satisfies typeof inBrowser;
