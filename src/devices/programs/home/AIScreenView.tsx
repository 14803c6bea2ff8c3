/** The view of the home screen of a device's programs. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { createScreenVariants } from '../../../navigation/createScreen';
import { keepChinese, t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Card, CardHeader, Page } from '../../../widgets/Page';
import { Icon } from '../../../widgets/Icon';
import { ProgressBar } from '../../../widgets/indicators/ProgressBar';
import { Text } from '../../../widgets/Text';
import { colors, font, radius, cardPadding } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { type EntryCount, formatEntryCount } from '../../kit/readings/entryCounts';
import { WhileOnline } from '../../kit/page/OfflineView';
import { supplyFamily, regulatorFamily } from '../deviceFamily';
import { AIScreen, type RunningProgram, stateTexts, tiles } from './AIScreen';

const AIScreenView = ({ screen }: { screen: AIScreen }) => (
  <Page testID="program-home">
    <WhileOnline isOnline={screen.isOnline}>
      <Programs screen={screen} />
    </WhileOnline>
  </Page>
);

const Programs = observer(({ screen }: { screen: AIScreen }) => {
  const { counts, running } = screen.state;
  return (
    <>
      {running ? <StatusCard screen={screen} running={running} /> : null}
      {tiles.map(tile => (
        <Touch key={tile.type} onPress={() => screen.openList(tile)}>
          <Card style={styles.card}>
            <CardHeader title={t(tile.label)}>
              <Text style={styles.count}>{formatEntryCount(counts?.[tile.type])}</Text>
              <Icon name="forward" size={20} color={colors.faint} />
            </CardHeader>
            <ListFillBar count={counts?.[tile.type]} isRunning={tile.runningStates.includes(running?.status ?? 0)} />
          </Card>
        </Touch>
      ))}
    </>
  );
});

function ListFillBar({ count, isRunning }: { count: EntryCount | undefined; isRunning: boolean }) {
  const percent = count?.total ? (count.current * 100) / count.total : 0;
  return <ProgressBar progress={isRunning ? Math.trunc(percent) : percent} height={10} running={isRunning} />;
}

function StatusCard({
  screen,
  running: { status, name, loopsLeft, paused },
}: {
  screen: AIScreen;
  running: RunningProgram;
}) {
  const state = stateTexts[status];
  return (
    <View testID="running">
      <Card style={styles.card}>
        <CardHeader title={`${t('SC1000341')}：${name}`} />
        <View style={styles.pair}>
          <LabelledBox label={t('DIANYUANAI工作状态')} value={state ? t(state) : ''} />
          <LabelledBox label={t('DIANYUANAI剩余循环')} value={loopsLeft + keepChinese('次')} />
        </View>
        <View style={[styles.pair, styles.buttons]}>
          <Button
            text={t(paused ? 'DIANYUANAI开始' : 'DIANYUANAI暂停')}
            icon={paused ? 'play' : 'pause'}
            onPress={() => screen.setPaused(!paused)}
            style={[styles.half, paused && styles.resume]}
          />
          <Button
            text={t('DIANYUANAI终止')}
            icon="stop"
            tone="danger"
            onPress={() => screen.stopProgram()}
            style={styles.half}
          />
        </View>
      </Card>
    </View>
  );
}

const LabelledBox = ({ label, value }: { label: string; value: string }) => (
  <View style={[styles.half, styles.box]}>
    <Text style={styles.label}>{label}</Text>
    <Text style={styles.value}>{value}</Text>
  </View>
);

const styles = StyleSheet.create({
  card: { paddingBottom: cardPadding },
  count: { marginRight: -8, color: colors.quiet, fontVariant: ['tabular-nums'] },
  pair: { flexDirection: 'row', gap: 12 },
  half: { flex: 1 },
  box: { padding: 10, gap: 4, alignItems: 'center', borderRadius: radius.field, backgroundColor: colors.page },
  label: { fontSize: font.small, textAlign: 'center', color: colors.quiet },
  value: { fontSize: font.text, fontWeight: '600', textAlign: 'center' },
  buttons: { marginTop: cardPadding },
  resume: { backgroundColor: colors.good },
});

export default createScreenVariants(AIScreen, AIScreenView, { supply: supplyFamily, regulator: regulatorFamily });
