/** Room around a control in which a tap counts too. A browser knows no `hitSlop`, so a clear view in the control takes it. */
import { StyleSheet, View } from 'react-native';

export type HitSlop = (props: { size: number | undefined }) => React.JSX.Element | null;

export const HitSlop: HitSlop = ({ size }) =>
  size ? <View style={[styles.touchArea, { top: -size, right: -size, bottom: -size, left: -size }]} /> : null;

const styles = StyleSheet.create({ touchArea: { position: 'absolute' } });
