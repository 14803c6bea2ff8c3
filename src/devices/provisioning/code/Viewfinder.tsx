/** The camera's picture, with a frame for the code in its middle. */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { CodeReader, type CodeReaderProps } from '../../../platform/camera/CodeReader';
import { Text } from '../../../widgets/Text';
import { colors } from '../../../widgets/theme';

export const frameSide = 200;

interface ViewfinderProps extends CodeReaderProps {
  hint: string;
  /** At the frame's lower edge. */
  frameContent?: ReactNode;
  /** Below the hint. */
  children?: ReactNode;
}

export const Viewfinder = ({ hint, frameContent, children, ...reader }: ViewfinderProps) => (
  <View style={styles.ground} testID="viewfinder">
    <CodeReader {...reader} />
    <View style={styles.frame}>{frameContent}</View>
    <Text style={styles.hint}>{hint}</Text>
    {children}
  </View>
);

const styles = StyleSheet.create({
  ground: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 20, backgroundColor: colors.text },
  frame: {
    width: frameSide,
    height: frameSide,
    alignItems: 'center',
    justifyContent: 'flex-end',
    borderWidth: 1,
    borderColor: colors.card,
  },
  hint: { color: colors.card, textAlign: 'center' },
});
