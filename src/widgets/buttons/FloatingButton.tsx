/**
 * A round button that floats above a page and can be dragged out of the way. Place it as the last child of the page's
 * outermost view.
 */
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

import { supportsNativeDriver } from '../../platform/display/supportsNativeDriver';
import { dragHandling } from '../../platform/input/dragHandling';
import { runAfter } from '../../platform/timers';
import { clamp } from '../../shell/clamp';
import { usePageSize } from '../usePageSize';
import { Icon, type IconName } from '../Icon';
import { colors } from '../theme';
import { dismissKeyboardBeforePress } from '../Touch';

/**
 * A position relative to the upper left or the upper right corner of the page, depending on the button's `Edge`. So the
 * button stays at its edge when the page becomes wider.
 */
interface Point {
  x: number;
  y: number;
}
interface Area {
  width: number;
  height: number;
}

type Edge = 'left' | 'right';

/** The URI of an image: it contains a colon, unlike the name of an icon. */
type ImageUri = `${string}:${string}`;

export interface FloatingButtonProps {
  icon?: IconName | ImageUri;
  /** Read by screen readers. */
  label: string;
  /** The diameter, in points. */
  size?: number;
  /** The distance from the left edge of the page, in points. Without it, the button starts at the right edge. */
  initialX?: number;
  initialY?: number;
  /** Runs after the animation of the tap. A drag is not a tap. */
  onPress?: () => void;
  testID?: string;
}

/** Returns the nearest position inside the page, at some distance from its edges. */
function clampToArea({ x, y }: Point, { width, height }: Area, size: number, edge: Edge): Point {
  // `x` is measured from the corner at this edge, so it is negative at the right one.
  const cornerX = edge === 'right' ? width : 0;
  return { x: clamp(x, 10 - cornerX, width - cornerX - size - 10), y: clamp(y, 20, height - size - 20) };
}

/**
 * The longest movement that is still a tap, in points. A finger rolls a little while it taps. Android has the same
 * limit.
 */
const dragThreshold = 8;

/** Handles the position and the animations of the button, without rendering it again for each movement. */
function createDraggable(startPosition: Point, size: number, edge: Edge) {
  const position = new Animated.ValueXY(startPosition);
  const scale = new Animated.Value(1);
  const opacity = new Animated.Value(1);
  let restPosition = startPosition;
  let isDragged = false;
  let tapListener: (() => void) | undefined;
  let area: Area | undefined;

  function setRestPosition(newPosition: Point) {
    restPosition = area ? clampToArea(newPosition, area, size, edge) : newPosition;
  }
  function handleTap() {
    if (isDragged) return;
    const scaleTo = (toValue: number) =>
      Animated.timing(scale, { toValue, duration: 100, useNativeDriver: supportsNativeDriver });
    Animated.sequence([scaleTo(0.9), scaleTo(1)]).start(({ finished }) => {
      if (finished) tapListener?.();
    });
  }
  function endDrag(_: unknown, { dx, dy }: PanResponderGestureState) {
    opacity.setValue(1);
    if (!isDragged) return;
    setRestPosition({ x: restPosition.x + dx, y: restPosition.y + dy });
    Animated.spring(position, { toValue: restPosition, useNativeDriver: supportsNativeDriver }).start();
    // Browsers send a click at the end of a drag. Reset `isDragged` only after that click, so that it doesn't count as
    // a tap.
    runAfter(0, () => (isDragged = false));
  }
  // The button takes over the touch from the start, because a fast pointer may have left the button before its first
  // move event.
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
      handleTap();
      endDrag(event, gesture);
    },
    onPanResponderTerminate: endDrag,
  });
  /**
   * Moves the button back into the page when the page has a new size. A hidden page reports no size, which is ignored.
   */
  function setArea(newArea: Area) {
    if (!newArea.width || !newArea.height) return;
    area = newArea;
    setRestPosition(restPosition);
    position.setValue(restPosition);
  }
  /** Returns a function that removes the listener. */
  function setTapListener(listener: typeof tapListener) {
    tapListener = listener;
    return () => (tapListener = undefined);
  }
  return { position, scale, opacity, panHandlers, handleTap, setTapListener, setArea };
}

const isImageUri = (icon: string): icon is ImageUri => icon.includes(':');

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
  const [{ position, scale, opacity, panHandlers, handleTap, setArea, setTapListener }] = useState(() =>
    createDraggable({ x: initialX ?? -size - 20, y: initialY ?? height / 2 - 150 }, size, edge),
  );
  const contentSize = 0.6 * size;
  useEffect(() => setTapListener(dismissKeyboardBeforePress(onPress).onPress), [setTapListener, onPress]);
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
        {/* For screen readers and keyboards, which don't use the pan handlers above. */}
        <Pressable role="button" aria-label={label} onPress={handleTap} testID={testID} style={styles.content}>
          <Animated.View style={{ opacity }}>
            {isImageUri(icon) ? (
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
