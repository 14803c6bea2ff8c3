/** A short text on a rounded background that shows a state, such as "online". */
import { StyleSheet } from 'react-native';

import { Text } from '../Text';
import { font, type Tone, tones } from '../theme';

export const Pill = ({ text, tone }: { text: string; tone: Tone }) => (
  <Text style={[styles.pill, tones[tone]]}>{text}</Text>
);

const styles = StyleSheet.create({
  pill: {
    paddingHorizontal: 8,
    paddingVertical: 3,
    borderRadius: 10,
    overflow: 'hidden',
    fontSize: font.tiny,
    fontWeight: '600',
  },
});
