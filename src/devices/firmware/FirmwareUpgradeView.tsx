/** The view of the firmware upgrade for PWM generators. */
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { createScreen } from '../../navigation/createScreen';
import { joinTexts, t, type TextKey } from '../../shell/i18n';
import { ProgressBar } from '../../widgets/indicators/ProgressBar';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';
import { StepTimeline, UpgradeError } from './UpgradeProgress';
import { FirmwareUpgradeScreen } from './FirmwareUpgradeScreen';
import { Hint, NewVersionHint, UpgradePage, VersionComparison } from './UpgradePage';

const steps: [title: TextKey, detail: TextKey][] = [
  ['固件下载中', '正在下载固件'],
  ['固件下载完成', '升级包已下载并通过完整性校验'],
  ['产品进入升级状态', '设备切换至升级模式暂停正常业务'],
  ['开始升级', '擦除旧固件分区准备写入'],
  ['同步分包信息', '与设备同步分包序号与校验信息'],
  ['固件写入', '等待分包同步完成'],
  ['升级完成', '设备校验新固件并自动重启'],
];
/** The step "Syncing Packets". It also shows the progress of writing, which happens at the same time. */
const writingStep = 4;
/**
 * The active step for each stage that the generator reports. Before the first report, step 0 is active: the download.
 */
const stepByStage: Partial<Record<number, number>> = { 0: 1, 1: 2, 2: 3, 3: 3, 4: writingStep, 5: 5 };

const WritingProgress = ({ percent }: { percent: number }) => (
  <View style={styles.writing}>
    <View style={styles.row}>
      <ActivityIndicator size={14} color={colors.accent} />
      <Text style={styles.text}>
        {percent < 1
          ? t('分包写入中请保持设备通电')
          : joinTexts(t('已写入'), Math.round(percent), t('分包写入中请勿断电'))}
      </Text>
    </View>
    <ProgressBar progress={Math.max(0, percent)} height={6} />
  </View>
);

const PwmUpgradeView = ({ screen }: { screen: FirmwareUpgradeScreen }) => {
  const { uiState, stepCode, writePct } = screen.run.state;
  const isDone = uiState === 'done';
  const activeIdx = isDone ? steps.length : (stepByStage[stepCode] ?? 0);
  const renderDetail = (detail: TextKey, step: number) => {
    if (step !== writingStep) return t(detail);
    if (isDone) return t('固件校验通过设备重启完成');
    if (activeIdx > writingStep) return t('全部分包写入完成等待设备重启');
    return activeIdx === writingStep ? <WritingProgress percent={writePct} /> : t(detail);
  };
  const hasFailed = uiState === 'fail';
  return (
    <UpgradePage screen={screen}>
      {uiState === 'idle' || hasFailed ? (
        <>
          <VersionComparison screen={screen} />
          {hasFailed ? <UpgradeError run={screen.run} /> : <NewVersionHint screen={screen} />}
        </>
      ) : (
        <>
          <StepTimeline
            activeIdx={activeIdx}
            steps={steps.map(([title, detail], n) => ({ title: t(title), detail: renderDetail(detail, n) }))}
          />
          <Hint icon="warning">{t('升级过程约需分钟')}</Hint>
        </>
      )}
    </UpgradePage>
  );
};
export default createScreen(FirmwareUpgradeScreen, PwmUpgradeView);

const styles = StyleSheet.create({
  writing: { gap: 8, paddingTop: 2 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  text: { flex: 1, color: colors.quiet, fontSize: font.small, lineHeight: 18 },
});
