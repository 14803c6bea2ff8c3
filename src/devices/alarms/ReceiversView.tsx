/** The view of the screen with a channel's receivers. */
import { observer } from 'mobx-react-lite';
import { ScrollView, StyleSheet, View } from 'react-native';

import { createScreen } from '../../navigation/createScreen';
import { keepChinese, joinTexts, t } from '../../shell/i18n';
import { Button } from '../../widgets/buttons/Button';
import { Field } from '../../widgets/entry/Field';
import { CustomModal } from '../../widgets/overlay/dialogs';
import { Card, CardHeader } from '../../widgets/Page';
import { Icon } from '../../widgets/Icon';
import { TapGuardedRows } from '../../widgets/TapGuardedRows';
import { Text } from '../../widgets/Text';
import { colors, font, radius, cardPadding } from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';
import { CreditBalance } from '../kit/credits/CreditBalance';
import { renderTwoLineOrder } from '../kit/credits/OrderRows';
import { PagedListView } from '../kit/lists/PagedListView';
import { ListPlaceholder } from '../kit/lists/ListPlaceholder';
import { Receivers } from './Receivers';

const hint = keepChinese(
  '提示:通知自己的账号只需要到我的(个人中心界面进行微信绑定)，如需要对他人微信账号进行通知，请通知对方注册维墨拉账号后并在我的界面进行微信绑定，然后再到此界面添加对方注册维墨拉的手机号。',
);

const ReceiverChips = observer(({ screen }: { screen: Receivers }) => {
  const { state } = screen;
  return state.propertiesList?.length ? (
    <ScrollView
      nestedScrollEnabled
      keyboardShouldPersistTaps="handled"
      style={styles.chipBox}
      contentContainerStyle={styles.chips}
    >
      <TapGuardedRows style={styles.chipWrapper}>
        {state.propertiesList.map(receiver => (
          <View key={receiver.businessId} style={styles.chip} testID="receiver">
            <Text style={styles.chipText}>{receiver.propertiesValue}</Text>
            <Touch
              label={t('删除')}
              onPress={() => (state.receiverToDelete = receiver)}
              hitSlop={4}
              style={styles.cross}
            >
              <Icon name="close" size={16} color={colors.quiet} />
            </Touch>
          </View>
        ))}
      </TapGuardedRows>
    </ScrollView>
  ) : (
    <ListPlaceholder
      list={state.propertiesList}
      hasLoadingFailed={state.hasLoadingFailed}
      onRetry={() => screen.loadReceivers()}
    />
  );
});

const AddReceiver = observer(({ screen, label }: { screen: Receivers; label: string }) => {
  const { state } = screen;
  return state.tianJiaVisable ? (
    <View style={styles.form}>
      <Field
        hideLabel
        autoFocus
        label={label}
        placeholder={joinTexts(t('请输入'), label)}
        value={state.tianJiaProperty}
        onChangeText={typed => (state.tianJiaProperty = typed)}
        onSubmitEditing={() => screen.addReceiver()}
        style={styles.input}
      />
      <View style={styles.buttons}>
        <Button text={t('确定')} onPress={() => screen.addReceiver()} style={styles.button} />
        <Button text={t('取消')} tone="quiet" onPress={() => screen.closeForm()} style={styles.button} />
      </View>
    </View>
  ) : (
    <Touch onPress={() => (state.tianJiaVisable = true)} style={styles.add} testID="add-receiver">
      <Icon name="add" size={20} color={colors.accentDeep} />
      <Text style={styles.addText}>{`${t('添加')} ${label}`}</Text>
    </Touch>
  );
});

const ReceiversView = ({ screen }: { screen: Receivers }) => {
  const { state, channel } = screen;
  const longName = channel ? t(channel.texts.receiversTitle) : '';
  const shortName = channel ? t(channel.texts.creditsLabel) : '';
  const cancelDeletion = () => (state.receiverToDelete = undefined);
  return (
    <>
      <PagedListView
        list={screen.orders}
        pageHeader={
          <>
            <Card style={styles.receivers}>
              <Text role="heading" style={styles.title}>
                {longName} <Text style={styles.smaller}>{t('维护')}</Text>
              </Text>
              <ReceiverChips screen={screen} />
              <AddReceiver screen={screen} label={longName} />
            </Card>
            {screen.isWechat ? (
              <View style={styles.hint}>
                <Text style={styles.hintText}>{hint}</Text>
              </View>
            ) : null}
            <Card>
              <CardHeader title={joinTexts(shortName, t('次数'))} />
              <CreditBalance
                label={joinTexts(t('您当前的'), shortName, t('通知次数结余为'))}
                count={state.dangQianShengYuCiShu}
                unit={keepChinese('次')}
                buyText={t('立即充值')}
                onBuy={() => screen.openPurchase()}
                onWatchVideo={screen.isWechat ? () => screen.openRewardedVideo() : undefined}
              />
            </Card>
          </>
        }
        listHeader={<CardHeader title={t('ALISLSINDEX历史购买记录')} />}
        renderRow={renderTwoLineOrder}
      />
      <CustomModal
        danger
        visible={state.receiverToDelete !== undefined}
        title={t('删除提示')}
        button1={t('取消')}
        button2={t('确定删除')}
        onCancel={cancelDeletion}
        onBackKey={cancelDeletion}
        onConfirm={() => screen.deleteReceiver()}
      >
        {joinTexts(t('确定要删除'), state.receiverToDelete?.propertiesValue ?? '', t('吗'))}
      </CustomModal>
    </>
  );
};

export default createScreen(Receivers, ReceiversView);

const styles = StyleSheet.create({
  receivers: { paddingVertical: cardPadding, gap: 12 },
  title: { fontSize: font.text, fontWeight: '600' },
  smaller: { color: colors.quiet, fontSize: font.small, fontWeight: '400' },
  chipBox: { flexGrow: 0, maxHeight: 150 },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  chipWrapper: { maxWidth: '100%' },
  chip: {
    flexDirection: 'row',
    alignItems: 'center',
    paddingLeft: 12,
    borderRadius: 18,
    backgroundColor: colors.page,
  },
  chipText: { flexShrink: 1, paddingVertical: 6, fontSize: font.small },
  cross: { width: 36, height: 36, alignItems: 'center', justifyContent: 'center' },
  add: {
    minHeight: 46,
    paddingHorizontal: 12,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 6,
    borderRadius: radius.field,
    borderWidth: 1,
    borderStyle: 'dashed',
    borderColor: colors.accent,
  },
  addText: { flexShrink: 1, color: colors.accentDeep, fontSize: font.small },
  form: { gap: 10 },
  input: { fontSize: font.small },
  buttons: { flexDirection: 'row', gap: 10 },
  button: { flex: 1, height: 44 },
  hint: { padding: 12, borderRadius: radius.field, backgroundColor: colors.accentSoft },
  hintText: { color: colors.accentDeep, fontSize: font.small, lineHeight: 20 },
});
