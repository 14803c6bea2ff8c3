/** The gallery: a list of all widgets, the selected widget in an area of the size of a phone, and its options. */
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
  formatDemoAddress,
  formatAllVariantsAddress,
  type Variant,
  listVariants,
  navigateTo,
  parseAddress,
  useAddress,
} from './address';
import type { DemoOptions, WidgetDemo } from './createDemo';
import { IsShownAlone } from './simulatedScreen';
import { charts } from './widgets/charts';
import { dialogs } from './widgets/dialogs';
import { inputs } from './widgets/inputs';
import { historyCharts } from './widgets/historyCharts';
import { indicators } from './widgets/indicators';
import { sliders } from './widgets/sliders';
import { screenParts } from './widgets/screenParts';

const demoGroups = {
  Charts: charts,
  'History charts': historyCharts,
  Inputs: inputs,
  Sliders: sliders,
  Dialogs: dialogs,
  'Screen parts': screenParts,
  Indicators: indicators,
};
const demos = Object.values(demoGroups).flat();

const languages = [
  { label: 'English', value: 'en' },
  { label: '中文', value: 'zh' },
] as const;

/** The language is a URL parameter, not part of the hash, so it stays the same when another widget is selected. */
const urlParams = new URLSearchParams(window.location.search);
setLanguage(urlParams.get('language') === 'zh' ? 'zh' : 'en');

export function Gallery() {
  const { demo, showsAll, variant } = parseAddress(useAddress(), demos);
  const [language, setLanguageState] = useState(I18n.locale);
  const changeLanguage = (newLanguage: Language) => {
    setLanguage(newLanguage);
    setLanguageState(newLanguage);
    window.history.replaceState(null, '', `?language=${newLanguage}${window.location.hash}`);
  };
  const variants = showsAll ? listVariants(demo) : [variant];
  return (
    <View style={styles.background}>
      <SidePanel>
        <DemoList selectedDemo={demo} showsAll={showsAll} />
      </SidePanel>
      <View style={[styles.phone, clipStyle]}>
        <OverlayHost>
          <AppScrollView
            // A new list starts at its top, and shows its texts in the new language.
            key={`${demo.name} ${showsAll} ${language}`}
            contentContainerStyle={styles.variants}
            testID={`${showsAll ? 'all of ' : ''}${demo.name}`}
          >
            {variants.map(shownVariant => (
              <VariantView
                key={showsAll ? formatDemoAddress(demo, shownVariant.changedOptions) : ''}
                demo={demo}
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
          label="Variants"
          choices={[
            { label: 'One variant', value: false },
            { label: 'All variants', value: true },
          ]}
          selected={showsAll}
          onChoice={selectsAll => navigateTo(selectsAll ? formatAllVariantsAddress(demo) : formatDemoAddress(demo))}
        />
        {showsAll ? null : <OptionList demo={demo} variant={variant} />}
      </SidePanel>
    </View>
  );
}

const SidePanel = ({ children }: { children: ReactNode }) => (
  <AppScrollView style={styles.side} contentContainerStyle={styles.sideContent}>
    {children}
  </AppScrollView>
);

function DemoList({ selectedDemo, showsAll }: { selectedDemo: WidgetDemo; showsAll: boolean }) {
  const [searchText, setSearchText] = useState('');
  return (
    <>
      <Field label="Search" hideLabel placeholder="Search" value={searchText} onChangeText={setSearchText} />
      {Object.entries(demoGroups).map(([groupName, groupDemos]) => {
        const matches = groupDemos.filter(({ name }) => name.toLowerCase().includes(searchText.trim().toLowerCase()));
        if (matches.length === 0) return null;
        return (
          <View key={groupName} role="list" aria-label={groupName} style={styles.group}>
            <Text style={styles.heading}>{groupName}</Text>
            {matches.map(demo => (
              <Touch
                key={demo.name}
                role="link"
                on={demo === selectedDemo}
                onPress={() => navigateTo(showsAll ? formatAllVariantsAddress(demo) : formatDemoAddress(demo))}
                style={[styles.name, demo === selectedDemo && styles.selected]}
              >
                <Text>{demo.name}</Text>
              </Touch>
            ))}
          </View>
        );
      })}
    </>
  );
}

function formatChoice(choice: DemoOptions[string][number]): string {
  if (choice === undefined) return 'not set';
  return choice === '' ? '""' : String(choice);
}

/**
 * A widget with certain options. If the gallery shows all variants, a caption lists the options that differ from their
 * default.
 */
function VariantView({ demo, variant, showsAll }: { demo: WidgetDemo; variant: Variant; showsAll: boolean }) {
  const changes = Object.entries(variant.changedOptions).map(
    ([option, choice]) => `${option}: ${formatChoice(choice)}`,
  );
  return (
    <View style={[showsAll && demo.small ? styles.small : styles.wide]}>
      {showsAll ? (
        <Touch
          role="link"
          onPress={() => navigateTo(formatDemoAddress(demo, variant.changedOptions))}
          style={styles.caption}
        >
          <Text style={styles.quiet}>{changes.join() || 'default'}</Text>
        </Touch>
      ) : null}
      <View style={!demo.hasOwnBackground && styles.card} testID="variant">
        <IsShownAlone value={!showsAll}>
          <ErrorBoundary name={demo.name} fallback={() => <Text style={{ color: colors.bad }}>See the console.</Text>}>
            <DemoContent demo={demo} variant={variant} />
          </ErrorBoundary>
        </IsShownAlone>
      </View>
    </View>
  );
}

/** Renders the widget. This must be a component, because `ErrorBoundary` only catches the errors of components. */
const DemoContent = ({ demo, variant }: { demo: WidgetDemo; variant: Variant }) =>
  demo.render(variant.chosenOptions as never);

const OptionList = ({ demo, variant }: { demo: WidgetDemo; variant: Variant }) =>
  Object.entries(demo.options).map(([option, choices]) => (
    <View key={option} role="radiogroup" aria-label={option}>
      <Text style={styles.heading}>{option}</Text>
      <View style={styles.choices}>
        {choices.map((choice, index) => {
          const on = choice === variant.chosenOptions[option];
          const { [option]: _, ...otherChanges } = variant.changedOptions;
          // The first choice is the default, which the address leaves out.
          const changedOptions = index === 0 ? otherChanges : { ...otherChanges, [option]: choice };
          return (
            <Touch
              key={formatChoice(choice)}
              role="radio"
              on={on}
              onPress={() => navigateTo(formatDemoAddress(demo, changedOptions))}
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
  // This must be in the middle of the window, as the app itself would be: dialogs and other overlays appear there.
  background: { flex: 1, flexDirection: 'row', backgroundColor: colors.besidePage },
  phone: { flexGrow: 0, flexShrink: 1, flexBasis: maxPageWidth, backgroundColor: colors.page },
  variants: { flexDirection: 'row', flexWrap: 'wrap', gap: gutter, padding: gutter },
  side: { flex: 1 },
  sideContent: { padding: cardPadding, gap: cardPadding },
  group: { gap: 2 },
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
