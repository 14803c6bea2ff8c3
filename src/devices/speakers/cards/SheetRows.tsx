/** The rows that open the equalizer and the track list. */
import type { ReactNode } from 'react';
import { StyleSheet } from 'react-native';

import { t } from '../../../shell/i18n';
import { ChevronRightIcon, SlidersIcon, UsbIcon } from '../../../widgets/bluetooth/BleIcons';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';

interface SheetRowProps {
  onPress: () => void;
  /** Draws a line between this row and the one above. */
  hasRowAbove?: boolean;
  /** The number of tracks. Not shown if it is 0. */
  count?: number;
}

/**
 * One object for both icons, so that the two rows look alike.
 */
const iconProps = { size: 20, strokeWidth: 2, color: colors.accent };

/**
 * `SheetRow` is defined further down as a `const`. That works because it is first used when this
 * row renders, after the module has loaded.
 */
export const EqualizerRow = (rowProps: SheetRowProps) => (
  <SheetRow {...rowProps} label={t('LANYA均衡器调节')} icon={<SlidersIcon {...iconProps} />} />
);

export const TracksRow = (rowProps: SheetRowProps) => (
  <SheetRow {...rowProps} label={t('LANYAU盘音乐列表')} icon={<UsbIcon {...iconProps} />} />
);

/**
 * `count` is tested with a ternary because `count && …` would leave a bare 0 in the output, and
 * React Native doesn't accept a number outside a text element. With 12 the row shows 12, and with
 * 0 or `undefined` it shows no count.
 */
const SheetRow = ({ label, icon, count, hasRowAbove, onPress }: SheetRowProps & { label: string; icon: ReactNode }) => (
  <Touch onPress={onPress} style={[styles.row, hasRowAbove && styles.below]}>
    {icon}
    <Text style={styles.label}>{label}</Text>
    {count ? (
      <Text style={styles.count} testID="track-count">
        {count}
      </Text>
    ) : null}
    <ChevronRightIcon color={colors.faint} />
  </Touch>
);

/**
 * `label` takes the free width, which moves the count and the chevron to the right edge.
 */
const styles = StyleSheet.create({
  row: { minHeight: 54, flexDirection: 'row', alignItems: 'center', gap: 12 },
  below: { borderTopWidth: StyleSheet.hairlineWidth, borderTopColor: colors.line },
  label: { flex: 1, fontSize: font.text },
  count: { color: colors.quiet },
});
