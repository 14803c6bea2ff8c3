/** A full-screen list of countries and regions, where the user selects a dial code. */
import { memo, startTransition, useEffect, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { t } from '../../shell/i18n';
import { Field } from '../../widgets/entry/Field';
import { Overlay } from '../../widgets/overlay/Overlay';
import { Icon } from '../../widgets/Icon';
import { Text } from '../../widgets/Text';
import { colors, font, cardPadding } from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';
import { type Country, localizedCountryName, searchCountries } from './countries';

export interface CountryPickerProps {
  /** Whether the picker is open. */
  modalShow: boolean;
  /** Runs with the dial code, such as "+86", and the country's name in the current language. */
  onSelect: (dialCode: string, name: string) => void;
  /** Runs when the picker should close, also after a selection. The parent must then set `modalShow` to false. */
  onClose: () => void;
}

export const CountryPickerModal = ({ modalShow, onSelect, onClose }: CountryPickerProps) => (
  <Overlay visible={modalShow} onBackKey={onClose}>
    <CountryList
      onClose={onClose}
      onSelectCountry={country => {
        onSelect(`+${country.code}`, localizedCountryName(country));
        onClose();
      }}
    />
  </Overlay>
);

/** The number of rows that are rendered first, so that the list opens quickly. Enough to fill any phone's screen. */
const initialRowCount = 24;

/** The content of the picker. It is mounted each time the picker opens, so the search field is empty at first. */
function CountryList({
  onClose,
  onSelectCountry,
}: {
  onClose: () => void;
  onSelectCountry: (country: Country) => void;
}) {
  const { top, bottom } = useSafeAreaInsets();
  const [search, setSearch] = useState('');
  const [rowLimit, setRowLimit] = useState(initialRowCount);
  useEffect(() => startTransition(() => setRowLimit(Infinity)), []);
  return (
    <View role="dialog" aria-label={t('ZHUCE选择国家或地区')} style={[styles.page, { paddingTop: top }]}>
      <View style={styles.header}>
        <Touch label={t('返回')} onPress={onClose} style={styles.back}>
          <Icon name="back" size={32} />
        </Touch>
        <Text role="heading" style={styles.title}>
          {t('ZHUCE选择国家或地区')}
        </Text>
      </View>
      <View style={styles.search}>
        <Field
          hideLabel
          label={t('ZHUCE搜索国家或地区')}
          placeholder={t('ZHUCE搜索国家或地区')}
          value={search}
          onChangeText={setSearch}
          icon="search"
          returnKeyType="search"
        />
      </View>
      <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={{ paddingBottom: bottom + cardPadding }}>
        {searchCountries(search)
          .slice(0, rowLimit)
          .map(country => (
            <CountryListRow key={country.en} country={country} onPress={onSelectCountry} />
          ))}
      </ScrollView>
    </View>
  );
}

const CountryListRow = memo(({ country, onPress }: { country: Country; onPress: (country: Country) => void }) => (
  <Touch onPress={() => onPress(country)} style={styles.line}>
    <Text style={styles.name}>{localizedCountryName(country)}</Text>
    <Text style={styles.code}>+{country.code}</Text>
  </Touch>
));

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.card },
  header: { height: 56, flexDirection: 'row', alignItems: 'center' },
  back: { width: 52, height: 56, alignItems: 'center', justifyContent: 'center' },
  title: { flex: 1, marginRight: cardPadding, fontSize: font.text, fontWeight: '600' },
  search: { paddingHorizontal: cardPadding, paddingBottom: 8 },
  line: {
    minHeight: 52,
    marginHorizontal: cardPadding,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.line,
  },
  name: { flex: 1, fontSize: font.text },
  code: { fontSize: font.text, color: colors.quiet },
});
