/** The weather card: today on its first page, the days to come on its second. */
import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react';
import { ScrollView, type ScrollViewInstance, StyleSheet, View } from 'react-native';

import { later } from '../../../platform/waiting';
import { t } from '../../../shell/i18n';
import { useColumn } from '../../../widgets/column';
import { ChartWebView } from '../../../widgets/charts/ChartWebView';
import { Card } from '../../../widgets/Page';
import { Picture, type PictureName } from '../../../widgets/Picture';
import { Text } from '../../../widgets/Text';
import { colors, font, gutter, space } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { conditionPictures } from './conditions';
import type { Day, Forecast, Now } from './forecast';
import { aqiText, chartOption, dateIn, degrees, placeInDay, type TempUnit, windLevel, windText } from './wording';

export interface SwiperProps {
  data: { result: Forecast; tempUnit: TempUnit; cityName: string; utc: string };
  cityModalShow: () => void;
  pickerFocus: () => void;
}

const untold = { info: '', wdir: '', wlv: '' };

export function Swiper({ data: { result, tempUnit, cityName, utc }, cityModalShow, pickerFocus }: SwiperProps) {
  const width = useColumn().width - 2 * gutter;
  const [page, setPage] = useState(0);
  const pages = useRef<ScrollViewInstance>(null);
  const turnTo = (shown: number, animated: boolean) => pages.current?.scrollTo({ x: shown * width, animated });
  const resting = useRef<() => void>(undefined);
  useEffect(() => () => resting.current?.(), []);
  const { days, now = untold } = result;
  return (
    <Card style={styles.card}>
      <ScrollView
        ref={pages}
        horizontal
        pagingEnabled
        // Pages that have become wider or narrower leave the window between them.
        onLayout={() => turnTo(page, false)}
        showsHorizontalScrollIndicator={false}
        scrollEventThrottle={32}
        // A browser never tells of the end of a swipe.
        onScroll={({ nativeEvent: { contentOffset } }) => {
          resting.current?.();
          resting.current = later(120, () => setPage(Math.round(contentOffset.x / width)));
        }}
        testID="weather-pages"
      >
        <View style={[styles.first, { width }]}>
          <View style={styles.ends}>
            <Chip picture="place" text={cityName} onPress={cityModalShow} testID="weather-city" />
            {/* A long city gives way, the zone does not. */}
            <View>
              <Chip picture="globe" text={utc} onPress={pickerFocus} testID="weather-zone" />
            </View>
          </View>
          <Today now={now} day={days[0] ?? untold} unit={tempUnit} />
        </View>
        <DaysToCome all={days} unit={tempUnit} width={width} />
      </ScrollView>
      <View role="tablist" style={styles.dots} testID={`weather-page-${page}`}>
        {[0, 1].map(dot => (
          <Touch
            key={dot}
            role="tab"
            on={dot === page}
            label={`${t('WEATHER实时天气')} ${dot + 1}`}
            onPress={() => turnTo(dot, true)}
            style={styles.dotRoom}
          >
            <View style={[styles.dot, dot === page && styles.dotShown]} />
          </Touch>
        ))}
      </View>
    </Card>
  );
}

const Chip = (props: { picture: PictureName; text: string; onPress: () => void; testID: string }) => (
  <Touch onPress={props.onPress} reach={6} style={styles.chip} testID={props.testID}>
    <Picture name={props.picture} size={16} color={colors.accent} />
    <Text numberOfLines={1} style={styles.chipText}>
      {props.text}
    </Text>
  </Touch>
);

function Condition({ code, size }: { code?: number; size: number }) {
  const picture = code === undefined ? undefined : conditionPictures.get(Math.trunc(code));
  return <View style={{ width: size, height: size }}>{picture ? <Picture {...picture} size={size} /> : null}</View>;
}

