/** A round button that floats above a page and can be dragged out of the way. It stands last in the page's outermost view. */
import { useEffect, useState } from 'react';
import { Animated, Dimensions, PanResponder, Pressable, StyleSheet, View } from 'react-native';

import { nativeDriver } from '../platform/animation';
import { Picture, type PictureName } from './Picture';
import { colors } from './theme';

interface Point {
  x: number;
  y: number;
}
interface Area {
  width: number;
  height: number;
}

export interface FloatingButtonProps {
  icon?: PictureName;
  /** What a screen reader says. */
  label: string;
  size?: number;
  initialX?: number;
  initialY?: number;
  /** After the tap has been played; never after a drag. */
  onPress?: () => void;
  testID?: string;
}

/** Where a dropped button comes to rest. */
export const restingPlace = ({ x, y }: Point, size: number, { width, height }: Area): Point => ({
  x: Math.max(10, Math.min(x, width - size - 10)),
  y: Math.max(20, Math.min(y, height - size - 20)),
});

/** No finger holds quite still. */
const tremor = 3;

function movable(start: Point, size: number) {
  const place = new Animated.ValueXY(start);
  let base = start;
  // The page is lower than the window by its header: a button dropped below it could never be reached again.
  let area: Area = Dimensions.get('window');
  const drop = (_: unknown, { dx, dy }: { dx: number; dy: number }) => {
    base = restingPlace({ x: base.x + dx, y: base.y + dy }, size, area);
    Animated.spring(place, { toValue: base, useNativeDriver: nativeDriver }).start();
  };
  const { panHandlers } = PanResponder.create({
    onMoveShouldSetPanResponderCapture: (_, { dx, dy }) => Math.hypot(dx, dy) > tremor,
    onPanResponderTerminationRequest: () => false,
    onPanResponderMove: (_, { dx, dy }) => place.setValue({ x: base.x + dx, y: base.y + dy }),
    onPanResponderRelease: drop,
    onPanResponderTerminate: drop,
  });
  return { place, panHandlers, scale: new Animated.Value(1), within: (measured: Area) => void (area = measured) };
}

export function FloatingButton({ icon = 'brand', label, size = 45, onPress, testID, ...start }: FloatingButtonProps) {
  const [{ place, panHandlers, scale, within }] = useState(() => {
    const { width, height } = Dimensions.get('window');
    return movable({ x: start.initialX ?? width - 65, y: start.initialY ?? height / 2 - 150 }, size);
  });
  useEffect(() => () => scale.stopAnimation(), [scale]);
  const press = () =>
    Animated.sequence(
      [0.9, 1].map(toValue => Animated.timing(scale, { toValue, duration: 100, useNativeDriver: nativeDriver })),
    ).start(({ finished }) => finished && onPress?.());
  return (
    <View style={styles.area} onLayout={({ nativeEvent }) => within(nativeEvent.layout)}>
      <Animated.View
        {...panHandlers}
        style={[styles.button, { width: size, height: size, transform: [...place.getTranslateTransform(), { scale }] }]}
      >
        <Pressable
          role="button"
          aria-label={label}
          onPress={press}
          testID={testID}
          style={({ pressed }) => [styles.face, pressed && styles.pressed]}
        >
          <Picture name={icon} size={0.6 * size} color={colors.card} />
        </Pressable>
      </Animated.View>
    </View>
  );
}

const styles = StyleSheet.create({
  area: { position: 'absolute', top: 0, right: 0, bottom: 0, left: 0, overflow: 'hidden', pointerEvents: 'box-none' },
  button: { borderRadius: 999, backgroundColor: colors.accent, boxShadow: '0 4px 12px rgba(31,35,41,0.22)' },
  face: { flex: 1, alignItems: 'center', justifyContent: 'center' },
  pressed: { opacity: 0.7 },
});
