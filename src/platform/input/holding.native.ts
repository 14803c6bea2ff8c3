/**
 * What a view needs to follow a finger on a page that scrolls. On a phone the views settle that between them, and a
 * gliding page keeps the finger that stops it.
 */
import type { Holding } from './holding';

export const holding = { style: () => undefined, props: () => ({}), stopsPage: () => false } satisfies Holding;
