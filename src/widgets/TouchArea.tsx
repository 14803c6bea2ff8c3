/** A clear layer over a drawing that follows one finger, and tells where it is from the layer's own corner. */
import { useEffectEvent, useLayoutEffect, useRef } from 'react';
import { type GestureResponderEvent, StyleSheet, View, type ViewProps } from 'react-native';

import { dragHandling } from '../platform/input/dragHandling';
import { keyboard } from '../platform/input/keyboard';
import type { Point } from './charts/smoothCurve';

/** Lifted, taken by a page that scrolls, or left behind by an area that has gone. */
export type TouchEndReason = 'lifted' | 'taken' | 'gone';

export interface TouchAreaProps extends ViewProps {
  /**
   * A page that scrolls may take the finger until that has gone sideways. An area that `waits` follows only from then on;
   * a `firm` one, where nothing scrolls, never gives it away.
   */
  dragMode?: 'waits' | 'firm';
  onStart?: (position: Point) => void;
  onMove: (position: Point) => void;
  onRelease?: (position: Point, startPosition: Point) => void;
  /** It was lifted where it came down, and did more than to stop a gliding page. */
  onTap?: (position: Point) => void;
  /** However the touch has ended, after these. */
  onEnd?: (reason: TouchEndReason) => void;
}

/** Fewer points are no direction yet: no finger comes down quite still. */
const dragThreshold = 6;

interface ActiveTouch {
  areaOrigin: Point;
  startPosition: Point;
  hasStoppedScroll: boolean;
  /** It has gone sideways, and stays with the area from then on. */
  isHorizontal: boolean;
  /** The outer layer has it. */
  isHeldByOuterView: boolean;
}

const acceptTouch = () => true;
/** Keeps the page still: an Android phone asks by this answer, an iPhone's page is told. */
const blockScrolling = () => {
  dragHandling.setDragging(true);
  return true;
};
const refuseToYield = () => false;

export function TouchArea({ dragMode, onStart, onMove, onRelease, onTap, onEnd, style, ...rest }: TouchAreaProps) {
  const touch = useRef<ActiveTouch>(undefined);
  // Android gives a moving finger's location in whatever view lies under it by then.
  const positionInArea = ({ nativeEvent: { pageX, pageY } }: GestureResponderEvent, { areaOrigin }: ActiveTouch) => ({
    x: pageX - areaOrigin.x,
    y: pageY - areaOrigin.y,
  });
  const isHorizontalDrag = (event: GestureResponderEvent) => {
    const activeTouch = touch.current;
    if (!activeTouch) return false;
    const position = positionInArea(event, activeTouch);
    const [distanceX, distanceY] = [
      Math.abs(position.x - activeTouch.startPosition.x),
      Math.abs(position.y - activeTouch.startPosition.y),
    ];
    return (activeTouch.isHorizontal ||= distanceX >= dragThreshold && distanceX > distanceY);
  };
  const claimHorizontalDrag = (event: GestureResponderEvent) => {
    if (!isHorizontalDrag(event)) return false;
    touch.current!.isHeldByOuterView = true;
    return true;
  };
  const handleMove = (event: GestureResponderEvent) => {
    const isFollowing = isHorizontalDrag(event) || dragMode !== 'waits';
    if (touch.current && isFollowing) onMove(positionInArea(event, touch.current));
  };
  const endTouch = (reason: TouchEndReason, releaseEvent?: GestureResponderEvent) => {
    const activeTouch = touch.current;
    if (!activeTouch) return;
    touch.current = undefined;
    dragHandling.setDragging(false);
    if (releaseEvent) {
      // A number that is being typed counts first.
      keyboard.dismiss();
      const { startPosition, hasStoppedScroll } = activeTouch;
      const position = positionInArea(releaseEvent, activeTouch);
      onRelease?.(position, startPosition);
      if (!hasStoppedScroll && Math.hypot(position.x - startPosition.x, position.y - startPosition.y) < dragThreshold)
        onTap?.(position);
    }
    onEnd?.(reason);
  };
  const handleScrollTakeover = () => endTouch('taken');
  // A phone tells nothing of a touch whose view has gone.
  const handleUnmount = useEffectEvent(() => endTouch('gone'));
  useLayoutEffect(() => () => handleUnmount(), []);

  const moveHandlers = {
    onResponderMove: handleMove,
    onResponderRelease: (event: GestureResponderEvent) => endTouch('lifted', event),
  };
  return (
    // Once the finger has gone sideways this layer takes it over from the inner one: only a new holder can shut the page of
    // an Android phone out.
    <View
      {...moveHandlers}
      onMoveShouldSetResponder={claimHorizontalDrag}
      onResponderGrant={blockScrolling}
      onResponderTerminationRequest={refuseToYield}
      onResponderTerminate={handleScrollTakeover}
      style={[styles.area, style]}
    >
      <View
        accessible
        role="group"
        // Without it a browser hands a finger at the edge to the button next door.
        tabIndex={-1}
        // oxlint-disable-next-line react/refs -- a handler, called later
        {...dragHandling.props(handleScrollTakeover)}
        {...rest}
        {...moveHandlers}
        onStartShouldSetResponder={acceptTouch}
        onResponderGrant={({ nativeEvent: { pageX, pageY, locationX: x, locationY: y } }) => {
          touch.current = {
            areaOrigin: { x: pageX - x, y: pageY - y },
            startPosition: { x, y },
            hasStoppedScroll: dragHandling.isStoppingScroll(),
            isHorizontal: false,
            isHeldByOuterView: false,
          };
          onStart?.({ x, y });
          return dragMode === 'firm' && blockScrolling();
        }}
        onResponderTerminate={() => touch.current?.isHeldByOuterView || handleScrollTakeover()}
        style={[styles.area, dragMode && styles.draggable, dragHandling.style(dragMode === 'firm')]}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  area: { position: 'absolute', top: 0, left: 0, right: 0, bottom: 0, userSelect: 'none' },
  draggable: { cursor: 'pointer' },
});
