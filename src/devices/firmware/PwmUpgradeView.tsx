/** The page on which the controller of a PWM generator gets new firmware. */
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { asScreen } from '../../navigation/asScreen';
import { joined, t, type TextKey } from '../../shell/i18n';
import { ProgressBar } from '../../widgets/marks/ProgressBar';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';
import { StepTimeline } from './UpgradeProgress';
import { FirmwareUpgradeScreen } from './PwmUpgrade';
import { Hint, NewVersion, UpgradePage, Versions } from './UpgradePage';

const steps: [title: TextKey, detail: TextKey][] = [
  ['固件下载中', '正在下载固件'],
  ['固件下载完成', '升级包已下载并通过完整性校验'],
  ['产品进入升级状态', '设备切换至升级模式暂停正常业务'],
  ['开始升级', '擦除旧固件分区准备写入'],
  ['同步分包信息', '与设备同步分包序号与校验信息'],
  ['固件写入', '等待分包同步完成'],
  ['升级完成', '设备校验新固件并自动重启'],
];
/** The packets are written while their step is still called synchronising. */
const writing = 4;
/** The step that each stage belongs to; before the first report the device is loading. */
const stepOf: Partial<Record<number, number>> = { 0: 1, 1: 2, 2: 3, 3: 3, 4: writing, 5: 5 };

const Writing = ({ percent }: { percent: number }) => (
  <View style={styles.writing}>
    <View style={styles.row}>
      <ActivityIndicator size={14} color={colors.accent} />
      <Text style={styles.text}>
        {percent < 1
          ? t('分包写入中请保持设备通电')
          : joined(t('已写入'), Math.round(percent), t('分包写入中请勿断电'))}
      </Text>
    </View>
    <ProgressBar progress={Math.max(0, percent)} height={6} />
  </View>
);

const PwmUpgradeView = ({ screen }: { screen: FirmwareUpgradeScreen }) => {
  const { uiState, stepCode, writePct } = screen.run.state;
  const done = uiState === 'done';
  const activeIdx = done ? -1 : (stepOf[stepCode] ?? 0);
  const written = done ? '固件校验通过设备重启完成' : '全部分包写入完成等待设备重启';
  return (
    <UpgradePage screen={screen}>
      {uiState === 'idle' ? (
        <>
          <Versions screen={screen} />
          <NewVersion screen={screen} />
        </>
      ) : (
        <>
          <StepTimeline
            activeIdx={activeIdx}
            steps={steps.map(([title, detail], n) => {
              const more = n === writing && (done || activeIdx > n) ? written : detail;
              return {
                title: t(title),
                detail: n === writing && activeIdx === n ? <Writing percent={writePct} /> : t(more),
              };
            })}
          />
          <Hint picture="warning">{t('升级过程约需分钟')}</Hint>
        </>
      )}
    </UpgradePage>
  );
};
export default asScreen(FirmwareUpgradeScreen, PwmUpgradeView);

const styles = StyleSheet.create({
  writing: { gap: 8, paddingTop: 2 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  text: { flex: 1, color: colors.quiet, fontSize: font.small, lineHeight: 18 },
});
