/** A row of a card, with a delete button at its end. */
import { StyleSheet } from 'react-native';

import { t } from '../../shell/i18n';
import { Row, type RowProps } from '../../widgets/Page';
import { IconButton } from '../../widgets/buttons/IconButton';

interface RemovableRowProps extends Pick<RowProps, 'label' | 'icon' | 'last'> {
  onRemove: () => void;
}

export const RemovableRow = ({ onRemove, ...row }: RemovableRowProps) => (
  <Row
    {...row}
    value={
      <IconButton icon="delete" label={`${t('删除')} ${row.label}`} onPress={onRemove} style={styles.deleteButton} />
    }
  />
);

const styles = StyleSheet.create({
  deleteButton: { marginRight: -10 },
});
