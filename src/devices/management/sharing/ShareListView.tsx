/** Draws the accounts that a device is shared with. */
import { StyleSheet, View } from 'react-native';

import { cutAccount } from '../../../accounts/account';
import { asScreen } from '../../../navigation/asScreen';
import { t } from '../../../shell/i18n';
import { AddButton } from '../../../widgets/buttons/AddButton';
import { Card, Page } from '../../../widgets/Page';
import { SettlingRows } from '../../../widgets/SettlingRows';
import { colors } from '../../../widgets/theme';
import { ListState } from '../../kit/lists/ListState';
import { Question } from '../Question';
import { RemovableRow } from '../RemovableRow';
import { ShareList } from './ShareList';

const ShareListView = ({ screen }: { screen: ShareList }) => {
  const { state } = screen;
  const { fenXiangRen } = state;
  const listState = (
    <ListState
      list={fenXiangRen}
      isLost={state.isLost}
      onRetry={() => void screen.getSheBeiFenXiangToRen()}
      lines={[t('SC100035'), t('SC100036')]}
    />
  );
  return (
    <View style={styles.page}>
      {fenXiangRen?.length ? (
        <Page>
          {listState}
          <Card>
            <SettlingRows>
              {fenXiangRen.map((user, n) => (
                <RemovableRow
                  key={user.businessId}
                  picture="profile"
                  label={cutAccount(user.phone).account}
                  last={n === fenXiangRen.length - 1}
                  onRemove={() => screen.askToRemove(user)}
                />
              ))}
            </SettlingRows>
          </Card>
          <View style={styles.room} />
        </Page>
      ) : (
        <View style={styles.middle}>{listState}</View>
      )}
      <AddButton onPress={() => screen.add()} />
      <Question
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

export default asScreen(ShareList, ShareListView);

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.page },
  middle: { flex: 1, justifyContent: 'center' },
  /** Lets the last rows scroll clear of the button. */
  room: { height: 64 },
});
