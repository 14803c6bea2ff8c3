/** Asks before a record is deleted, and says which. A tap anywhere but on its one button says no. */
import { Pressable, StyleSheet } from 'react-native';

import { t, type TextKey } from '../../../shell/i18n';
import { CustomModal } from '../../../widgets/overlay/dialogs';
import { Text } from '../../../widgets/Text';
import { font } from '../../../widgets/theme';
import { LabelledValuesLine } from '../../kit/lists/LabelledValuesLine';
import type { Lines } from '../EntryCard';

export type QuestionTexts = readonly [title: TextKey, question: TextKey, button: TextKey];

interface DeleteQuestionProps {
  visible: boolean;
  texts: QuestionTexts;
  /** What its list says of the record. */
  lines?: Lines;
  onConfirm: () => unknown;
  onClose: () => void;
}

export const DeleteQuestion = ({ texts: [title, question, button], lines, onClose, ...modal }: DeleteQuestionProps) => (
  <CustomModal danger {...modal} title={t(title)} buttonAlone={t(button)} onPressOutside={onClose} closeOnTitlePress>
    <Pressable accessible={false} onPress={onClose} style={styles.all}>
      <Text style={styles.question}>{t(question)}</Text>
      {lines?.map(phrases => (
        <LabelledValuesLine key={phrases[0]?.label} phrases={phrases} on />
      ))}
    </Pressable>
  </CustomModal>
);

const styles = StyleSheet.create({
  all: { margin: -16, paddingHorizontal: 16, paddingVertical: 28, alignItems: 'center', gap: 6 },
  question: { marginBottom: 6, fontSize: font.text, lineHeight: 24, textAlign: 'center' },
});
