/** Choices as tiles with a picture, two in a line; one of them is ticked, or none. */
import { StyleSheet, View } from 'react-native';

import { Picture, type PictureName } from '../Picture';
import type { Choice } from './Segments';
import { Text } from '../Text';
import { colors, radius } from '../theme';
import { Touch } from '../Touch';

export interface TileLook {
  picture: PictureName;
  color: string;
}

interface ChoiceTilesProps<T> {
  /** What a screen reader calls the group. */
  label: string;
  choices: readonly (Choice<T> & TileLook)[];
  marked: T | undefined;
  onChoice: (value: T) => void;
}

export const ChoiceTiles = <T extends string | number>({ label, choices, marked, onChoice }: ChoiceTilesProps<T>) => (
  <View role="radiogroup" aria-label={label} style={styles.tiles}>
    {choices.map(({ label: name, value, picture, color }) => {
      const on = value === marked;
      return (
        <Touch
          key={value}
          role="radio"
          on={on}
          onPress={() => onChoice(value)}
          style={[styles.tile, on && styles.chosen]}
        >
          <View style={styles.mark}>
            <Picture name={on ? 'chosen' : 'ring'} size={20} color={on ? colors.accent : colors.faint} />
          </View>
          <Picture name={picture} color={color} size={36} />
          <Text numberOfLines={2} style={styles.name}>
            {name}
          </Text>
        </Touch>
      );
    })}
  </View>
);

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
    borderColor: colors.rim,
  },
  chosen: { borderColor: colors.accent, backgroundColor: colors.accentSoft },
  mark: { position: 'absolute', top: 8, right: 8 },
  name: { textAlign: 'center', fontWeight: '600' },
});
