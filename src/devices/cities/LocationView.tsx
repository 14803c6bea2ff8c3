/** The city picker's search field and list. */
import { memo, useCallback } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { asScreen } from '../../navigation/asScreen';
import { t } from '../../shell/i18n';
import { Field } from '../../widgets/Field';
import { Picture } from '../../widgets/Picture';
import { Text } from '../../widgets/Text';
import { colors, space } from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';
import { type City, countryOf, nameOf } from './cities';
import { Location } from './Location';

const rowHeight = 52;
const placeOfRow = (_: unknown, index: number) => ({ length: rowHeight, offset: rowHeight * index, index });
/** Names repeat, even within one country. */
const byPosition = (_: City, index: number) => String(index);

function LocationView({ screen }: { screen: Location }) {
  const { text } = screen.state;
  const { bottom } = useSafeAreaInsets();
  const row = useCallback(
    ({ item }: { item: City }) => <CityRow city={item} recent={!text} screen={screen} />,
    [screen, text],
  );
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
      <FlatList
        data={screen.shown}
        renderItem={row}
        keyExtractor={byPosition}
        getItemLayout={placeOfRow}
        initialNumToRender={14}
        windowSize={3}
        keyboardShouldPersistTaps="handled"
        keyboardDismissMode="on-drag"
        contentContainerStyle={{ paddingBottom: bottom + space }}
      />
    </View>
  );
}

const CityRow = memo(({ city, recent, screen }: { city: City; recent: boolean; screen: Location }) => (
  <Touch onPress={() => screen.pick(city)} style={styles.row} testID="city">
    {recent ? <Picture name="clock" size={18} color={colors.faint} /> : null}
    <Text numberOfLines={2} style={styles.name}>
      {nameOf(city)}
      <Text style={styles.country}>{`(${countryOf(city)})`}</Text>
    </Text>
  </Touch>
));

export default asScreen(Location, LocationView);

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.card },
  fill: { flex: 1 },
  search: {
    flexDirection: 'row',
    alignItems: 'center',
    paddingLeft: space,
    paddingVertical: 12,
    backgroundColor: colors.page,
  },
  clear: { height: 50, paddingHorizontal: space, justifyContent: 'center' },
  clearText: { color: colors.accentDeep, fontSize: 16 },
  row: {
    height: rowHeight,
    marginHorizontal: space,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.line,
  },
  name: { flex: 1, fontSize: 16 },
  country: { color: colors.quiet },
});
