/**
 * A transparent layer that tracks one finger, to be placed over a drawing. All positions are relative to the layer's
 * top left corner.
 */
import { useEffectEvent, useLayoutEffect, useRef } from 'react';
import { type GestureResponderEvent, StyleSheet, View, type ViewProps } from 'react-native';

import { dragHandling } from '../platform/input/dragHandling';
import { keyboard } from '../platform/input/keyboard';
import type { Point } from './charts/smoothCurve';

/** Why a touch ended: the finger was lifted, the page took over the touch to scroll, or the area was unmounted. */
export type TouchEndReason = 'lifted' | 'scrolled' | 'unmounted';

export interface TouchAreaProps extends ViewProps {
  /**
   * How the area shares a touch with a page that scrolls. By default, `onMove` runs from the start, but the page can
   * take over the touch until the finger has moved sideways. "afterSidewaysMove" differs in that `onMove` runs only
   * after the finger has moved sideways. With "neverScrolls", the page can't take over the touch.
   */
  dragMode?: 'afterSidewaysMove' | 'neverScrolls';
  onStart?: (position: Point) => void;
  onMove: (position: Point) => void;
  onRelease?: (position: Point, startPosition: Point) => void;
  /**
   * Runs when the finger is lifted where it touched down, unless the touch only stopped a page that was still
   * scrolling.
   */
  onTap?: (position: Point) => void;
  /** Runs after every touch, however it ended, and after the other callbacks. */
  onEnd?: (reason: TouchEndReason) => void;
}

/**
 * The distance from which a movement can be a drag, in points. A finger always moves a little, so a shorter movement
 * has no direction and can still be a tap.
 */
const dragThreshold = 6;

interface ActiveTouch {
  areaOrigin: Point;
  startPosition: Point;
  hasStoppedScroll: boolean;
  /** From the first sideways movement on, the page can't take over the touch. */
  hasMovedSideways: boolean;
  /** The area consists of two nested views. This is true when the outer view handles the touch. */
  isHeldByOuterView: boolean;
}

const acceptTouch = () => true;
/**
 * Keeps the page from scrolling when a view gets the touch. On Android, the returned `true` does this, and on iOS the
 * call of `setDragging`.
 */
const blockScrolling = () => {
  dragHandling.setDragging(true);
  return true;
};
const rejectTakeover = () => false;

export function TouchArea({ dragMode, onStart, onMove, onRelease, onTap, onEnd, style, ...rest }: TouchAreaProps) {
  const touch = useRef<ActiveTouch>(undefined);
  const startTouch = ({ nativeEvent: { pageX, pageY, locationX: x, locationY: y } }: GestureResponderEvent) => {
    touch.current = {
      areaOrigin: { x: pageX - x, y: pageY - y },
      startPosition: { x, y },
      hasStoppedScroll: dragHandling.isStoppingScroll(),
      hasMovedSideways: false,
      isHeldByOuterView: false,
    };
    onStart?.({ x, y });
    // On Android, the page can't scroll if this function returns true.
    return dragMode === 'neverScrolls' ? blockScrolling() : false;
  };
  // `locationX` and `locationY` are right only at the start of a touch: later, Android measures them from the view that
  // is under the moving finger.
  const positionInArea = ({ nativeEvent: { pageX, pageY } }: GestureResponderEvent, { areaOrigin }: ActiveTouch) => ({
    x: pageX - areaOrigin.x,
    y: pageY - areaOrigin.y,
  });
  const detectSidewaysMove = (position: Point, activeTouch: ActiveTouch) => {
    const distanceX = Math.abs(position.x - activeTouch.startPosition.x);
    const distanceY = Math.abs(position.y - activeTouch.startPosition.y);
    if (distanceX >= dragThreshold && distanceX > distanceY) activeTouch.hasMovedSideways = true;
  };
  /** Runs at each move until the outer view has the touch. Returns whether it takes over the touch now. */
  const takeOverIfMovedSideways = (event: GestureResponderEvent) => {
    const activeTouch = touch.current;
    if (!activeTouch) return false;
    detectSidewaysMove(positionInArea(event, activeTouch), activeTouch);
    if (activeTouch.hasMovedSideways) activeTouch.isHeldByOuterView = true;
    return activeTouch.hasMovedSideways;
  };
  const handleMove = (event: GestureResponderEvent) => {
    const activeTouch = touch.current;
    if (!activeTouch) return;
    const position = positionInArea(event, activeTouch);
    detectSidewaysMove(position, activeTouch);
    if (activeTouch.hasMovedSideways || dragMode !== 'afterSidewaysMove') onMove(position);
  };
  const handleRelease = (event: GestureResponderEvent, activeTouch: ActiveTouch) => {
    // Applies the value that the user has typed in a text field, before the callbacks run.
    keyboard.dismiss();
    const { startPosition, hasStoppedScroll } = activeTouch;
    const position = positionInArea(event, activeTouch);
    onRelease?.(position, startPosition);
    const distance = Math.hypot(position.x - startPosition.x, position.y - startPosition.y);
    const isTap = distance < dragThreshold && !hasStoppedScroll;
    if (isTap) onTap?.(position);
  };
  /** `releaseEvent` is the event of a finger that was lifted. */
  const endTouch = (reason: TouchEndReason, releaseEvent?: GestureResponderEvent) => {
    const activeTouch = touch.current;
    if (!activeTouch) return;
    touch.current = undefined;
    dragHandling.setDragging(false);
    if (releaseEvent) handleRelease(releaseEvent, activeTouch);
    onEnd?.(reason);
  };
  const handleScrollTakeover = () => endTouch('scrolled');
  // When the view is unmounted during a touch, phones don't report the end of the touch.
  const handleUnmount = useEffectEvent(() => endTouch('unmounted'));
  useLayoutEffect(() => () => handleUnmount(), []);

  const moveHandlers = {
    onResponderMove: handleMove,
    onResponderRelease: (event: GestureResponderEvent) => endTouch('lifted', event),
  };
  return (
    // After a sideways movement, this outer view takes over the touch from the inner view: on Android, a view can block
    // scrolling only at the moment when it receives the touch.
    <View
      {...moveHandlers}
      onMoveShouldSetResponder={takeOverIfMovedSideways}
      onResponderGrant={blockScrolling}
      onResponderTerminationRequest={rejectTakeover}
      onResponderTerminate={handleScrollTakeover}
      style={[styles.area, style]}
    >
      <View
        accessible
        role="group"
        // Without a tab index, browsers send a touch near the edge to a neighboring button.
        tabIndex={-1}
        // oxlint-disable-next-line react/refs -- a handler, called later
        {...dragHandling.props(handleScrollTakeover)}
        {...rest}
        {...moveHandlers}
        onStartShouldSetResponder={acceptTouch}
        onResponderGrant={startTouch}
        onResponderTerminate={() => {
          if (!touch.current?.isHeldByOuterView) handleScrollTakeover();
        }}
        style={[styles.area, dragMode && styles.draggable, dragHandling.style(dragMode === 'neverScrolls')]}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  area: { position: 'absolute', top: 0, left: 0, right: 0, bottom: 0, userSelect: 'none' },
  draggable: { cursor: 'pointer' },
});
