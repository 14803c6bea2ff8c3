/**
 * The ad at the top of the screen with the rewarded videos: a feed ad, or a banner if no feed ad is configured. Until
 * the ad has loaded, the box shows a picture of a gift.
 */
import { StyleSheet, View } from 'react-native';

import { AdPlacementConfig } from '../../shell/ads';
import { t } from '../../shell/i18n';
import { usePageSize } from '../../widgets/usePageSize';
import { OrvikBanner, OrvikFeed } from '../../widgets/ads';
import { Icon } from '../../widgets/Icon';
import { Text } from '../../widgets/Text';
import { headerBackground, colors, font, gutter, radius } from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';

const { APP_ID, FEED_ID, BANNER_ID } = AdPlacementConfig;

const logAdError = (description: string, codeId: string, event: unknown) =>
  console.warn(`[JiLiShiPin] ${description} codeId=${codeId} appId=${APP_ID}`, Object(event).nativeEvent);

export function AdBox({ sdkReady, onClose }: { sdkReady: boolean; onClose: () => void }) {
  const width = Math.round(usePageSize().width - 2 * gutter);
  const height = Math.round(width * 0.86);
  const size = { adWidth: width, adHeight: height, style: StyleSheet.absoluteFill };
  return (
    <View style={[styles.box, headerBackground, { height }]} testID="ad-box">
      <View aria-hidden style={styles.picture}>
        <View style={styles.halo}>
          <Icon name="gift" size={64} color={colors.card} />
        </View>
        <Text style={styles.slogan}>{t('看广告赚次数')}</Text>
      </View>
      {FEED_ID ? (
        sdkReady && (
          <OrvikFeed
            {...size}
            codeId={FEED_ID}
            adNum={1}
            onFeedError={(event: unknown) => logAdError('信息流广告加载失败', FEED_ID, event)}
          />
        )
      ) : (
        <>
          {sdkReady && (
            <OrvikBanner
              {...size}
              codeId={BANNER_ID}
              onAdError={(event: unknown) => logAdError('banner 加载失败', BANNER_ID, event)}
            />
          )}
          <View style={styles.corner}>
            <Touch label={t('取消')} onPress={onClose} hitSlop={11} style={[styles.dark, styles.close]}>
              <Icon name="close" size={14} color={colors.card} />
            </Touch>
            <Text style={[styles.dark, styles.tag]}>{t('JILISHIPIN广告')}</Text>
          </View>
          <Text style={[styles.dark, styles.tag, styles.foot]}>{t('JILISHIPIN广告点击了解详情')}</Text>
        </>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  box: { borderRadius: radius.card, overflow: 'hidden' },
  picture: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 20 },
  halo: { padding: 28, borderRadius: 60, backgroundColor: 'rgba(255,255,255,0.2)' },
  slogan: { color: colors.card, fontSize: font.title, fontWeight: '700' },
  corner: { position: 'absolute', top: 10, right: 10, flexDirection: 'row', alignItems: 'center', gap: 8 },
  dark: { borderRadius: 11, overflow: 'hidden', backgroundColor: colors.backdrop },
  close: { padding: 4 },
  tag: { paddingHorizontal: 8, paddingVertical: 3, color: colors.card, fontSize: font.tiny },
  foot: { position: 'absolute', left: 10, bottom: 10 },
});
