/** The app's own keypad, in which the user types one number for a device. */
import { use, useState } from 'react';
import { Pressable, type StyleProp, StyleSheet, type TextStyle, View, type ViewStyle } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';

import { keepFocusProps, useKeyPress } from '../../platform/input/useKeyPress';
import { t } from '../../shell/i18n';
import { normalizeNumberText } from '../entry/normalizeNumberText';
import { getFreqMode, handleFreqKeyPress, isFreqTooHigh, normalizeKHzInput } from './frequencyRules';
import {
  createEntry,
  handleKeyPress,
  hasTooManyDigits,
  isSameEntry,
  type KeypadEntry,
  type KeypadLimits,
} from './keypadRules';
import { Overlay } from '../overlay/Overlay';
import { usePageSize } from '../usePageSize';
import { Text } from '../Text';
import { colors, font } from '../theme';

export interface KeypadOptions extends KeypadLimits {
  title: string;
  /** The initial text, which the first digit replaces. */
  value?: string;
  unit?: string;
  /** Two units to choose between. */
  units?: readonly [string, string];
  /** The text of the confirm key, by default "Confirm". */
  confirmText?: string;
}

export interface WenDuKeyboardProps extends KeypadOptions {
  /**
   * The text is as it was typed: it may be empty, only "-" or end with a point. This callback must close the keypad.
   */
  onConfirm: (input: string, unit: string) => void;
  /**
   * Runs instead of `onConfirm` if the user has typed more digits before the point than allowed, or a frequency that
   * is too high. This callback must close the keypad too.
   */
  onTooManyDigits: () => void;
  /**
   * Runs on a tap outside the keypad, with the arguments that `onConfirm` would get, and on the phone's back key,
   * without arguments.
   */
  onClose: (input?: string, unit?: string) => void;
}

/** The keypad for temperatures ("wenDu") and all other numbers. */
export const WenDuKeyboard = (props: WenDuKeyboardProps) => (
  <Overlay visible layer="keypad" onBackKey={() => props.onClose()}>
    {/* With this key, the entry starts again when the keypad asks for another number. */}
    <Keypad key={[props.title, props.value, props.unit].join()} {...props} />
  </Overlay>
);

const keyRows = [
  ['1', '2', '3'],
  ['4', '5', '6'],
  ['7', '8', '9'],
  ['-', '0', '.'],
];

function Keypad(props: WenDuKeyboardProps) {
  const { title, units } = props;
  const [entry, setEntry] = useState(() => createEntry(props.value));
  const [unit, setUnit] = useState(props.unit ?? '');
  const bottom = use(SafeAreaInsetsContext)?.bottom ?? 0;
  const { width } = usePageSize();

  const frequencyMode = props.frequency ? getFreqMode(unit) : undefined;
  const finalInput = frequencyMode === 'khz' ? normalizeKHzInput(entry.input) : entry.input;

  const entryAfterKey = (currentEntry: KeypadEntry, key: string) =>
    frequencyMode ? handleFreqKeyPress(currentEntry, key, frequencyMode) : handleKeyPress(currentEntry, key, props);
  const pressKey = (key: string) => setEntry(currentEntry => entryAfterKey(currentEntry, key));
  const handleUnitChange = (newUnit: string) => {
    setUnit(newUnit);
    setEntry(createEntry());
  };
  const exceedsLimit = frequencyMode ? isFreqTooHigh(entry.input, frequencyMode) : hasTooManyDigits(entry.input, props);
  // The initial value can always be confirmed.
  const isTooHigh = entry.hasEdited && exceedsLimit;
  const confirmEntry = () => (isTooHigh ? props.onTooManyDigits() : props.onConfirm(finalInput, unit));
  useKeyPress(key => {
    const normalizedKey = normalizeNumberText(key);
    if (normalizedKey === 'Enter') confirmEntry();
    else if (normalizedKey === 'Backspace') pressKey('backspace');
    else if (/^[\d.-]$/.test(normalizedKey)) pressKey(normalizedKey);
    else return false;
    return true;
  });
  /** Returns the colors of a key ("an jian yan se"). A key that would do nothing is dimmed. */
  const anJianYanSe = (key: string) => {
    const hasEffect = !isSameEntry(entryAfterKey(entry, key), entry);
    return hasEffect ? undefined : { color: colors.page, textStyle: { color: colors.faint } };
  };
  const renderUnitKey = (label: string) => (
    <Key
      key={label}
      label={label}
      color={label === unit ? colors.accentBackground : colors.card}
      textStyle={[styles.unit, label === unit && { color: colors.card }]}
      onPress={() => handleUnitChange(label)}
    />
  );

  return (
    <View style={styles.fill}>
      <Pressable aria-label={t('取消')} style={styles.backdrop} onPress={() => props.onClose(finalInput, unit)} />
      <View style={[styles.panel, { paddingBottom: bottom }]}>
        <View style={styles.display}>
          <Text numberOfLines={2} style={[styles.title, isLongTitle(title, width) && styles.longTitle]}>
            {title}:
          </Text>
          <Text testID="keypad-value" style={styles.value}>
            {entry.input ? (
              <Text style={[styles.value, !entry.hasEdited && styles.replaceable, isTooHigh && styles.tooHigh]}>
                {entry.input}
              </Text>
            ) : (
              <Text style={[styles.value, styles.placeholder]}>0</Text>
            )}{' '}
            {unit}
          </Text>
        </View>
        <View style={styles.keys}>
          <View style={styles.digitKeys}>
            {keyRows.map(row => (
              <View key={row[0]} style={styles.row}>
                {row.map(key => (
                  <Key key={key} label={key} {...anJianYanSe(key)} onPress={() => pressKey(key)} />
                ))}
              </View>
            ))}
          </View>
          <View style={styles.actionKeys}>
            <Key label="⌫" textStyle={{ color: colors.bad }} onPress={() => pressKey('backspace')} />
            {units ? (
              <View style={styles.row}>
                {unit === '%' ? (
                  <View style={[styles.key, styles.fixedUnit]}>
                    <Text style={[styles.unit, { color: colors.quiet }]}>%</Text>
                  </View>
                ) : (
                  units.map(renderUnitKey)
                )}
              </View>
            ) : null}
            <Key
              label={props.confirmText ?? t('确认')}
              color={colors.accentBackground}
              style={styles.confirm}
              textStyle={styles.confirmText}
              onPress={confirmEntry}
            />
          </View>
        </View>
      </View>
    </View>
  );
}

