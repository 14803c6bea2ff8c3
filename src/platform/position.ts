/** Whether the phone knows where it is; in a browser the sandbox says so. */
import { askPhone } from './askPhone';

export interface Position {
  /** False without the permission or with the service off. Asks the user nothing and never fails. */
  available(): Promise<boolean>;
}

export const position = { available: () => askPhone('position.available', {}).catch(() => false) } satisfies Position;
