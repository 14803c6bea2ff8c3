/** Demos of progress rings, bars and live charts. */
import { View } from 'react-native';

import { ArcProgressCard } from '../../src/devices/kit/page/ArcProgressCard';
import { formatChartCurrent, formatVoltage } from '../../src/devices/kit/readings/formats';
import { HeatArc } from '../../src/widgets/charts/gauges/HeatArc';
import { emptyTrace, pushData, type TraceOptions } from '../../src/widgets/charts/live/liveTrace';
import { VoltAmpChart } from '../../src/widgets/charts/live/VoltAmpChart';
import { WaveBar } from '../../src/widgets/charts/live/WaveBar';
import { ProgressBar } from '../../src/widgets/indicators/ProgressBar';
import { RingProgress } from '../../src/widgets/indicators/RingProgress';
import { Text } from '../../src/widgets/Text';
import { colors } from '../../src/widgets/theme';
import { createDemo, type WidgetDemo } from '../createDemo';
import { WithState, showCall } from '../simulatedScreen';

const colorChoices = [undefined, colors.teal, colors.violet] as const;

/** Creates the readings of a simulated power supply, one per second. */
function createTrace(count: number, options: TraceOptions) {
  let trace = emptyTrace;
  for (let second = 0; second < count; second++) {
    const timestamp = 1_800_000_000_000 + second * 1000;
    const reading = { timestamp, voltage: 12 + 3 * Math.sin(second), current: 1.5 + Math.cos(second / 2) };
    trace = pushData(trace, reading, options);
  }
  return trace;
}

const fillColors = { one: [colors.accent], two: [colors.good, colors.accent] };

export const charts: WidgetDemo[] = [
  createDemo(
    'RingProgress',
    {
      progress: [0.4, 0, 0.75, 1],
      size: [undefined, 96, 240],
      thickness: [undefined, 4, 30],
      color: colorChoices,
      trackColor: [undefined, colors.goodSoft],
      centerColor: [undefined, colors.accentSoft],
    },
    options => (
      <RingProgress {...options}>
        <Text>{options.progress * 100}%</Text>
      </RingProgress>
    ),
  ),
  createDemo(
    'ArcProgressCard',
    {
      percent: [41, undefined, '0.3', 105],
      strokeWidth: [undefined, 4, 14],
      ringActiveColor: colorChoices,
      ringBgColor: [undefined, colors.border],
      percentTextColor: colorChoices,
      labelTextColor: colorChoices,
      valueTextColor: colorChoices,
      percentFontSize: [undefined, 11, 24],
      labelFontSize: [undefined, 11, 24],
      valueFontSize: [undefined, 13, 34],
      labelText: [undefined, 'Charge'],
      valueText: [12.345, undefined],
      cardBg: [undefined, colors.page],
      svgContainerWidth: [undefined, '70%', 120],
      format: [
        undefined,
        'formatVoltage',
        'formatCurrent',
        'formatBigCurrent',
        'formatNumber',
        'formatPower',
        'formatBigPower',
      ],
      unit: [undefined, 'V'],
    },
    options => <ArcProgressCard {...options} />,
  ),
  createDemo('HeatArc', { fraction: [0.5, 0, 1], size: [240, 160], thickness: [18, 8] }, options => (
    <View style={{ width: options.size, height: options.size }}>
      <HeatArc {...options} />
    </View>
  )),
  createDemo(
    'VoltAmpChart',
    {
      samples: [30, 0, 1, 2],
      maxDataCount: [undefined, 8, 400],
      voltagePaddingRatio: [undefined, 0.05, 1],
      currentPaddingRatio: [undefined, 0.5, 1],
      smoothEnable: [undefined, false],
      showUnit: [undefined, true],
      voltageColor: colorChoices,
      currentColor: colorChoices,
      xTickCount: [undefined, 2, 5],
      xGridCount: [undefined, 5],
      yTickCount: [undefined, 4],
      labelFontSize: [undefined, 11],
      paddingLeft: [undefined, 80],
      paddingRight: [undefined, 80],
      paddingTop: [undefined, 40],
      paddingBottom: [undefined, 60],
      yLabelMargin: [undefined, 0, 12],
      topUnitMargin: [undefined, 4],
      xLabelOffsetY: [undefined, 24],
      xLabelBottomPadding: [undefined, 8],
      legendMarginBottom: [undefined, 12],
      daoChuShuJu: [true, false],
    },
    ({ samples, maxDataCount, voltagePaddingRatio, currentPaddingRatio, daoChuShuJu, ...options }) => (
      <WithState initial={{ voltage: true, current: true }}>
        {(visibleLines, setVisibleLines) => (
          <VoltAmpChart
            {...options}
            showUnit={options.showUnit ?? options.topUnitMargin !== undefined}
            trace={createTrace(samples, { maxDataCount, voltagePaddingRatio, currentPaddingRatio })}
            formats={{ voltage: formatVoltage, current: formatChartCurrent }}
            showVoltage={visibleLines.voltage}
            showCurrent={visibleLines.current}
            onToggleVoltage={() => setVisibleLines({ ...visibleLines, voltage: !visibleLines.voltage })}
            onToggleCurrent={() => setVisibleLines({ ...visibleLines, current: !visibleLines.current })}
            daoChuShuJu={daoChuShuJu ? showCall('daoChuShuJu') : undefined}
          />
        )}
      </WithState>
    ),
  ),
  createDemo(
    'WaveBar',
    {
      dutyCycle: [undefined, 0, 25, 100],
      phase: [undefined, 90, -90],
      periodCount: [undefined, 6],
      height: [undefined, 20],
      lineWidth: [undefined, 1, 6],
      color: colorChoices,
      showLine: [undefined, false],
    },
    options => (
      <View style={{ padding: 12, backgroundColor: colors.text }}>
        <WaveBar {...options} />
      </View>
    ),
  ),
  createDemo(
    'ProgressBar',
    {
      progress: [40, 0, 100, 150],
      height: [undefined, 20],
      barColor: [undefined, colors.border],
      fillColor: colorChoices,
      running: [undefined, true],
    },
    options => <ProgressBar {...options} />,
  ),
  createDemo(
    'ProgressBar, running',
    {
      progress: [40, 90],
      duration: [undefined, 5000],
      colors: [undefined, 'two', 'one'],
      showHighlight: [undefined, false],
      containerStyle: [undefined, 'narrow'],
    },
    ({ colors: colorCount, containerStyle, ...options }) => (
      <ProgressBar
        {...options}
        running
        height={20}
        colors={colorCount && fillColors[colorCount]}
        containerStyle={containerStyle && { width: '50%' }}
      />
    ),
  ),
];
