/**
 * Shows the steps of `HotspotSetup`: joining the hotspot, or how to join it manually, then the progress and the result.
 */
import { observer } from 'mobx-react-lite';
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { createScreenVariants } from '../../../navigation/createScreen';
import { Pulse } from '../../../platform/display/Pulse';
import { t, type TextKey } from '../../../shell/i18n';
import { settings } from '../../../shell/settings';
import { Button } from '../../../widgets/buttons/Button';
import { Card, Page } from '../../../widgets/Page';
import { Icon } from '../../../widgets/Icon';
import { AnnouncedText } from '../../../widgets/AnnouncedText';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { DeviceAddedPage } from '../registration/DeviceAddedPage';
import { hotspotSsid } from '../wifi/ssid';
import { androidFlow, countdownSeconds, HotspotSetup, iphoneFlow } from './HotspotSetup';

interface Props {
  screen: HotspotSetup;
}

function HotspotSetupView({ screen }: Props) {
  const { state } = screen;
  if (state.lianJieWanCheng)
    return (
      <DeviceAddedPage
        text={state.chengGongMsg}
        onAddAnother={() => screen.navigation.close()}
        onHome={() => screen.returnToDeviceList()}
      />
    );
  if (state.qingQiuWanChengZhong) return <ProgressView screen={screen} />;
  return state.ziDongHuaLianJie ? <JoiningView /> : <ManualInstructions screen={screen} />;
}

export default createScreenVariants(HotspotSetup, HotspotSetupView, { android: androidFlow, iphone: iphoneFlow });

const JoiningView = () => (
  <Page>
    <Card style={styles.middle}>
      <ActivityIndicator size={56} color={colors.accent} />
      <AnnouncedText style={styles.joining}>{t('正在切换WIFI')}</AnnouncedText>
    </Card>
  </Page>
);

const ManualInstructions = observer(({ screen }: Props) => (
  <Page
    footer={
      <Button
        text={t(screen.state.isLianJie ? 'WODESHEBEI添加设备' : 'TIANJIA连接热点')}
        onPress={() => screen.continueOrOpenSettings()}
        testID="hotspot-button"
      />
    }
  >
    <Card style={styles.instructions}>
      <Text style={styles.instructionText}>{t('TIANJIA兼容连接').trim()}</Text>
      <View style={styles.password}>
        <Text style={styles.passwordText}>
          {t('TIANJIA兼容连接2').replace('{hotspotFactoryPassword}', settings.hotspotFactoryPassword).trim()}
        </Text>
        <Touch onPress={() => screen.copyPassword()} hitSlop={12}>
          <Text style={styles.copy}>{t('TIANJIA复制密码')}</Text>
        </Touch>
      </View>
      <Text style={styles.instructionText}>{t('TIANJIA兼容连接3')}</Text>
    </Card>
    <NetworkListIllustration />
  </Page>
));

/** A drawing of a phone's Wi-Fi settings, with the module's hotspot highlighted. */
const NetworkListIllustration = () => (
  <View aria-hidden style={styles.phone}>
    <Text style={styles.phoneTitle}>Wi-Fi</Text>
    <OtherNetworkRow nameWidth={64} />
    <Pulse>
      <View style={[styles.network, styles.hotspotRow]}>
        <Icon name="wifi" size={13} color={colors.accent} />
        <Text style={styles.hotspotName}>{hotspotSsid}</Text>
      </View>
    </Pulse>
    <OtherNetworkRow nameWidth={80} />
    <OtherNetworkRow nameWidth={48} />
    <OtherNetworkRow nameWidth={70} />
  </View>
);

/** Shows a gray bar instead of the network's name. */
const OtherNetworkRow = ({ nameWidth }: { nameWidth: number }) => (
  <View style={styles.network}>
    <Icon name="wifi" size={13} color={colors.faint} />
    <View style={[styles.otherName, { width: nameWidth }]} />
  </View>
);

type StepMark = 'running' | 'done' | undefined;
type Step = [text: TextKey, isReached: boolean, mark: StepMark];

function createStepMark(isRunning: boolean, isDone: boolean): StepMark {
  if (isDone) return 'done';
  return isRunning ? 'running' : undefined;
}

/** The first two steps depend only on the elapsed time, because the app can't observe them. */
function createProgressSteps(time: number, isRegistering: boolean): Step[] {
  const elapsed = countdownSeconds - time;
  return [
    ['TIANJIA正在配置', elapsed >= 1, createStepMark(true, elapsed >= 1)],
    ['TIANJIA获取设备信息', elapsed >= 2, createStepMark(elapsed >= 2, elapsed > 2)],
    ['TIANJIA发送联网信息', isRegistering, createStepMark(elapsed > 2, isRegistering)],
    ['TIANJIA保存设备', isRegistering, createStepMark(isRegistering, false)],
  ];
}

const ProgressView = observer(({ screen }: Props) => {
  const { time, saveSheBei } = screen.state;
  const secondsLeft = Math.max(0, time);
  const markTexts = { running: '...', done: `  (${t('SHUZIJIANPANDONE')})` };
  return (
    <Page testID="hotspot-progress">
      <Card style={styles.middle}>
        <Text role="timer" style={styles.seconds}>{`${secondsLeft}s`}</Text>
        <View style={styles.bar}>
          <View style={[styles.remainingBar, { width: `${(100 * secondsLeft) / countdownSeconds}%` }]} />
        </View>
        <View style={styles.steps}>
          {createProgressSteps(time, saveSheBei).map(([text, isReached, mark]) => (
            <Text key={text} style={[styles.step, isReached && styles.reached]}>
              {t(text) + (mark ? markTexts[mark] : '')}
            </Text>
          ))}
        </View>
      </Card>
    </Page>
  );
});

const styles = StyleSheet.create({
  middle: { alignItems: 'center', gap: 20, paddingVertical: 48 },
  joining: { lineHeight: 22, textAlign: 'center' },
  instructions: { paddingVertical: 16, gap: 12 },
  instructionText: { lineHeight: 21 },
  password: {
    minHeight: 44,
    flexDirection: 'row',
    alignItems: 'center',
    paddingHorizontal: 12,
    borderRadius: 10,
    backgroundColor: colors.page,
  },
  passwordText: { flex: 1, fontWeight: '600' },
  copy: { fontWeight: '600', color: colors.accentDeep },
  phone: {
    alignSelf: 'center',
    width: 135,
    height: 240,
    gap: 4,
    padding: 5,
    borderRadius: 20,
    borderWidth: 3,
    borderColor: colors.faint,
    backgroundColor: colors.card,
  },
  phoneTitle: { marginVertical: 12, fontSize: font.small, fontWeight: '600', textAlign: 'center' },
  network: { height: 28, flexDirection: 'row', alignItems: 'center', gap: 4, paddingHorizontal: 4, borderRadius: 6 },
  otherName: { height: 6, borderRadius: 3, backgroundColor: colors.border },
  hotspotRow: { backgroundColor: colors.accentSoft },
  hotspotName: { fontSize: font.tiny, fontWeight: '600', color: colors.accentDeep },
  seconds: { fontSize: font.huge, fontWeight: '600', fontVariant: ['tabular-nums'] },
  bar: { width: '72%', height: 8, borderRadius: 4, overflow: 'hidden', backgroundColor: colors.line },
  remainingBar: { height: '100%', backgroundColor: colors.accent },
  steps: { alignSelf: 'stretch', gap: 14, marginTop: 8 },
  step: { textAlign: 'center' },
  reached: { color: colors.accentDeep },
});
