/** Asks the user to confirm a deletion. The text contains the name of what will be deleted, in a different color. */
import { Pressable, StyleSheet } from 'react-native';

import { joinTexts } from '../../shell/i18n';
import { CustomModal } from '../../widgets/overlay/dialogs';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';

interface ConfirmDialogProps {
  visible: boolean;
  title: string;
  /** The parts of the sentence before and after the name. */
  text: readonly [before: string, after: string];
  name: string;
  button: string;
  onConfirm: () => unknown;
  /** Runs when the user taps anywhere except on the button. */
  onClose: () => void;
}

export const ConfirmDialog = ({ visible, title, text, name, button, onConfirm, onClose }: ConfirmDialogProps) => (
  <CustomModal danger visible={visible} title={title} buttonAlone={button} onConfirm={onConfirm} onClose={onClose}>
    <Pressable tabIndex={-1} onPress={onClose}>
      <Text style={styles.text}>
        {joinTexts(text[0], '[')}
        <Text style={styles.name}>{name}</Text>
        {joinTexts(']', text[1])}
      </Text>
    </Pressable>
  </CustomModal>
);

const styles = StyleSheet.create({
  text: { fontSize: font.text, lineHeight: 26, textAlign: 'center' },
  name: { fontSize: font.title, fontWeight: '600', color: colors.good },
});
