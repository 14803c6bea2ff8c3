/** The round button at the lower right of a list that adds an item to the list. */
import { StyleSheet } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { t } from '../../shell/i18n';
import { Icon } from '../Icon';
import { colors } from '../theme';
import { Touch } from '../Touch';

export const AddButton = ({ onPress }: { onPress: () => void }) => (
  <Touch
    label={t('添加')}
    onPress={onPress}
    testID="add"
    style={[styles.button, { bottom: 24 + useSafeAreaInsets().bottom }]}
  >
    <Icon name="add" size={30} color={colors.card} />
  </Touch>
);

const styles = StyleSheet.create({
  button: {
    position: 'absolute',
    right: 20,
    width: 56,
    height: 56,
    borderRadius: 28,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.accent,
    boxShadow: '0 4px 12px rgba(31,35,41,0.22)',
  },
});
