/** The camera image with a square frame for the code. */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { CodeReader, type CodeReaderProps } from '../../../platform/camera/CodeReader';
import { Text } from '../../../widgets/Text';
import { colors } from '../../../widgets/theme';

/**
 * Exported because the scan line starts its travel exactly this far above the lower edge; both
 * must use the same number.
 */
export const frameSize = 200;

/**
 * The camera's own props, such as torch and onCode, are inherited, so a caller passes them
 * directly to the viewfinder.
 */
interface ViewfinderProps extends CodeReaderProps {
  hint: string;
  /** Shown at the lower edge of the frame. */
  frameContent?: ReactNode;
  /** Shown below the hint. */
  children?: ReactNode;
}

/**
 * Whatever is not a hint, frame content or child goes on to CodeReader unchanged.
 */
export const Viewfinder = ({ hint, frameContent, children, ...reader }: ViewfinderProps) => (
  <View style={styles.background} testID="viewfinder">
    <CodeReader {...reader} />
    <View style={styles.frame}>{frameContent}</View>
    <Text style={styles.hint}>{hint}</Text>
    {children}
  </View>
);

/**
 * The frame's flex-end puts its content at the lower edge, and ScanLine computes its offsets from
 * there.
 */
const styles = StyleSheet.create({
  background: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 20, backgroundColor: colors.text },
  frame: {
    width: frameSize,
    height: frameSize,
    alignItems: 'center',
    justifyContent: 'flex-end',
    borderWidth: 1,
    borderColor: colors.card,
  },
  hint: { color: colors.card, textAlign: 'center' },
});
