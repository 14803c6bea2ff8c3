/** Histories and the pages of the web. */
import type { ReactNode } from 'react';
import { View } from 'react-native';

import { DataGroupForm } from '../../src/devices/kit/dataGroups/DataGroupForm';
import { DataGroupPage } from '../../src/devices/kit/dataGroups/DataGroupPage';
import { ChartWindow } from '../../src/devices/kit/history/ChartWindow';
import { HistoryCard } from '../../src/devices/kit/history/HistoryCard';
import { Screen } from '../../src/navigation/Screen';
import { adModule } from '../../src/platform/partners/adModule';
import { settings } from '../../src/shell/settings';
import { OrvikBanner, OrvikFeed } from '../../src/widgets/ads';
import { ChartRangeSlider } from '../../src/widgets/charts/ChartRangeSlider';
import { ChartWebView } from '../../src/widgets/charts/ChartWebView';
import { LineChartClass } from '../../src/widgets/charts/LineChartClass';
import type { Pair, Series } from '../../src/widgets/charts/series';
import { TrendChart } from '../../src/widgets/charts/TrendChart';
import { trendOption } from '../../src/widgets/charts/trendOption';
import { useColumn } from '../../src/widgets/column';
import { Text } from '../../src/widgets/Text';
import { colors, gutter, space } from '../../src/widgets/theme';
import { Touch } from '../../src/widgets/Touch';
import { ReliableWebView } from '../../src/widgets/web/ReliableWebView';
import { exhibit, type Exhibit } from '../exhibit';
import { Owner, told } from '../owner';

const seriesOf = (count: number): Series => {
  const hours = Array.from({ length: count }, (_, at) => at);
  return {
    labels: hours.map(at => `12/${1 + Math.floor(at / 24)} ${String(at % 24).padStart(2, '0')}:00:00`),
    values: hours.map(at => Math.round(210 + 50 * Math.sin(at / 5) + 9 * Math.sin(at * 3)) / 10),
  };
};
const samples = { 'two days': seriesOf(48), 'one sample': seriesOf(1), none: seriesOf(0) };
const some = Object.keys(samples) as (keyof typeof samples)[];
const days = samples['two days'];
const fromZero = (_least: number, most: number) => [0, most + 8] as const;
const ownPage = {
  html: `<button onclick="ReactNativeWebView.postMessage('hello')">A page of our own</button>`,
};
const inks = [undefined, colors.cool, colors.violet] as const;

/** Hands down the room inside a form's card. */
const Wide = ({ children }: { children: (width: number) => ReactNode }) =>
  children(useColumn().width - 2 * (gutter + space));

/** Plays the ad network's views: a tap on a word is what the network tells. */
const playedAd = (props: Record<string, unknown>) => (
  <View style={[props['style'] as object, { flexDirection: 'row', gap: 10, backgroundColor: colors.coolSoft }]}>
    {Object.entries(props).map(([name, tell]) =>
      typeof tell === 'function' ? (
        <Touch key={name} onPress={() => (tell as () => void)()}>
          <Text>{name.replace(/on(Banner|Feed)/, '')}</Text>
        </Touch>
      ) : null,
    )}
  </View>
);
const tellsAll = <const Name extends string>(...names: Name[]) =>
  Object.fromEntries(names.map(name => [name, told(name)])) as Record<Name, () => void>;
const bannerEvents = tellsAll('onAdLoad', 'onAdShow', 'onAdError', 'onAdClick', 'onAdClose');
const feedEvents = tellsAll('onFeedLoad', 'onFeedShow', 'onFeedError', 'onFeedClick', 'onFeedClose');
const beneath = <Text style={{ height: 60 }}>What the ad covers</Text>;
adModule.views = { OrvikBannerView: playedAd, OrvikFeedView: playedAd };

/** A supply that has ten groups, each with its number in it. */
class Supply extends Screen {
  readonly form: DataGroupForm = new DataGroupForm(this, {
    probeRow: true,
    link: { command: send => send() },
    units: () => ({ model: 0x6000, 'F-C': 0 }),
    read: group => this.form.replied({ param: [1200 + group, 1500, 1000, 1500, 1600, 1500, 0, 30, 0, 0, 80, 1, 60] }),
    write: () => true,
  });
}
const supply = new Supply({ key: 'gallery', params: {} } as never);
supply.form.powerGDRead();

