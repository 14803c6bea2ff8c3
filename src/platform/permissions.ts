/**
 * Asks the user for permissions such as Bluetooth, location and camera. In a browser, the sandbox answers for the user.
 */
import { callSimulatedPhone } from './callSimulatedPhone';
import type { PermissionAnswer, PermissionName } from './phoneProtocol';

export interface Permissions {
  /**
   * Requests all permissions that the user hasn't granted yet, and resolves to one answer for each name. A permission
   * that this phone doesn't require counts as granted.
   *
   * `explain` runs first if the system wants the app to explain itself, as Android does after the user has denied a
   * permission. If it resolves to false, the user isn't asked, and the answers are the current state.
   */
  request(names: readonly PermissionName[], explain?: () => Promise<boolean>): Promise<PermissionAnswer[]>;
  /** The permissions for a Bluetooth scan: the location on older Android versions, and none on an iPhone. */
  readonly forBluetooth: readonly PermissionName[];
}

export const permissions = {
  request: (names, _explain?) => callSimulatedPhone('permission.ask', { names: [...names] }),
  forBluetooth: ['bluetooth'],
} satisfies Permissions;
