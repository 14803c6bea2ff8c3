/** Joins a screen's class and its view into what a route shows. */
// Whoever edits this file itself begins every open screen anew: @refresh reset
import { CommonActions, StackActions, type ParamListBase, useNavigation, useRoute } from '@react-navigation/native';
import type { StackNavigationProp } from '@react-navigation/stack';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';

import { textIsRead } from '../shell/editedTexts';
import { globals } from '../shell/globals';
import { packed, unpacked } from '../shell/routeParams';
import { Waiting } from '../widgets/overlay/dialogs';
import { isOpenable } from './routes';
import type { Place, Screen } from './Screen';

type Nav = StackNavigationProp<ParamListBase>;

/**
 * Opens a route from anywhere in the tree; one that is on top already only takes the parameters. Whoever signs in already
 * may be filling in a form above the sign-in screen, which no second one covers.
 */
function openRoute(navigation: Nav, name: string, params?: object): void {
  if (name === 'SignedOut' && isSigningIn(navigation)) return;
  if (isOpenable(name)) navigation.dispatch(CommonActions.navigate(name, packed(params)));
  else console.log(`no screen is called ${name}`);
}

/** The stack that covers the tab bar. */
const rootOf = (navigation: Nav): Nav => {
  const parent = navigation.getParent<Nav>();
  return parent ? rootOf(parent) : navigation;
};

/** The tabs themselves begin with the sign-in screen, or one lies above them. */
const isSigningIn = (navigation: Nav): boolean =>
  globals.isSignedIn !== 'true' ||
  rootOf(navigation)
    .getState()
    .routes.some(({ name }) => name === 'SignedOut');

function usePlace<Params extends object>(): Place<Params> {
  const navigation = useNavigation<Nav>();
  const route = useRoute();
  const given = useMemo(() => unpacked(route.params), [route.params]);
  const now = useRef(given);
  useLayoutEffect(() => {
    now.current = given;
  });
  /** The stack takes the keyboard away as soon as a finger begins to draw the page back, long before the route goes. */
  const isDrawnBack = useRef(false);
  useEffect(() => {
    const stops = [
      navigation.addListener('gestureStart', () => (isDrawnBack.current = true)),
      navigation.addListener('transitionEnd', ({ data }) => (isDrawnBack.current = data.closing)),
    ];
    return () => stops.forEach(stop => stop());
  }, [navigation]);
  const [place] = useState<Place<Params>>(() => ({
    key: route.key,
    get params() {
      return (now.current ?? {}) as Partial<Params>;
    },
    navigate: (name, params) => openRoute(navigation, name, params),
    replace: (name, params) =>
      navigation.dispatch({
        ...StackActions.replace(name, packed(params)),
        source: route.key,
        target: navigation.getState().key,
      }),
    setParams(params) {
      // On a slow phone a screen may be left before it has begun.
      if (navigation.getState().routes.some(({ key }) => key === route.key))
        navigation.setParams(packed(params) as never);
    },
    isInFront: () => navigation.isFocused(),
    isLeaving: () => isDrawnBack.current || navigation.getState().routes.every(({ key }) => key !== route.key),
    onFront(listener) {
      // The navigator tells of the first showing too, and that may be after the screen has opened.
      let was = navigation.isFocused();
      const tell = (inFront: boolean) => () => inFront !== was && listener((was = inFront));
      const stops = [navigation.addListener('focus', tell(true)), navigation.addListener('blur', tell(false))];
      return () => stops.forEach(stop => stop());
    },
    popToTop: () => rootOf(navigation).dispatch(StackActions.popToTop()),
    close() {
      const { routes } = navigation.getState();
      if (routes.at(-1)?.key === route.key) navigation.goBack();
      else if (routes.length > 1)
        navigation.dispatch(state => {
          const left = state.routes.filter(({ key }) => key !== route.key);
          return CommonActions.reset({ ...state, routes: left, index: left.length - 1 } as never);
        });
    },
  }));
  return place;
}

type View<S> = (props: { screen: S }) => ReactNode;

/**
 * One showing of a route. It stands by itself because an edit of a view makes a new `Route`, whose effects all run anew: the
 * screen would end with them, and the open page be dead.
 */
function Showing<S extends Screen>({ make, View: Drawn }: { make: (place: Place<never>) => S; View: View<S> }) {
  const place = usePlace<never>();
  const [screen] = useState(() => make(place));
  useEffect(() => {
    screen.begin();
    return () => screen.end();
  }, [screen]);
  return (
    <>
      <Drawn screen={screen} />
      <Wait screen={screen} />
    </>
  );
}

const Wait = observer(({ screen: { awaited } }: { screen: Screen }) => (
  <Waiting visible={awaited.lift !== undefined} onClose={awaited.lift} />
));

const known: unknown[][] = [];
/** The same number for the same class and row: when one of them is edited, the open page begins anew with it. */
function keyOf(...parts: unknown[]): number {
  const at = known.findIndex(one => one.length === parts.length && one.every((part, n) => part === parts[n]));
  return at < 0 ? known.push(parts) - 1 : at;
}

export function asScreen<S extends Screen>(Class: new (place: Place<never>) => S, View: View<S>): () => ReactNode {
  const Drawn = drawn(View);
  const key = keyOf(Class);
  const make = (place: Place<never>) => new Class(place);
  return function Route() {
    return <Showing key={key} make={make} View={Drawn} />;
  };
}

/** Where one class serves several routes. Each names its row with `rowOf`, and the class gets it behind its place. */
export function asScreens<S extends Screen, Rows extends object>(
  Class: new (place: Place<never>, row: Rows[keyof Rows]) => S,
  View: View<S>,
  rows: Rows,
): (props: { row: keyof Rows }) => ReactNode {
  const Drawn = drawn(View);
  return function Route({ row }) {
    const make = (place: Place<never>) => new Class(place, rows[row]);
    return <Showing key={keyOf(Class, rows[row])} make={make} View={Drawn} />;
  };
}

function drawn<S>(View: View<S>): View<S> {
  if (!__DEV__) return observer(View);
  // An edited text shows also in parts that follow no state, for the whole page is drawn again.
  const Reader: View<S> = props => {
    textIsRead();
    return View(props);
  };
  const Drawn = observer(Object.defineProperty(Reader, 'name', { value: View.name }));
  replaceWhenEdited(Drawn, View);
  return Drawn;
}

interface EditFollower {
  $RefreshSig$?: () => (component: unknown, ownHooks: string, reset: boolean, otherHooks: () => unknown[]) => void;
  $RefreshReg$?: (component: unknown, name: string) => void;
}
/**
 * What the bundler does for a component that stands by itself in a module: its edited form takes its place where it is
 * drawn, scrolled as it was, unless it has other hooks now.
 */
function replaceWhenEdited(Drawn: unknown, View: { name: string }): void {
  const { $RefreshSig$, $RefreshReg$ } = globalThis as EditFollower;
  // One without a name may share its module with others.
  if (!View.name) return;
  $RefreshSig$?.()(Drawn, '', false, () => [View]);
  $RefreshReg$?.(Drawn, `${View.name} drawn`);
}
