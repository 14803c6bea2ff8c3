/** Asks for one row of a list. Its owner closes it, after a choice too. */
import { type ReactNode, useRef } from 'react';
import { ScrollView, type ScrollViewInstance, StyleSheet } from 'react-native';

import { Picture } from '../Picture';
import type { Choice } from '../entry/Segments';
import { Text } from '../Text';
import { colors, font, space } from '../theme';
import { Touch } from '../Touch';
import { DialogFrame } from './dialogs';

export interface ChoiceDialogProps<T> {
  visible: boolean;
  title: string;
  choices: readonly Choice<T>[];
  /** Gets a tick. */
  marked?: T;
  onChoice: (value: T) => void;
  /** A tap beside the box. */
  onClose: () => void;
  titleCloses?: boolean;
  onBack?: () => void;
  /** Below the rows. */
  children?: ReactNode;
}

export const ChoiceDialog = <T,>({ choices, marked, onChoice, onClose, children, ...frame }: ChoiceDialogProps<T>) => (
  <DialogFrame {...frame} onOutside={onClose}>
    <Choices {...{ choices, marked, onChoice }} />
    {children}
  </DialogFrame>
);

const rowHeight = 52;
/** Of those above the marked one, when a long list opens. */
const rowsInSight = 3;

function Choices<T>({ choices, marked, onChoice }: Pick<ChoiceDialogProps<T>, 'choices' | 'marked' | 'onChoice'>) {
  const list = useRef<ScrollViewInstance>(null);
  const showMarked = () => {
    const above = choices.findIndex(({ value }) => value === marked) - rowsInSight;
    if (above > 0) list.current?.scrollTo({ y: above * rowHeight, animated: false });
  };
  return (
    <ScrollView ref={list} onContentSizeChange={showMarked} style={styles.list} keyboardShouldPersistTaps="handled">
      {choices.map(({ label, value, testID }, n) => (
        <Touch
          // oxlint-disable-next-line react/no-array-index-key -- labels may repeat, and rows never move
          key={n}
          {...(marked !== undefined && { role: 'radio', on: value === marked })}
          onPress={() => onChoice(value)}
          style={styles.row}
          testID={testID}
        >
          <Text numberOfLines={2} style={[styles.label, value === marked && styles.marked]}>
            {label}
          </Text>
          {value === marked ? <Picture name="check" size={20} color={colors.accent} /> : null}
        </Touch>
      ))}
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  list: { flexGrow: 0, maxHeight: 392, marginBottom: 8 },
  row: {
    minHeight: rowHeight,
    marginHorizontal: space,
    flexDirection: 'row',
    alignItems: 'center',
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopColor: colors.line,
  },
  label: { flex: 1, fontSize: font.text },
  marked: { color: colors.accentDeep, fontWeight: '600' },
});
