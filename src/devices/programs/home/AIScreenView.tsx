/** The home of a device's programs. */
import { StyleSheet, View } from 'react-native';

import { asScreens } from '../../../navigation/asScreen';
import { chinese, t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Card, CardHead, Page } from '../../../widgets/Page';
import { Picture } from '../../../widgets/Picture';
import { ProgressBar } from '../../../widgets/marks/ProgressBar';
import { Text } from '../../../widgets/Text';
import { colors, font, radius, space } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { type Count, countText } from '../../kit/readings/counts';
import { power, thermostat } from '../sides';
import { AIScreen, type Running, stateTexts, tiles } from './AIScreen';

function AIScreenView({ screen }: { screen: AIScreen }) {
  const { counts, running } = screen.state;
  return (
    <Page testID="program-home">
      {running ? <StatusCard screen={screen} running={running} /> : null}
      {tiles.map(tile => (
        <Touch key={tile.type} onPress={() => screen.openList(tile)}>
          <Card style={styles.card}>
            <CardHead title={t(tile.label)}>
              <Text style={styles.count}>{countText(counts?.[tile.type])}</Text>
              <Picture name="forward" size={20} color={colors.faint} />
            </CardHead>
            <Fill count={counts?.[tile.type]} runs={tile.runsIn.includes(running?.status ?? 0)} />
          </Card>
        </Touch>
      ))}
    </Page>
  );
}

function Fill({ count, runs }: { count: Count | undefined; runs: boolean }) {
  const percent = count?.total ? (count.current * 100) / count.total : 0;
  return <ProgressBar progress={runs ? Math.trunc(percent) : percent} height={10} running={runs} />;
}

function StatusCard({ screen, running: { status, name, loopsLeft, paused } }: { screen: AIScreen; running: Running }) {
  const state = stateTexts[status];
  return (
    <View testID="running">
      <Card style={styles.card}>
        <CardHead title={`${t('SC1000341')}：${name}`} />
        <View style={styles.pair}>
          <Box label={t('DIANYUANAI工作状态')} value={state ? t(state) : ''} />
          <Box label={t('DIANYUANAI剩余循环')} value={loopsLeft + chinese('次')} />
        </View>
        <View style={[styles.pair, styles.buttons]}>
          <Button
            text={t(paused ? 'DIANYUANAI开始' : 'DIANYUANAI暂停')}
            picture={paused ? 'play' : 'pause'}
            onPress={() => screen.pause(!paused)}
            style={[styles.half, paused && styles.resume]}
          />
          <Button
            text={t('DIANYUANAI终止')}
            picture="stop"
            tone="danger"
            onPress={() => screen.stop()}
            style={styles.half}
          />
        </View>
      </Card>
    </View>
  );
}

const Box = ({ label, value }: { label: string; value: string }) => (
  <View style={[styles.half, styles.box]}>
    <Text style={styles.label}>{label}</Text>
    <Text style={styles.value}>{value}</Text>
  </View>
);

const styles = StyleSheet.create({
  card: { paddingBottom: space },
  count: { marginRight: -8, color: colors.quiet, fontVariant: ['tabular-nums'] },
  pair: { flexDirection: 'row', gap: 12 },
  half: { flex: 1 },
  box: { padding: 10, gap: 4, alignItems: 'center', borderRadius: radius.field, backgroundColor: colors.page },
  label: { fontSize: font.small, textAlign: 'center', color: colors.quiet },
  value: { fontSize: font.text, fontWeight: '600', textAlign: 'center' },
  buttons: { marginTop: space },
  resume: { backgroundColor: colors.good },
});

export default asScreens(AIScreen, AIScreenView, { power, thermostat });
