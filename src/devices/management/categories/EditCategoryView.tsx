/** Draws one category with its devices. */
import { asScreen } from '../../../navigation/asScreen';
import { t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Field } from '../../../widgets/entry/Field';
import { Card, Page, Row } from '../../../widgets/Page';
import { SettlingRows } from '../../../widgets/SettlingRows';
import { ListState } from '../../kit/lists/ListState';
import { EditCategory } from './EditCategory';
import { Question } from '../Question';
import { RemovableRow } from '../RemovableRow';

const EditCategoryView = ({ screen }: { screen: EditCategory }) => {
  const { state } = screen;
  const { devices } = state;
  const changed = state.xiuGaiSheBeiFenLei !== state.fenLeiData.name;
  const save = () => void screen.xiuGaiFenLei();
  return (
    <Page fixed={changed ? <Button text={t('保存')} onPress={save} /> : null}>
      <Field
        selectTextOnFocus
        label={`${t('名称')}:`}
        placeholder={t('SC1000133')}
        value={state.xiuGaiSheBeiFenLei}
        onChangeText={text => (state.xiuGaiSheBeiFenLei = text)}
        autoComplete="off"
        returnKeyType="done"
        onSubmitEditing={() => changed && save()}
      />
      <Card>
        <Row last picture="move" label={t('从其他分类移动设备')} onPress={() => screen.moveDevices()} />
      </Card>
      <Card title={t('当前分类下的设备')}>
        <ListState
          list={devices}
          isLost={state.isLost}
          onRetry={() => void screen.getSheBeiByClassiftId()}
          picture="devices"
          lines={[t('该分类下暂无设备')]}
        />
        <SettlingRows>
          {devices?.map((device, n) => (
            <RemovableRow
              key={device.businessId}
              label={device.nickName}
              last={n === devices.length - 1}
              onRemove={() => screen.askToDelete(device)}
            />
          ))}
        </SettlingRows>
      </Card>
      <Question
        visible={state.shanChuFenLei}
        title={t('SC1000136')}
        text={[t('SC1000137'), t('SC1000138')]}
        name={state.fenLeiData.name}
        button={t('SC1000139')}
        onConfirm={() => screen.shanChuFenLei()}
        onClose={() => (state.shanChuFenLei = false)}
      />
      <Question
        visible={state.shanChuSheBei}
        title={t('SC1000136')}
        text={[t('SC1000140'), t('SC1000138')]}
        name={state.deleteSheBeiName}
        button={t('SC1000139')}
        onConfirm={() => screen.shanChuSheBei()}
        onClose={() => (state.shanChuSheBei = false)}
      />
    </Page>
  );
};

export default asScreen(EditCategory, EditCategoryView);
