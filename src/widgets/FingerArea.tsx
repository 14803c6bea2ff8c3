/** A clear layer over a drawing that follows one finger, and tells where it is from the layer's own corner. */
import { useEffectEvent, useLayoutEffect, useRef } from 'react';
import { type GestureResponderEvent, StyleSheet, View, type ViewProps } from 'react-native';

import { holding } from '../platform/input/holding';
import { keyboard } from '../platform/input/keyboard';
import type { Point } from './charts/curve';

/** Lifted, taken by a page that scrolls, or left behind by an area that has gone. */
export type TouchEnd = 'lifted' | 'taken' | 'gone';

export interface FingerAreaProps extends ViewProps {
  /**
   * A page that scrolls may take the finger until that has gone sideways. An area that `waits` follows only from then on;
   * a `firm` one, where nothing scrolls, never gives it away.
   */
  grip?: 'waits' | 'firm';
  onStart?: (at: Point) => void;
  onMove: (at: Point) => void;
  onRelease?: (at: Point, began: Point) => void;
  /** It was lifted where it came down, and did more than to stop a gliding page. */
  onTap?: (at: Point) => void;
  /** However the touch has ended, after these. */
  onEnd?: (how: TouchEnd) => void;
}

/** Fewer points are no direction yet: no finger comes down quite still. */
const slack = 6;

interface Finger {
  corner: Point;
  began: Point;
  stopsPage: boolean;
  /** It has gone sideways, and stays with the area from then on. */
  isAcross: boolean;
  /** The outer layer has it. */
  isHeld: boolean;
}

const claim = () => true;
/** Keeps the page still: an Android phone asks by this answer, an iPhone's page is told. */
const shutOut = () => {
  holding.held(true);
  return true;
};
const refuse = () => false;

export function FingerArea({ grip, onStart, onMove, onRelease, onTap, onEnd, style, ...rest }: FingerAreaProps) {
  const touch = useRef<Finger>(undefined);
  // Android gives a moving finger's location in whatever view lies under it by then.
  const placeOf = ({ nativeEvent: { pageX, pageY } }: GestureResponderEvent, { corner }: Finger) => ({
    x: pageX - corner.x,
    y: pageY - corner.y,
  });
  const goesAcross = (event: GestureResponderEvent) => {
    const finger = touch.current;
    if (!finger) return false;
    const at = placeOf(event, finger);
    const [across, along] = [Math.abs(at.x - finger.began.x), Math.abs(at.y - finger.began.y)];
    return (finger.isAcross ||= across >= slack && across > along);
  };
  const takeOver = (event: GestureResponderEvent) => {
    if (!goesAcross(event)) return false;
    touch.current!.isHeld = true;
    return true;
  };
  const move = (event: GestureResponderEvent) => {
    const follows = goesAcross(event) || grip !== 'waits';
    if (touch.current && follows) onMove(placeOf(event, touch.current));
  };
  const end = (how: TouchEnd, release?: GestureResponderEvent) => {
    const finger = touch.current;
    if (!finger) return;
    touch.current = undefined;
    holding.held(false);
    if (release) {
      // A number that is being typed counts first.
      keyboard.dismiss();
      const { began, stopsPage } = finger;
      const at = placeOf(release, finger);
      onRelease?.(at, began);
      if (!stopsPage && Math.hypot(at.x - began.x, at.y - began.y) < slack) onTap?.(at);
    }
    onEnd?.(how);
  };
  const taken = () => end('taken');
  // A phone tells nothing of a touch whose view has gone.
  const leave = useEffectEvent(() => end('gone'));
  useLayoutEffect(() => () => leave(), []);

  const follow = {
    onResponderMove: move,
    onResponderRelease: (event: GestureResponderEvent) => end('lifted', event),
  };
  return (
    // Once the finger has gone sideways this layer takes it over from the inner one: only a new holder can shut the page of
    // an Android phone out.
    <View
      {...follow}
      onMoveShouldSetResponder={takeOver}
      onResponderGrant={shutOut}
      onResponderTerminationRequest={refuse}
      onResponderTerminate={taken}
      style={[styles.area, style]}
    >
      <View
        accessible
        role="group"
        // Without it a browser hands a finger at the edge to the button next door.
        tabIndex={-1}
        // oxlint-disable-next-line react/refs -- a handler, called later
        {...holding.props(taken)}
        {...rest}
        {...follow}
        onStartShouldSetResponder={claim}
        onResponderGrant={({ nativeEvent: { pageX, pageY, locationX: x, locationY: y } }) => {
          touch.current = {
            corner: { x: pageX - x, y: pageY - y },
            began: { x, y },
            stopsPage: holding.stopsPage(),
            isAcross: false,
            isHeld: false,
          };
          onStart?.({ x, y });
          return grip === 'firm' && shutOut();
        }}
        onResponderTerminate={() => touch.current?.isHeld || taken()}
        style={[styles.area, grip && styles.grip, holding.style(grip === 'firm')]}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  area: { position: 'absolute', top: 0, left: 0, right: 0, bottom: 0, userSelect: 'none' },
  grip: { cursor: 'pointer' },
});
