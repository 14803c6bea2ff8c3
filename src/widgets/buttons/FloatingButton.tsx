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

import { nativeDriver } from '../../platform/display/nativeDriver';
import { dragHandling } from '../../platform/input/dragHandling';
import { runAfter } from '../../platform/timers';
import { clamp } from '../../shell/clamp';
import { usePageSize } from '../usePageSize';
import { Icon, type IconName } from '../Icon';
import { colors } from '../theme';
import { pressPropsAfterTyping } from '../Touch';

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
  icon?: IconName | Address;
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
function clampToArea({ x, y }: Point, { width, height }: Area, size: number, edge: Edge): Point {
  const cornerX = edge === 'right' ? width : 0;
  return { x: clamp(x, 10 - cornerX, width - cornerX - size - 10), y: clamp(y, 20, height - size - 20) };
}

/** No finger holds quite still. */
const dragThreshold = 3;

/** The button's movements, outside React. */
function createDraggable(startPosition: Point, size: number, edge: Edge) {
  const [position, scale, opacity] = [
    new Animated.ValueXY(startPosition),
    new Animated.Value(1),
    new Animated.Value(1),
  ];
  let restPosition = startPosition;
  let isDragged = false;
  let tapListener: (() => void) | undefined;
  let area: Area | undefined;
  const setRestPosition = (newPosition: Point) =>
    (restPosition = area ? clampToArea(newPosition, area, size, edge) : newPosition);

  function playTap() {
    if (isDragged) return;
    Animated.sequence(
      [0.9, 1].map(toValue => Animated.timing(scale, { toValue, duration: 100, useNativeDriver: nativeDriver })),
    ).start(({ finished }) => finished && tapListener?.());
  }
  function endDrag(_: unknown, { dx, dy }: PanResponderGestureState) {
    opacity.setValue(1);
    if (!isDragged) return;
    const toValue = setRestPosition({ x: restPosition.x + dx, y: restPosition.y + dy });
    Animated.spring(position, { toValue, useNativeDriver: nativeDriver }).start();
    // A browser ends a drag with a click.
    runAfter(0, () => (isDragged = false));
  }
  // It takes the touch from the start: a quick pointer has left the button by its first move.
  const { panHandlers } = PanResponder.create({
    onStartShouldSetPanResponderCapture: () => true,
    onPanResponderTerminationRequest: () => false,
    onPanResponderGrant: () => opacity.setValue(0.7),
    onPanResponderMove(_, { dx, dy }) {
      isDragged ||= Math.hypot(dx, dy) > dragThreshold;
      if (!isDragged) return;
      opacity.setValue(1);
      position.setValue({ x: restPosition.x + dx, y: restPosition.y + dy });
    },
    onPanResponderRelease(event, gesture) {
      playTap();
      endDrag(event, gesture);
    },
    onPanResponderTerminate: endDrag,
  });
  /** A button outside the page could never be reached again. A page that is hidden has no size. */
  function setArea(newArea: Area) {
    if (!newArea.width || !newArea.height) return;
    area = newArea;
    position.setValue(setRestPosition(restPosition));
  }
  function onTap(listener: typeof tapListener) {
    tapListener = listener;
    return () => (tapListener = undefined);
  }
  return { position, scale, opacity, panHandlers, playTap, onTap, setArea };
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
  const { height } = usePageSize();
  const [edge] = useState<Edge>(initialX === undefined ? 'right' : 'left');
  const [{ position, scale, opacity, panHandlers, playTap, setArea, onTap }] = useState(() =>
    createDraggable({ x: initialX ?? -size - 20, y: initialY ?? height / 2 - 150 }, size, edge),
  );
  const contentSize = 0.6 * size;
  useEffect(() => onTap(pressPropsAfterTyping(onPress).onPress), [onTap, onPress]);
  return (
    <View style={styles.area} onLayout={({ nativeEvent }) => setArea(nativeEvent.layout)}>
      <Animated.View
        {...panHandlers}
        style={[
          styles.button,
          dragHandling.style(true),
          styles[edge],
          { width: size, height: size, transform: [...position.getTranslateTransform(), { scale }] },
        ]}
      >
        {/* For screen readers and keys. */}
        <Pressable role="button" aria-label={label} onPress={playTap} testID={testID} style={styles.content}>
          <Animated.View style={{ opacity }}>
            {isAddress(icon) ? (
              <Image source={{ uri: icon }} resizeMode="contain" style={{ width: contentSize, height: contentSize }} />
            ) : (
              <Icon name={icon} size={contentSize} color={colors.card} />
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
  content: { flex: 1, alignItems: 'center', justifyContent: 'center' },
});
