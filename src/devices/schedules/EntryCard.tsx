/** The card of a timer, delay or slot in a list. It has a switch, and buttons to delete and to edit. */
import { StyleSheet, View } from 'react-native';

import { t } from '../../shell/i18n';
import { Switch } from '../../widgets/entry/Switch';
import { Card } from '../../widgets/Page';
import { IconButton } from '../../widgets/buttons/IconButton';
import { type LabelledValue, LabelledValuesLine } from '../kit/lists/LabelledValuesLine';

/** The first line is shown to the left of the buttons. */
export type CardLines = LabelledValue[][];

interface EntryCardProps {
  lines: CardLines;
  on: boolean;
  onSwitch: () => void;
  /** Without it, there is no button to delete. */
  onDelete?: () => void;
  /** Opens the editor. */
  onOpen: () => void;
}

export const EntryCard = ({ lines: [firstLine, ...otherLines], on, onSwitch, onDelete, onOpen }: EntryCardProps) => (
  <Card>
    <View style={styles.entry} testID="entry">
      <View style={styles.head}>
        <View style={styles.fill}>
          {firstLine ? <LabelledValuesLine values={firstLine} on={on} isFirstLine /> : null}
        </View>
        <Switch on={on} label={t('开启')} onPress={onSwitch} />
        <View style={styles.buttons}>
          {onDelete ? <IconButton icon="delete" label={t('删除')} onPress={onDelete} style={styles.button} /> : null}
          <IconButton icon="forward" size={24} label={t('编辑')} onPress={onOpen} style={styles.button} />
        </View>
      </View>
      {otherLines.map(lineValues => (
        <LabelledValuesLine key={lineValues[0]?.label} values={lineValues} on={on} />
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
