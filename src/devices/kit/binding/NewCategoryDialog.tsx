/** The row below a list of categories that creates a new one, and the dialog that asks for its name. */
import { observer } from 'mobx-react-lite';
import { StyleSheet } from 'react-native';

import { Field } from '../../../widgets/entry/Field';
import { CustomModal } from '../../../widgets/overlay/dialogs';
import { Icon } from '../../../widgets/Icon';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import type { NewCategory } from './NewCategory';

export const NewCategoryRow = ({ text, onPress }: { text: string; onPress: () => void }) => (
  <Touch onPress={onPress} style={styles.row}>
    <Icon name="add" size={20} color={colors.accent} />
    <Text style={styles.text}>{text}</Text>
  </Touch>
);

interface NewCategoryDialogProps {
  category: NewCategory;
  title: string;
  hint: string;
  buttonText: string;
}

export const NewCategoryDialog = observer(({ category, title, hint, buttonText }: NewCategoryDialogProps) => {
  const { state } = category;
  const createCategory = () => void category.tianJiaXinFenLei();
  return (
    <CustomModal
      visible={state.tianJiaXinFenLei}
      title={title}
      buttonAlone={buttonText}
      onConfirm={createCategory}
      onClose={() => (state.tianJiaXinFenLei = false)}
    >
      {/* The hint is a label above the field, where it can wrap. A placeholder would be cut off on narrow phones. */}
      <Field
        autoFocus
        label={hint}
        value={state.xinJianSheBeiMingCheng}
        onChangeText={text => (state.xinJianSheBeiMingCheng = text)}
        returnKeyType="done"
        onSubmitEditing={createCategory}
      />
    </CustomModal>
  );
});

const styles = StyleSheet.create({
  row: { minHeight: 52, flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 8 },
  text: { fontSize: font.text, color: colors.accentDeep },
});
