/**
 * Ads inside a page. An ad covers its children. If the app was built without the ad network's module, only the children
 * show.
 */
import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

import { adModule } from '../platform/partners/adModule';

interface AdProps {
  /** The ad network's id for this ad. Without it, no ad is shown. */
  codeId?: string | number;
  userId?: string;
  adWidth?: number;
  adHeight?: number;
  style?: StyleProp<ViewStyle>;
  children?: ReactNode;
}

interface AdBoxProps extends AdProps {
  viewName: 'OrvikBannerView' | 'OrvikFeedView';
  /** All other props are passed on to the ad network's view. */
  [viewProps: string]: unknown;
}
function AdBox({
  viewName,
  codeId,
  userId = '',
  adWidth = 0,
  adHeight = 0,
  style,
  children,
  ...viewProps
}: AdBoxProps) {
  const AdView = adModule.views?.[viewName];
  return (
    <View style={style}>
      {children}
      {AdView && codeId && adWidth > 0 && adHeight > 0 ? (
        <AdView
          {...viewProps}
          style={StyleSheet.absoluteFill}
          codeId={String(codeId)}
          userId={userId}
          adWidth={Math.round(adWidth)}
          adHeight={Math.round(adHeight)}
        />
      ) : null}
    </View>
  );
}

type AdEventHandlers<Name extends string> = Partial<Record<Name, (event: unknown) => void>>;

type BannerProps = AdProps & AdEventHandlers<'onAdLoad' | 'onAdShow' | 'onAdError' | 'onAdClick' | 'onAdClose'>;
export const OrvikBanner = ({ onAdLoad, onAdShow, onAdError, onAdClick, onAdClose, ...ad }: BannerProps) => (
  <AdBox
    {...ad}
    viewName="OrvikBannerView"
    onBannerLoad={onAdLoad}
    onBannerShow={onAdShow}
    onBannerError={onAdError}
    onBannerClick={onAdClick}
    onBannerClose={onAdClose}
  />
);

interface FeedProps
  extends AdProps, AdEventHandlers<'onFeedLoad' | 'onFeedShow' | 'onFeedError' | 'onFeedClick' | 'onFeedClose'> {
  /** The number of ads to request. */
  adNum?: number;
}
export const OrvikFeed = ({ adNum = 1, ...ad }: FeedProps) => (
  <AdBox {...ad} viewName="OrvikFeedView" adNum={Math.max(1, Math.round(adNum))} />
);
