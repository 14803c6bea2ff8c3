/**
 * A card with a history chart. Below the chart are a range slider, a button that crops to its selection, and an undo
 * button.
 */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { usePageSize } from '../../../widgets/usePageSize';
import { ChartRangeSlider, sliderMargin } from '../../../widgets/charts/ChartRangeSlider';
import { LineChartClass } from '../../../widgets/charts/LineChartClass';
import type { Series } from '../../../widgets/charts/series';
import { Card, CardHeader } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors, font, gutter, cardPadding } from '../../../widgets/theme';
import { IconButton } from '../../../widgets/buttons/IconButton';
import { type ChartWindow, maxSliderValue } from './ChartWindow';

const cardInset = 6;
const buttonWidth = 40;

export interface HistoryCardProps {
  window: ChartWindow;
  title?: string;
  /** Draws the chart instead of `LineChartClass`. Pass the same component at every render, or its web view reloads. */
  Chart?: (props: { series: Series; width: number }) => ReactNode;
  withoutSlider?: boolean;
  /** Hides the small line chart above the slider's track. */
  withoutSparkline?: boolean;
  /** Shown below the slider. */
  children?: ReactNode;
}

export const HistoryCard = observer(function HistoryCard(props: HistoryCardProps) {
  const { window: chartWindow, title, Chart = LineChartClass, withoutSlider, withoutSparkline, children } = props;
  const { loadLocalData, loadCloudData, chart, riZhiData, logMultiSliderValue } = chartWindow.state;
  const width = usePageSize().width - 2 * (gutter + cardInset);
  let loadingText: string | undefined;
  if (loadLocalData) loadingText = t('WENDU拉取本地数据');
  else if (loadCloudData) loadingText = t('WENDU拉取云端数据');
  const isSliderShown = !loadingText && !withoutSlider;
  return (
    <Card style={styles.card}>
      {title ? (
        <View style={styles.header}>
          <CardHeader title={title} />
        </View>
      ) : null}
      <View style={!title && styles.untitled}>
        <Chart series={chart} width={width} />
      </View>
      {/* The loading text takes the slider's place, so that nothing below moves when loading ends. */}
      {loadingText ? (
        <View style={[styles.sliderRow, styles.loading]}>
          <ActivityIndicator color={colors.accent} />
          <Text style={styles.loadingText}>{loadingText}</Text>
        </View>
      ) : null}
      {isSliderShown ? (
        <View style={styles.sliderRow}>
          <IconButton
            icon="cut"
            label={t('剪切')}
            onPress={chartWindow.cropToSelection}
            size={20}
            style={styles.button}
          />
          <ChartRangeSlider
            values={logMultiSliderValue}
            max={maxSliderValue(riZhiData)}
            data={withoutSparkline ? undefined : riZhiData}
            sliderLength={width - 2 * (buttonWidth + sliderMargin)}
            onValuesChange={chartWindow.selectRange}
          />
          <IconButton
            icon="restore"
            label={t('还原')}
            onPress={chartWindow.restoreFullSeries}
            size={20}
            style={styles.button}
          />
        </View>
      ) : null}
      {children}
    </Card>
  );
});

const styles = StyleSheet.create({
  card: { paddingHorizontal: cardInset, paddingBottom: cardInset },
  header: { paddingHorizontal: cardPadding - cardInset },
  untitled: { paddingTop: 12 },
  sliderRow: { height: 44, flexDirection: 'row', alignItems: 'center' },
  loading: { justifyContent: 'center', gap: 8 },
  loadingText: { color: colors.quiet, fontSize: font.small },
  button: { width: buttonWidth },
});
