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
  // The rows below move when the message appears or disappears. So ignore taps for a moment: they were meant for what was
  // there before.
  useLayoutEffect(() => {
    const ignoreTapsIfInFront = () => {
      if (screenKey === openScreens.front) ignoreTaps('change', reactionTime);
    };
    ignoreTapsIfInFront();
    return ignoreTapsIfInFront;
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
