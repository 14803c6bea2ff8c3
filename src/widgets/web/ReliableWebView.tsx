/** A web page that looks after itself: a spinner while it loads, a mask with "Retry" when it failed, built anew when it died. */
import { observer } from 'mobx-react-lite';
import { type Ref, useEffect, useImperativeHandle, useLayoutEffect, useMemo, useState } from 'react';
import { ActivityIndicator, AppState, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

import { outOfSight } from '../../platform/away';
import { WebPage, type WebPageProps } from '../../platform/display/WebPage';
import { globals } from '../../shell/globals';
import { t } from '../../shell/i18n';
import { type PageOwner, ReliablePage } from './reliablePage';
import { Text } from '../Text';
import { colors, font } from '../theme';
import { Touch } from '../Touch';

export interface ReliableWebViewProps
  extends
    PageOwner,
    Omit<WebPageProps, keyof PageOwner | 'source' | 'onRenderProcessGone' | 'onContentProcessDidTerminate'> {
  uri?: string;
  /** In place of `uri`. The page loads again whenever the record is another one. */
  source?: WebPageProps['source'];
  containerStyle?: StyleProp<ViewStyle>;
  ref?: Ref<ReliablePage>;
}

export const ReliableWebView = observer((props: ReliableWebViewProps) => {
  const { uri = '', source, style, containerStyle, checkOnForeground: _, ref, ...rest } = props;
  const [page] = useState(() => new ReliablePage(AppState.currentState ?? 'active'));
  const ownSource = useMemo(() => ({ uri }), [uri]);
  useImperativeHandle(ref, () => page, [page]);
  useLayoutEffect(() => {
    page.owner = props;
  });
  useEffect(() => {
    page.shown();
    const stop = outOfSight.onChange(isOut => page.handleAppStateChange(isOut ? 'background' : 'active'));
    return () => {
      stop();
      page.takenDown();
    };
  }, [page]);

  const locale = { locale: globals.curYuYan };
  return (
    <View style={[styles.container, containerStyle]}>
      <WebPage
        {...rest}
        key={page.webViewKey}
        ref={page.holdWebView}
        source={source ?? ownSource}
        style={[styles.page, style]}
        onLoadStart={page.handleLoadStart}
        onLoadEnd={page.handleLoadEnd}
        onError={page.handleError}
        onMessage={page.handleMessage}
        onRenderProcessGone={page.handleRenderProcessGone}
        onContentProcessDidTerminate={page.handleContentProcessDidTerminate}
      />
      {page.failed ? (
        <View style={styles.mask}>
          <Text style={styles.failure}>{t('SC10002', locale)}</Text>
          <Touch onPress={page.retry} style={styles.retry}>
            <Text style={styles.retryText}>{t('TIANJIA重试', locale)}</Text>
          </Touch>
        </View>
      ) : page.loading ? (
        <View style={[styles.mask, styles.untouched]}>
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
  untouched: { pointerEvents: 'none' },
  failure: { color: '#86909C', fontSize: font.text },
  retry: {
    height: 36,
    borderRadius: 18,
    paddingHorizontal: 28,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.accentGround,
  },
  retryText: { color: colors.card, fontSize: font.text, fontWeight: '600' },
});
