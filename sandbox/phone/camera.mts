/** The camera as a reader of codes: it sees what a test holds before it. */
import type { PermissionAnswer } from '../../src/platform/phoneWire.ts';
import type { Answers, Surface, Tell } from './types.mts';

export function playCamera(
  { log, world }: Surface,
  state: { code: string | null; permissions: { camera: PermissionAnswer } },
) {
  const reading = new Set<Tell>();
  world.every(200, () => {
    if (state.code === null || state.permissions.camera !== 'granted') return;
    for (const tell of reading) tell('camera.code', { type: 'qr', data: state.code });
  });

  return {
    on: () => reading.size > 0,
    open(tell: Tell) {
      const answers: Answers<'camera'> = {
        'camera.read': ({ on, torch = false }) => {
          log({ kind: 'camera', on, torch });
          if (on) reading.add(tell);
          else reading.delete(tell);
          return null;
        },
      };
      return { answers, close: () => void reading.delete(tell) };
    },
  };
}