const windowOf = (series: Series) => {
  const window = new ChartWindow();
  window.replace(series);
  window.setChartOption(series);
  return window;
};
const windows = {
  'two days': windowOf(days),
  'one sample': windowOf(samples['one sample']),
  none: windowOf(samples.none),
};

export const history: Exhibit[] = [
  exhibit(
    'LineChartClass',
    {
      series: some,
      height: [150, 90, 260],
      markerFontSize: [12, 8],
      averageFontSize: [13, 9],
      lineColor: inks,
      backgroundColor: [colors.card, colors.accentSoft],
      showMarkPoint: [true, false],
      showAverageLine: [true, false],
      showAverageText: [true, false],
      showArea: [true, false],
      areaTopOpacity: [0.35, 0.8],
      showProbe: [true, false],
      probeLineColor: inks,
      probeTextColor: [colors.text, colors.violet],
    },
    ({ series, ...chosen }) => (
      <Wide>{width => <LineChartClass {...chosen} series={samples[series]} width={width} />}</Wide>
    ),
  ),
  exhibit(
    'ChartRangeSlider',
    {
      min: [0, 10],
      max: [47, 20],
      step: [1, 0, 6],
      data: [true, false],
      sliderLength: [200, 320],
      lineColor: inks,
      trackColor: [colors.line, colors.tealSoft],
    },
    ({ data, ...chosen }) => (
      <Owner<Pair> of={[chosen.min, chosen.max]}>
        {(values, keep) => (
          <>
            <ChartRangeSlider
              {...chosen}
              values={values}
              data={data ? days.values : undefined}
              onValuesChange={keep}
              onValuesChangeFinish={told('onValuesChangeFinish')}
            />
            <Text>{values.join(' to ')}</Text>
          </>
        )}
      </Owner>
    ),
  ),
  exhibit('HistoryCard', { series: some, title: [undefined, 'Trend'], plainSlider: [false, true] }, chosen => (
    <HistoryCard {...chosen} window={windows[chosen.series]} />
  )),
  exhibit(
    'ChartWebView',
    {
      height: [undefined, 150],
      width: [undefined, 250],
      backgroundColor: ['transparent', colors.accentSoft],
      nestedScrollEnabled: [undefined, true],
    },
    chosen => <ChartWebView {...chosen} option={trendOption(days)} onPress={told('onPress')} />,
  ),
  exhibit(
    'TrendChart',
    { series: some, height: [170, 250], bounds: ['roomy', 'from zero'] },
    ({ bounds, ...chosen }) => (
      <Wide>
        {width => (
          <TrendChart
            height={chosen.height}
            series={samples[chosen.series]}
            width={width}
            bounds={bounds === 'roomy' ? undefined : fromZero}
          />
        )}
      </Wide>
    ),
  ),
  exhibit(
    'ReliableWebView',
    { source: ['uri', 'html'], containerStyle: ['plain', 'framed'], checkOnForeground: [true, false] },
    ({ source, containerStyle, ...chosen }) => (
      <View style={{ height: 200 }}>
        <ReliableWebView
          {...chosen}
          uri={`${settings.manualSite}?lang=en`}
          source={source === 'html' ? ownPage : undefined}
          containerStyle={containerStyle === 'framed' && { padding: 8, backgroundColor: colors.accentSoft }}
          onMessage={told('onMessage')}
        />
      </View>
    ),
  ),
  exhibit('OrvikBanner', { adWidth: [300, 0], adHeight: [60] }, chosen => (
    <OrvikBanner {...chosen} {...bannerEvents} codeId="1">
      {beneath}
    </OrvikBanner>
  )),
  exhibit('OrvikFeed', { adWidth: [300, 0], adHeight: [60], adNum: [1, 3] }, chosen => (
    <OrvikFeed {...chosen} {...feedEvents} codeId="2">
      {beneath}
    </OrvikFeed>
  )),
  exhibit('DataGroupPage', { theme: ['light', 'dark'] }, chosen => (
    <View style={{ height: 860 }}>
      <DataGroupPage {...chosen} form={supply.form} />
    </View>
  )),
];
