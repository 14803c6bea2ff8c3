/** Shown in place of a list that could not be loaded, or above its old rows. The user taps it to try again. */
import { use, useLayoutEffect } from 'react';
import { StyleSheet } from 'react-native';

import { t } from '../shell/i18n';
import { ScreenKeyContext } from './overlay/Overlay';
import { openScreens } from './overlay/overlays';
import { ignoreTaps, reactionTime } from './overlay/shield';
import { Text } from './Text';
import { colors, font } from './theme';
import { Touch } from './Touch';

export function RetryMessage({ onRetry }: { onRetry?: () => void }) {
  const screenKey = use(ScreenKeyContext);
  useLayoutEffect(() => {
    const ignoreTapsForMovedRows = () => {
      const isScreenInFront = screenKey === openScreens.front;
      if (isScreenInFront) ignoreTaps('change', reactionTime);
    };
    // The message moves the rows below when it appears, and again when it disappears. A tap right after that was meant
    // for what was there before.
    ignoreTapsForMovedRows();
    return ignoreTapsForMovedRows;
  }, [screenKey]);
  return (
    <Touch onPress={onRetry} style={styles.retry} testID="list-retry">
      <Text style={styles.text}>{t('WODESHEBEI网络错误点击重试')}</Text>
    </Touch>
  );
}

const styles = StyleSheet.create({
  retry: { minHeight: 120, alignItems: 'center', justifyContent: 'center', padding: 24 },
  text: { fontSize: font.text, textAlign: 'center', color: colors.quiet, textDecorationLine: 'underline' },
});
