/** A group of radio buttons that look like tiles with an icon, two per row. */
import { StyleSheet, View } from 'react-native';

import { Icon, type IconName } from '../Icon';
import type { Choice } from './SegmentedControl';
import { Text } from '../Text';
import { colors, radius } from '../theme';
import { Touch } from '../Touch';

/**
 * `color` tints only the large icon, and stays the same when the tile is selected.
 */
export interface TileAppearance {
  icon: IconName;
  color: string;
}

interface ChoiceTilesProps<T> {
  /** The name of the group for screen readers. */
  label: string;
  choices: readonly (Choice<T> & TileAppearance)[];
  /**
   * With `undefined`, or a value that no choice has, no tile is selected.
   */
  selected: T | undefined;
  onChoice: (value: T) => void;
}

/**
 * `T` is limited to strings and numbers because each value is also the React key of its tile, so
 * the values in a group must differ even as text: 1 and '1' would clash.
 */
export const ChoiceTiles = <T extends string | number>({ label, choices, selected, onChoice }: ChoiceTilesProps<T>) => (
  <View role="radiogroup" aria-label={label} style={styles.tiles}>
    {choices.map(({ label: text, value, icon, color }) => {
      const on = value === selected;
      return (
        <Touch
          key={value}
          role="radio"
          on={on}
          onPress={() => onChoice(value)}
          style={[styles.tile, on && styles.selectedTile]}
        >
          <View style={styles.radioIcon}>
            <Icon name={on ? 'chosen' : 'ring'} size={20} color={on ? colors.accent : colors.faint} />
          </View>
          <Icon name={icon} color={color} size={36} />
          <Text numberOfLines={2} style={styles.name}>
            {text}
          </Text>
        </Touch>
      );
    })}
  </View>
);

/**
 * Two tiles take 96% of a row, and `space-between` puts the other 4% between them; a third wraps.
 * An odd last tile stands at the left. Selection changes only colors, not the border's width, so
 * nothing moves, and the absolute radio icon takes no room from the centered content.
 */
const styles = StyleSheet.create({
  tiles: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'space-between', rowGap: 12 },
  tile: {
    width: '48%',
    minHeight: 100,
    padding: 10,
    gap: 6,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.field,
    borderWidth: 1.5,
    borderColor: colors.border,
  },
  selectedTile: { borderColor: colors.accent, backgroundColor: colors.accentSoft },
  radioIcon: { position: 'absolute', top: 8, right: 8 },
  name: { textAlign: 'center', fontWeight: '600' },
});
