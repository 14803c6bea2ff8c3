/** A row of a card with a bin at its end. */
import { StyleSheet } from 'react-native';

import { t } from '../../shell/i18n';
import { Row, type RowProps } from '../../widgets/Page';
import { Picture } from '../../widgets/Picture';
import { colors } from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';

interface RemovableRowProps extends Pick<RowProps, 'label' | 'picture' | 'last'> {
  onRemove: () => void;
}

export const RemovableRow = ({ onRemove, ...row }: RemovableRowProps) => (
  <Row
    {...row}
    value={
      <Touch label={`${t('删除')} ${row.label}`} onPress={onRemove} style={styles.bin}>
        <Picture name="delete" size={22} color={colors.quiet} />
      </Touch>
    }
  />
);

const styles = StyleSheet.create({
  bin: { width: 44, height: 44, marginRight: -10, alignItems: 'center', justifyContent: 'center' },
});
