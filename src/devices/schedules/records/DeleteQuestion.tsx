/** Asks before a record is deleted. A tap anywhere but on its one button says no. */
import { StyleSheet } from 'react-native';

import { t, type TextKey } from '../../../shell/i18n';
import { CustomModal } from '../../../widgets/overlay/dialogs';
import { Text } from '../../../widgets/Text';
import { font } from '../../../widgets/theme';

export type QuestionTexts = readonly [title: TextKey, question: TextKey, button: TextKey];

interface DeleteQuestionProps {
  visible: boolean;
  texts: QuestionTexts;
  onConfirm: () => unknown;
  onClose: () => void;
}

export const DeleteQuestion = ({ texts: [title, question, button], onClose, ...modal }: DeleteQuestionProps) => (
  <CustomModal danger {...modal} title={t(title)} buttonAlone={t(button)} onOutside={onClose} titleCloses>
    <Text suppressHighlighting onPress={onClose} style={styles.question}>
      {t(question)}
    </Text>
  </CustomModal>
);

const styles = StyleSheet.create({
  question: {
    margin: -16,
    paddingHorizontal: 16,
    paddingVertical: 38,
    fontSize: font.text,
    lineHeight: 24,
    textAlign: 'center',
  },
});
