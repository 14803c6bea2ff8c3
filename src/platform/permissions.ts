/** What the user must allow before the app may use a part of the phone; in a browser the sandbox answers for the user. */
import { askPhone } from './askPhone';
import type { PermissionAnswer, PermissionName } from './phoneWire';

export interface Permissions {
  /**
   * Asks for all of them at once, as far as they are not granted yet, and gives one answer for each. What this phone does
   * not guard is granted. `explain` is called first where the phone wants a reason given, as Android does after a refusal:
   * unless it gives true, the phone asks nothing.
   */
  ask(names: readonly PermissionName[], explain?: () => Promise<boolean>): Promise<PermissionAnswer[]>;
  /** What guards the look for Bluetooth devices: older Androids want the location for it, other phones nothing. */
  readonly forBluetooth: readonly PermissionName[];
}

export const permissions = {
  ask: (names, _explain?) => askPhone('permission.ask', { names: [...names] }),
  forBluetooth: ['bluetooth'],
} satisfies Permissions;
