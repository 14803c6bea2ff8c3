/** The full-screen list of countries and regions, from which a form takes its dial code. */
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
import { type Country, localizedName, searchCountries } from './countries';

export interface CountryPickerProps {
  modalShow: boolean;
  /** Gets "+86" and the name in the current language. */
  onSelect: (dialCode: string, name: string) => void;
  /** Whenever the picker closes, after a choice too. The owner then clears its flag. */
  onClose: () => void;
}

export const CountryPickerModal = ({ modalShow, onSelect, onClose }: CountryPickerProps) => (
  <Overlay visible={modalShow} onBack={onClose}>
    <CountryList
      onClose={onClose}
      onChoice={country => {
        onSelect(`+${country.code}`, localizedName(country));
        onClose();
      }}
    />
  </Overlay>
);

/** As many as any phone shows at once; the others follow when the list stands. */
const initialRowCount = 24;

/** Made anew at each opening, so that it always begins with all countries. */
function CountryList({ onClose, onChoice }: { onClose: () => void; onChoice: (country: Country) => void }) {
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
          // The search minds capitals, and every name begins with one.
          autoCapitalize="words"
          returnKeyType="search"
        />
      </View>
      <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={{ paddingBottom: bottom + cardPadding }}>
        {searchCountries(search)
          .slice(0, rowLimit)
          .map(country => (
            <CountryListRow key={country.en} country={country} onPress={onChoice} />
          ))}
      </ScrollView>
    </View>
  );
}

const CountryListRow = memo(({ country, onPress }: { country: Country; onPress: (country: Country) => void }) => (
  <Touch onPress={() => onPress(country)} style={styles.line}>
    <Text style={styles.name}>{localizedName(country)}</Text>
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
