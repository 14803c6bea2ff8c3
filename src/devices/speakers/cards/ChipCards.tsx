/** The cards for the source, the loop mode and the effect of a speaker, with one chip for each option. */
import { StyleSheet, View } from 'react-native';

import { t, type TextKey } from '../../../shell/i18n';
import { SpectrumIcon } from '../../../widgets/bluetooth/BleIcons';
import { Card, CardHeader } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors, font, radius } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { EFFECT_OPTIONS, effectsWithoutCustom, LOOP_OPTIONS, type SpeakerOption, SOURCE_OPTIONS } from '../options';

export interface ChipSelection {
  isSelected: (option: SpeakerOption) => boolean;
  onChoice: (option: SpeakerOption) => void;
}

/** Slightly less than a fifth: phones round the sum of five exact fifths up, and then wrap the last chip. */
const fifth = '19.99%';

export const SourceCard = (selection: ChipSelection) => (
  <ChipCard {...selection} title="SC1000277" options={SOURCE_OPTIONS} width={fifth} />
);

export const LoopCard = (selection: ChipSelection) => (
  <ChipCard {...selection} title="SC1000283" options={LOOP_OPTIONS} width={fifth} />
);

export const EffectCard = ({ hasCustomEffect, ...selection }: ChipSelection & { hasCustomEffect: boolean }) => (
  <ChipCard
    {...selection}
    title="SC1000289"
    options={hasCustomEffect ? EFFECT_OPTIONS : effectsWithoutCustom}
    width="25%"
  />
);

interface ChipCardProps extends ChipSelection {
  title: TextKey;
  options: readonly SpeakerOption[];
  width: `${number}%`;
}

const ChipCard = ({ title, options, width, isSelected, onChoice }: ChipCardProps) => (
  <Card>
    <CardHeader title={t(title)} />
    <View role="radiogroup" aria-label={t(title)} style={styles.chips}>
      {options.map(option => (
        <View key={option.value} style={[styles.cell, { width }]}>
          <Chip option={option} isSelected={isSelected(option)} onPress={() => onChoice(option)} />
        </View>
      ))}
    </View>
  </Card>
);

/** Allows a line break between the words of a label such as "SingleCycle", for narrow chips. */
const allowWordBreaks = (label: string) => label.replace(/([a-z])([A-Z])/g, '$1\u200b$2');

function Chip({ option, isSelected, onPress }: { option: SpeakerOption; isSelected: boolean; onPress: () => void }) {
  const { labelKey, icon: Icon } = option;
  const iconProps = { size: 22, strokeWidth: 1.8, color: isSelected ? colors.accent : colors.quiet };
  return (
    <Touch
      role="radio"
      on={isSelected}
      label={t(labelKey)}
      onPress={onPress}
      style={[styles.chip, isSelected && styles.marked]}
    >
      {Array.isArray(Icon) ? <SpectrumIcon {...iconProps} bars={Icon} /> : <Icon {...iconProps} />}
      <Text numberOfLines={2} style={[styles.label, isSelected && styles.markedLabel]}>
        {allowWordBreaks(t(labelKey))}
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
