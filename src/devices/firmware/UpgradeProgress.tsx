/** Two ways to show the progress of an upgrade: a ring with a percentage, and a list of steps. */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { t } from '../../shell/i18n';
import { RingProgress } from '../../widgets/indicators/RingProgress';
import { Card } from '../../widgets/Page';
import { Icon } from '../../widgets/Icon';
import { AnnouncedText } from '../../widgets/AnnouncedText';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';
import { upgradeFailureText } from '../kit/firmware/firmware';
import type { UpgradeRun } from './UpgradeRun';

export interface UpgradeRingProps {
  run: UpgradeRun;
  /** What the device is doing now. */
  title: string;
  /** A second line below the title. */
  detail: string;
  /** Shown in the ring, below the percentage. */
  caption?: string;
  /** The version that is being installed. */
  latestVersion: string;
}

export const UpgradeRing = observer(({ run, title, detail, caption, latestVersion }: UpgradeRingProps) => {
  const { uiState, percent, failTitle, failErr } = run.state;
  const isDone = uiState === 'done';
  const isFailed = uiState === 'fail';
  const colorUntilDone = isFailed ? colors.bad : colors.accent;
  const color = isDone ? colors.good : colorUntilDone;
  const titleUntilDone = isFailed ? failTitle : title;
  const shownDetail = isFailed || detail === title ? '' : detail;
  return (
    <>
      <Card style={styles.ring}>
        <RingProgress
          progress={isDone ? 1 : percent / 100}
          color={color}
          trackColor={isDone ? colors.goodSoft : colors.line}
        >
          {isDone ? (
            <View style={styles.badge}>
              <Icon name="check" size={44} color={colors.card} />
            </View>
          ) : (
            <>
              <Text style={[styles.percent, isFailed && { color }]} testID="percent">
                {Math.round(percent)}
                <Text style={[styles.sign, isFailed && { color }]}>%</Text>
              </Text>
              {caption && !isFailed ? <Text style={styles.quiet}>{caption}</Text> : null}
            </>
          )}
        </RingProgress>
        <View style={styles.words}>
          <AnnouncedText style={[styles.title, (isDone || isFailed) && { color }]} testID="stage">
            {isDone ? t('升级完成') : titleUntilDone}
          </AnnouncedText>
          <Text style={styles.quiet}>{isDone ? t('设备已重启新固件') + latestVersion : shownDetail}</Text>
        </View>
      </Card>
      {isFailed && failErr ? <UpgradeError run={run} /> : null}
    </>
  );
});

/** Says why the upgrade has failed. */
export const UpgradeError = observer(({ run }: { run: UpgradeRun }) => {
  const { failTitle, failErr } = run.state;
  return (
    <View style={styles.error}>
      <Icon name="warning" size={22} color={colors.bad} />
      <AnnouncedText role="alert" style={styles.errorText}>
        {failErr ? upgradeFailureText(failErr) : failTitle}
      </AnnouncedText>
    </View>
  );
});

export interface Step {
  title: string;
  /** Shown below the title. */
  detail?: ReactNode;
  /** Shown at the right end, but only while the step is active. */
  value?: string;
}

/**
 * Shows which steps are done. `activeIdx` is the position of the active step. It is `steps.length` when all steps are
 * done, and `undefined` while none is done or active.
 */
export const StepTimeline = ({ steps, activeIdx }: { steps: Step[]; activeIdx?: number }) => (
  <Card style={styles.steps}>
    {steps.map(({ title, detail, value }, n) => {
      const isDone = n < (activeIdx ?? 0);
      const isActive = n === activeIdx;
      const isPending = !isDone && !isActive;
      const isLast = n === steps.length - 1;
      return (
        <View key={title} style={styles.step} aria-current={isActive ? 'step' : undefined}>
          <View style={styles.rail}>
            <View
              style={[
                styles.node,
                isDone && styles.nodeDone,
                isActive && styles.nodeActive,
                isDone && isLast && styles.nodeEnd,
              ]}
            >
              {isDone ? (
                <Icon name="check" size={14} color={colors.card} />
              ) : (
                <Text style={[styles.number, isActive && { color: colors.accentDeep }]}>{n + 1}</Text>
              )}
            </View>
            {isLast ? null : <View style={[styles.line, isDone && { backgroundColor: colors.accent }]} />}
          </View>
          <View style={[styles.words, styles.stepWords, isLast && { paddingBottom: 0 }]}>
            <Text style={[styles.stepTitle, isActive && styles.stepActive, isPending && { color: colors.quiet }]}>
              {title}
            </Text>
            {typeof detail === 'string' ? <Text style={styles.small}>{detail}</Text> : detail}
          </View>
          {isActive && value ? <Text style={styles.value}>{value}</Text> : null}
        </View>
      );
    })}
  </Card>
);

const styles = StyleSheet.create({
  ring: { alignItems: 'center', gap: 16, paddingTop: 24, paddingBottom: 20 },
  badge: {
    width: 76,
    height: 76,
    borderRadius: 38,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.good,
  },
  percent: { fontSize: font.giant, fontWeight: '600', fontVariant: ['tabular-nums'] },
  sign: { fontSize: font.title, fontWeight: '600' },
  words: { alignItems: 'center', gap: 4 },
  title: { fontSize: font.title, lineHeight: 24, fontWeight: '600', textAlign: 'center' },
  quiet: { minHeight: 18, color: colors.quiet, fontSize: font.small, lineHeight: 18, textAlign: 'center' },
  error: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    padding: 14,
    borderRadius: 14,
    backgroundColor: colors.badSoft,
  },
  errorText: { flex: 1, color: colors.bad },
  steps: { paddingVertical: 18 },
  step: { flexDirection: 'row', gap: 12 },
  rail: { alignItems: 'center' },
  node: {
    width: 24,
    height: 24,
    borderRadius: 12,
    borderWidth: 1.5,
    borderColor: colors.border,
    alignItems: 'center',
    justifyContent: 'center',
  },
  nodeActive: { borderColor: colors.accent, backgroundColor: colors.accentSoft },
  nodeDone: { borderColor: colors.accentBackground, backgroundColor: colors.accentBackground },
  nodeEnd: { borderColor: colors.good, backgroundColor: colors.good },
  number: { fontSize: font.small, color: colors.quiet },
  line: { flex: 1, width: 2, backgroundColor: colors.line },
  stepWords: { flex: 1, alignItems: 'stretch', paddingBottom: 14, paddingTop: 2 },
  stepTitle: { fontSize: font.text, lineHeight: 20 },
  stepActive: { fontWeight: '600' },
  small: { color: colors.quiet, fontSize: font.small, lineHeight: 18 },
  value: { color: colors.accentDeep, fontWeight: '600', lineHeight: 24, fontVariant: ['tabular-nums'] },
});
