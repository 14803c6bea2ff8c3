/** A quiet picture that is a button, in a box large enough for a finger. */
import { type StyleProp, StyleSheet, type ViewStyle } from 'react-native';

import { Picture, type PictureName } from '../Picture';
import { colors } from '../theme';
import { Touch } from '../Touch';

export interface ToolProps {
  picture: PictureName;
  /** What a screen reader says. */
  label: string;
  onPress: () => void;
  size?: number;
  style?: StyleProp<ViewStyle>;
}

export const Tool = ({ picture, size = 22, style, ...touch }: ToolProps) => (
  <Touch {...touch} style={[styles.tool, style]}>
    <Picture name={picture} size={size} color={colors.quiet} />
  </Touch>
);

const styles = StyleSheet.create({
  tool: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
});
