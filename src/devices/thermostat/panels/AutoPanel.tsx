/** A thermostat that regulates by itself: its reading, what it is doing, and what it aims at. */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { Switch } from '../../../widgets/entry/Switch';
import { Card, Row } from '../../../widgets/Page';
import { Segments } from '../../../widgets/entry/Segments';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Work } from '../../kit/page/BigReading';
import { huoQuGongZuoZhuangTaiTuBiaoLaoSheBei, longWordOf, type WorkState } from '../../kit/readings/workStates';
import type { Calibration } from '../controls/Calibration';
import { say } from '../line/models';
import type { ThermostatLine } from '../line/ThermostatLine';
import { CalibrateButton, ModeHead, Reading } from './Reading';
import { type PanelProps, ValueRow } from './ValueRow';

export const WorkMark = ({ work }: { work: WorkState | undefined }) =>
  work ? <Work work={work} text={t(longWordOf(work))} /> : null;

export const RelayWork = observer(({ line }: { line: ThermostatLine }) => {
  const { relay = NaN, direction } = line.state.status ?? {};
  const { relayWords } = line.rules;
  if (!relayWords) return <WorkMark work={huoQuGongZuoZhuangTaiTuBiaoLaoSheBei(relay, direction)} />;
  const text = relayWords[relay];
  return text ? (
    <Work work={relay ? { picture: 'pump', active: 'cool' } : { picture: 'standby' }} text={say(text)} />
  ) : null;
});

/** What is measured, beside what the device does about it. */
export const NowRow = ({ work, children }: { work: ReactNode; children: ReactNode }) => (
  <View style={styles.now}>
    <View style={styles.left}>{children}</View>
    <View style={styles.right}>
      <Text style={styles.caption}>{t('INDEXWENDU01状态')}</Text>
      {work}
    </View>
  </View>
);

export const Current = observer(
  ({ line, calibration, mark }: { line: ThermostatLine; calibration: Calibration; mark?: ReactNode }) => (
    <>
      {line.hasSensorFault ? null : (
        <View style={styles.above}>
          {mark ?? <Text style={styles.caption}>{t('INDEXWENDU01当前')}</Text>}
          <CalibrateButton calibration={calibration} />
        </View>
      )}
      <Reading line={line} />
    </>
  ),
);

/** Whoever taps "Heat" gets heat, also where a report has just marked it. */
export const Direction = observer(({ line, switches }: Pick<PanelProps, 'line' | 'switches'>) => (
  <Segments
    small
    label={t('INDEXWENDU01模式')}
    choices={[
      { label: say(line.rules.directions.H), value: true },
      { label: say(line.rules.directions.C), value: false },
    ]}
    marked={switches.isOn('mode')}
    onChoice={heats => switches.set('mode', heats)}
  />
));

type AutoPanelProps = PanelProps & {
  calibration: Calibration;
  /** In place of the one relay's state. */
  work?: ReactNode;
  /** Below the set point. */
  children?: ReactNode;
};

export const AutoPanel = observer(({ line, switches, calibration, work, children, ...value }: AutoPanelProps) => (
  <Card>
    <ModeHead line={line} mode="A" switches={switches} />
    <NowRow work={work ?? <RelayWork line={line} />}>
      <Current line={line} calibration={calibration} />
    </NowRow>
    <ValueRow {...value} name="setPoint" />
    {line.rules.hasDirection ? (
      <Row label={t('INDEXWENDU01模式')} value={<Direction line={line} switches={switches} />} />
    ) : null}
    {children}
    <ValueRow {...value} name="hysteresis" />
    <ValueRow {...value} name="delay" last>
      <Switch on={switches.isOn('sw_dly')} label={t('INDEXWENDU01延时')} onPress={() => switches.flip('sw_dly')} />
    </ValueRow>
  </Card>
));

const styles = StyleSheet.create({
  now: {
    flexDirection: 'row',
    gap: 4,
    paddingTop: 4,
    paddingBottom: 12,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.line,
  },
  left: { flex: 1, justifyContent: 'center' },
  right: { minWidth: 88, minHeight: 78, alignItems: 'center', gap: 4, paddingTop: 8 },
  above: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  caption: { fontSize: font.small, color: colors.quiet },
});
