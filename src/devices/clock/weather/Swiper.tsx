/** The weather card. Its first page shows the current weather, and its second page the forecast for the next days. */
import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react';
import { ScrollView, type ScrollViewInstance, StyleSheet, View } from 'react-native';

import { runAfter } from '../../../platform/timers';
import { I18n, t } from '../../../shell/i18n';
import { usePageSize } from '../../../widgets/usePageSize';
import { ChartWebView } from '../../../widgets/charts/ChartWebView';
import { Card } from '../../../widgets/Page';
import { Icon, type IconName } from '../../../widgets/Icon';
import { Text } from '../../../widgets/Text';
import { colors, font, gutter, cardPadding } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { conditionIcons } from './conditionIcons';
import type { Day, Forecast, Now } from './forecast';
import {
  formatAqi,
  chartOption,
  formatDateAfterDays,
  formatDegrees,
  calculateDayRangeFraction,
  type TempUnit,
  formatWindLevel,
  formatWind,
} from './weatherTexts';

export interface SwiperProps {
  /** `utc` is the name of the time zone. */
  data: { result: Forecast; tempUnit: TempUnit; cityName: string; utc: string };
  /** Opens the city picker. */
  cityModalShow: () => void;
  /** Opens the time zone picker. */
  pickerFocus: () => void;
}

const unknownConditions = { info: '', wdir: '', wlv: '' };
/** Shown until the forecast arrives. */
const unknownDays: Day[] = Array.from({ length: 6 }, () => unknownConditions);

export function Swiper({ data: { result, tempUnit, cityName, utc }, cityModalShow, pickerFocus }: SwiperProps) {
  const width = usePageSize().width - 2 * gutter;
  const [page, setPage] = useState(0);
  const scrollView = useRef<ScrollViewInstance>(null);
  const scrollToPage = (pageIndex: number, animated: boolean) =>
    scrollView.current?.scrollTo({ x: pageIndex * width, animated });
  const cancelPageUpdate = useRef<() => void>(undefined);
  useEffect(() => () => cancelPageUpdate.current?.(), []);
  const { days, now = unknownConditions } = result;
  return (
    <Card style={styles.card}>
      <ScrollView
        ref={scrollView}
        horizontal
        pagingEnabled
        // When the window's width changes, the old scroll position lies between two pages.
        onLayout={() => scrollToPage(page, false)}
        showsHorizontalScrollIndicator={false}
        scrollEventThrottle={32}
        // Browsers don't report the end of a swipe, so update the page when scrolling has stopped.
        onScroll={({ nativeEvent: { contentOffset } }) => {
          cancelPageUpdate.current?.();
          cancelPageUpdate.current = runAfter(120, () => setPage(Math.round(contentOffset.x / width)));
        }}
        testID="weather-pages"
      >
        <View style={[styles.firstPage, { width }]}>
          <View style={styles.spaceBetween}>
            <ChipButton icon="place" text={cityName} onPress={cityModalShow} testID="weather-city" />
            {/* This view keeps the time zone from shrinking. A long city name is shortened instead. */}
            <View>
              <ChipButton icon="globe" text={utc} onPress={pickerFocus} testID="weather-zone" />
            </View>
          </View>
          <Today now={now} day={days[0] ?? unknownConditions} unit={tempUnit} />
        </View>
        <ComingDays allDays={days} unit={tempUnit} width={width} />
      </ScrollView>
      <View role="tablist" style={styles.dots} testID={`weather-page-${page}`}>
        {[0, 1].map(dot => (
          <Touch
            key={dot}
            role="tab"
            on={dot === page}
            label={`${t('WEATHER实时天气')} ${dot + 1}`}
            onPress={() => scrollToPage(dot, true)}
            style={styles.dotTouchArea}
          >
            <View style={[styles.dot, dot === page && styles.dotShown]} />
          </Touch>
        ))}
      </View>
    </Card>
  );
}

const ChipButton = (props: { icon: IconName; text: string; onPress: () => void; testID: string }) => (
  <Touch onPress={props.onPress} hitSlop={6} style={styles.chip} testID={props.testID}>
    <Icon name={props.icon} size={16} color={colors.accent} />
    <Text numberOfLines={1} style={styles.chipText}>
      {props.text}
    </Text>
  </Touch>
);

function ConditionIcon({ code, size }: { code?: number; size: number }) {
  const icon = code === undefined ? undefined : conditionIcons.get(Math.trunc(code));
  return <View style={{ width: size, height: size }}>{icon ? <Icon {...icon} size={size} /> : null}</View>;
}

