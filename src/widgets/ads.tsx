/** Ads within a page. Without the ad network's module only what they would cover is drawn. */
import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

import { adModule } from '../platform/partners/adModule';

type AdEvent = (event: unknown) => void;
interface AdProps {
  codeId?: string | number;
  userId?: string;
  adWidth?: number;
  adHeight?: number;
  style?: StyleProp<ViewStyle>;
  children?: ReactNode;
}

interface BoxProps extends AdProps {
  view: 'OrvikBannerView' | 'OrvikFeedView';
  native: Record<string, unknown>;
}
function AdBox({ view, native, codeId, userId = '', adWidth = 0, adHeight = 0, style, children }: BoxProps) {
  const Ad = adModule.views?.[view];
  return (
    <View style={style}>
      {children}
      {Ad && codeId && adWidth > 0 && adHeight > 0 ? (
        <Ad
          {...native}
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

interface BannerProps extends AdProps {
  onAdLoad?: AdEvent;
  onAdShow?: AdEvent;
  onAdError?: AdEvent;
  onAdClick?: AdEvent;
  onAdClose?: AdEvent;
}
export const OrvikBanner = ({ onAdLoad, onAdShow, onAdError, onAdClick, onAdClose, ...ad }: BannerProps) => (
  <AdBox
    {...ad}
    view="OrvikBannerView"
    native={{
      onBannerLoad: onAdLoad,
      onBannerShow: onAdShow,
      onBannerError: onAdError,
      onBannerClick: onAdClick,
      onBannerClose: onAdClose,
    }}
  />
);

/** The network's own names. */
type FeedEvents = Partial<Record<'onFeedLoad' | 'onFeedShow' | 'onFeedError' | 'onFeedClick' | 'onFeedClose', AdEvent>>;
interface FeedProps extends AdProps, FeedEvents {
  /** How many ads. */
  adNum?: number;
}
export const OrvikFeed = ({
  adNum = 1,
  onFeedLoad,
  onFeedShow,
  onFeedError,
  onFeedClick,
  onFeedClose,
  ...ad
}: FeedProps) => (
  <AdBox
    {...ad}
    view="OrvikFeedView"
    native={{
      adNum: adNum > 0 ? Math.round(adNum) : 1,
      onFeedLoad,
      onFeedShow,
      onFeedError,
      onFeedClick,
      onFeedClose,
    }}
  />
);
