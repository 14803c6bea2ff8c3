/** Asks whether to delete a timer, delay or loop. A tap anywhere except on the button closes the dialog. */
import { Pressable, StyleSheet } from 'react-native';

import { t, type TextKey } from '../../../shell/i18n';
import { CustomModal } from '../../../widgets/overlay/dialogs';
import { Text } from '../../../widgets/Text';
import { font } from '../../../widgets/theme';
import { LabelledValuesLine } from '../../kit/lists/LabelledValuesLine';
import type { CardLines } from '../EntryCard';

export type DeleteDialogTexts = readonly [title: TextKey, question: TextKey, button: TextKey];

interface DeleteRecordDialogProps {
  visible: boolean;
  texts: DeleteDialogTexts;
  /** Describes the record, with the same lines as its card in the list. */
  lines?: CardLines;
  onConfirm: () => unknown;
  onClose: () => void;
}

export const DeleteRecordDialog = ({
  texts: [title, question, button],
  lines,
  onClose,
  ...modal
}: DeleteRecordDialogProps) => (
  <CustomModal danger {...modal} title={t(title)} buttonAlone={t(button)} onClose={onClose} closeOnTitlePress>
    <Pressable accessible={false} onPress={onClose} style={styles.content}>
      <Text style={styles.question}>{t(question)}</Text>
      {lines?.map(lineValues => (
        <LabelledValuesLine key={lineValues[0]?.label} values={lineValues} on />
      ))}
    </Pressable>
  </CustomModal>
);

const styles = StyleSheet.create({
  content: { margin: -16, paddingHorizontal: 16, paddingVertical: 28, alignItems: 'center', gap: 6 },
  question: { marginBottom: 6, fontSize: font.text, lineHeight: 24, textAlign: 'center' },
});
