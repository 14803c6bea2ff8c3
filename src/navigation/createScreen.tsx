/** Creates the component of a route from a screen's class and its view. */
// After an edit of this file, all open screens start again: @refresh reset
import { CommonActions, StackActions, type ParamListBase, useNavigation, useRoute } from '@react-navigation/native';
import type { StackNavigationProp } from '@react-navigation/stack';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';

import { observeTextEdits } from '../shell/hotReload';
import { globals } from '../shell/globals';
import { packParams, unpackParams } from '../shell/routeParams';
import { WaitingOverlay } from '../widgets/overlay/dialogs';
import { isOpenableRoute } from './routes';
import type { ScreenComponent } from './loadComponent';
import type { ScreenNavigation, Screen } from './Screen';

type StackNavigation = StackNavigationProp<ParamListBase>;

/**
 * Opens a route from any place in the navigation tree. If the route is already on top, only its parameters change.
 * Never opens a second sign-in screen: the user may be filling in a form above the first one.
 */
function openRoute(navigation: StackNavigation, name: string, params?: object): void {
  if (name === 'SignedOut' && isSignInOpen(navigation)) return;
  if (isOpenableRoute(name)) navigation.dispatch(CommonActions.navigate(name, packParams(params)));
  else console.log(`no screen is called ${name}`);
}

/** The outermost stack. Its first screen is the tab bar. */
const findRootStack = (navigation: StackNavigation): StackNavigation => {
  const parent = navigation.getParent<StackNavigation>();
  return parent ? findRootStack(parent) : navigation;
};

/** Whether a sign-in screen is open. While signed out, it is in the first tab. */
const isSignInOpen = (navigation: StackNavigation): boolean =>
  globals.isSignedIn !== 'true' ||
  findRootStack(navigation)
    .getState()
    .routes.some(({ name }) => name === 'SignedOut');

function useScreenNavigation<Params extends object>(): ScreenNavigation<Params> {
  const stackNavigation = useNavigation<StackNavigation>();
  const route = useRoute();
  const currentParams = useMemo(() => unpackParams(route.params), [route.params]);
  const latestParams = useRef(currentParams);
  useLayoutEffect(() => {
    latestParams.current = currentParams;
  });
  /** Whether the user is swiping back. The stack closes the keyboard as soon as the swipe starts. */
  const isSwipingBack = useRef(false);
  useEffect(() => {
    const unsubscribers = [
      stackNavigation.addListener('gestureStart', () => (isSwipingBack.current = true)),
      stackNavigation.addListener('transitionEnd', ({ data }) => (isSwipingBack.current = data.closing)),
    ];
    return () => unsubscribers.forEach(stop => stop());
  }, [stackNavigation]);
  const isInStack = () => stackNavigation.getState().routes.some(({ key }) => key === route.key);
  const [navigation] = useState<ScreenNavigation<Params>>(() => ({
    key: route.key,
    get params() {
      return (latestParams.current ?? {}) as Partial<Params>;
    },
    navigate: (name, params) => openRoute(stackNavigation, name, params),
    replace: (name, params) =>
      stackNavigation.dispatch({
        ...StackActions.replace(name, packParams(params)),
        source: route.key,
        target: stackNavigation.getState().key,
      }),
    setParams(params) {
      // On a slow phone, the user can close a screen before it sets its first parameters.
      if (isInStack()) stackNavigation.setParams(packParams(params) as never);
    },
    onGoBack: handler =>
      stackNavigation.addListener('beforeRemove', event => {
        const { action } = event.data;
        // Other actions close several screens, for example after the device was deleted.
        const isGoingBack = action.type === 'GO_BACK' || action.type === 'POP';
        // `source` names this screen, because another one may have opened above it. The stack doesn't emit this event
        // again when the same action is repeated.
        const goBack = () =>
          stackNavigation.dispatch({ ...action, source: route.key, target: stackNavigation.getState().key });
        if (isGoingBack && handler(goBack)) event.preventDefault();
      }),
    isFocused: () => stackNavigation.isFocused(),
    isLeaving: () => isSwipingBack.current || !isInStack(),
    onFocusChange(listener) {
      // The navigator also reports that the screen is first shown, sometimes after `onOpen`. Ignore that.
      let wasFocused = stackNavigation.isFocused();
      const notifyIfChanged = (isFocused: boolean) => {
        if (isFocused === wasFocused) return;
        wasFocused = isFocused;
        listener(isFocused);
      };
      const unsubscribers = [
        stackNavigation.addListener('focus', () => notifyIfChanged(true)),
        stackNavigation.addListener('blur', () => notifyIfChanged(false)),
      ];
      return () => unsubscribers.forEach(stop => stop());
    },
    popToTop: () => findRootStack(stackNavigation).dispatch(StackActions.popToTop()),
    close() {
      const { routes } = stackNavigation.getState();
      if (routes.at(-1)?.key === route.key) stackNavigation.goBack();
      else if (routes.length > 1)
        stackNavigation.dispatch(state => {
          const remainingRoutes = state.routes.filter(({ key }) => key !== route.key);
          return CommonActions.reset({ ...state, routes: remainingRoutes, index: remainingRoutes.length - 1 } as never);
        });
    },
  }));
  return navigation;
}

