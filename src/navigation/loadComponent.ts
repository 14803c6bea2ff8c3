/** Loads components when they are needed, and keeps them. */
import { type ComponentType, createElement, type ReactNode } from 'react';

/** Imports a module whose default export is the component. */
export type Loader<Props> = () => Promise<{ default: ComponentType<Props> }>;
/** The component of a screen. `params` is never set: it only has the type of the route's parameters. */
export type ScreenComponent<Params, Props = object> = ((props: Props) => ReactNode) & { readonly params?: Params };

const loadedComponents = new Map<unknown, unknown>();

export const getLoadedComponent = <Props>(load: Loader<Props>) =>
  loadedComponents.get(load) as ComponentType<Props> | undefined;

export async function loadComponent<Props>(load: Loader<Props>): Promise<ComponentType<Props>> {
  const component = getLoadedComponent(load) ?? (await load()).default;
  loadedComponents.set(load, component);
  return component;
}

/** Loads a component before it is needed. If that fails, `loadComponent` tries again later. */
export function preloadComponent<Props>(load: Loader<Props>): void {
  loadComponent(load).catch(() => undefined);
}

/** Returns the loader of a single variant, for a component from `createScreenVariants`. */
export const variantLoader =
  <Params, Variant>(
    load: () => Promise<{ default: ScreenComponent<Params, { variant: Variant }> }>,
    variant: NoInfer<Variant>,
  ): (() => Promise<{ default: ScreenComponent<Params> }>) =>
  async () => {
    const { default: Component } = await load();
    return { default: () => createElement(Component, { variant }) };
  };
