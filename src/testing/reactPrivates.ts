/**
 * What React and its form for browsers keep at an element, which no interface gives. Only this file reads it, and fails
 * with a word when an upgrade has taken it away. The first two also run as texts in a page, so each stands alone.
 */

/** What the element was last drawn with: another record whenever its component has run. */
export function propsOf(element: object): unknown {
  const key = Object.keys(element).find(field => field.startsWith('__reactProps$'));
  if (!key) throw new Error('React keeps no __reactProps$ at this element: see src/testing/reactPrivates.ts');
  return Reflect.get(element, key);
}

interface Drawn {
  memoizedProps?: Record<string, unknown> | null;
  return?: Drawn | null;
}

/** The nearest property of this name that a component above the element was drawn with. */
export function propAbove(element: object, name: string): unknown {
  const key = Object.keys(element).find(field => field.startsWith('__reactFiber$'));
  if (!key) throw new Error('React keeps no __reactFiber$ at this element: see src/testing/reactPrivates.ts');
  for (let drawn = Reflect.get(element, key) as Drawn | null | undefined; drawn; drawn = drawn.return)
    if (drawn.memoizedProps?.[name]) return drawn.memoizedProps[name];
  throw new Error(`React has drawn nothing above this element with ${name}: see src/testing/reactPrivates.ts`);
}

/** Tells an element its width, which a test has no browser to measure. */
export function layOut(element: object, width: number): void {
  const laidOut: unknown = Reflect.get(element, '__reactLayoutHandler');
  if (typeof laidOut !== 'function')
    throw new Error('No __reactLayoutHandler is kept at this element: see src/testing/reactPrivates.ts');
  laidOut({ nativeEvent: { layout: { width } } });
}

/** The first two as texts, for scripts that run in the page. */
export const inPage = { propsOf: `(${propsOf.toString()})`, propAbove: `(${propAbove.toString()})` };
