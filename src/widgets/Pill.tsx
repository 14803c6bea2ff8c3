/** A word on a soft round ground, which tells the state of what it stands beside. */
import { StyleSheet } from 'react-native';

import { Text } from './Text';
import { colors } from './theme';

const tones = {
  accent: { color: colors.accentDeep, backgroundColor: colors.accentSoft },
  green: { color: colors.good, backgroundColor: colors.goodSoft },
  grey: { color: colors.quiet, backgroundColor: colors.page },
};

export const Pill = ({ text, tone }: { text: string; tone: keyof typeof tones }) => (
  <Text style={[styles.pill, tones[tone]]}>{text}</Text>
);

const styles = StyleSheet.create({
  pill: {
    paddingHorizontal: 8,
    paddingVertical: 3,
    borderRadius: 10,
    overflow: 'hidden',
    fontSize: 11,
    fontWeight: '600',
  },
});
