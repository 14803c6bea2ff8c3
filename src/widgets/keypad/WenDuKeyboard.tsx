/** The app's own keypad for one number of a device. What was typed and not confirmed is forgotten when it closes. */
import { use, useState } from 'react';
import { Pressable, type StyleProp, StyleSheet, type TextStyle, View, type ViewStyle } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';

import { keepFocusProps, useKeyPress } from '../../platform/input/useKeyPress';
import { t } from '../../shell/i18n';
import { plainNumber } from '../entry/plainNumber';
import { getFreqMode, handleFreqKeyPress, normalizeKHzInput } from './frequencyRules';
import { createEntry, handleKeyPress, isSameEntry, type KeypadEntry, type KeypadLimits } from './keypadRules';
import { Overlay } from '../overlay/Overlay';
import { usePageSize } from '../usePageSize';
import { Text } from '../Text';
import { colors, font } from '../theme';

export interface KeypadOptions extends KeypadLimits {
  title: string;
  /** What it opens with: the first key replaces it. */
  value?: string;
  unit?: string;
  /** Two units to choose between. */
  units?: readonly [string, string];
  /** "Confirm" unless told otherwise. */
  confirmText?: string;
}

export interface WenDuKeyboardProps extends KeypadOptions {
  /** Gets the text as it was typed: it may be empty, "-" or end with a point. The owner closes the keypad. */
  onConfirm: (input: string, unit: string) => void;
  /** A tap beside the keypad, with what `onConfirm` would have got, or "back", with nothing. */
  onClose: (input?: string, unit?: string) => void;
}

export const WenDuKeyboard = (props: WenDuKeyboardProps) => (
  <Overlay visible layer="keypad" onBack={() => props.onClose()}>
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
  const confirmEntry = () => props.onConfirm(finalInput, unit);
  useKeyPress(key => {
    const normalizedKey = plainNumber(key);
    if (normalizedKey === 'Enter') confirmEntry();
    else if (normalizedKey === 'Backspace') pressKey('backspace');
    else if (/^[\d.-]$/.test(normalizedKey)) pressKey(normalizedKey);
    else return false;
    return true;
  });
  /** Pale where it does nothing. */
  const anJianYanSe = (key: string) =>
    isSameEntry(entryAfterKey(entry, key), entry)
      ? { color: colors.page, textStyle: { color: colors.faint } }
      : undefined;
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
            <Text style={[styles.value, !entry.hasEdited && entry.input !== '' && styles.replaceable]}>
              {entry.input || '0'}
            </Text>{' '}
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

/** In points, at full size: a letter of the title, and all that stands beside the title. */
const [letterWidth, spaceBesideTitle] = [13, 165];
/** A Chinese character takes the room of two others. */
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
  /** Looks selected, as the first key replaces it. */
  replaceable: { backgroundColor: '#c6dafc', borderRadius: 3 },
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
