/** The camera as a reader of codes: it sees what a test holds before it. */
import type { PermissionAnswer } from '../../src/platform/phoneWire.ts';
import type { Answers, PhoneSurroundings, SendEvent } from './types.mts';

export function simulateCamera(
  { log, environment }: PhoneSurroundings,
  state: { code: string | null; permissions: { camera: PermissionAnswer } },
) {
  const readingTabs = new Set<SendEvent>();
  environment.runEvery(200, () => {
    if (state.code === null || state.permissions.camera !== 'granted') return;
    for (const sendEvent of readingTabs) sendEvent('camera.code', { type: 'qr', data: state.code });
  });

  return {
    isOn: () => readingTabs.size > 0,
    open(sendEvent: SendEvent) {
      const answers: Answers<'camera'> = {
        'camera.read': ({ on, torch = false }) => {
          log({ kind: 'camera', on, torch });
          if (on) readingTabs.add(sendEvent);
          else readingTabs.delete(sendEvent);
          return null;
        },
      };
      return { answers, close: () => void readingTabs.delete(sendEvent) };
    },
  };
}
