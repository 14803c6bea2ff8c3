/** A loading indicator. The app never opens it, because no navigator contains its route. */
import { ActivityIndicator, StyleSheet } from 'react-native';

import { colors } from '../../widgets/theme';

const LoadingPage = () => <ActivityIndicator size="large" color={colors.accent} style={styles.page} />;
export default LoadingPage;

const styles = StyleSheet.create({ page: { flex: 1 } });
