/** Everything that can be tapped: it answers the finger at once, and a screen reader knows its name. */
import type { ReactNode } from 'react';
import { Pressable, type StyleProp, type ViewStyle } from 'react-native';

import { keyboard, keepKeyboardProps } from '../platform/input/keyboard';
import { HitSlop } from '../platform/input/HitSlop';

export interface TouchProps {
  onPress?: () => void;
  onPressIn?: () => void;
  /** Let go or slid off. After a quick tap it may come after `onPress`. */
  onPressOut?: () => void;
  /** After `delayLongPress`; such a press gives no tap. */
  onLongPress?: () => void;
  delayLongPress?: number;
  /** What a screen reader says; needed where the children hold no text. */
  label?: string;
  role?: 'button' | 'switch' | 'checkbox' | 'radio' | 'tab' | 'link';
  /** For switches, boxes and tabs. */
  on?: boolean;
  /** For what opens and closes something below it. */
  open?: boolean;
  disabled?: boolean;
  /** For what abandons an entry, or belongs to it: the field that is typed in is not left first, which would send it. */
  keepsKeyboard?: boolean;
  testID?: string;
  /** More room for the finger than the eye sees. */
  hitSlop?: number;
  style?: StyleProp<ViewStyle>;
  children?: ReactNode;
}

/**
 * For everything that a tap sets off: a number that is being typed counts first, then the tap. Until the tap counts, the
 * field stays as it is, or the cover over the number's command would rise under the finger.
 */
export const pressPropsAfterTyping = (onPress: (() => void) | undefined) => ({
  ...keepKeyboardProps,
  onPress() {
    keyboard.dismiss();
    onPress?.();
  },
});

export const Touch = ({
  label,
  role = 'button',
  on,
  open,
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
    aria-expanded={open}
    aria-disabled={disabled}
    disabled={disabled}
    hitSlop={hitSlop}
    style={({ pressed }) => [style, { opacity: disabled ? 0.45 : pressed ? 0.6 : 1 }]}
    {...(keepsKeyboard ? { ...keepKeyboardProps, onPress } : pressPropsAfterTyping(onPress))}
    {...rest}
  >
    <HitSlop size={hitSlop} />
    {children}
  </Pressable>
);
