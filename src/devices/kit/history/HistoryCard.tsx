/** A history's card: the chart, and under it the range slider between "cut" and "restore". */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { useColumn } from '../../../widgets/column';
import { ChartRangeSlider, sliderMargin } from '../../../widgets/charts/ChartRangeSlider';
import { LineChartClass } from '../../../widgets/charts/LineChartClass';
import type { Series } from '../../../widgets/charts/series';
import { Card, CardHead } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors, font, gutter, space } from '../../../widgets/theme';
import { Tool } from '../../../widgets/buttons/Tool';
import { type ChartWindow, lastIndexOf } from './ChartWindow';

const inset = 6;
const buttonWidth = 40;

export interface HistoryCardProps {
  window: ChartWindow;
  title?: string;
  /** Another chart than the line chart. It should be a component that stays the same, so that its page stays loaded. */
  Chart?: (props: { series: Series; width: number }) => ReactNode;
  withoutSlider?: boolean;
  /** The slider has no sparkline. */
  plainSlider?: boolean;
  /** Below the slider. */
  children?: ReactNode;
}

export const HistoryCard = observer(function HistoryCard(props: HistoryCardProps) {
  const { window: chartWindow, title, Chart = LineChartClass, withoutSlider, plainSlider, children } = props;
  const { loadLocalData, loadCloudData, chart, riZhiData, logMultiSliderValue } = chartWindow.state;
  const width = useColumn().width - 2 * (gutter + inset);
  const loading = loadLocalData ? t('WENDU拉取本地数据') : loadCloudData ? t('WENDU拉取云端数据') : undefined;
  return (
    <Card style={styles.card}>
      {title ? (
        <View style={styles.head}>
          <CardHead title={title} />
        </View>
      ) : null}
      <View style={!title && styles.untitled}>
        <Chart series={chart} width={width} />
      </View>
      {/* In the slider's place, so that nothing below jumps when the loading ends. */}
      {loading ? (
        <View style={[styles.bar, styles.loading]}>
          <ActivityIndicator color={colors.accent} />
          <Text style={styles.loadingText}>{loading}</Text>
        </View>
      ) : withoutSlider ? null : (
        <View style={styles.bar}>
          <Tool picture="cut" label={t('剪切')} onPress={chartWindow.cut} size={20} style={styles.tool} />
          <ChartRangeSlider
            values={logMultiSliderValue}
            max={lastIndexOf(riZhiData)}
            data={plainSlider ? undefined : riZhiData.values}
            sliderLength={width - 2 * (buttonWidth + sliderMargin)}
            onValuesChange={chartWindow.slide}
          />
          <Tool picture="restore" label={t('还原')} onPress={chartWindow.restore} size={20} style={styles.tool} />
        </View>
      )}
      {children}
    </Card>
  );
});

const styles = StyleSheet.create({
  card: { paddingHorizontal: inset, paddingBottom: inset },
  head: { paddingHorizontal: space - inset },
  untitled: { paddingTop: 12 },
  bar: { height: 44, flexDirection: 'row', alignItems: 'center' },
  loading: { justifyContent: 'center', gap: 8 },
  loadingText: { color: colors.quiet, fontSize: font.small },
  tool: { width: buttonWidth },
});
