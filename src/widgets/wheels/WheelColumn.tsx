/** A wheel to select a whole number. The user scrolls it, or taps on a visible number. */
import { memo, useCallback, useRef } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

import { stepProps } from '../../platform/input/stepProps';
import { twoDigits } from '../../shell/dates';
import { Text } from '../Text';
import { colors, font } from '../theme';
import { snapRowStyle, SnapRows, type SnapRowsHandle } from './SnapRows';

export interface WheelColumnProps {
  /** The name of the wheel for screen readers. */
  label: string;
  first?: number;
  last: number;
  /** The selected number. The wheel scrolls to it only when it opens and when the range of numbers changes. */
  value: number;
  /** Runs whenever the user scrolls, even if the number in the middle row stays the same. */
  onChange: (value: number) => void;
  /** The number of visible rows. */
  rows?: 3 | 5;
  rowHeight?: number;
  style?: StyleProp<ViewStyle>;
  testID?: string;
}

export function WheelColumn(props: WheelColumnProps) {
  const { label, first = 0, last, value, onChange, rows = 3, rowHeight = 40, style, testID } = props;
  /** The number of rows above and below the selected one. At both ends of the wheel, they are empty. */
  const rowsEachSide = (rows - 1) / 2;
  const rowCount = last - first + 1 + 2 * rowsEachSide;
  /** One number for each row. Those of the empty rows are out of range. */
  const numbers = Array.from({ length: rowCount }, (_, row) => first - rowsEachSide + row);
  const isInRange = (number: number) => number >= first && number <= last;
  const snapRows = useRef<SnapRowsHandle>(null);
  const scrollToNumber = useCallback((number: number) => snapRows.current?.scrollToRow(number - first), [first]);

  return (
    <View
      aria-label={label}
      aria-valuemin={first}
      aria-valuemax={last}
      aria-valuenow={value}
      aria-valuetext={twoDigits(value)}
      // oxlint-disable-next-line react/refs -- a handler, called later
      {...stepProps(steps => scrollToNumber(value + steps))}
      style={[styles.column, style]}
      testID={testID}
    >
      <View style={[styles.selectionBand, { top: rowsEachSide * rowHeight, height: rowHeight }]} />
      <SnapRows
        {...{ rows, rowHeight, rowCount }}
        ref={snapRows}
        topRow={value - first}
        onTopRowChange={topRow => onChange(first + topRow)}
      >
        {numbers.map(number => (
          <WheelItem
            key={number}
            number={isInRange(number) ? number : undefined}
            distance={Math.min(2, Math.abs(number - value))}
            height={rowHeight}
            onPress={scrollToNumber}
          />
        ))}
      </SnapRows>
    </View>
  );
}

interface WheelItemProps {
  /** `undefined` for an empty row. */
  number?: number;
  /** 0 for the selected row, 1 for its neighbors, and 2 for all others. */
  distance: number;
  height: number;
  onPress: (number: number) => void;
}

/** Memoized, so that scrolling redraws only the few rows around the middle. */
const WheelItem = memo((props: WheelItemProps) => {
  const { number, distance, height, onPress } = props;
  const textStyle = [styles.selected, styles.near, styles.far][distance];
  return (
    <Text
      suppressHighlighting
      onPress={number === undefined ? undefined : () => onPress(number)}
      style={[styles.item, snapRowStyle, { height, lineHeight: height }, textStyle]}
    >
      {number === undefined ? '' : twoDigits(number)}
    </Text>
  );
});

const styles = StyleSheet.create({
  column: { flex: 1 },
  selectionBand: { position: 'absolute', left: 0, right: 0, borderRadius: 10, backgroundColor: colors.accentSoft },
  item: { textAlign: 'center', fontVariant: ['tabular-nums'] },
  selected: { fontSize: font.large, fontWeight: '600' },
  near: { fontSize: font.title, color: colors.quiet },
  far: { fontSize: font.text, color: colors.quiet },
});
