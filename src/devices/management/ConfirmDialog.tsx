/** Asks before something is taken away: one sentence with the name of the thing set off in it, and one button. */
import { Pressable, StyleSheet } from 'react-native';

import { joinTexts } from '../../shell/i18n';
import { CustomModal } from '../../widgets/overlay/dialogs';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';

interface QuestionProps {
  visible: boolean;
  title: string;
  /** The sentence before and behind the name. */
  text: readonly [before: string, behind: string];
  name: string;
  button: string;
  onConfirm: () => unknown;
  /** A tap anywhere but on the button. */
  onClose: () => void;
}

export const ConfirmDialog = ({ visible, title, text, name, button, onConfirm, onClose }: QuestionProps) => (
  <CustomModal
    danger
    visible={visible}
    title={title}
    buttonAlone={button}
    onConfirm={onConfirm}
    onPressOutside={onClose}
  >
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
