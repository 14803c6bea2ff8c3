/** The city picker's search field and list. */
import { memo } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { asScreen } from '../../navigation/asScreen';
import { t } from '../../shell/i18n';
import { Field } from '../../widgets/entry/Field';
import { Picture } from '../../widgets/Picture';
import { Text } from '../../widgets/Text';
import { colors, font, space } from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';
import { WindowedList } from '../../widgets/WindowedList';
import { type City, countryOf, nameOf } from './cities';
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
            bare
            label={t('WEATHER搜索地区')}
            placeholder={t('WEATHER搜索地区')}
            picture="search"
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
        // Another search begins at its best match, however far the last one was scrolled.
        key={text}
        items={screen.shown}
        heightOf={() => rowHeight}
        // Names repeat, even within one country.
        row={(city, place) => <CityRow key={place} city={city} recent={!text} screen={screen} />}
        keyboardDismissMode="on-drag"
        contentContainerStyle={{ paddingBottom: bottom + space }}
      />
    </View>
  );
}

const CityRow = memo(({ city, recent, screen }: { city: City; recent: boolean; screen: Location }) => (
  <Touch onPress={() => screen.pick(city)} style={styles.row} testID="city">
    {recent ? <Picture name="clock" size={18} color={colors.faint} /> : null}
    {/* Neither name has a blank to break at: the country goes to the next line whole. */}
    <View style={styles.names}>
      <Text numberOfLines={1} style={styles.name}>
        {nameOf(city)}
      </Text>
      <Text numberOfLines={1} style={[styles.name, styles.country]}>{`(${countryOf(city)})`}</Text>
    </View>
  </Touch>
));

export default asScreen(Location, LocationView);

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.page },
  fill: { flex: 1 },
  search: {
    flexDirection: 'row',
    alignItems: 'center',
    paddingLeft: space,
    paddingVertical: 12,
    backgroundColor: colors.page,
  },
  clear: { height: 50, paddingHorizontal: space, justifyContent: 'center' },
  clearText: { color: colors.accentDeep, fontSize: font.text },
  row: {
    height: rowHeight,
    marginHorizontal: space,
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
