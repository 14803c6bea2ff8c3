/**
 * The tab bar, with the raised "add device" button in its middle. Hidden on the sign-in screen and while the keyboard
 * is open.
 */
import type { BottomTabBarProps } from '@react-navigation/bottom-tabs';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { emit } from '../shell/events';
import { globals } from '../shell/globals';
import { t } from '../shell/i18n';
import { Icon } from '../widgets/Icon';
import { Text } from '../widgets/Text';
import { colors, font } from '../widgets/theme';
import { Touch } from '../widgets/Touch';
import { useKeyboardShown } from '../widgets/useKeyboardShown';
import { findTab } from './tabs';

export function TabBar({ state, navigation }: BottomTabBarProps) {
  const { bottom } = useSafeAreaInsets();
  const isKeyboardShown = useKeyboardShown();
  const isSignedIn = globals.isSignedIn === 'true';
  // While signed out, the first tab contains the sign-in screen.
  if (isKeyboardShown || (state.index === 0 && !isSignedIn)) return null;
  return (
    <View role="tablist" style={[styles.bar, { paddingBottom: bottom, height: 58 + bottom }]}>
      {state.routes.map(({ key, name }, index) => {
        if (name === 'Plus') return <AddDeviceButton key={key} />;
        const isSelected = state.index === index;
        const onPress = () => {
          const event = navigation.emit({ type: 'tabPress', target: key, canPreventDefault: true });
          if (!isSelected && !event.defaultPrevented) navigation.navigate(name);
        };
        return <TabButton key={key} name={name} isSelected={isSelected} hasIcon={isSignedIn} onPress={onPress} />;
      })}
    </View>
  );
}

function AddDeviceButton() {
  const { label, icon } = findTab('Plus');
  const text = t(label);
  return (
    <View style={styles.tab}>
      <Touch label={text} onPress={() => emit('tianJiaSheBei')} style={styles.plus} testID="add-device">
        <View style={styles.plusDisc}>
          <Icon name={icon} size={24} color={colors.card} />
        </View>
        <Text numberOfLines={1} style={styles.plusText}>
          {text}
        </Text>
      </Touch>
    </View>
  );
}

interface TabButtonProps {
  name: string;
  isSelected: boolean;
  hasIcon: boolean;
  onPress: () => void;
}

function TabButton({ name, isSelected, hasIcon, onPress }: TabButtonProps) {
  const { label, icon } = findTab(name);
  const text = t(label);
  const color = isSelected ? colors.accentDeep : colors.quiet;
  return (
    <Touch role="tab" on={isSelected} label={text} onPress={onPress} style={styles.tab} testID={`tab-${name}`}>
      {hasIcon ? <Icon name={icon} size={25} color={colors.quiet} /> : null}
      <Text numberOfLines={1} style={[styles.label, { color }, isSelected && styles.on]}>
        {text}
      </Text>
    </Touch>
  );
}

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', backgroundColor: colors.card, borderTopWidth: 1, borderTopColor: colors.line },
  tab: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 2 },
  label: { fontSize: font.tiny },
  on: { fontWeight: '600' },
  plus: {
    width: 60,
    height: 60,
    borderRadius: 30,
    marginTop: -28,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.card,
    boxShadow: '0 -2px 8px rgba(31,35,41,0.10)',
  },
  plusDisc: {
    width: 30,
    height: 30,
    borderRadius: 15,
    backgroundColor: colors.accent,
    alignItems: 'center',
    justifyContent: 'center',
  },
  plusText: { fontSize: font.tiny, color: colors.quiet, marginTop: 1 },
});
