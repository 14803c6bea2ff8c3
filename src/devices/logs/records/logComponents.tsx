/** The components of the log screens. */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { DateUtils } from '../../../shell/dates';
import { I18n, t, type TextKey } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { type ChartOption, ChartWebView } from '../../../widgets/charts/ChartWebView';
import { WaitModal } from '../../../widgets/overlay/dialogs';
import { Card, Row } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors, font, cardPadding } from '../../../widgets/theme';
import { DateTimePicker } from '../../../widgets/wheels/DateTimePicker';
import { type Column, TableHeader } from '../../kit/lists/TableRow';
import type { LogExport } from './LogExport';
import type { RangeEdge, LogRange } from './LogRange';

const edges: [RangeEdge, TextKey][] = [
  ['startTime', 'WENDURIZHI开始'],
  ['endTime', 'WENDURIZHI结束'],
];

interface RangeBarProps {
  range: LogRange;
  onQuery: () => void;
  /** Only for screens with an export. */
  onExport?: () => void;
  /** Only for screens with an export. */
  logExport?: LogExport;
}

/** The card with the start and end of the time range, and the buttons for query and export. */
export const RangeBar = observer(({ range, onQuery, onExport, logExport }: RangeBarProps) => {
  const { state } = range;
  const query = () => {
    range.updateEnd();
    onQuery();
  };
  return (
    <Card style={styles.bar}>
      {edges.map(([edge, label]) => (
        <Row
          key={edge}
          label={t(label)}
          value={<Text style={styles.time}>{DateUtils.formatDate(state[edge], 'yyyy-MM-dd HH:mm')}</Text>}
          onPress={() => range.openPicker(edge)}
          last={edge === 'endTime'}
          testID={edge}
        />
      ))}
      <View style={styles.buttons}>
        <Button text={t('WENDURIZHI查询')} onPress={query} style={styles.button} />
        {onExport ? (
          <Button text={t('DIANYUAN数据导出')} tone="quiet" onPress={onExport} style={styles.button} />
        ) : null}
      </View>
      {logExport ? <ExportProgress logExport={logExport} /> : null}
    </Card>
  );
});

export const RangePicker = observer(({ range }: { range: LogRange }) => {
  const { picker } = range.state;
  if (!picker) return null;
  return (
    <DateTimePicker
      show
      mode={picker.step}
      value={range.state[picker.edge]}
      locale={I18n.locale}
      onChange={picked => range.onDateTimePicked(picked)}
      closeEvent={() => range.closePicker()}
    />
  );
});

/**
 * The number of exported rows. This is a separate component, so that only this text renders again when the next page of
 * an export arrives.
 */
const ExportProgress = observer(({ logExport: { state } }: { logExport: LogExport }) =>
  state.waitModalShow ? (
    <Text style={styles.progress} testID="progress">
      {`${t('WENDURIZHI已导出')}：${state.exportSize}`}
    </Text>
  ) : null,
);

export const ExportWaitDialog = observer(({ logExport }: { logExport: LogExport }) => (
  <WaitModal modalShow={logExport.state.waitModalShow} onClose={() => logExport.hideProgress()} />
));

export const LogChart = ({ option }: { option: ChartOption }) => (
  <Card style={styles.chart}>
    <ChartWebView option={option} height={110} backgroundColor={colors.card} testID="chart" />
  </Card>
);

/** Says that the cloud keeps the records for 15 days. */
export const RetentionNote = () => <Text style={styles.note}>{t('WENDURIZHI注意云端记录最多保留15天数据')}</Text>;

export const LogTableHeader = (props: { columns: readonly Column[]; cells: readonly ReactNode[] }) => (
  <View style={styles.head}>
    <TableHeader {...props} />
  </View>
);

const styles = StyleSheet.create({
  bar: { paddingBottom: cardPadding },
  time: { fontSize: font.text, fontVariant: ['tabular-nums'] },
  buttons: { flexDirection: 'row', gap: 10, paddingTop: 2 },
  button: { flexGrow: 1, height: 44, paddingHorizontal: 8 },
  progress: { marginTop: 12, color: colors.quiet, fontSize: font.small, textAlign: 'center' },
  chart: { paddingHorizontal: 4, paddingTop: 10, paddingBottom: 6 },
  note: { marginHorizontal: 4, color: colors.bad, fontSize: font.small },
  head: { paddingTop: 8 },
});
