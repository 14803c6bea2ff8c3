/** A group of radio buttons, in a column or in rows, and a single radio button. */
import { type ReactNode, useState } from 'react';
import { type StyleProp, StyleSheet, type TextStyle, View, type ViewStyle } from 'react-native';

import { Text } from '../Text';
import { colors, font } from '../theme';
import { Touch } from '../Touch';

interface RadioStyleProps {
  disabled?: boolean;
  /** The color of the circle and the text while the button is checked. */
  themeColor?: string;
  /** The diameter of the circle, in points. */
  size?: number;
  horizontal?: boolean;
}

export interface RadioProps extends RadioStyleProps {
  label?: ReactNode;
  /** Shown below the label. */
  description?: ReactNode;
  /** Shown at the right end. */
  rightContent?: ReactNode;
  /** Without it, the button keeps its own state: a tap checks it, and it can't be unchecked. */
  checked?: boolean;
  defaultChecked?: boolean;
  /** Also runs on a tap on a button that is already checked. */
  onSelect?: () => void;
  style?: StyleProp<ViewStyle>;
  labelStyle?: StyleProp<TextStyle>;
}

export function Radio({
  label,
  description,
  rightContent,
  checked,
  defaultChecked = false,
  disabled,
  themeColor,
  size,
  horizontal,
  onSelect,
  style,
  labelStyle,
}: RadioProps) {
  const [uncontrolledChecked, setUncontrolledChecked] = useState(defaultChecked);
  const isChecked = checked ?? uncontrolledChecked;
  const select = () => {
    setUncontrolledChecked(true);
    onSelect?.();
  };
  /** Returns the style of the circle for a `scale` of 1, and of the dot inside for a smaller one. */
  const circleStyle = (scale: number) => {
    const diameter = Math.round((size || 20) * scale);
    return { width: diameter, height: diameter, borderRadius: diameter / 2 };
  };
  const checkedColor = themeColor || colors.accent;
  const hasDescriptionBelow = !horizontal && Boolean(description);
  return (
    <Touch
      role="radio"
      label={typeof label === 'string' ? label : undefined}
      on={isChecked}
      disabled={disabled}
      onPress={select}
      hitSlop={horizontal ? 4 : undefined}
      style={[
        styles.radio,
        horizontal ? styles.inRow : styles.inColumn,
        hasDescriptionBelow && styles.withDescription,
        style,
      ]}
    >
      <View
        style={[
          styles.circle,
          circleStyle(1),
          isChecked && { borderColor: checkedColor },
          hasDescriptionBelow && styles.atFirstLine,
        ]}
      >
        {isChecked ? <View style={[circleStyle(0.5), { backgroundColor: checkedColor }]} /> : null}
      </View>
      <View style={!horizontal && rightContent ? styles.wideTexts : styles.texts}>
        {label ? (
          <Text
            style={[
              horizontal ? styles.smallLabel : styles.label,
              isChecked && { color: themeColor || colors.accentDeep },
              labelStyle,
            ]}
          >
            {label}
          </Text>
        ) : null}
        {description ? <Text style={styles.description}>{description}</Text> : null}
      </View>
      {rightContent ? <View style={styles.rightContent}>{rightContent}</View> : null}
    </Touch>
  );
}

/** One button of a group. */
export interface RadioChoice<T> extends Omit<RadioProps, 'checked' | 'defaultChecked' | 'horizontal' | 'onSelect'> {
  value: T;
}

export interface RadioGroupProps<T> extends RadioStyleProps {
  /** The name of the group for screen readers. */
  label: string;
  choices: readonly RadioChoice<T>[];
  /** The value of the checked button, or `null` while it is unknown. Without it, the group keeps its own state. */
  value?: T | null;
  /** The initially checked value if the group keeps its own state. */
  defaultValue?: T;
  /** Also runs on a tap on the checked button. */
  onChange?: (value: T) => void;
  style?: StyleProp<ViewStyle>;
}

export function RadioGroup<T>({
  label,
  choices,
  value,
  defaultValue,
  onChange,
  disabled,
  style,
  ...styleProps
}: RadioGroupProps<T>) {
  const [uncontrolledValue, setUncontrolledValue] = useState(defaultValue);
  const selectedValue = value === undefined ? uncontrolledValue : value;
  return (
    <View role="radiogroup" aria-label={label} style={[styleProps.horizontal ? styles.row : styles.column, style]}>
      {choices.map((choice, n) => (
        <Radio
          // oxlint-disable-next-line react/no-array-index-key -- a label may be an element, and the order never changes
          key={n}
          {...styleProps}
          {...choice}
          disabled={disabled || choice.disabled}
          checked={choice.value === selectedValue}
          onSelect={() => {
            // Not `setUncontrolledValue(choice.value)`: React would call a value that is a function.
            setUncontrolledValue(() => choice.value);
            onChange?.(choice.value);
          }}
        />
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 10 },
  column: { gap: 4 },
  radio: { flexDirection: 'row', alignItems: 'center' },
  inRow: { height: 40, gap: 4 },
  inColumn: { minHeight: 44, gap: 8 },
  withDescription: { alignItems: 'flex-start', paddingVertical: 8 },
  circle: { borderWidth: 1.5, borderColor: colors.faint, alignItems: 'center', justifyContent: 'center' },
  /** Aligns the circle with the label if there is a description below the label. */
  atFirstLine: { marginTop: 1 },
  texts: { flexShrink: 1, gap: 2 },
  wideTexts: { flex: 1, gap: 2 },
  label: { fontSize: font.text, lineHeight: 22 },
  smallLabel: { fontSize: font.small },
  description: { fontSize: font.small, lineHeight: 18, color: colors.quiet },
  rightContent: { marginLeft: 6, alignItems: 'flex-end' },
});
