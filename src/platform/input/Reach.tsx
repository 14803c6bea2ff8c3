/** Room around a control in which a tap counts too. A browser knows no `hitSlop`, so a clear view in the control takes it. */
import { StyleSheet, View } from 'react-native';

export type Reach = (props: { by: number | undefined }) => React.JSX.Element | null;

export const Reach: Reach = ({ by }) =>
  by ? <View style={[styles.room, { top: -by, right: -by, bottom: -by, left: -by }]} /> : null;

const styles = StyleSheet.create({ room: { position: 'absolute' } });
