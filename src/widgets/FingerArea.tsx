/** A clear layer over a drawing that follows one finger, and tells where it is from the layer's own corner. */
import { useRef } from 'react';
import { type GestureResponderEvent, StyleSheet, View, type ViewProps } from 'react-native';

import { keyboard } from '../platform/input/keyboard';
import type { Point } from './charts/curve';

export interface FingerAreaProps extends ViewProps {
  onStart: (at: Point) => void;
  onMove: (at: Point) => void;
  onRelease?: (at: Point, began: Point) => void;
  /** After the release, and when a scrolling page has taken the finger over. */
  onEnd: () => void;
}

const claim = () => true;

export function FingerArea({ onStart, onMove, onRelease, onEnd, style, ...rest }: FingerAreaProps) {
  const touch = useRef({ corner: { x: 0, y: 0 }, began: { x: 0, y: 0 } });
  // Android gives a moving finger's location in whatever view lies under it by then.
  const placeOf = ({ nativeEvent: { pageX, pageY } }: GestureResponderEvent) => ({
    x: pageX - touch.current.corner.x,
    y: pageY - touch.current.corner.y,
  });
  return (
    <View
      accessible
      role="group"
      // Without it a browser hands a finger at the edge to the button next door.
      tabIndex={-1}
      {...rest}
      style={[styles.area, style]}
      onStartShouldSetResponder={claim}
      onMoveShouldSetResponder={claim}
      onResponderGrant={({ nativeEvent: { pageX, pageY, locationX: x, locationY: y } }) => {
        touch.current = { corner: { x: pageX - x, y: pageY - y }, began: { x, y } };
        onStart({ x, y });
      }}
      onResponderMove={event => onMove(placeOf(event))}
      onResponderRelease={event => {
        // A number that is being typed counts first.
        keyboard.dismiss();
        onRelease?.(placeOf(event), touch.current.began);
        onEnd();
      }}
      onResponderTerminate={onEnd}
    />
  );
}

const styles = StyleSheet.create({
  area: { position: 'absolute', top: 0, left: 0, right: 0, bottom: 0, userSelect: 'none' },
});
