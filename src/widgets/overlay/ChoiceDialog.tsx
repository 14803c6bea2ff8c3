/** A dialog with a list of choices. It doesn't close itself, not even after a choice. */
import { type ReactNode, useRef } from 'react';
import { ScrollView, type ScrollViewInstance, StyleSheet } from 'react-native';

import { Icon } from '../Icon';
import type { Choice } from '../entry/SegmentedControl';
import { Text } from '../Text';
import { colors, font, cardPadding } from '../theme';
import { Touch } from '../Touch';
import { DialogFrame } from './dialogs';

export interface ChoiceDialogProps<T> {
  visible: boolean;
  title: string;
  choices: readonly Choice<T>[];
  /** The value of the choice that has a check mark. */
  selected?: T;
  onChoice: (value: T) => void;
  /** Runs for a tap outside the dialog, or on its close button. */
  onClose: () => void;
  closeOnTitlePress?: boolean;
  onBackKey?: () => void;
  /** Shown below the choices. */
  children?: ReactNode;
}

export const ChoiceDialog = <T,>({
  choices,
  selected,
  onChoice,
  onClose,
  children,
  ...frameProps
}: ChoiceDialogProps<T>) => (
  <DialogFrame {...frameProps} onClose={onClose}>
    <ChoiceList {...{ choices, selected, onChoice }} />
    {children}
  </DialogFrame>
);

const rowHeight = 52;
/** A long list opens at the selected row, with this many other rows above it. */
const visibleRowsAbove = 3;

function ChoiceList<T>({
  choices,
  selected,
  onChoice,
}: Pick<ChoiceDialogProps<T>, 'choices' | 'selected' | 'onChoice'>) {
  const list = useRef<ScrollViewInstance>(null);
  const scrollToSelected = () => {
    const firstRow = choices.findIndex(({ value }) => value === selected) - visibleRowsAbove;
    if (firstRow > 0) list.current?.scrollTo({ y: firstRow * rowHeight, animated: false });
  };
  return (
    <ScrollView
      ref={list}
      onContentSizeChange={scrollToSelected}
      style={styles.list}
      keyboardShouldPersistTaps="handled"
    >
      {choices.map(({ label, value, testID }, n) => {
        const isSelected = value === selected;
        // Without a selected choice, the rows are ordinary buttons for screen readers.
        const radioProps = selected === undefined ? undefined : { role: 'radio' as const, on: isSelected };
        return (
          <Touch
            // oxlint-disable-next-line react/no-array-index-key -- labels may repeat, and the order never changes
            key={n}
            {...radioProps}
            onPress={() => onChoice(value)}
            style={styles.row}
            testID={testID}
          >
            <Text numberOfLines={2} style={[styles.label, isSelected && styles.selected]}>
              {label}
            </Text>
            {isSelected ? <Icon name="check" size={20} color={colors.accent} /> : null}
          </Touch>
        );
      })}
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  list: { flexGrow: 0, maxHeight: 392, marginBottom: 8 },
  row: {
    minHeight: rowHeight,
    marginHorizontal: cardPadding,
    flexDirection: 'row',
    alignItems: 'center',
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopColor: colors.line,
  },
  label: { flex: 1, fontSize: font.text },
  selected: { color: colors.accentDeep, fontWeight: '600' },
});
