/** A card with menu rows. Each row has an icon, a label, and a status chip or text on the right. */
import { StyleSheet, View } from 'react-native';

import { Card, Row } from '../../widgets/Page';
import type { IconName } from '../../widgets/Icon';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';

export interface MenuRow {
  key: string;
  icon: IconName;
  label: string;
  /** A short status, which is green if `good` is true. */
  chip?: { text: string; good: boolean };
  value?: string;
  /** If this is missing, the row only displays information. */
  onPress?: () => void;
  hidden?: boolean;
}

export const MenuCard = ({ title, rows }: { title?: string; rows: MenuRow[] }) => (
  <Card title={title}>
    {rows
      .filter(row => !row.hidden)
      .map(({ key, chip, value, ...row }, n, visibleRows) => (
        <Row
          key={key}
          iconTile
          {...row}
          value={chip ? <StatusChip {...chip} /> : value}
          last={n === visibleRows.length - 1}
          testID={`row-${key}`}
        />
      ))}
  </Card>
);

export const StatusChip = ({ text, good }: { text: string; good: boolean }) => (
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
