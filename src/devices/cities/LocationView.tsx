/** The view of the city picker: a search field and a list. */
import { memo } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { createScreen } from '../../navigation/createScreen';
import { t } from '../../shell/i18n';
import { Field } from '../../widgets/entry/Field';
import { Icon } from '../../widgets/Icon';
import { Text } from '../../widgets/Text';
import { colors, font, cardPadding } from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';
import { WindowedList } from '../../widgets/WindowedList';
import { type City, countryName, cityName } from './cities';
import { Location } from './Location';

const rowHeight = 52;

function LocationView({ screen }: { screen: Location }) {
  const { text } = screen.state;
  const { bottom } = useSafeAreaInsets();
  return (
    <View style={styles.page}>
      <View style={styles.search}>
        <View style={styles.fill}>
          <Field
            hideLabel
            label={t('WEATHER搜索地区')}
            placeholder={t('WEATHER搜索地区')}
            icon="search"
            returnKeyType="search"
            value={text}
            onChangeText={typed => screen.search(typed)}
          />
        </View>
        <Touch onPress={() => screen.search('')} style={styles.clear}>
          <Text style={styles.clearText}>{t('WEATHER清空')}</Text>
        </Touch>
      </View>
      <WindowedList
        // Create a new list for each search, so that it is scrolled to the top.
        key={text}
        items={screen.listedCities}
        getItemHeight={() => rowHeight}
        // Don't use the name as the key, because several cities can have the same name.
        renderItem={(city, index) => <CityRow key={index} city={city} isRecent={!text} screen={screen} />}
        keyboardDismissMode="on-drag"
        contentContainerStyle={{ paddingBottom: bottom + cardPadding }}
      />
    </View>
  );
}

const CityRow = memo(({ city, isRecent, screen }: { city: City; isRecent: boolean; screen: Location }) => (
  <Touch onPress={() => screen.selectCity(city)} style={styles.row} testID="city">
    {isRecent ? <Icon name="clock" size={18} color={colors.faint} /> : null}
    {/* The names have no spaces, so a country that doesn't fit moves to the next line as a whole. */}
    <View style={styles.names}>
      <Text numberOfLines={1} style={styles.name}>
        {cityName(city)}
      </Text>
      <Text numberOfLines={1} style={[styles.name, styles.country]}>{`(${countryName(city)})`}</Text>
    </View>
  </Touch>
));

export default createScreen(Location, LocationView);

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.page },
  fill: { flex: 1 },
  search: {
    flexDirection: 'row',
    alignItems: 'center',
    paddingLeft: cardPadding,
    paddingVertical: 12,
    backgroundColor: colors.page,
  },
  clear: { height: 50, paddingHorizontal: cardPadding, justifyContent: 'center' },
  clearText: { color: colors.accentDeep, fontSize: font.text },
  row: {
    height: rowHeight,
    marginHorizontal: cardPadding,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.line,
  },
  names: { flex: 1, flexDirection: 'row', flexWrap: 'wrap', columnGap: 4 },
  name: { maxWidth: '100%', fontSize: font.text },
  country: { color: colors.quiet },
});
