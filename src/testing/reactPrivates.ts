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

interface Fiber {
  memoizedProps?: Record<string, unknown> | null;
  return?: Fiber | null;
}

/** The nearest property of this name that a component above the element was drawn with. */
export function propAbove(element: object, name: string): unknown {
  const key = Object.keys(element).find(field => field.startsWith('__reactFiber$'));
  if (!key) throw new Error('React keeps no __reactFiber$ at this element: see src/testing/reactPrivates.ts');
  for (let fiber = Reflect.get(element, key) as Fiber | null | undefined; fiber; fiber = fiber.return)
    if (fiber.memoizedProps?.[name]) return fiber.memoizedProps[name];
  throw new Error(`React has drawn nothing above this element with ${name}: see src/testing/reactPrivates.ts`);
}

/** Tells an element its width, which a test has no browser to measure. */
export function setLayoutWidth(element: object, width: number): void {
  const onLayout: unknown = Reflect.get(element, '__reactLayoutHandler');
  if (typeof onLayout !== 'function')
    throw new Error('No __reactLayoutHandler is kept at this element: see src/testing/reactPrivates.ts');
  onLayout({ nativeEvent: { layout: { width } } });
}

/** The first two as texts, for scripts that run in the page. */
export const inPage = { propsOf: `(${propsOf.toString()})`, propAbove: `(${propAbove.toString()})` };
