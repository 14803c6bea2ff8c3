/** The view of the device list: the header, the tiles or the panel with all categories, the menu and the dialogs. */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { ActivityIndicator, Animated, Pressable, ScrollView, StyleSheet, View } from 'react-native';

import { splitAccount } from '../../accounts/account';
import { categoryName } from '../../accounts/categories';
import { createScreen } from '../../navigation/createScreen';
import { supportsNativeDriver } from '../../platform/display/supportsNativeDriver';
import { joinTexts, t, type TextKey } from '../../shell/i18n';
import { Button } from '../../widgets/buttons/Button';
import { EmptyState } from '../../widgets/EmptyState';
import { Overlay } from '../../widgets/overlay/Overlay';
import { Icon, type IconName } from '../../widgets/Icon';
import { RetryMessage } from '../../widgets/RetryMessage';
import { Text } from '../../widgets/Text';
import { colors, font, gutter, radius, backdropStyle } from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';
import { CategoryDialog } from '../kit/binding/CategoryDialog';
import { PhoneSettingsDialog } from '../kit/phone/PhoneSettingsDialog';
import { DeviceList } from './DeviceList';
import { Grid } from './Grid';
import { Header, useHeaderHeight } from './Header';

interface Props {
  screen: DeviceList;
}

const DeviceListView = ({ screen }: Props) => {
  const { devices, categories } = screen;
  // With categories, the header stays, so that the user can select another one.
  if (devices.state.requestFail && !categories.state.sheBeiFenLeiData.length) return <RetryPage screen={screen} />;
  return (
    <View style={styles.page}>
      <Header screen={screen} />
      <Content screen={screen} />
      <Menu screen={screen} />
      <Dialogs screen={screen} />
    </View>
  );
};

export default createScreen(DeviceList, DeviceListView);

const RetryPage = ({ screen }: Props) => (
  <View style={styles.retryPage}>
    <RetryMessage onRetry={() => screen.retry()} />
  </View>
);

const Content = observer(({ screen }: Props) => {
  const { devices, categories } = screen;
  const { isLoadComplete, requestFail, resultData } = devices.state;
  if (categories.state.isFenLeiXuanZeShow) return <CategoryPanel screen={screen} />;
  if (requestFail) return <RetryPage screen={screen} />;
  return (
    <View style={styles.fill}>
      {isLoadComplete && devices.isEmpty ? <NoDevices screen={screen} /> : <Grid screen={screen} />}
      {isLoadComplete ? null : (
        <LoadingIndicator key={String(resultData.length > 0)} isReload={resultData.length > 0} />
      )}
    </View>
  );
});

/**
 * Fades in after a delay, so that it doesn't flash up if the response arrives quickly. A reload gets a longer delay.
 */
function LoadingIndicator({ isReload }: { isReload: boolean }) {
  const [opacity] = useState(() => new Animated.Value(0));
  useEffect(() => {
    const delay = isReload ? 1200 : 250;
    const fade = Animated.timing(opacity, { toValue: 1, delay, duration: 200, useNativeDriver: supportsNativeDriver });
    fade.start();
    return () => fade.stop();
  }, [opacity, isReload]);
  return (
    <Animated.View
      role="status"
      style={[styles.loading, isReload && styles.loadingAtTop, { opacity }]}
      testID="loading"
    >
      <View style={styles.loadingPill}>
        <ActivityIndicator color={colors.accent} />
        <Text style={styles.loadingText}>{` ${t('SC1000308')}`}</Text>
      </View>
    </Animated.View>
  );
}

const NoDevices = ({ screen }: Props) => (
  <View style={styles.noDevices}>
    <EmptyState icon="devices" lines={[t('SC1000120')]} />
    <Button text={t('WODESHEBEI添加设备')} onPress={() => screen.tianJiaSheBei()} testID="add-first-device" />
  </View>
);

/** A list of all categories, for users who have more than fit in the header. */
const CategoryPanel = observer(({ screen }: Props) => (
  <View style={styles.fill}>
    <ScrollView contentContainerStyle={styles.panel} keyboardShouldPersistTaps="handled">
      {screen.categories.state.sheBeiFenLeiData.map(category => (
        <Touch
          key={category.businessId}
          onPress={() => screen.categories.switchToCategory(category)}
          style={styles.card}
        >
          <View style={styles.dot} />
          <Text numberOfLines={2} style={styles.cardText}>
            {categoryName(category)}
          </Text>
        </Touch>
      ))}
      <Text style={styles.listEnd}>{t('WODESHEBEI没有更多的分类了')}</Text>
    </ScrollView>
    <Touch onPress={() => screen.openCategoryManagement()} style={styles.managementBar}>
      <Text style={styles.managementText}>{t('分类管理')}</Text>
    </Touch>
  </View>
));

