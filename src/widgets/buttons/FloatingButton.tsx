/** A round button that floats above a page and can be dragged out of the way. It stands last in the page's outermost view. */
import { useEffect, useState } from 'react';
import {
  Animated,
  Image,
  PanResponder,
  type PanResponderGestureState,
  Pressable,
  StyleSheet,
  View,
} from 'react-native';

import { nativeDriver } from '../../platform/display/animation';
import { holding } from '../../platform/input/holding';
import { later } from '../../platform/waiting';
import { clamp } from '../../shell/clamp';
import { useColumn } from '../column';
import { Picture, type PictureName } from '../Picture';
import { colors } from '../theme';
import { afterTyping } from '../Touch';

/** From the upper corner at its own edge, which the button keeps when the page becomes wider. */
interface Point {
  x: number;
  y: number;
}
interface Area {
  width: number;
  height: number;
}

type Edge = 'left' | 'right';

/** A web address, a file's, or a picture as a text: each has a colon, and no name has. */
type Address = `${string}:${string}`;

export interface FloatingButtonProps {
  icon?: PictureName | Address;
  /** What a screen reader says. */
  label: string;
  /** Across the circle. */
  size?: number;
  /** From the left edge of the page. Unless told otherwise the button stands at the right one. */
  initialX?: number;
  initialY?: number;
  /** After the tap has been played; never after a drag. */
  onPress?: () => void;
  testID?: string;
}

/** Where a dropped button comes to rest. */
function restingPlace({ x, y }: Point, { width, height }: Area, size: number, edge: Edge): Point {
  const corner = edge === 'right' ? width : 0;
  return { x: clamp(x, 10 - corner, width - corner - size - 10), y: clamp(y, 20, height - size - 20) };
}

/** No finger holds quite still. */
const tremor = 3;

/** The button's movements, outside React. */
function movable(start: Point, size: number, edge: Edge) {
  const [place, scale, opacity] = [new Animated.ValueXY(start), new Animated.Value(1), new Animated.Value(1)];
  let base = start;
  let dragged = false;
  let tapped: (() => void) | undefined;
  let area: Area | undefined;
  const rest = (at: Point) => (base = area ? restingPlace(at, area, size, edge) : at);

  function press() {
    if (dragged) return;
    Animated.sequence(
      [0.9, 1].map(toValue => Animated.timing(scale, { toValue, duration: 100, useNativeDriver: nativeDriver })),
    ).start(({ finished }) => finished && tapped?.());
  }
  function drop(_: unknown, { dx, dy }: PanResponderGestureState) {
    opacity.setValue(1);
    if (!dragged) return;
    const toValue = rest({ x: base.x + dx, y: base.y + dy });
    Animated.spring(place, { toValue, useNativeDriver: nativeDriver }).start();
    // A browser ends a drag with a click.
    later(0, () => (dragged = false));
  }
  // It takes the touch from the start: a quick pointer has left the button by its first move.
  const { panHandlers } = PanResponder.create({
    onStartShouldSetPanResponderCapture: () => true,
    onPanResponderTerminationRequest: () => false,
    onPanResponderGrant: () => opacity.setValue(0.7),
    onPanResponderMove(_, { dx, dy }) {
      dragged ||= Math.hypot(dx, dy) > tremor;
      if (!dragged) return;
      opacity.setValue(1);
      place.setValue({ x: base.x + dx, y: base.y + dy });
    },
    onPanResponderRelease(event, gesture) {
      press();
      drop(event, gesture);
    },
    onPanResponderTerminate: drop,
  });
  /** A button outside the page could never be reached again. A page that is hidden has no size. */
  function within(measured: Area) {
    if (!measured.width || !measured.height) return;
    area = measured;
    place.setValue(rest(base));
  }
  function onTap(listener: typeof tapped) {
    tapped = listener;
    return () => (tapped = undefined);
  }
  return { place, scale, opacity, panHandlers, press, onTap, within };
}

const isAddress = (icon: string): icon is Address => icon.includes(':');

export function FloatingButton({
  icon = 'brand',
  label,
  size = 45,
  initialX,
  initialY,
  onPress,
  testID,
}: FloatingButtonProps) {
  const { height } = useColumn();
  const [edge] = useState<Edge>(initialX === undefined ? 'right' : 'left');
  const [{ place, scale, opacity, panHandlers, press, within, onTap }] = useState(() =>
    movable({ x: initialX ?? -size - 20, y: initialY ?? height / 2 - 150 }, size, edge),
  );
  const inside = 0.6 * size;
  useEffect(() => onTap(afterTyping(onPress).onPress), [onTap, onPress]);
  return (
    <View style={styles.area} onLayout={({ nativeEvent }) => within(nativeEvent.layout)}>
      <Animated.View
        {...panHandlers}
        style={[
          styles.button,
          holding.style(true),
          styles[edge],
          { width: size, height: size, transform: [...place.getTranslateTransform(), { scale }] },
        ]}
      >
        {/* For screen readers and keys. */}
        <Pressable role="button" aria-label={label} onPress={press} testID={testID} style={styles.face}>
          <Animated.View style={{ opacity }}>
            {isAddress(icon) ? (
              <Image source={{ uri: icon }} resizeMode="contain" style={{ width: inside, height: inside }} />
            ) : (
              <Picture name={icon} size={inside} color={colors.card} />
            )}
          </Animated.View>
        </Pressable>
      </Animated.View>
    </View>
  );
}

const styles = StyleSheet.create({
  area: {
    position: 'absolute',
    top: 0,
    right: 0,
    bottom: 0,
    left: 0,
    overflow: 'hidden',
    pointerEvents: 'box-none',
    userSelect: 'none',
  },
  left: { left: 0 },
  right: { left: '100%' },
  button: {
    borderRadius: 999,
    backgroundColor: colors.accent,
    boxShadow: '0 4px 12px rgba(31,35,41,0.22)',
  },
  face: { flex: 1, alignItems: 'center', justifyContent: 'center' },
});
