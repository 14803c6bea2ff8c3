/** Whether the app can get the phone's position. In a browser, the sandbox answers. */
import { callSimulatedPhone } from './callSimulatedPhone';

export interface Position {
  /** False without the permission or while location services are off. Never asks the user, and never rejects. */
  isAvailable(): Promise<boolean>;
}

export const position = {
  isAvailable: () => callSimulatedPhone('position.available', {}).catch(() => false),
} satisfies Position;
