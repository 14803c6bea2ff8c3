/** A few choices side by side, of which one can be selected. `onChoice` also runs on a tap on the selected choice. */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { Text } from '../Text';
import { colors, font, radius } from '../theme';
import { Touch } from '../Touch';

export interface Choice<T> {
  label: string;
  value: T;
  testID?: string;
}

export interface SegmentedControlProps<T> {
  /** The name of the group for screen readers. */
  label: string;
  choices: readonly Choice<T>[];
  selected: T | undefined;
  onChoice: (value: T) => void;
  /** Makes the control only as wide as its texts, for the end of a row. By default, it uses the whole width. */
  small?: boolean;
  /** Places two choices in each row, for texts that are too long for four in a row. */
  twoPerRow?: boolean;
  /** Uses a smaller font, for long words that would be broken on a narrow phone. */
  smallText?: boolean;
  /** Shows the selected choice, but ignores taps. */
  disabled?: boolean;
}

export const SegmentedControl = <T,>({
  label,
  choices,
  selected,
  onChoice,
  small,
  twoPerRow,
  smallText,
  disabled,
}: SegmentedControlProps<T>) => (
  <SegmentGroup label={label} twoPerRow={twoPerRow}>
    {choices.map(({ label: text, value, testID }) => (
      <Segment
        key={text}
        {...{ text, small, twoPerRow, smallText, disabled, testID }}
        on={value === selected}
        onPress={() => onChoice(value)}
      />
    ))}
  </SegmentGroup>
);

/** The frame around several `Segment`s. Use both where `SegmentedControl` is not flexible enough. */
export const SegmentGroup = ({
  label,
  twoPerRow,
  children,
}: {
  label: string;
  twoPerRow?: boolean;
  children: ReactNode;
}) => (
  <View role="radiogroup" aria-label={label} style={[styles.group, twoPerRow && styles.pairs]}>
    {children}
  </View>
);

interface SegmentProps extends Pick<SegmentedControlProps<unknown>, 'small' | 'twoPerRow' | 'smallText' | 'disabled'> {
  text: string;
  on: boolean;
  /** Whether the segment looks selected. By default the same as `on`, which is what screen readers announce. */
  highlighted?: boolean;
  onPress: () => void;
  testID?: string;
}

export const Segment = ({ text, on, highlighted = on, small, twoPerRow, smallText, ...touchProps }: SegmentProps) => (
  <Touch
    {...touchProps}
    role="radio"
    on={on}
    hitSlop={small ? 6 : undefined}
    style={[
      styles.segment,
      small ? styles.small : styles.wide,
      twoPerRow && styles.half,
      smallText && styles.tight,
      highlighted && styles.highlighted,
    ]}
  >
    <Text numberOfLines={2} style={[styles.text, smallText && styles.tightText, highlighted && styles.highlightedText]}>
      {text}
    </Text>
  </Touch>
);

const styles = StyleSheet.create({
  group: { flexDirection: 'row', gap: 4, padding: 4, borderRadius: radius.field, backgroundColor: colors.page },
  segment: { alignItems: 'center', justifyContent: 'center', borderRadius: 9 },
  wide: { flex: 1, minHeight: 44, paddingHorizontal: 4 },
  pairs: { flexWrap: 'wrap' },
  half: { minWidth: '40%' },
  small: { minWidth: 44, height: 32, paddingHorizontal: 12 },
  highlighted: { backgroundColor: colors.card, boxShadow: '0 1px 4px rgba(31,35,41,0.16)' },
  text: { fontSize: font.text, color: colors.quiet, textAlign: 'center' },
  tight: { paddingHorizontal: 0 },
  tightText: { fontSize: font.small },
  highlightedText: { color: colors.text, fontWeight: '600' },
});
