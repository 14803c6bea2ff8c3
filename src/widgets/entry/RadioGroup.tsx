/** Radio buttons, below each other or in a row that wraps, and one alone. */
import { type ReactNode, useState } from 'react';
import { type StyleProp, StyleSheet, type TextStyle, View, type ViewStyle } from 'react-native';

import { Text } from '../Text';
import { colors, font } from '../theme';
import { Touch } from '../Touch';

interface RadioStyleProps {
  disabled?: boolean;
  /** Of the circle and the text while it is checked. */
  themeColor?: string;
  /** Across the circle. */
  size?: number;
  horizontal?: boolean;
}

export interface RadioProps extends RadioStyleProps {
  label?: ReactNode;
  /** Below the label. */
  description?: ReactNode;
  /** At the right end. */
  rightContent?: ReactNode;
  /** Without it the button keeps its state itself: a tap checks it, and nothing takes that back. */
  checked?: boolean;
  defaultChecked?: boolean;
  /** A tap on a checked one counts too. */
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
  /** The circle, or the dot in it. */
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

/** What a group says of one of its buttons. */
export interface RadioChoice<T> extends Omit<RadioProps, 'checked' | 'defaultChecked' | 'horizontal' | 'onSelect'> {
  value: T;
}

export interface RadioGroupProps<T> extends RadioStyleProps {
  /** What a screen reader calls the group. */
  label: string;
  choices: readonly RadioChoice<T>[];
  /** The owner says which is marked, and null while nobody knows. Without it the group marks what is tapped. */
  value?: T | null;
  /** What it begins with then. */
  defaultValue?: T;
  /** A tap on the marked one counts too. */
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
          // oxlint-disable-next-line react/no-array-index-key -- a label may be a drawing, and choices never move
          key={n}
          {...styleProps}
          {...choice}
          disabled={disabled || choice.disabled}
          checked={choice.value === selectedValue}
          onSelect={() => {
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
  /** Beside a description the circle belongs to the label. */
  atFirstLine: { marginTop: 1 },
  texts: { flexShrink: 1, gap: 2 },
  wideTexts: { flex: 1, gap: 2 },
  label: { fontSize: font.text, lineHeight: 22 },
  smallLabel: { fontSize: font.small },
  description: { fontSize: font.small, lineHeight: 18, color: colors.quiet },
  rightContent: { marginLeft: 6, alignItems: 'flex-end' },
});
