/** The row of chips where the user chooses one slave or all of them, and the sheet that the "more" chip opens. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { useRecentlyMoved } from '../../../widgets/useRecentlyMoved';
import { TapGuardedRow } from '../../../widgets/TapGuardedRows';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { PickerSheet } from './PickerSheet';
import type { SlaveChoice } from './SlaveChoice';

export interface SlaveChipsProps {
  choice: SlaveChoice;
  /** Translates the labels. */
  translate: (key: '全部从机' | '全部' | '更多' | '选择从机') => string;
}

/** With `showsChosenName`, the "more" chip shows the name of the chosen slave if that has no chip of its own. */
export const SlaveChips = observer(
  ({ choice, translate, showsChosenName }: SlaveChipsProps & { showsChosenName?: boolean }) => {
    const { state, chosenWithoutChip } = choice;
    const chips = [
      {
        id: 'all',
        text: translate(state.chosen ? '全部' : '全部从机'),
        highlighted: !state.chosen,
        onPress: () => choice.selectDev(),
      },
      ...choice.slavesWithChip.map(slave => ({
        id: String(slave.id),
        text: slave.name,
        highlighted: slave.id === state.chosen?.id,
        onPress: () => choice.selectDev(slave),
      })),
    ];
    if (choice.hasMore) {
      const chosenName = showsChosenName ? chosenWithoutChip?.name : undefined;
      chips.push({
        id: 'more',
        text: chosenName || translate('更多'),
        highlighted: chosenWithoutChip !== undefined,
        onPress: () => (state.devPickerOpen = true),
      });
    }
    // Relative to the number of chips, because all chips change their width when one is added or removed.
    const chipPositions = chips.map(({ id }, n) => ({ id, top: n / chips.length }));
    const moved = useRecentlyMoved(chipPositions, 1);
    return (
      <View role="radiogroup" aria-label={translate('选择从机')} style={styles.bar}>
        {chips.map(({ id, ...chip }, n) => (
          // oxlint-disable-next-line react/no-array-index-key -- a master may list an address twice
          <TapGuardedRow key={n} ignoresTaps={moved.has(id)} style={styles.place}>
            <Chip {...chip} />
          </TapGuardedRow>
        ))}
      </View>
    );
  },
);

const Chip = ({ text, highlighted, onPress }: { text: string; highlighted: boolean; onPress: () => void }) => (
  <Touch role="radio" on={highlighted} onPress={onPress} style={[styles.chip, highlighted && styles.highlighted]}>
    <Text numberOfLines={2} style={[styles.text, highlighted && styles.highlightedText]}>
      {text}
    </Text>
  </Touch>
);

export const SlavePicker = observer(({ choice, translate }: SlaveChipsProps) => {
  const { state } = choice;
  if (!state.devPickerOpen) return null;
  const rows = [undefined, ...state.devices].map(slave => ({
    label: slave?.name ?? translate('全部从机'),
    selected: slave?.id === state.chosen?.id,
    onSelect: () => choice.selectDev(slave),
  }));
  return <PickerSheet title={translate('选择从机')} rows={rows} onClose={() => (state.devPickerOpen = false)} />;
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
    borderColor: colors.border,
    backgroundColor: colors.card,
  },
  highlighted: { borderColor: colors.accentBackground, backgroundColor: colors.accentBackground },
  text: { fontSize: font.small, color: colors.quiet, textAlign: 'center' },
  highlightedText: { color: colors.card, fontWeight: '700' },
});
