/** A button that shows only a gray icon. Its touch area is larger than the icon. */
import { type StyleProp, StyleSheet, type ViewStyle } from 'react-native';

import { Icon, type IconName } from '../Icon';
import { colors } from '../theme';
import { Touch } from '../Touch';

export interface IconButtonProps {
  icon: IconName;
  /** Read by screen readers. */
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