/** The width of a letter of the title in its large font, in points. */
const letterWidth = 13;
/** The space that the value beside the title needs, in points. */
const spaceBesideTitle = 165;
/** Whether the title needs the smaller font. A Chinese character is as wide as two Latin letters. */
const isLongTitle = (title: string, width: number) =>
  title.replace(/[^\0-ÿ]/g, '..').length * letterWidth > width - spaceBesideTitle;

interface KeyProps {
  label: string;
  color?: string;
  style?: StyleProp<ViewStyle>;
  textStyle?: StyleProp<TextStyle>;
  onPress: () => void;
}

const Key = ({ label, color = colors.card, style, textStyle, onPress }: KeyProps) => (
  <Pressable
    role="button"
    {...keepFocusProps}
    onPress={onPress}
    style={[styles.key, { backgroundColor: color }, style]}
  >
    {({ pressed }) => (
      <>
        {pressed ? <View style={styles.pressed} /> : null}
        <Text numberOfLines={1} style={[styles.keyText, textStyle]}>
          {label}
        </Text>
      </>
    )}
  </Pressable>
);

const gap = 6;

const styles = StyleSheet.create({
  fill: { flex: 1 },
  backdrop: { flex: 1, cursor: 'auto' },
  panel: { backgroundColor: colors.line, boxShadow: '0 -4px 16px rgba(0,0,0,0.12)' },
  display: {
    height: 50,
    paddingHorizontal: 12,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 10,
    backgroundColor: '#E8F0FE',
  },
  title: { flexShrink: 1, fontSize: font.large, lineHeight: 32 },
  longTitle: { fontSize: font.text, lineHeight: 19 },
  value: { fontSize: font.large, lineHeight: 32, fontWeight: '600', fontVariant: ['tabular-nums'] },
  /** Less visible than a number that the user has entered, because an empty entry can't be confirmed. */
  placeholder: { fontWeight: '400', color: colors.quiet },
  /** Looks like selected text, because the first digit replaces it. */
  replaceable: { backgroundColor: '#c6dafc', borderRadius: 3 },
  tooHigh: { color: colors.bad },
  keys: { height: 260, flexDirection: 'row', gap, padding: gap },
  digitKeys: { flex: 7, gap },
  actionKeys: { flex: 3, gap },
  row: { flex: 1, flexDirection: 'row', gap },
  key: { flex: 1, borderRadius: 8, overflow: 'hidden', alignItems: 'center', justifyContent: 'center' },
  keyText: { fontSize: font.large, userSelect: 'none' },
  pressed: { position: 'absolute', inset: 0, backgroundColor: 'rgba(31,35,41,0.16)' },
  unit: { fontSize: font.text, fontWeight: '600' },
  fixedUnit: { backgroundColor: colors.page },
  confirm: { flex: 2 },
  confirmText: { color: colors.card, fontSize: font.text, fontWeight: '700' },
});
