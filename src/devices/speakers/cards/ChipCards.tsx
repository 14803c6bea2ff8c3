/** The three cards of chips: source, loop mode and effect. Their owner says which chip is marked. */
import { StyleSheet, View } from 'react-native';

import { t, type TextKey } from '../../../shell/i18n';
import { SpectrumIcon } from '../../../widgets/bluetooth/BleIcons';
import { Card, CardHead } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors, font, radius } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { EFFECT_OPTIONS, fixedEffects, LOOP_OPTIONS, type Option, SOURCE_OPTIONS } from '../options';

export interface Chips {
  isMarked: (option: Option) => boolean;
  onChoice: (option: Option) => void;
}

export const SourceCard = (chips: Chips) => (
  <ChipCard {...chips} title="SC1000277" options={SOURCE_OPTIONS} width="20%" />
);

export const LoopCard = (chips: Chips) => <ChipCard {...chips} title="SC1000283" options={LOOP_OPTIONS} width="20%" />;

export const EffectCard = ({ custom, ...chips }: Chips & { custom: boolean }) => (
  <ChipCard {...chips} title="SC1000289" options={custom ? EFFECT_OPTIONS : fixedEffects} width="25%" />
);

interface ChipCardProps extends Chips {
  title: TextKey;
  options: readonly Option[];
  width: `${number}%`;
}

const ChipCard = ({ title, options, width, isMarked, onChoice }: ChipCardProps) => (
  <Card>
    <CardHead title={t(title)} />
    <View role="radiogroup" aria-label={t(title)} style={styles.chips}>
      {options.map(option => (
        <View key={option.value} style={[styles.cell, { width }]}>
          <Chip option={option} marked={isMarked(option)} onPress={() => onChoice(option)} />
        </View>
      ))}
    </View>
  </Card>
);

/** A narrow chip may break "SingleCycle" between its words. */
const breakable = (label: string) => label.replace(/([a-z])([A-Z])/g, '$1\u200b$2');

function Chip({ option, marked, onPress }: { option: Option; marked: boolean; onPress: () => void }) {
  const { labelKey, picture: Icon } = option;
  const look = { size: 22, pen: 1.8, color: marked ? colors.accent : colors.quiet };
  return (
    <Touch
      role="radio"
      on={marked}
      label={t(labelKey)}
      onPress={onPress}
      style={[styles.chip, marked && styles.marked]}
    >
      {Array.isArray(Icon) ? <SpectrumIcon {...look} bars={Icon} /> : <Icon {...look} />}
      <Text numberOfLines={2} style={[styles.label, marked && styles.markedLabel]}>
        {breakable(t(labelKey))}
      </Text>
    </Touch>
  );
}

const styles = StyleSheet.create({
  chips: { flexDirection: 'row', flexWrap: 'wrap', marginHorizontal: -8, marginTop: -4, paddingBottom: 10 },
  cell: { padding: 2 },
  chip: {
    flexGrow: 1,
    alignItems: 'center',
    gap: 6,
    paddingVertical: 11,
    borderWidth: 1,
    borderColor: colors.page,
    borderRadius: radius.field,
    backgroundColor: colors.page,
  },
  marked: { borderColor: colors.accent, backgroundColor: colors.accentSoft },
  label: { fontSize: font.tiny, lineHeight: 14, color: colors.quiet, textAlign: 'center' },
  markedLabel: { color: colors.accentDeep },
});
