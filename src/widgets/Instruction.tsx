/** A card with an icon and a text that tells the user what to do next. */
import { StyleSheet, View } from 'react-native';

import { Card } from './Page';
import { Icon, type IconName } from './Icon';
import { Text } from './Text';
import { colors } from './theme';

export const Instruction = ({ icon, text }: { icon: IconName; text: string }) => (
  <Card style={styles.card}>
    <View aria-hidden style={styles.disc}>
      <Icon name={icon} size={40} color={colors.accentDeep} />
    </View>
    <Text style={styles.text}>{text}</Text>
  </Card>
);

const styles = StyleSheet.create({
  card: { alignItems: 'center', gap: 20, paddingTop: 28, paddingBottom: 24 },
  disc: { padding: 20, borderRadius: 40, backgroundColor: colors.accentSoft },
  text: { alignSelf: 'stretch', lineHeight: 25 },
});