function Today({ now, day, unit }: { now: Now; day: Day; unit: TempUnit }) {
  const rangeFraction = calculateDayRangeFraction(now, day);
  return (
    <View style={styles.today} testID="weather-today">
      <View style={styles.columns}>
        <View style={styles.column}>
          <Text style={styles.temperature}>
            {formatDegrees(now.temp, unit)}
            <Text style={styles.unit}>{unit}</Text>
          </Text>
          <View style={styles.range}>
            {rangeFraction === undefined ? null : (
              <View style={styles.bar}>
                <View style={[styles.thumb, { left: `${rangeFraction * 100}%` }]} />
              </View>
            )}
            <View style={styles.spaceBetween}>
              <Text style={styles.small}>{formatDegrees(day.templ, unit)}</Text>
              <Text style={styles.small}>{formatDegrees(day.temph, unit)}</Text>
            </View>
          </View>
          {now.aqi === undefined ? null : <Text style={styles.detail}>{formatAqi(now.aqi)}</Text>}
        </View>
        <View style={styles.column}>
          <ConditionIcon code={now.code} size={65} />
        </View>
        <View style={styles.column}>
          <View style={styles.humidity}>
            <Icon name="drop" size={18} color={colors.cool} />
            <Text style={styles.percent}>{`${now.hr ?? '--'}%`}</Text>
          </View>
          <Text style={styles.detail}>{formatWind(now)}</Text>
          {now.pm25 ? <Text style={styles.detail}>{`PM2.5:${now.pm25}`}</Text> : null}
        </View>
      </View>
      {/* Not in the column of the icon, because long words such as "Thundershower" don't fit there. */}
      <Text style={styles.info}>{now.info}</Text>
    </View>
  );
}

/**
 * The forecast for the next days. Its height is always the same, even before the forecast has been loaded. Otherwise,
 * the controls below the card would move at that moment, and the user could tap the wrong control.
 */
function ComingDays({ allDays, unit, width }: { allDays: Day[]; unit: TempUnit; width: number }) {
  // Without today, which the first page shows.
  const comingDays = useMemo(() => allDays.slice(1), [allDays]);
  const option = useMemo(() => chartOption(comingDays, unit), [comingDays, unit]);
  const { isNarrow } = usePageSize();
  const hasForecast = comingDays.length > 0;
  const days = hasForecast ? comingDays : unknownDays;
  const windStyle = [styles.wind, isNarrow && styles.narrowWind];
  const columnWidth = width / days.length;
  // Longer English texts, such as "Moderate to heavy rain", don't fit on one line. The chart is lower then.
  const hasLongText = I18n.locale === 'en' && days.some(({ info }) => info.length > 13);
  const lineCount = hasLongText ? 2 : 1;
  const chartHeight = infoAndChartHeight - 2 * lineCount * dayInfoLineHeight;
  const renderRow = (renderCell: (day: Day, date: string, index: number) => ReactNode) => (
    <View style={styles.days}>
      {days.map((day, n) => {
        const date = formatDateAfterDays(n + 1);
        return (
          <View key={date} style={styles.day}>
            {renderCell(day, date, n)}
          </View>
        );
      })}
    </View>
  );
  return (
    <View style={[styles.secondPage, { width }]} testID="weather-days">
      {renderRow((day, date, index) => (
        <>
          <Text style={styles.date}>{date}</Text>
          <DayInfo
            text={day.info}
            index={index}
            isLast={index === days.length - 1}
            columnWidth={columnWidth}
            lineCount={lineCount}
          />
          <ConditionIcon code={day.code} size={40} />
          <Text style={styles.date}>{formatDegrees(day.temph, unit) + unit}</Text>
        </>
      ))}
      <View aria-hidden style={[styles.strip, { height: chartHeight }]}>
        {/* The chart always has seven columns. Make them as wide as the columns above, and cut off the unused ones. */}
        {hasForecast ? <ChartWebView option={option} height={chartHeight} width={columnWidth * 7} /> : null}
      </View>
      {renderRow(day => (
        <>
          <Text style={styles.date}>{formatDegrees(day.templ, unit) + unit}</Text>
          <View>
            <Text numberOfLines={1} style={windStyle}>
              {day.wdir}
            </Text>
            <Text numberOfLines={1} style={windStyle}>
              {formatWindLevel(day)}
            </Text>
          </View>
        </>
      ))}
    </View>
  );
}

interface DayInfoProps {
  text: string;
  index: number;
  isLast: boolean;
  columnWidth: number;
  /** How many lines an English text may have. */
  lineCount: number;
}

/**
 * The weather of a day, such as "Thundershower". English words can be wider than a column. So an English text may be as
 * wide as two columns, and the texts of neighboring days are at different heights. The first and the last text can only
 * extend toward the middle, so they are narrower.
 */
