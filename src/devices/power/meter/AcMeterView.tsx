/** The screen of the AC meter: the chart, the controls, the live readings and the totals. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { createScreen } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { ChartWebView } from '../../../widgets/charts/ChartWebView';
import { Card, CardHeader, Page, Row } from '../../../widgets/Page';
import { Icon } from '../../../widgets/Icon';
import { Text } from '../../../widgets/Text';
import { colors, font, cardPadding } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { WhileOnline } from '../../kit/page/OfflineView';
import { CellBar } from '../CellBar';
import { AcMeter } from './AcMeter';
import { createMeterCells } from './createMeterCells';
import { liveReadings, type Reading, totalReadings } from './meterRecord';

interface Props {
  screen: AcMeter;
}

const AcMeterView = ({ screen }: Props) => (
  <Page testID="meter">
    <WhileOnline isOnline={screen.state.zaiXian}>
      <Chart screen={screen} />
      <Controls screen={screen} />
      <LiveData screen={screen} />
      <Totals screen={screen} />
    </WhileOnline>
  </Page>
);

const Chart = observer(({ screen }: Props) => (
  <Card style={styles.chart}>
    <View style={styles.inset}>
      <CardHeader title={t('INDEXWENDU01趋势')}>
        <Text style={styles.label}>{t('INDEXWENDU01局域网数据')}</Text>
        <View style={styles.end}>
          <Touch onPress={() => void screen.daoChuShuJu()} hitSlop={8} style={styles.export}>
            <Icon name="download" size={16} color={colors.accentDeep} />
            <Text style={styles.exportText}>{t('INDEXWENDU01导出')}</Text>
          </Touch>
        </View>
      </CardHeader>
    </View>
    <ChartWebView option={screen.state.chartOption} height={150} backgroundColor={colors.card} testID="chart" />
    <Text style={[styles.label, styles.count]} testID="count">
      {`${t('INDEXWENDU01已采集')} ${screen.state.shangChuanTiaoShu} ${t('INDEXWENDU01条')}`.trim()}
    </Text>
  </Card>
));

const Controls = observer(({ screen }: Props) => <CellBar cells={createMeterCells(screen)} />);

const ReadingValue = observer(({ screen, reading }: Props & { reading: Reading }) => (
  <View style={styles.amount}>
    <Text style={styles.value}>{reading.formatValue(screen.state.record) ?? '--'}</Text>
    <Text style={styles.label}>{reading.getUnit(screen.state.record)}</Text>
  </View>
));

const LiveData = ({ screen }: Props) => (
  <Card style={styles.readings}>
    <View style={styles.inset}>
      <CardHeader title={t('DIANLIANG实时数据')} />
    </View>
    <View style={styles.grid}>
      {liveReadings.map(reading => (
        <View key={reading.id} accessible style={styles.reading} testID={reading.id}>
          <ReadingValue screen={screen} reading={reading} />
          <Text style={styles.label}>{t(reading.label)}</Text>
        </View>
      ))}
    </View>
  </Card>
);

/** Each total has a line of its own, because its number gets longer over time. */
const Totals = ({ screen }: Props) => (
  <Card>
    <CardHeader title={t('DIANLIANG累计数据')} />
    {totalReadings.map(reading => (
      <Row
        key={reading.id}
        label={t(reading.label)}
        value={<ReadingValue screen={screen} reading={reading} />}
        last={reading === totalReadings.at(-1)}
        testID={reading.id}
      />
    ))}
  </Card>
);

export default createScreen(AcMeter, AcMeterView);

const edgePadding = 4;
const styles = StyleSheet.create({
  chart: { paddingHorizontal: edgePadding },
  inset: { paddingHorizontal: cardPadding - edgePadding },
  end: { flex: 1, alignItems: 'flex-end' },
  export: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  exportText: { color: colors.accentDeep, fontSize: font.small, fontWeight: '600' },
  label: { color: colors.quiet, fontSize: font.small, textAlign: 'center' },
  count: { paddingBottom: 12, fontVariant: ['tabular-nums'] },
  readings: { paddingHorizontal: edgePadding, paddingBottom: 6 },
  grid: { flexDirection: 'row', flexWrap: 'wrap' },
  reading: { width: '33.3%', alignItems: 'center', gap: 4, paddingBottom: 14 },
  amount: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'baseline', justifyContent: 'center', columnGap: 2 },
  value: { fontSize: font.text, fontWeight: '600', fontVariant: ['tabular-nums'] },
});
