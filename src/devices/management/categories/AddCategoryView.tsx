/** The form for a new category. */
import { createScreen } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Field } from '../../../widgets/entry/Field';
import { Page } from '../../../widgets/Page';
import { AddCategory } from './AddCategory';

const AddCategoryView = ({ screen }: { screen: AddCategory }) => {
  const save = () => void screen.tianJiaXinFenLei();
  return (
    <Page footer={<Button text={t('保存')} onPress={save} />}>
      <Field
        label={`${t('名称')}:`}
        placeholder={t('SC1000133')}
        value={screen.state.xinJianSheBeiMingCheng}
        onChangeText={text => (screen.state.xinJianSheBeiMingCheng = text)}
        autoComplete="off"
        returnKeyType="done"
        onSubmitEditing={save}
      />
    </Page>
  );
};

export default createScreen(AddCategory, AddCategoryView);
