/** A quiet picture that is a button, in a box large enough for a finger. */
import { type StyleProp, StyleSheet, type ViewStyle } from 'react-native';

import { Icon, type IconName } from '../Icon';
import { colors } from '../theme';
import { Touch } from '../Touch';

export interface IconButtonProps {
  icon: IconName;
  /** What a screen reader says. */
  label: string;
  onPress: () => void;
  size?: number;
  style?: StyleProp<ViewStyle>;
}

export const IconButton = ({ icon, size = 22, style, ...touchProps }: IconButtonProps) => (
  <Touch {...touchProps} style={[styles.button, style]}>
    <Icon name={icon} size={size} color={colors.quiet} />
  </Touch>
);

const styles = StyleSheet.create({
  button: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
});
