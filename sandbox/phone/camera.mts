/** The code scanner of the simulated phone. Tests choose the QR code that is in front of the camera. */
import type { PermissionAnswer } from '../../src/platform/phoneProtocol.ts';
import type { CallHandlers, PhoneContext, SendEvent } from './types.mts';

export function simulateCamera(
  { log, environment }: PhoneContext,
  state: { code: string | null; permissions: { camera: PermissionAnswer } },
) {
  // Holds the `sendEvent` of each tab that is scanning. As a set, it ignores a repeated `on`, so
  // events aren't doubled.
  const scanningTabs = new Set<SendEvent>();
  environment.runEvery(200, () => {
    // Read anew on every tick, so a changed code or permission affects scans already running.
    if (state.code === null || state.permissions.camera !== 'granted') return;
    // A code that stays in view is sent again every 200 ms, about five times a second.
    for (const sendEvent of scanningTabs) sendEvent('camera.code', { type: 'qr', data: state.code });
  });

  return {
    isOn: () => scanningTabs.size > 0,
    connectTab(sendEvent: SendEvent) {
      const handlers: CallHandlers<'camera'> = {
        'camera.read': ({ on, torch = false }) => {
          log({ kind: 'camera', on, torch });
          if (on) scanningTabs.add(sendEvent);
          else scanningTabs.delete(sendEvent);
          return null;
        },
      };
      // Without this, `isOn` would stay true after a scanning tab has disconnected.
      return { handlers, close: () => void scanningTabs.delete(sendEvent) };
    },
  };
}
