/** What the log of temperatures, humidities and levels shows. */
import { observer } from 'mobx-react-lite';
import { useCallback, useMemo } from 'react';
import { StyleSheet } from 'react-native';

import { asScreen } from '../../navigation/asScreen';
import { t } from '../../shell/i18n';
import { Picture } from '../../widgets/Picture';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';
import { type Column, TableRow } from '../kit/lists/Table';
import { listCurve } from './records/chartOptions';
import { LogChart } from './records/LogPieces';
import { LogTable } from './records/LogTable';
import { LevelLog, type Sample, SampleLog } from './SampleLog';

const columns: Column[] = [
  { width: 44, align: 'left' },
  { flex: 1, align: 'center' },
  { width: 70, align: 'right' },
];

const Chart = observer(({ screen }: { screen: SampleLog }) => {
  const { list } = screen.list.state;
  return <LogChart option={useMemo(() => listCurve(list), [list])} />;
});

const SampleLogView = ({ screen }: { screen: SampleLog }) => {
  const { list, range, run } = screen;
  // A new unit always comes with new rows.
  const row = useCallback(
    (sample: Sample, n: number) => (
      <TableRow columns={columns} cells={[String(n + 1), sample.time, screen.cellOf(sample)]} />
    ),
    [screen],
  );
  const unit = screen.hasOneUnit ? (
    screen.valueHead
  ) : (
    <Touch onPress={() => screen.switchUnit()} reach={12} style={styles.unit} testID="value-head">
      <Picture name="swap" size={14} color={colors.accentDeep} />
      <Text style={styles.unitText}>{screen.valueHead}</Text>
    </Touch>
  );
  return (
    <LogTable
      list={list}
      range={range}
      columns={columns}
      heads={[t('WENDURIZHI序号'), t('WENDURIZHI时间'), unit]}
      row={row}
      chart={<Chart screen={screen} />}
      run={run}
      onExport={() => void screen.daoChuShuJu()}
    />
  );
};

export default asScreen(SampleLog, SampleLogView);
export const LevelLogScreen = asScreen(LevelLog, SampleLogView);

const styles = StyleSheet.create({
  unit: { minHeight: 28, minWidth: 44, flexDirection: 'row', alignItems: 'center', justifyContent: 'flex-end', gap: 2 },
  unitText: { color: colors.accentDeep, fontSize: font.small, fontWeight: '600' },
});
