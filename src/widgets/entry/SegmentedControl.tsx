/** A few choices side by side, of which the owner marks one or none. A tap on the marked one counts too. */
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
  /** What a screen reader calls the group. */
  label: string;
  choices: readonly Choice<T>[];
  selected: T | undefined;
  onChoice: (value: T) => void;
  /** As wide as its texts, for the end of a row; otherwise it fills its line. */
  small?: boolean;
  /** Two in a line, for texts that four in a line would cut. */
  inPairs?: boolean;
  /** Smaller type, for long words that a narrow phone would break. */
  tight?: boolean;
  /** It only shows which is marked. */
  disabled?: boolean;
}

export const SegmentedControl = <T,>({
  label,
  choices,
  selected,
  onChoice,
  small,
  inPairs,
  tight,
  disabled,
}: SegmentedControlProps<T>) => (
  <SegmentGroup label={label} inPairs={inPairs}>
    {choices.map(({ label: text, value, testID }) => (
      <Segment
        key={text}
        {...{ text, small, inPairs, tight, disabled, testID }}
        on={value === selected}
        onPress={() => onChoice(value)}
      />
    ))}
  </SegmentGroup>
);

/** With `Segment`, for choices that are drawn one by one. */
export const SegmentGroup = ({
  label,
  inPairs,
  children,
}: {
  label: string;
  inPairs?: boolean;
  children: ReactNode;
}) => (
  <View role="radiogroup" aria-label={label} style={[styles.group, inPairs && styles.pairs]}>
    {children}
  </View>
);

interface SegmentProps extends Pick<SegmentedControlProps<unknown>, 'small' | 'inPairs' | 'tight' | 'disabled'> {
  text: string;
  on: boolean;
  /** How it looks, where that is not what a screen reader should be told. */
  highlighted?: boolean;
  onPress: () => void;
  testID?: string;
}

export const Segment = ({ text, on, highlighted = on, small, inPairs, tight, ...touchProps }: SegmentProps) => (
  <Touch
    {...touchProps}
    role="radio"
    on={on}
    hitSlop={small ? 6 : undefined}
    style={[
      styles.segment,
      small ? styles.small : styles.wide,
      inPairs && styles.half,
      tight && styles.tight,
      highlighted && styles.highlighted,
    ]}
  >
    <Text numberOfLines={2} style={[styles.text, tight && styles.tightText, highlighted && styles.highlightedText]}>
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
