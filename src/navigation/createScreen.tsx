/** Joins a screen's class and its view into what a route shows. */
// Whoever edits this file itself begins every open screen anew: @refresh reset
import { CommonActions, StackActions, type ParamListBase, useNavigation, useRoute } from '@react-navigation/native';
import type { StackNavigationProp } from '@react-navigation/stack';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';

import { observeTextEdits } from '../shell/hotReload';
import { globals } from '../shell/globals';
import { packParams, unpackParams } from '../shell/routeParams';
import { WaitingOverlay } from '../widgets/overlay/dialogs';
import { isOpenable } from './routes';
import type { ScreenNavigation, Screen } from './Screen';

type StackNavigation = StackNavigationProp<ParamListBase>;

/**
 * Opens a route from anywhere in the tree; one that is on top already only takes the parameters. Whoever signs in already
 * may be filling in a form above the sign-in screen, which no second one covers.
 */
function openRoute(navigation: StackNavigation, name: string, params?: object): void {
  if (name === 'SignedOut' && isSigningIn(navigation)) return;
  if (isOpenable(name)) navigation.dispatch(CommonActions.navigate(name, packParams(params)));
  else console.log(`no screen is called ${name}`);
}

/** The stack that covers the tab bar. */
const findRootStack = (navigation: StackNavigation): StackNavigation => {
  const parent = navigation.getParent<StackNavigation>();
  return parent ? findRootStack(parent) : navigation;
};

/** The tabs themselves begin with the sign-in screen, or one lies above them. */
const isSigningIn = (navigation: StackNavigation): boolean =>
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
  /** The stack takes the keyboard away as soon as a finger begins to draw the page back, long before the route goes. */
  const isSwipingBack = useRef(false);
  useEffect(() => {
    const unsubscribers = [
      stackNavigation.addListener('gestureStart', () => (isSwipingBack.current = true)),
      stackNavigation.addListener('transitionEnd', ({ data }) => (isSwipingBack.current = data.closing)),
    ];
    return () => unsubscribers.forEach(stop => stop());
  }, [stackNavigation]);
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
      // On a slow phone a screen may be left before it has begun.
      if (stackNavigation.getState().routes.some(({ key }) => key === route.key))
        stackNavigation.setParams(packParams(params) as never);
    },
    isFocused: () => stackNavigation.isFocused(),
    isLeaving: () => isSwipingBack.current || stackNavigation.getState().routes.every(({ key }) => key !== route.key),
    onFocusChange(listener) {
      // The navigator tells of the first showing too, and that may be after the screen has opened.
      let wasFocused = stackNavigation.isFocused();
      const onFocusEvent = (isFocused: boolean) => () => isFocused !== wasFocused && listener((wasFocused = isFocused));
      const unsubscribers = [
        stackNavigation.addListener('focus', onFocusEvent(true)),
        stackNavigation.addListener('blur', onFocusEvent(false)),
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
 * One showing of a route. It stands by itself because an edit of a view makes a new `Route`, whose effects all run anew: the
 * screen would end with them, and the open page be dead.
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

const knownParts: unknown[][] = [];
/** The same number for the same class and row: when one of them is edited, the open page begins anew with it. */
function stableKey(...parts: unknown[]): number {
  const index = knownParts.findIndex(
    candidate => candidate.length === parts.length && candidate.every((part, n) => part === parts[n]),
  );
  return index < 0 ? knownParts.push(parts) - 1 : index;
}

export function createScreen<S extends Screen>(
  Class: new (navigation: ScreenNavigation<never>) => S,
  View: View<S>,
): () => ReactNode {
  const ObservedView = observeView(View);
  const key = stableKey(Class);
  const createInstance = (navigation: ScreenNavigation<never>) => new Class(navigation);
  return function Route() {
    return <ScreenHost key={key} createInstance={createInstance} View={ObservedView} />;
  };
}

/** Where one class serves several routes. Each names its row with `rowOf`, and the class gets it behind its place. */
export function createScreenVariants<S extends Screen, Variants extends object>(
  Class: new (navigation: ScreenNavigation<never>, variant: Variants[keyof Variants]) => S,
  View: View<S>,
  variants: Variants,
): (props: { variant: keyof Variants }) => ReactNode {
  const ObservedView = observeView(View);
  return function Route({ variant }) {
    const createInstance = (navigation: ScreenNavigation<never>) => new Class(navigation, variants[variant]);
    return <ScreenHost key={stableKey(Class, variants[variant])} createInstance={createInstance} View={ObservedView} />;
  };
}

function observeView<S>(View: View<S>): View<S> {
  if (!__DEV__) return observer(View);
  // An edited text shows also in parts that follow no state, for the whole page is drawn again.
  const TrackedView: View<S> = props => {
    observeTextEdits();
    return View(props);
  };
  const ObservedView = observer(Object.defineProperty(TrackedView, 'name', { value: View.name }));
  replaceWhenEdited(ObservedView, View);
  return ObservedView;
}

interface ReactRefreshGlobals {
  $RefreshSig$?: () => (component: unknown, ownHooks: string, reset: boolean, otherHooks: () => unknown[]) => void;
  $RefreshReg$?: (component: unknown, name: string) => void;
}
/**
 * What the bundler does for a component that stands by itself in a module: its edited form takes its place where it is
 * drawn, scrolled as it was, unless it has other hooks now.
 */
function replaceWhenEdited(ObservedView: unknown, View: { name: string }): void {
  const { $RefreshSig$, $RefreshReg$ } = globalThis as ReactRefreshGlobals;
  // One without a name may share its module with others.
  if (!View.name) return;
  $RefreshSig$?.()(ObservedView, '', false, () => [View]);
  $RefreshReg$?.(ObservedView, `${View.name} drawn`);
}
