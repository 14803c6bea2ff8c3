/** The list of exhibits, the phone with the chosen one in it, and its options. */
import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { clipStyle } from '../src/platform/display/clipStyle';
import { I18n, setLanguage } from '../src/shell/i18n';
import type { Language } from '../src/shell/globals';
import { maxPageWidth } from '../src/widgets/usePageSize';
import { Field } from '../src/widgets/entry/Field';
import { SegmentedControl } from '../src/widgets/entry/SegmentedControl';
import { ErrorBoundary } from '../src/widgets/ErrorBoundary';
import { OverlayHost } from '../src/widgets/overlay/OverlayHost';
import { AppScrollView } from '../src/widgets/AppScrollView';
import { Text } from '../src/widgets/Text';
import { colors, font, gutter, radius, cardPadding } from '../src/widgets/theme';
import { Touch } from '../src/widgets/Touch';
import {
  exhibitAddress,
  allVariantsAddress,
  type Variant,
  listVariants,
  goTo,
  parseAddress,
  useAddress,
} from './address';
import type { ExhibitOptions, Exhibit } from './exhibit';
import { IsShownAlone } from './owner';
import { charts } from './rooms/charts';
import { dialogs } from './rooms/dialogs';
import { entry } from './rooms/entry';
import { history } from './rooms/history';
import { marks } from './rooms/marks';
import { sliders } from './rooms/sliders';
import { page } from './rooms/page';

const exhibitGroups = {
  Charts: charts,
  History: history,
  Entry: entry,
  Sliders: sliders,
  Dialogs: dialogs,
  Page: page,
  Marks: marks,
};
const exhibits = Object.values(exhibitGroups).flat();

const languages = [
  { label: 'English', value: 'en' },
  { label: '中文', value: 'zh' },
] as const;

/** In the address too, but before the exhibit, so that it stays from one to the next. */
const search = new URLSearchParams(window.location.search);
setLanguage(search.get('language') === 'zh' ? 'zh' : 'en');

export function Gallery() {
  const { exhibit, showsAll, variant } = parseAddress(useAddress(), exhibits);
  const [language, setLanguageState] = useState(I18n.locale);
  const changeLanguage = (newLanguage: Language) => {
    setLanguage(newLanguage);
    setLanguageState(newLanguage);
    window.history.replaceState(null, '', `?language=${newLanguage}${window.location.hash}`);
  };
  const variants = showsAll ? listVariants(exhibit) : [variant];
  return (
    <View style={styles.background}>
      <SidePanel>
        <ExhibitList chosenExhibit={exhibit} showsAll={showsAll} />
      </SidePanel>
      <View style={[styles.phone, clipStyle]}>
        <OverlayHost>
          <AppScrollView
            key={`${exhibit.name} ${showsAll} ${language}`}
            contentContainerStyle={styles.forms}
            testID={`${showsAll ? 'all of ' : ''}${exhibit.name}`}
          >
            {variants.map(shownVariant => (
              <VariantView
                key={showsAll ? exhibitAddress(exhibit, shownVariant.changedOptions) : ''}
                exhibit={exhibit}
                variant={shownVariant}
                showsAll={showsAll}
              />
            ))}
          </AppScrollView>
        </OverlayHost>
      </View>
      <SidePanel>
        <SegmentedControl label="Language" choices={languages} selected={language} onChoice={changeLanguage} />
        <SegmentedControl
          label="Forms"
          choices={[
            { label: 'One form', value: false },
            { label: 'All forms', value: true },
          ]}
          selected={showsAll}
          onChoice={selectsAll => goTo(selectsAll ? allVariantsAddress(exhibit) : exhibitAddress(exhibit))}
        />
        {showsAll ? null : <OptionList exhibit={exhibit} variant={variant} />}
      </SidePanel>
    </View>
  );
}

const SidePanel = ({ children }: { children: ReactNode }) => (
  <AppScrollView style={styles.side} contentContainerStyle={styles.sideContent}>
    {children}
  </AppScrollView>
);

