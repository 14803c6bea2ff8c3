/**
 * Enlarges the touch area of a control. Browsers ignore `hitSlop`, so this adds a transparent child that is larger than
 * the control.
 */
import { StyleSheet, View } from 'react-native';

export type HitSlop = (props: { size: number | undefined }) => React.JSX.Element | null;

export const HitSlop: HitSlop = ({ size }) =>
  size ? <View style={[styles.touchArea, { top: -size, right: -size, bottom: -size, left: -size }]} /> : null;

const styles = StyleSheet.create({ touchArea: { position: 'absolute' } });
