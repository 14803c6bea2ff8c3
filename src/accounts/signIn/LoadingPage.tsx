/** A loading indicator. It has a route, but no navigator contains this route, so the app never opens it. */
import { ActivityIndicator, StyleSheet } from 'react-native';

import { colors } from '../../widgets/theme';

const LoadingPage = () => <ActivityIndicator size="large" color={colors.accent} style={styles.page} />;
export default LoadingPage;

const styles = StyleSheet.create({ page: { flex: 1 } });