function Today({ now, day, unit }: { now: Now; day: Day; unit: TempUnit }) {
  const place = placeInDay(now, day);
  return (
    <View style={styles.today} testID="weather-today">
      <View style={styles.columns}>
        <View style={styles.column}>
          <Text style={styles.temperature}>
            {degrees(now.temp, unit)}
            <Text style={styles.unit}>{unit}</Text>
          </Text>
          <View style={styles.range}>
            {place === undefined ? null : (
              <View style={styles.bar}>
                <View style={[styles.thumb, { left: `${place * 100}%` }]} />
              </View>
            )}
            <View style={styles.ends}>
              <Text style={styles.small}>{degrees(day.templ, unit)}</Text>
              <Text style={styles.small}>{degrees(day.temph, unit)}</Text>
            </View>
          </View>
          {now.aqi === undefined ? null : <Text style={styles.fact}>{aqiText(now.aqi)}</Text>}
        </View>
        <View style={styles.column}>
          <Condition code={now.code} size={65} />
        </View>
        <View style={styles.column}>
          <View style={styles.humidity}>
            <Picture name="drop" size={18} color={colors.cool} />
            <Text style={styles.percent}>{`${now.hr ?? '--'}%`}</Text>
          </View>
          <Text style={styles.fact}>{windText(now)}</Text>
          {now.pm25 ? <Text style={styles.fact}>{`PM2.5:${now.pm25}`}</Text> : null}
        </View>
      </View>
      {/* Below the picture, but not in its column: "Thundershower" is wider. */}
      <Text style={styles.info}>{now.info}</Text>
    </View>
  );
}

function DaysToCome({ all, unit, width }: { all: Day[]; unit: TempUnit; width: number }) {
  const option = useMemo(() => chartOption(all.slice(1), unit), [all, unit]);
  const days = all.slice(1);
  if (!days.length) return <Text style={[styles.none, { width }]}>--</Text>;
  const row = (cell: (day: Day, date: string) => ReactNode) => (
    <View style={styles.days}>
      {days.map((day, n) => {
        const date = dateIn(n + 1);
        return (
          <View key={date} style={styles.day}>
            {cell(day, date)}
          </View>
        );
      })}
    </View>
  );
  return (
    <View style={[styles.second, { width }]} testID="weather-days">
      {row((day, date) => (
        <>
          <Text style={styles.date}>{date}</Text>
          <Text numberOfLines={2} style={styles.dayInfo}>
            {day.info}
          </Text>
          <Condition code={day.code} size={40} />
          <Text style={styles.date}>{degrees(day.temph, unit) + unit}</Text>
        </>
      ))}
      <View aria-hidden style={styles.strip}>
        {/* The chart has seven slots: each is as wide as a day's column, and what is left over is cut off. */}
        <ChartWebView option={option} height={100} width={(width * 7) / Math.max(days.length, 1)} />
      </View>
      {row(day => (
        <>
          <Text style={styles.date}>{degrees(day.templ, unit) + unit}</Text>
          {/* Left to itself, a narrow column breaks the line inside the level's range. */}
          <Text style={styles.wind}>{`${day.wdir}\n${windLevel(day)}`}</Text>
        </>
      ))}
    </View>
  );
}

const coldToWarm = `linear-gradient(90deg, #6cb8f0 0%, ${colors.accent} 100%)`;

const styles = StyleSheet.create({
  card: { paddingHorizontal: 0, overflow: 'hidden' },
  first: { flex: 1, padding: space, paddingBottom: 0 },
  ends: { flexDirection: 'row', justifyContent: 'space-between', gap: 8 },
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
  fact: { maxWidth: '100%', fontSize: font.small, color: colors.quiet, textAlign: 'center' },
  small: { fontSize: font.small, color: colors.quiet },
  dayInfo: { height: 26, fontSize: font.tiny, lineHeight: 13, color: colors.quiet, textAlign: 'center' },
  second: { paddingTop: space, overflow: 'hidden' },
  none: { alignSelf: 'center', textAlign: 'center', color: colors.quiet },
  days: { flexDirection: 'row' },
  day: { flex: 1, alignItems: 'center', gap: 2 },
  date: { fontSize: font.small, fontWeight: '600' },
  wind: { fontSize: font.tiny, color: colors.quiet, textAlign: 'center' },
  // The chart must take no touches, or the pages can't be turned there.
  strip: { overflow: 'hidden', pointerEvents: 'none' },
  dots: { flexDirection: 'row', justifyContent: 'center' },
  dotRoom: { paddingVertical: 10, paddingHorizontal: 7 },
  dot: { width: 10, height: 10, borderRadius: 5, backgroundColor: colors.rim },
  dotShown: { backgroundColor: colors.accent },
});
