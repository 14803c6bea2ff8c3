/** The code that is loaded only when it is needed, and stays once it is there. */
import { type ComponentType, createElement } from 'react';

/** Where the code of a component lies. */
export type Loader<Props> = () => Promise<{ default: ComponentType<Props> }>;

const loaded = new Map<unknown, unknown>();

export const loadedOf = <Props>(load: Loader<Props>) => loaded.get(load) as ComponentType<Props> | undefined;

export async function contentOf<Props>(load: Loader<Props>): Promise<ComponentType<Props>> {
  const content = loadedOf(load) ?? (await load()).default;
  loaded.set(load, content);
  return content;
}

/** Gets the code on its way before it is needed. What fails now is tried again then. */
export function expect<Props>(load: Loader<Props>): void {
  contentOf(load).catch(() => undefined);
}

/** One route of a component that serves a whole table. */
export const rowOf =
  <Row>(load: Loader<{ row: Row }>, row: NoInfer<Row>) =>
  async () => {
    const { default: Component } = await load();
    return { default: () => createElement(Component, { row }) };
  };