function ExhibitList({ chosenExhibit, showsAll }: { chosenExhibit: Exhibit; showsAll: boolean }) {
  const [searchText, setSearchText] = useState('');
  return (
    <>
      <Field label="Search" hideLabel placeholder="Search" value={searchText} onChangeText={setSearchText} />
      {Object.entries(exhibitGroups).map(([groupName, groupExhibits]) => {
        const matches = groupExhibits.filter(({ name }) =>
          name.toLowerCase().includes(searchText.trim().toLowerCase()),
        );
        return matches.length ? (
          <View key={groupName} role="list" aria-label={groupName} style={styles.room}>
            <Text style={styles.heading}>{groupName}</Text>
            {matches.map(exhibit => (
              <Touch
                key={exhibit.name}
                role="link"
                on={exhibit === chosenExhibit}
                onPress={() => goTo(showsAll ? allVariantsAddress(exhibit) : exhibitAddress(exhibit))}
                style={[styles.name, exhibit === chosenExhibit && styles.selected]}
              >
                <Text>{exhibit.name}</Text>
              </Touch>
            ))}
          </View>
        ) : null;
      })}
    </>
  );
}

const formatChoice = (choice: ExhibitOptions[string][number]) =>
  choice === '' ? '""' : choice === undefined ? 'not given' : String(choice);

function VariantView({ exhibit, variant, showsAll }: { exhibit: Exhibit; variant: Variant; showsAll: boolean }) {
  const changes = Object.entries(variant.changedOptions).map(
    ([option, choice]) => `${option}: ${formatChoice(choice)}`,
  );
  return (
    <View style={[showsAll && exhibit.small ? styles.small : styles.wide]}>
      {showsAll ? (
        <Touch role="link" onPress={() => goTo(exhibitAddress(exhibit, variant.changedOptions))} style={styles.caption}>
          <Text style={styles.quiet}>{changes.join() || 'as it is'}</Text>
        </Touch>
      ) : null}
      <View style={!exhibit.hasOwnBackground && styles.card} testID="form">
        <IsShownAlone value={!showsAll}>
          <ErrorBoundary
            name={exhibit.name}
            fallback={() => <Text style={{ color: colors.bad }}>See the console.</Text>}
          >
            <ExhibitContent exhibit={exhibit} variant={variant} />
          </ErrorBoundary>
        </IsShownAlone>
      </View>
    </View>
  );
}

const ExhibitContent = ({ exhibit, variant }: { exhibit: Exhibit; variant: Variant }) =>
  exhibit.render(variant.chosenOptions as never);

const OptionList = ({ exhibit, variant }: { exhibit: Exhibit; variant: Variant }) =>
  Object.entries(exhibit.options).map(([option, choices]) => (
    <View key={option} role="radiogroup" aria-label={option}>
      <Text style={styles.heading}>{option}</Text>
      <View style={styles.choices}>
        {choices.map((choice, n) => {
          const { [option]: _, ...others } = variant.changedOptions;
          const on = choice === variant.chosenOptions[option];
          return (
            <Touch
              key={formatChoice(choice)}
              role="radio"
              on={on}
              onPress={() => goTo(exhibitAddress(exhibit, n ? { ...others, [option]: choice } : others))}
              style={[styles.choice, on && styles.selected]}
            >
              <Text style={styles.choiceText}>{formatChoice(choice)}</Text>
            </Touch>
          );
        })}
      </View>
    </View>
  ));

const styles = StyleSheet.create({
  // The phone stands in the middle, as the app's own column does: what lies above the screens counts on it.
  background: { flex: 1, flexDirection: 'row', backgroundColor: colors.besidePage },
  phone: { flexGrow: 0, flexShrink: 1, flexBasis: maxPageWidth, backgroundColor: colors.page },
  forms: { flexDirection: 'row', flexWrap: 'wrap', gap: gutter, padding: gutter },
  side: { flex: 1 },
  sideContent: { padding: cardPadding, gap: cardPadding },
  room: { gap: 2 },
  heading: { color: colors.quiet, fontSize: font.small, marginBottom: 4 },
  name: { paddingVertical: 6, paddingHorizontal: 10, borderRadius: radius.field },
  selected: { backgroundColor: colors.card, borderColor: colors.accent },
  wide: { width: '100%' },
  small: { flexGrow: 1, maxWidth: '100%' },
  caption: { paddingBottom: 4 },
  quiet: { color: colors.quiet, fontSize: font.small },
  card: { padding: cardPadding, borderRadius: radius.card, backgroundColor: colors.card },
  choices: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
  choice: {
    minHeight: 32,
    justifyContent: 'center',
    paddingHorizontal: 12,
    borderRadius: radius.field,
    borderWidth: 1,
    borderColor: colors.border,
  },
  choiceText: { fontSize: font.small },
});
