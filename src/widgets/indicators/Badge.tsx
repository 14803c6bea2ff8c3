/** A small colored square with a unit or an icon, shown before a label. */
import { StyleSheet, View } from 'react-native';

import { Icon, type IconName } from '../Icon';
import { Text } from '../Text';
import { font, type Tone, tones } from '../theme';

export interface BadgeProps {
  tone: Tone;
  text?: string;
  icon?: IconName;
  size?: number;
}

export function Badge({ tone, text, icon, size = 28 }: BadgeProps) {
  const { color, backgroundColor } = tones[tone];
  return (
    <View aria-hidden style={[styles.badge, { backgroundColor, width: size, height: size, borderRadius: 0.3 * size }]}>
      {icon ? <Icon name={icon} size={Math.round(0.57 * size)} color={color} /> : null}
      {text ? <Text style={[styles.text, { color }]}>{text}</Text> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  badge: { alignItems: 'center', justifyContent: 'center' },
  text: { fontSize: font.small, fontWeight: '700' },
});
