/** Tests what happens to the open screen when its code is edited during development (Fast Refresh). */
import type { ReactNode } from 'react';
import { expect, test, vi } from 'vitest';

interface RefreshRuntime {
  injectIntoGlobalHook(into: Window): void;
  createSignatureFunctionForTransform(): unknown;
  register(component: unknown, name: string): void;
  performReactRefresh(): unknown;
}
// React Native brings this package, without types.
const refresh = (await import('react-refresh/runtime' as string)) as RefreshRuntime;
// This must come before React is loaded, because React looks for it only once.
refresh.injectIntoGlobalHook(window);
const { act, fireEvent, render, screen } = await import('@testing-library/react');
const { NavigationContext, NavigationRouteContext } = await import('@react-navigation/native');
const { useState } = await import('react');
const { createScreen, createScreenVariants } = await import('./createScreen');
const { Screen, observableState } = await import('./Screen');
const { enableHotReload } = await import('../shell/hotReload');
const { t } = await import('../shell/i18n');

const navigation = { addListener: () => () => undefined, isFocused: () => true };
const renderRoute = (route: ReactNode) =>
  render(
    <NavigationContext value={navigation as never}>
      <NavigationRouteContext value={{ key: 'one', name: 'One' }}>{route}</NavigationRouteContext>
    </NavigationContext>,
  );

test.each(['one route', 'a table of routes'])(
  'for %s, an open screen keeps its state when its view is edited, and restarts when its class is edited',
  async kind => {
    vi.stubGlobal('$RefreshSig$', refresh.createSignatureFunctionForTransform);
    vi.stubGlobal('$RefreshReg$', refresh.register);
    const log: string[] = [];
    const createScreenClass = (name: string) =>
      class extends Screen {
        readonly state = observableState({ taps: 0 });
        protected override onOpen = () => void log.push(`${name} opens`);
        protected override onClose = () => void log.push(`${name} closes`);
      };
    const variants = { row: {} };
    const [First, Second] = [createScreenClass('first'), createScreenClass('second')];
    /** Does what the file with the view does when it is loaded. */
    const load = (Class: typeof First, label: string) => {
      const View = ({ screen: { state } }: { screen: InstanceType<typeof First> }) => {
        const [scrolled, scroll] = useState(0);
        return (
          <button onClick={() => state.taps++} onScroll={() => scroll(60)}>
            {label} {state.taps} {scrolled}
          </button>
        );
      };
      const Route = kind === 'one route' ? createScreen(Class, View) : createScreenVariants(Class, View, variants);
      refresh.register(Route, kind);
      return Route;
    };
    const edit = (Class: typeof First, label: string) => {
      load(Class, label);
      return act(async () => void refresh.performReactRefresh());
    };

    const Route = load(First, 'red');
    renderRoute(<Route variant="row" />);
    const button = screen.getByRole('button');
    const tapAndScroll = () => {
      fireEvent.click(screen.getByRole('button'));
      fireEvent.scroll(screen.getByRole('button'));
    };
    tapAndScroll();
    expect(button.textContent).toBe('red 1 60');
    await edit(First, 'green');
    expect(button.textContent).toBe('green 1 60');
    tapAndScroll();
    expect(button.textContent).toBe('green 2 60');
    expect(log).toEqual(['first opens']);
    await edit(Second, 'green');
    expect(screen.getByRole('button').textContent).toBe('green 0 0');
    expect(log).toEqual(['first opens', 'first closes', 'second opens']);
  },
);

test('shows an edited text in a component that observes nothing', () => {
  const Part = () => <b>{t('添加')}</b>;
  const Route = createScreen(class extends Screen {}, () => <Part />);
  const { container } = renderRoute(<Route />);
  expect(container.textContent).toBe('添加');
  act(() => enableHotReload({ 添加: ['Join', '加入'] }, undefined));
  expect(container.textContent).toBe('加入');
});
