/** One wheel of whole numbers: the one in its middle row is chosen. It is turned, or a number in sight is tapped. */
import { memo, useCallback, useRef } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

import { stepping } from '../../platform/input/stepping';
import { twoDigits } from '../../shell/dates';
import { Text } from '../Text';
import { colors, font } from '../theme';
import { snapRow, SnapRows, type SnapRowsHandle } from './SnapRows';

export interface WheelColumnProps {
  /** What a screen reader calls it. */
  label: string;
  first?: number;
  last: number;
  /** The wheel opens on it, and returns to it when `last` changes. Otherwise only the user moves it. */
  value: number | undefined;
  /** At every step of a movement, and never before the user has touched the wheel. */
  onChange: (value: number) => void;
  /** Gives the wheel a blank row at either end, and tells when that is in the middle. */
  onBlank?: () => void;
  rows?: 3 | 5;
  rowHeight?: number;
  style?: StyleProp<ViewStyle>;
  testID?: string;
}

export function WheelColumn(props: WheelColumnProps) {
  const { label, first = 0, last, value, onChange, onBlank, rows = 3, rowHeight = 40, style, testID } = props;
  const beside = (rows - 1) / 2;
  /** What stands in the middle while the list is at its very top. */
  const atTop = onBlank ? first - 1 : first;
  const count = last - first + 1 + 2 * (beside + first - atTop);
  const isItem = (number: number) => number >= first && number <= last;
  const list = useRef<SnapRowsHandle>(null);
  const turnTo = useCallback((number: number) => list.current?.turnTo(number - atTop), [atTop]);

  return (
    <View
      accessible
      role="slider"
      aria-label={label}
      aria-valuemin={first}
      aria-valuemax={last}
      aria-valuenow={value}
      aria-valuetext={value === undefined ? undefined : twoDigits(value)}
      // oxlint-disable-next-line react/refs -- a handler, called later
      {...stepping(by => turnTo(value === undefined ? first : value + by))}
      style={[styles.column, style]}
      testID={testID}
    >
      <View style={[styles.band, { top: beside * rowHeight, height: rowHeight }]} />
      <SnapRows
        {...{ rows, rowHeight, count }}
        ref={list}
        topRow={(value ?? atTop) - atTop}
        onMoved={row => (isItem(atTop + row) ? onChange(atTop + row) : onBlank?.())}
      >
        {Array.from({ length: count }, (_, row) => atTop - beside + row).map(number => (
          <Item
            key={number}
            number={isItem(number) ? number : undefined}
            away={value === undefined ? 1 : Math.min(2, Math.abs(number - value))}
            height={rowHeight}
            onPress={turnTo}
          />
        ))}
      </SnapRows>
    </View>
  );
}

/** A step of the wheel redraws the few rows around its middle, not a year's days. */
const Item = memo((props: { number?: number; away: number; height: number; onPress: (number: number) => void }) => {
  const { number, away, height, onPress } = props;
  return (
    <Text
      suppressHighlighting
      onPress={number === undefined ? undefined : () => onPress(number)}
      style={[styles.item, snapRow, { height, lineHeight: height }, [styles.chosen, styles.near, styles.far][away]]}
    >
      {number === undefined ? '' : twoDigits(number)}
    </Text>
  );
});

const styles = StyleSheet.create({
  column: { flex: 1 },
  band: { position: 'absolute', left: 0, right: 0, borderRadius: 10, backgroundColor: colors.accentSoft },
  item: { textAlign: 'center', fontVariant: ['tabular-nums'] },
  chosen: { fontSize: font.large, fontWeight: '600' },
  near: { fontSize: font.title, color: colors.quiet },
  far: { fontSize: font.text, color: colors.quiet },
});
