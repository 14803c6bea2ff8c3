/**
 * Reads internal data that React and React Native for Web store at an element, because there is no public API for it.
 * If an update removes the data, these functions throw an error that names this file.
 *
 * `getReactProps` and `findAncestorProp` also run inside a web page, as source code. So they must not use anything else
 * from this file.
 */

/**
 * Returns the props with which the element was last rendered. The object changes whenever the element's component
 * renders again.
 */
export function getReactProps(element: object): unknown {
  const key = Object.keys(element).find(field => field.startsWith('__reactProps$'));
  if (!key) throw new Error('React keeps no __reactProps$ at this element: see src/testing/reactInternals.ts');
  return Reflect.get(element, key);
}

interface Fiber {
  memoizedProps?: Record<string, unknown> | null;
  return?: Fiber | null;
}

/** Finds the nearest component above the element that has a prop with this name, and returns the prop's value. */
export function findAncestorProp(element: object, name: string): unknown {
  const key = Object.keys(element).find(field => field.startsWith('__reactFiber$'));
  if (!key) throw new Error('React keeps no __reactFiber$ at this element: see src/testing/reactInternals.ts');
  for (let fiber = Reflect.get(element, key) as Fiber | null | undefined; fiber; fiber = fiber.return)
    if (fiber.memoizedProps?.[name]) return fiber.memoizedProps[name];
  throw new Error(`No React component above this element has the prop ${name}: see src/testing/reactInternals.ts`);
}

/** Calls an element's `onLayout` with this width, because the test environment has no layout. */
export function setLayoutWidth(element: object, width: number): void {
  const onLayout: unknown = Reflect.get(element, '__reactLayoutHandler');
  if (typeof onLayout !== 'function')
    throw new Error('No __reactLayoutHandler is kept at this element: see src/testing/reactInternals.ts');
  onLayout({ nativeEvent: { layout: { width } } });
}

/** The source code of two of the functions, for scripts that run in a web page. */
export const functionSources = {
  getReactProps: `(${getReactProps.toString()})`,
  findAncestorProp: `(${findAncestorProp.toString()})`,
};
