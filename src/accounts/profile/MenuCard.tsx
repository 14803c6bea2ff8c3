/** A card of rows that lead somewhere: picture, label, and at the right a chip or a text. */
import { StyleSheet, View } from 'react-native';

import { Card, Row } from '../../widgets/Page';
import type { IconName } from '../../widgets/Icon';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';

export interface MenuRow {
  key: string;
  icon: IconName;
  label: string;
  /** A short status, green when it is a good one. */
  chip?: { text: string; good: boolean };
  value?: string;
  /** Without it the row tells something and leads nowhere. */
  onPress?: () => void;
  hidden?: boolean;
}

export const MenuCard = ({ title, rows }: { title?: string; rows: MenuRow[] }) => (
  <Card title={title}>
    {rows
      .filter(row => !row.hidden)
      .map(({ key, chip, value, ...row }, n, shown) => (
        <Row
          key={key}
          iconTile
          {...row}
          value={chip ? <Chip {...chip} /> : value}
          last={n === shown.length - 1}
          testID={`row-${key}`}
        />
      ))}
  </Card>
);

export const Chip = ({ text, good }: { text: string; good: boolean }) => (
  <View style={[styles.chip, good && styles.good]}>
    <Text style={[styles.text, good && styles.goodText]}>{text}</Text>
  </View>
);

const styles = StyleSheet.create({
  chip: {
    alignSelf: 'center',
    paddingHorizontal: 10,
    paddingVertical: 3,
    borderRadius: 10,
    backgroundColor: colors.page,
  },
  good: { backgroundColor: colors.goodSoft },
  text: { fontSize: font.small, color: colors.quiet },
  goodText: { color: colors.good },
});
