/** Shows the accounts that a device is shared with. */
import { StyleSheet, View } from 'react-native';

import { splitAccount } from '../../../accounts/account';
import { createScreen } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { AddButton } from '../../../widgets/buttons/AddButton';
import { Card, Page } from '../../../widgets/Page';
import { TapGuardedRows } from '../../../widgets/TapGuardedRows';
import { colors } from '../../../widgets/theme';
import { ListPlaceholder } from '../../kit/lists/ListPlaceholder';
import { ConfirmDialog } from '../ConfirmDialog';
import { RemovableRow } from '../RemovableRow';
import { ShareList } from './ShareList';

const ShareListView = ({ screen }: { screen: ShareList }) => {
  const { state } = screen;
  const { fenXiangRen } = state;
  const placeholder = (
    <ListPlaceholder
      list={fenXiangRen}
      hasLoadingFailed={state.hasLoadingFailed}
      onRetry={() => void screen.getSheBeiFenXiangToRen()}
      emptyTexts={[t('SC100035'), t('SC100036')]}
    />
  );
  return (
    <View style={styles.page}>
      {fenXiangRen?.length ? (
        <Page>
          {placeholder}
          <Card>
            <TapGuardedRows>
              {fenXiangRen.map((user, n) => (
                <RemovableRow
                  key={user.businessId}
                  icon="profile"
                  label={splitAccount(user.phone).account}
                  last={n === fenXiangRen.length - 1}
                  onRemove={() => screen.openRemoveShareDialog(user)}
                />
              ))}
            </TapGuardedRows>
          </Card>
          <View style={styles.spaceForButton} />
        </Page>
      ) : (
        <View style={styles.middle}>{placeholder}</View>
      )}
      <AddButton onPress={() => screen.openAddScreen()} />
      <ConfirmDialog
        visible={state.quXiaoFenXiangVisable}
        title={t('SC100037')}
        text={[t('SC100038'), t('SC100039')]}
        name={state.fenXiangRenPhone}
        button={t('SC100040')}
        onConfirm={() => screen.quXiaoFenXiang(state.fenXiangRenBusinessId)}
        onClose={() => (state.quXiaoFenXiangVisable = false)}
      />
    </View>
  );
};

export default createScreen(ShareList, ShareListView);

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.page },
  middle: { flex: 1, justifyContent: 'center' },
  /** Lets the user scroll the last rows above the floating button. */
  spaceForButton: { height: 64 },
});
