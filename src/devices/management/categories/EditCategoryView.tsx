/** Shows a category's name and its devices. */
import { createScreen } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Field } from '../../../widgets/entry/Field';
import { Card, Page, Row } from '../../../widgets/Page';
import { TapGuardedRows } from '../../../widgets/TapGuardedRows';
import { ListPlaceholder } from '../../kit/lists/ListPlaceholder';
import { EditCategory } from './EditCategory';
import { ConfirmDialog } from '../ConfirmDialog';
import { RemovableRow } from '../RemovableRow';

const EditCategoryView = ({ screen }: { screen: EditCategory }) => {
  const { state } = screen;
  const { devices } = state;
  const hasNewName = state.xiuGaiSheBeiFenLei !== state.fenLeiData.name;
  const save = () => void screen.xiuGaiFenLei();
  return (
    <Page footer={hasNewName ? <Button text={t('保存')} onPress={save} /> : null}>
      <Field
        selectTextOnFocus
        label={`${t('名称')}:`}
        placeholder={t('SC1000133')}
        value={state.xiuGaiSheBeiFenLei}
        onChangeText={text => (state.xiuGaiSheBeiFenLei = text)}
        autoComplete="off"
        returnKeyType="done"
        onSubmitEditing={() => {
          if (hasNewName) save();
        }}
      />
      <Card>
        <Row last icon="move" label={t('从其他分类移动设备')} onPress={() => screen.openMoveScreen()} />
      </Card>
      <Card title={t('当前分类下的设备')}>
        <ListPlaceholder
          list={devices}
          hasLoadingFailed={state.hasLoadingFailed}
          onRetry={() => void screen.getSheBeiByClassiftId()}
          icon="devices"
          emptyTexts={[t('该分类下暂无设备')]}
        />
        <TapGuardedRows>
          {devices?.map((device, n) => (
            <RemovableRow
              key={device.businessId}
              label={device.nickName}
              last={n === devices.length - 1}
              onRemove={() => screen.openDeleteDeviceDialog(device)}
            />
          ))}
        </TapGuardedRows>
      </Card>
      <ConfirmDialog
        visible={state.shanChuFenLei}
        title={t('SC1000136')}
        text={[t('SC1000137'), t('SC1000138')]}
        name={state.fenLeiData.name}
        button={t('SC1000139')}
        onConfirm={() => screen.shanChuFenLei()}
        onClose={() => (state.shanChuFenLei = false)}
      />
      <ConfirmDialog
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

export default createScreen(EditCategory, EditCategoryView);
