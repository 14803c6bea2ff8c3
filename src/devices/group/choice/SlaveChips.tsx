/** The bar that chooses all slaves or one, and the sheet behind its last chip. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { useSettling } from '../../../widgets/settling';
import { SettlingRow } from '../../../widgets/SettlingRows';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { PickerSheet } from './PickerSheet';
import type { SlaveChoice } from './SlaveChoice';

export interface SlaveChipsProps {
  choice: SlaveChoice;
  /** Gives the bar's own words. */
  word: (key: '全部从机' | '全部' | '更多' | '选择从机') => string;
}

/** With `namesChosen` the last chip reads the name of a chosen slave that has no chip. */
export const SlaveChips = observer(({ choice, word, namesChosen }: SlaveChipsProps & { namesChosen?: boolean }) => {
  const { state, chosenElsewhere } = choice;
  const chips = [
    {
      id: 'all',
      text: word(state.chosen ? '全部' : '全部从机'),
      lit: !state.chosen,
      onPress: () => choice.selectDev(),
    },
    ...choice.chips.map(slave => ({
      id: String(slave.id),
      text: slave.name,
      lit: slave.id === state.chosen?.id,
      onPress: () => choice.selectDev(slave),
    })),
  ];
  if (choice.hasMore)
    chips.push({
      id: 'more',
      text: (namesChosen && chosenElsewhere?.name) || word('更多'),
      lit: chosenElsewhere !== undefined,
      onPress: () => (state.devPickerOpen = true),
    });
  // One chip less makes all others wider.
  const placed = chips.map(({ id }, n) => ({ id, top: n / chips.length }));
  const moved = useSettling(placed, 1);
  return (
    <View role="radiogroup" aria-label={word('选择从机')} style={styles.bar}>
      {chips.map(({ id, ...chip }, n) => (
        // oxlint-disable-next-line react/no-array-index-key -- a master may list an address twice
        <SettlingRow key={n} settles={moved.has(id)} style={styles.place}>
          <Chip {...chip} />
        </SettlingRow>
      ))}
    </View>
  );
});

const Chip = ({ text, lit, onPress }: { text: string; lit: boolean; onPress: () => void }) => (
  <Touch role="radio" on={lit} onPress={onPress} style={[styles.chip, lit && styles.lit]}>
    <Text numberOfLines={2} style={[styles.text, lit && styles.litText]}>
      {text}
    </Text>
  </Touch>
);

export const SlavePicker = observer(({ choice, word }: SlaveChipsProps) => {
  const { state } = choice;
  if (!state.devPickerOpen) return null;
  const rows = [undefined, ...state.devices].map(slave => ({
    label: slave?.name ?? word('全部从机'),
    marked: slave?.id === state.chosen?.id,
    pick: () => choice.selectDev(slave),
  }));
  return <PickerSheet title={word('选择从机')} rows={rows} onClose={() => (state.devPickerOpen = false)} />;
});

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', gap: 4 },
  place: { flex: 1 },
  chip: {
    height: 44,
    paddingHorizontal: 4,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 10,
    borderWidth: 1,
    borderColor: colors.rim,
    backgroundColor: colors.card,
  },
  lit: { borderColor: colors.accentGround, backgroundColor: colors.accentGround },
  text: { fontSize: font.small, color: colors.quiet, textAlign: 'center' },
  litText: { color: colors.card, fontWeight: '700' },
});