const Menu = observer(({ screen }: Props) => {
  const { menu } = screen;
  const { menuModalShow, showAll, showError } = menu.state;
  const headerHeight = useHeaderHeight();
  const close = () => menu.close();
  const renderRow = (icon: IconName, text: TextKey, onPress: () => void) => (
    <Touch onPress={onPress} style={styles.menuRow}>
      <Icon name={icon} size={20} color={colors.card} />
      <Text style={styles.menuText}>{t(text)}</Text>
    </Touch>
  );
  return (
    <Overlay visible={menuModalShow} onBackKey={close}>
      <View style={styles.menuBackdrop}>
        <Pressable aria-label={t('取消')} onPress={close} style={StyleSheet.absoluteFill} testID="outside" />
        <View role="menu" style={[styles.menu, { marginTop: headerHeight + 6 }]}>
          {renderRow('settings', '设备管理', () => screen.openDeviceManagement())}
          {renderRow(showAll ? 'eyeOff' : 'eye', showAll ? 'SHOUYE显示在线' : 'SHOUYE显示全部', () =>
            menu.toggleShowAll(),
          )}
          {renderRow(showError ? 'eye' : 'warning', showError ? 'SHOUYE显示全部' : 'SHOUYE显示异常设备', () =>
            menu.toggleShowError(),
          )}
        </View>
      </View>
    </Overlay>
  );
});

/** A message that closes when the user taps anywhere. */
const MessageDialog = ({
  visible,
  title,
  text,
  onClose,
}: {
  visible: boolean;
  title: string;
  text: string;
  onClose: () => void;
}) => (
  <Overlay visible={visible}>
    <Pressable onPress={onClose} style={backdropStyle} testID="outside">
      <View role="dialog" aria-label={title} style={styles.message}>
        <Text style={styles.messageTitle}>{title}</Text>
        <Text style={styles.messageText}>{text}</Text>
      </View>
    </Pressable>
  </Overlay>
);

const Dialogs = observer(({ screen }: Props) => {
  const { categories, moveDialog, shares } = screen;
  const { state } = shares;
  return (
    <>
      <CategoryDialog
        visible={moveDialog.state.selectFenLeiVisable}
        categories={categories.state.sheBeiFenLeiData}
        onChoice={category => void moveDialog.selectFenLei(category)}
        onClose={() => (moveDialog.state.selectFenLeiVisable = false)}
        newCategory={moveDialog.newCategory}
      />
      <MessageDialog
        visible={state.dangQianSheBeiFenXiangVisable}
        title={t('SC1000142')}
        text={joinTexts(t('SC1000143'), `[${splitAccount(state.dangQianSheBeiFenXiangRen).account}]`, t('SC1000144'))}
        onClose={() => (state.dangQianSheBeiFenXiangVisable = false)}
      />
      <MessageDialog
        visible={state.newShareDeviceVisable}
        title={t('SC1000195')}
        text={t('SC1000196')}
        onClose={() => (state.newShareDeviceVisable = false)}
      />
      <PhoneSettingsDialog prompt={screen.phoneSettingsPrompt} />
    </>
  );
});

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.page },
  fill: { flex: 1 },
  retryPage: { flex: 1, justifyContent: 'center', backgroundColor: colors.page },
  loading: {
    position: 'absolute',
    left: 0,
    right: 0,
    top: 0,
    bottom: 0,
    alignItems: 'center',
    justifyContent: 'center',
    pointerEvents: 'none',
  },
  loadingAtTop: { justifyContent: 'flex-start', paddingTop: 10 },
  loadingPill: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    paddingVertical: 10,
    paddingHorizontal: 18,
    borderRadius: 22,
    backgroundColor: colors.card,
    boxShadow: '0 2px 10px rgba(31,35,41,0.08)',
  },
  loadingText: { color: colors.quiet, fontSize: font.small },
  noDevices: { flex: 1, alignItems: 'center', justifyContent: 'center', paddingBottom: 60 },
  panel: { padding: gutter, gap: gutter },
  card: {
    minHeight: 54,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 18,
    borderRadius: radius.card,
    backgroundColor: colors.card,
  },
  dot: { width: 7, height: 7, borderRadius: 4, backgroundColor: colors.accent },
  cardText: { flex: 1, fontSize: font.text },
  listEnd: { paddingVertical: 20, textAlign: 'center', fontSize: font.small, color: colors.quiet },
  // The round button of the tab bar covers a part of the lower edge.
  managementBar: {
    height: 68,
    paddingTop: 12,
    alignItems: 'center',
    backgroundColor: colors.card,
    borderTopWidth: 1,
    borderTopColor: colors.line,
  },
  managementText: { fontSize: font.text, fontWeight: '600', color: colors.accentDeep },
  menuBackdrop: { flex: 1, alignItems: 'flex-end', backgroundColor: 'rgba(0,0,0,0.12)' },
  menu: {
    marginRight: 8,
    paddingVertical: 6,
    borderRadius: 12,
    backgroundColor: '#33383f',
    minWidth: 190,
  },
  menuRow: { height: 48, flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 16 },
  menuText: { fontSize: font.text, color: colors.card },
  message: {
    width: '100%',
    maxWidth: 340,
    gap: 10,
    padding: 24,
    borderRadius: radius.card,
    backgroundColor: colors.card,
  },
  messageTitle: { fontSize: font.title, fontWeight: '600', textAlign: 'center' },
  messageText: { fontSize: font.text, lineHeight: 22, textAlign: 'center', color: colors.quiet },
});
