/** Stands where a list's rows would: while they come, when they were lost on the way, and where there are none. */
import { StyleSheet } from 'react-native';

import { t } from '../../../shell/i18n';
import { Empty } from '../../../widgets/Empty';
import type { PictureName } from '../../../widgets/Picture';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { Appear } from '../../../widgets/Appear';
import { DataLoading } from './GrowingListView';

export interface ListStateProps {
  /** Nothing until it has been told: only then is an empty one known to be empty. */
  list: readonly unknown[] | undefined;
  /** The last request for it brought nothing. Not for a list that goes on asking by itself below another one. */
  isLost?: boolean;
  onRetry?: () => void;
  picture?: PictureName;
  /** Of an empty list. */
  lines?: readonly string[];
}

export function ListState({ list, isLost, onRetry, picture = 'warning', lines }: ListStateProps) {
  // Also above an older list, which may no longer be so.
  if (isLost)
    return (
      <Touch onPress={onRetry} style={styles.retry} testID="list-retry">
        <Text style={styles.text}>{t('WODESHEBEI网络错误点击重试')}</Text>
      </Touch>
    );
  if (list) return list.length || !lines ? null : <Empty picture={picture} lines={lines} />;
  return (
    <Appear after={500}>
      <DataLoading />
    </Appear>
  );
}

const styles = StyleSheet.create({
  retry: { minHeight: 120, alignItems: 'center', justifyContent: 'center', padding: 24 },
  text: { fontSize: font.text, textAlign: 'center', color: colors.quiet, textDecorationLine: 'underline' },
});
