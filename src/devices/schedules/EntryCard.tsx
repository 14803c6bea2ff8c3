/** One timer, delay or slot in its list: what it does and when, its switch, and the way to its editor. */
import { StyleSheet, View } from 'react-native';

import { t } from '../../shell/i18n';
import { Switch } from '../../widgets/entry/Switch';
import { Card } from '../../widgets/Page';
import { IconButton } from '../../widgets/buttons/IconButton';
import { type LabelledValue, LabelledValuesLine } from '../kit/lists/LabelledValuesLine';

/** The first line stands beside the buttons. */
export type Lines = LabelledValue[][];

interface EntryCardProps {
  lines: Lines;
  on: boolean;
  onSwitch: () => void;
  onDelete?: () => void;
  onOpen: () => void;
}

export const EntryCard = ({ lines: [first, ...others], on, onSwitch, onDelete, onOpen }: EntryCardProps) => (
  <Card>
    <View style={styles.entry} testID="entry">
      <View style={styles.head}>
        <View style={styles.fill}>{first ? <LabelledValuesLine phrases={first} on={on} head /> : null}</View>
        <Switch on={on} label={t('开启')} onPress={onSwitch} />
        <View style={styles.buttons}>
          {onDelete ? <IconButton icon="delete" label={t('删除')} onPress={onDelete} style={styles.button} /> : null}
          <IconButton icon="forward" size={24} label={t('编辑')} onPress={onOpen} style={styles.button} />
        </View>
      </View>
      {others.map(phrases => (
        <LabelledValuesLine key={phrases[0]?.label} phrases={phrases} on={on} />
      ))}
    </View>
  </Card>
);

const styles = StyleSheet.create({
  entry: { paddingTop: 4, paddingBottom: 14, gap: 6 },
  head: { minHeight: 48, flexDirection: 'row', alignItems: 'center', gap: 6 },
  fill: { flex: 1, paddingVertical: 6 },
  buttons: { flexDirection: 'row', marginRight: -12 },
  button: { width: 40 },
});
