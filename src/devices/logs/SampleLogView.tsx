/** The view of `SampleLog`, for temperatures, humidities and levels. */
import { observer } from 'mobx-react-lite';
import { useCallback, useMemo } from 'react';
import { StyleSheet } from 'react-native';

import { createScreen } from '../../navigation/createScreen';
import { t } from '../../shell/i18n';
import { Icon } from '../../widgets/Icon';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';
import { type Column, TableRow } from '../kit/lists/TableRow';
import { createPlainChart } from './records/chartOptions';
import { LogChart } from './records/logComponents';
import { LogTable } from './records/LogTable';
import { LevelLog, type Sample, SampleLog } from './SampleLog';

/**
 * Shows samples as numbered rows with a chart, for temperatures, humidities and levels alike. Rows
 * and chart both get their values through the screen, which converts them to the unit shown. A tap
 * on the header of the value column switches the unit and reloads the list, and the new list then
 * updates both.
 */
const columns: Column[] = [
  { width: 44, align: 'left' },
  { flex: 1, align: 'center' },
  { width: 70, align: 'right' },
];

const SampleChart = observer(({ screen }: { screen: SampleLog }) => {
  // The memo below compares `list` by identity, so the chart follows a replaced array, but a
  // change inside the same array wouldn't rebuild the option.
  const { list } = screen.list.state;
  // Like the rows, the chart only depends on the list, because a change of the unit reloads it.
  const option = useMemo(() => createPlainChart(screen.createChartPoints(list), screen.unitSign), [screen, list]);
  return <LogChart option={option} />;
});

const SampleLogView = ({ screen }: { screen: SampleLog }) => {
  const { list, range, logExport } = screen;
  // `formatValue` depends on the unit, but a change of the unit reloads all rows. So the function can stay the same.
  const renderRow = useCallback(
    (sample: Sample, n: number) => (
      <TableRow columns={columns} cells={[String(n + 1), sample.time, screen.formatValue(sample)]} />
    ),
    [screen],
  );
  // Humidity gets a plain header because `switchUnit` turns every unit except "C" into "C": a tap
  // would change "%" to "C", and the filter would then ask for temperatures.
  const unitHeader = screen.hasOneUnit ? (
    screen.valueHeader
  ) : (
    <Touch onPress={() => screen.switchUnit()} hitSlop={12} style={styles.unit} testID="value-head">
      <Icon name="swap" size={14} color={colors.accentDeep} />
      <Text style={styles.unitText}>{screen.valueHeader}</Text>
    </Touch>
  );
  return (
    <LogTable
      list={list}
      range={range}
      columns={columns}
      headers={[t('WENDURIZHI序号'), t('WENDURIZHI时间'), unitHeader]}
      renderRow={renderRow}
      chart={<SampleChart screen={screen} />}
      logExport={logExport}
      onExport={() => void screen.daoChuShuJu()}
    />
  );
};

export default createScreen(SampleLog, SampleLogView);
/**
 * `LevelLog` fixes `hasOneUnit` to true, so this screen never offers the unit switch.
 */
export const LevelLogScreen = createScreen(LevelLog, SampleLogView);

const styles = StyleSheet.create({
  unit: { minHeight: 28, minWidth: 44, flexDirection: 'row', alignItems: 'center', justifyContent: 'flex-end', gap: 2 },
  unitText: { color: colors.accentDeep, fontSize: font.small, fontWeight: '600' },
});
