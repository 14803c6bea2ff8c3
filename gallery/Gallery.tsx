/** The list of exhibits, the phone with the chosen one in it, and its options. */
import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { clipped } from '../src/platform/display/clipped';
import { I18n, speak } from '../src/shell/i18n';
import type { Language } from '../src/shell/globals';
import { widestColumn } from '../src/widgets/column';
import { Field } from '../src/widgets/entry/Field';
import { Segments } from '../src/widgets/entry/Segments';
import { Fence } from '../src/widgets/Fence';
import { OverlayHost } from '../src/widgets/overlay/OverlayHost';
import { Scrolling } from '../src/widgets/Scrolling';
import { Text } from '../src/widgets/Text';
import { colors, font, gutter, radius, space } from '../src/widgets/theme';
import { Touch } from '../src/widgets/Touch';
import { addressOf, addressOfAll, type Form, formsOf, goTo, read, useAddress } from './address';
import type { Choices, Exhibit } from './exhibit';
import { Alone } from './owner';
import { charts } from './rooms/charts';
import { dialogs } from './rooms/dialogs';
import { entry } from './rooms/entry';
import { history } from './rooms/history';
import { marks } from './rooms/marks';
import { sliders } from './rooms/sliders';
import { page } from './rooms/page';

const rooms = {
  Charts: charts,
  History: history,
  Entry: entry,
  Sliders: sliders,
  Dialogs: dialogs,
  Page: page,
  Marks: marks,
};
const exhibits = Object.values(rooms).flat();

const languages = [
  { label: 'English', value: 'en' },
  { label: '中文', value: 'zh' },
] as const;

/** In the address too, but before the exhibit, so that it stays from one to the next. */
const search = new URLSearchParams(window.location.search);
speak(search.get('language') === 'zh' ? 'zh' : 'en');

export function Gallery() {
  const { exhibit, all, form } = read(useAddress(), exhibits);
  const [language, setLanguage] = useState(I18n.locale);
  const changeLanguage = (next: Language) => {
    speak(next);
    setLanguage(next);
    window.history.replaceState(null, '', `?language=${next}${window.location.hash}`);
  };
  const forms = all ? formsOf(exhibit) : [form];
  return (
    <View style={styles.ground}>
      <Side>
        <List chosen={exhibit} all={all} />
      </Side>
      <View style={[styles.phone, clipped]}>
        <OverlayHost>
          <Scrolling
            key={`${exhibit.name} ${all} ${language}`}
            contentContainerStyle={styles.forms}
            testID={`${all ? 'all of ' : ''}${exhibit.name}`}
          >
            {forms.map(one => (
              <Shown key={all ? addressOf(exhibit, one.other) : ''} exhibit={exhibit} form={one} all={all} />
            ))}
          </Scrolling>
        </OverlayHost>
      </View>
      <Side>
        <Segments label="Language" choices={languages} marked={language} onChoice={changeLanguage} />
        <Segments
          label="Forms"
          choices={[
            { label: 'One form', value: false },
            { label: 'All forms', value: true },
          ]}
          marked={all}
          onChoice={next => goTo(next ? addressOfAll(exhibit) : addressOf(exhibit))}
        />
        {all ? null : <Options exhibit={exhibit} form={form} />}
      </Side>
    </View>
  );
}

const Side = ({ children }: { children: ReactNode }) => (
  <Scrolling style={styles.side} contentContainerStyle={styles.sideContent}>
    {children}
  </Scrolling>
);

function List({ chosen, all }: { chosen: Exhibit; all: boolean }) {
  const [sought, setSought] = useState('');
  return (
    <>
      <Field label="Search" bare placeholder="Search" value={sought} onChangeText={setSought} />
      {Object.entries(rooms).map(([room, held]) => {
        const found = held.filter(({ name }) => name.toLowerCase().includes(sought.trim().toLowerCase()));
        return found.length ? (
          <View key={room} role="list" aria-label={room} style={styles.room}>
            <Text style={styles.heading}>{room}</Text>
            {found.map(exhibit => (
              <Touch
                key={exhibit.name}
                role="link"
                on={exhibit === chosen}
                onPress={() => goTo(all ? addressOfAll(exhibit) : addressOf(exhibit))}
                style={[styles.name, exhibit === chosen && styles.marked]}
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

const nameOf = (choice: Choices[string][number]) =>
  choice === '' ? '""' : choice === undefined ? 'not given' : String(choice);

function Shown({ exhibit, form, all }: { exhibit: Exhibit; form: Form; all: boolean }) {
  const differs = Object.entries(form.other).map(([option, choice]) => `${option}: ${nameOf(choice)}`);
  return (
    <View style={[all && exhibit.small ? styles.small : styles.wide]}>
      {all ? (
        <Touch role="link" onPress={() => goTo(addressOf(exhibit, form.other))} style={styles.caption}>
          <Text style={styles.quiet}>{differs.join() || 'as it is'}</Text>
        </Touch>
      ) : null}
      <View style={!exhibit.ownGround && styles.card} testID="form">
        <Alone value={!all}>
          <Fence name={exhibit.name} instead={() => <Text style={{ color: colors.bad }}>See the console.</Text>}>
            <Drawn exhibit={exhibit} form={form} />
          </Fence>
        </Alone>
      </View>
    </View>
  );
}

const Drawn = ({ exhibit, form }: { exhibit: Exhibit; form: Form }) => exhibit.draw(form.chosen as never);

const Options = ({ exhibit, form }: { exhibit: Exhibit; form: Form }) =>
  Object.entries(exhibit.options).map(([option, choices]) => (
    <View key={option} role="radiogroup" aria-label={option}>
      <Text style={styles.heading}>{option}</Text>
      <View style={styles.choices}>
        {choices.map((choice, n) => {
          const { [option]: _, ...others } = form.other;
          const on = choice === form.chosen[option];
          return (
            <Touch
              key={nameOf(choice)}
              role="radio"
              on={on}
              onPress={() => goTo(addressOf(exhibit, n ? { ...others, [option]: choice } : others))}
              style={[styles.choice, on && styles.marked]}
            >
              <Text style={styles.choiceText}>{nameOf(choice)}</Text>
            </Touch>
          );
        })}
      </View>
    </View>
  ));

const styles = StyleSheet.create({
  // The phone stands in the middle, as the app's own column does: what lies above the screens counts on it.
  ground: { flex: 1, flexDirection: 'row', backgroundColor: colors.beside },
  phone: { flexGrow: 0, flexShrink: 1, flexBasis: widestColumn, backgroundColor: colors.page },
  forms: { flexDirection: 'row', flexWrap: 'wrap', gap: gutter, padding: gutter },
  side: { flex: 1 },
  sideContent: { padding: space, gap: space },
  room: { gap: 2 },
  heading: { color: colors.quiet, fontSize: font.small, marginBottom: 4 },
  name: { paddingVertical: 6, paddingHorizontal: 10, borderRadius: radius.field },
  marked: { backgroundColor: colors.card, borderColor: colors.accent },
  wide: { width: '100%' },
  small: { flexGrow: 1, maxWidth: '100%' },
  caption: { paddingBottom: 4 },
  quiet: { color: colors.quiet, fontSize: font.small },
  card: { padding: space, borderRadius: radius.card, backgroundColor: colors.card },
  choices: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
  choice: {
    minHeight: 32,
    justifyContent: 'center',
    paddingHorizontal: 12,
    borderRadius: radius.field,
    borderWidth: 1,
    borderColor: colors.rim,
  },
  choiceText: { fontSize: font.small },
});
