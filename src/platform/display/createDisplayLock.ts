/** Lets several operations keep the display on at the same time. */
import { coalesceCalls } from '../timers';

/**
 * Creates the function `keepDisplayOn`. `setLock` prevents the phone from turning the display off, or allows it again.
 * It never runs twice at the same time.
 */
export function createDisplayLock(setLock: (isLocked: boolean) => Promise<unknown>): () => () => void {
  const operations = new Set<object>();
  let isLocked = false;
  const update = coalesceCalls(async () => {
    const shouldBeLocked = operations.size > 0;
    if (shouldBeLocked === isLocked) return;
    isLocked = shouldBeLocked;
    // Without the lock, an operation still works if the user keeps the display on.
    await setLock(isLocked).catch((error: unknown) => console.log('display', error));
  });
  return () => {
    const operation = {};
    operations.add(operation);
    void update();
    return () => {
      operations.delete(operation);
      void update();
    };
  };
}
