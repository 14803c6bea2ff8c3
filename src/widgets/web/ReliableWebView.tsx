/** A web page that restarts by itself after a crash. Shows a spinner while loading, and "Retry" after an error. */
import { observer } from 'mobx-react-lite';
import { type Ref, useImperativeHandle, useMemo } from 'react';
import { ActivityIndicator, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

import { WebPage, type WebPageProps } from '../../platform/display/WebPage';
import { globals } from '../../shell/globals';
import { t } from '../../shell/i18n';
import type { PageOptions, ReliablePage } from './ReliablePage';
import { useReliablePage } from './useReliablePage';
import { Text } from '../Text';
import { colors, font } from '../theme';
import { Touch } from '../Touch';

export interface ReliableWebViewProps
  extends
    PageOptions,
    Omit<WebPageProps, keyof PageOptions | 'source' | 'onRenderProcessGone' | 'onContentProcessDidTerminate'> {
  uri?: string;
  /** Replaces `uri`. The page loads again whenever this is a new object. */
  source?: WebPageProps['source'];
  containerStyle?: StyleProp<ViewStyle>;
  ref?: Ref<ReliablePage>;
}

export const ReliableWebView = observer((props: ReliableWebViewProps) => {
  const { uri = '', source, style, containerStyle, checkOnForeground: _, ref, ...rest } = props;
  const page = useReliablePage(props);
  const uriSource = useMemo(() => ({ uri }), [uri]);
  useImperativeHandle(ref, () => page, [page]);

  const locale = { locale: globals.curYuYan };
  return (
    <View style={[styles.container, containerStyle]}>
      <WebPage
        {...rest}
        {...page.webPageProps}
        key={page.webViewKey}
        source={source ?? uriSource}
        style={[styles.page, style]}
      />
      {page.failed ? (
        <View style={styles.mask}>
          <Text style={styles.failure}>{t('SC10002', locale)}</Text>
          <Touch onPress={page.retry} style={styles.retry}>
            <Text style={styles.retryText}>{t('TIANJIA重试', locale)}</Text>
          </Touch>
        </View>
      ) : null}
      {!page.failed && page.loading ? (
        <View style={[styles.mask, styles.ignoresTouches]}>
          <ActivityIndicator size="large" color={colors.accent} />
        </View>
      ) : null}
    </View>
  );
});

const styles = StyleSheet.create({
  container: { flex: 1, backgroundColor: colors.card },
  page: { backgroundColor: colors.card },
  mask: {
    position: 'absolute',
    inset: 0,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 16,
    backgroundColor: colors.card,
  },
  ignoresTouches: { pointerEvents: 'none' },
  failure: { color: '#86909C', fontSize: font.text },
  retry: {
    height: 36,
    borderRadius: 18,
    paddingHorizontal: 28,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.accentBackground,
  },
  retryText: { color: colors.card, fontSize: font.text, fontWeight: '600' },
});
