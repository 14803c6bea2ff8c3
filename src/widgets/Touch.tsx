/** The base of the app's buttons: an area that dims while it is pressed, with a role and a label for screen readers. */
import type { ReactNode } from 'react';
import { Pressable, type StyleProp, type ViewStyle } from 'react-native';

import { keyboard, keepKeyboardProps } from '../platform/input/keyboard';
import { HitSlop } from '../platform/input/HitSlop';

export interface TouchProps {
  onPress?: () => void;
  onPressIn?: () => void;
  /** Runs when the finger is lifted or leaves the area. After a quick tap, this may be later than `onPress`. */
  onPressOut?: () => void;
  /** Runs when the press has lasted `delayLongPress` ms. `onPress` doesn't run after a long press. */
  onLongPress?: () => void;
  delayLongPress?: number;
  /** Read by screen readers. Required if the children contain no text. */
  label?: string;
  role?: 'button' | 'switch' | 'checkbox' | 'radio' | 'tab' | 'link';
  /** Whether the switch, checkbox or radio button is checked, or the tab is selected. */
  on?: boolean;
  /** For a button that shows and hides a part of the screen: whether that part is visible. */
  expanded?: boolean;
  disabled?: boolean;
  /**
   * Leaves the focus in the text field that the user is typing in. By default, a tap first ends the typing, and many
   * fields then send their value. Set this for buttons that cancel the entry or belong to the field.
   */
  keepsKeyboard?: boolean;
  testID?: string;
  /** How far outside the area a tap still counts, in points. */
  hitSlop?: number;
  style?: StyleProp<ViewStyle>;
  children?: ReactNode;
}

/**
 * Returns props for a button: a tap first ends the typing in a text field, so that the typed value is applied, and then
 * runs `onPress`. The typing ends when the finger is lifted, not when it touches down. Otherwise, the overlay that
 * blocks the screen while the value is sent could appear under the finger and block the tap.
 */
export const dismissKeyboardBeforePress = (onPress: (() => void) | undefined) => ({
  ...keepKeyboardProps,
  onPress() {
    keyboard.dismiss();
    onPress?.();
  },
});

function getOpacity(isDisabled: boolean | undefined, isPressed: boolean): number {
  if (isDisabled) return 0.45;
  return isPressed ? 0.6 : 1;
}

export const Touch = ({
  label,
  role = 'button',
  on,
  expanded,
  hitSlop,
  style,
  disabled,
  keepsKeyboard,
  onPress,
  children,
  ...rest
}: TouchProps) => (
  <Pressable
    role={role}
    aria-label={label}
    aria-checked={role === 'tab' ? undefined : on}
    aria-selected={role === 'tab' ? on : undefined}
    aria-expanded={expanded}
    aria-disabled={disabled}
    disabled={disabled}
    hitSlop={hitSlop}
    style={({ pressed }) => [style, { opacity: getOpacity(disabled, pressed) }]}
    {...(keepsKeyboard ? { ...keepKeyboardProps, onPress } : dismissKeyboardBeforePress(onPress))}
    {...rest}
  >
    <HitSlop size={hitSlop} />
    {children}
  </Pressable>
);
