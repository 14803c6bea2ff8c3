/** Joins a screen's class and its view into what a route shows. */
import { CommonActions, StackActions, type ParamListBase, useNavigation, useRoute } from '@react-navigation/native';
import type { StackNavigationProp } from '@react-navigation/stack';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';

import { globals } from '../shell/globals';
import { isOpenable } from './routes';
import type { Place, Screen } from './Screen';

type Nav = StackNavigationProp<ParamListBase>;

/**
 * Opens a route from anywhere in the tree; one that is on top already only takes the parameters. Whoever signs in already
 * may be filling in a form above the sign-in screen, which no second one covers.
 */
function openRoute(navigation: Nav, name: string, params?: object): void {
  if (name === 'SignedOut' && isSigningIn(navigation)) return;
  if (isOpenable(name)) navigation.dispatch(CommonActions.navigate(name, params));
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
  const now = useRef(route.params);
  useLayoutEffect(() => {
    now.current = route.params;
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
        ...StackActions.replace(name, params),
        source: route.key,
        target: navigation.getState().key,
      }),
    setParams(params) {
      // On a slow phone a screen may be left before it has begun.
      if (navigation.getState().routes.some(({ key }) => key === route.key)) navigation.setParams(params as never);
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

/** Where one class serves several routes, `row` says which this is: the class gets it behind its place. */
export function asScreen<S extends Screen, Row extends unknown[] = []>(
  Class: new (place: Place<never>, ...row: Row) => S,
  View: (props: { screen: S }) => ReactNode,
  ...row: NoInfer<Row>
): () => ReactNode {
  const Drawn = observer(View);
  return function Route() {
    const place = usePlace<never>();
    const [screen] = useState(() => new Class(place, ...row));
    useEffect(() => {
      screen.begin();
      return () => screen.end();
    }, [screen]);
    return <Drawn screen={screen} />;
  };
}