function DayInfo({ text, index, isLast, columnWidth, lineCount }: DayInfoProps) {
  const { isNarrow } = usePageSize();
  if (I18n.locale !== 'en')
    return (
      <Text numberOfLines={2} style={[styles.dayInfo, styles.dayInfoBox]}>
        {text}
      </Text>
    );
  let alignment: 'flex-start' | 'center' | 'flex-end' = 'center';
  if (isLast) alignment = 'flex-end';
  if (index === 0) alignment = 'flex-start';
  const width = (alignment === 'center' ? 2 : 1.5) * columnWidth;
  const justifyContent = index % 2 ? 'flex-end' : 'flex-start';
  return (
    <View
      style={[
        styles.dayInfoBox,
        {
          width,
          height: 2 * lineCount * dayInfoLineHeight,
          alignSelf: alignment,
          alignItems: alignment,
          justifyContent,
        },
      ]}
    >
      <Text
        numberOfLines={lineCount}
        style={[styles.dayInfo, styles.englishDayInfo, isNarrow && styles.narrowDayInfo, { minWidth: columnWidth }]}
      >
        {text}
      </Text>
    </View>
  );
}

const dayInfoLineHeight = 13;
/** The height of the conditions, such as "Thundershower", together with that of the chart. */
const infoAndChartHeight = 132;
const coldToWarm = `linear-gradient(90deg, #6cb8f0 0%, ${colors.accent} 100%)`;

const styles = StyleSheet.create({
  card: { paddingHorizontal: 0, overflow: 'hidden' },
  firstPage: { flex: 1, padding: cardPadding, paddingBottom: 0 },
  spaceBetween: { flexDirection: 'row', justifyContent: 'space-between', gap: 8 },
  chip: {
    flexShrink: 1,
    height: 34,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 5,
    paddingHorizontal: 12,
    borderRadius: 17,
    borderWidth: 1,
    borderColor: colors.line,
  },
  chipText: { flexShrink: 1, fontWeight: '600' },
  today: { flex: 1, justifyContent: 'center', gap: 8, paddingVertical: 12 },
  columns: { flexDirection: 'row', alignItems: 'center' },
  column: { flex: 1, alignItems: 'center', gap: 8 },
  temperature: { fontSize: font.huge, fontWeight: '700' },
  unit: { fontSize: font.title, fontWeight: '600' },
  range: { width: '80%', gap: 6 },
  bar: {
    height: 6,
    borderRadius: 3,
    backgroundColor: colors.accent,
    ...({ experimental_backgroundImage: coldToWarm, backgroundImage: coldToWarm } as object),
  },
  thumb: {
    position: 'absolute',
    top: -3,
    width: 12,
    height: 12,
    marginLeft: -6,
    borderRadius: 6,
    borderWidth: 2,
    borderColor: colors.text,
    backgroundColor: colors.card,
  },
  info: { fontSize: font.text, fontWeight: '600', textAlign: 'center' },
  humidity: { flexDirection: 'row', alignItems: 'center', gap: 2 },
  percent: { fontSize: font.title, fontWeight: '600' },
  detail: { maxWidth: '100%', fontSize: font.small, color: colors.quiet, textAlign: 'center' },
  small: { fontSize: font.small, color: colors.quiet },
  dayInfoBox: { height: 2 * dayInfoLineHeight },
  englishDayInfo: { paddingHorizontal: 2 },
  narrowDayInfo: { fontSize: 10 },
  dayInfo: { fontSize: font.tiny, lineHeight: dayInfoLineHeight, color: colors.quiet, textAlign: 'center' },
  secondPage: { paddingTop: cardPadding, overflow: 'hidden' },
  days: { flexDirection: 'row' },
  day: { flex: 1, alignItems: 'center', gap: 2 },
  // With a fixed height, because the font for Chinese has higher lines, and an empty text has none.
  date: { height: 16, fontSize: font.small, lineHeight: 16, fontWeight: '600' },
  wind: { height: 13, fontSize: font.tiny, lineHeight: 13, color: colors.quiet, textAlign: 'center' },
  narrowWind: { fontSize: font.axis },
  // The chart must not receive touches. Otherwise the user couldn't swipe to the other page there.
  strip: { overflow: 'hidden', pointerEvents: 'none' },
  dots: { flexDirection: 'row', justifyContent: 'center' },
  dotTouchArea: { paddingVertical: 10, paddingHorizontal: 7 },
  dot: { width: 10, height: 10, borderRadius: 5, backgroundColor: colors.border },
  dotShown: { backgroundColor: colors.accent },
});