type View<S> = (props: { screen: S }) => ReactNode;

/**
 * Creates an instance of the screen's class and renders its view. This isn't part of `Route`: when the view is edited
 * during development, `Route` is replaced and runs its effects again, which would close the screen.
 */
function ScreenHost<S extends Screen>({
  createInstance,
  View: ScreenView,
}: {
  createInstance: (navigation: ScreenNavigation<never>) => S;
  View: View<S>;
}) {
  const navigation = useScreenNavigation<never>();
  const [screen] = useState(() => createInstance(navigation));
  useEffect(() => {
    screen.mount();
    return () => screen.unmount();
  }, [screen]);
  return (
    <>
      <ScreenView screen={screen} />
      <ScreenOverlay screen={screen} />
    </>
  );
}

const ScreenOverlay = observer(({ screen: { waitingOverlay } }: { screen: Screen }) => (
  <WaitingOverlay visible={waitingOverlay.hide !== undefined} onClose={waitingOverlay.hide} />
));

const partsByKey: unknown[][] = [];
/**
 * Returns a React key that is the same for the same class and variant. When one of them is edited, the key changes, and
 * React creates a new instance.
 */
function getStableKey(...parts: unknown[]): number {
  const index = partsByKey.findIndex(
    candidate => candidate.length === parts.length && candidate.every((part, n) => part === parts[n]),
  );
  if (index >= 0) return index;
  partsByKey.push(parts);
  return partsByKey.length - 1;
}

export function createScreen<S extends Screen>(
  Class: new (navigation: ScreenNavigation<never>) => S,
  View: View<S>,
): ScreenComponent<S['params']> {
  const ObservedView = wrapInObserver(View);
  const key = getStableKey(Class);
  const createInstance = (navigation: ScreenNavigation<never>) => new Class(navigation);
  return function Route() {
    return <ScreenHost key={key} createInstance={createInstance} View={ObservedView} />;
  };
}

/**
 * Like `createScreen`, for a class that serves several routes. `variantLoader` names the variant of each route, and the
 * class gets that entry of `variants` as the second argument of its constructor.
 */
export function createScreenVariants<S extends Screen, Variants extends object>(
  Class: new (navigation: ScreenNavigation<never>, variant: Variants[keyof Variants]) => S,
  View: View<S>,
  variants: Variants,
): ScreenComponent<S['params'], { variant: keyof Variants }> {
  const ObservedView = wrapInObserver(View);
  return function Route({ variant }) {
    const createInstance = (navigation: ScreenNavigation<never>) => new Class(navigation, variants[variant]);
    return (
      <ScreenHost key={getStableKey(Class, variants[variant])} createInstance={createInstance} View={ObservedView} />
    );
  };
}

function wrapInObserver<S>(View: View<S>): View<S> {
  if (!__DEV__) return observer(View);
  // After an edit of the texts, render the whole view, because some of its components observe nothing.
  const TrackedView: View<S> = props => {
    observeTextEdits();
    return View(props);
  };
  const ObservedView = observer(Object.defineProperty(TrackedView, 'name', { value: View.name }));
  registerForFastRefresh(ObservedView, View);
  return ObservedView;
}

interface ReactRefreshGlobals {
  $RefreshSig$?: () => (component: unknown, ownHooks: string, reset: boolean, otherHooks: () => unknown[]) => void;
  $RefreshReg$?: (component: unknown, name: string) => void;
}
/**
 * Registers the wrapped view for React's Fast Refresh. The bundler does this only for components that a module declares
 * directly. An edited view then replaces the old one on the open screen and keeps its state, unless its hooks have
 * changed.
 */
function registerForFastRefresh(ObservedView: unknown, View: { name: string }): void {
  const { $RefreshSig$, $RefreshReg$ } = globalThis as ReactRefreshGlobals;
  // Fast Refresh can't tell several views without a name apart.
  if (!View.name) return;
  const registerHooks = $RefreshSig$?.();
  registerHooks?.(ObservedView, '', false, () => [View]);
  $RefreshReg$?.(ObservedView, `${View.name} drawn`);
}
