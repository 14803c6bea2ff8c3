/** The code that is loaded only when it is needed, and stays once it is there. */
import { type ComponentType, createElement } from 'react';

/** Where the code of a component lies. */
export type Loader<Props> = () => Promise<{ default: ComponentType<Props> }>;

const loadedComponents = new Map<unknown, unknown>();

export const loadedComponent = <Props>(load: Loader<Props>) =>
  loadedComponents.get(load) as ComponentType<Props> | undefined;

export async function loadComponent<Props>(load: Loader<Props>): Promise<ComponentType<Props>> {
  const component = loadedComponent(load) ?? (await load()).default;
  loadedComponents.set(load, component);
  return component;
}

/** Gets the code on its way before it is needed. What fails now is tried again then. */
export function preload<Props>(load: Loader<Props>): void {
  loadComponent(load).catch(() => undefined);
}

/** One route of a component that serves a whole table. */
export const screenVariant =
  <Variant>(load: Loader<{ variant: Variant }>, variant: NoInfer<Variant>) =>
  async () => {
    const { default: Component } = await load();
    return { default: () => createElement(Component, { variant }) };
  };
