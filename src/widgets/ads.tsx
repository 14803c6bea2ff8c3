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
  onAdError?: AdEvent;
  onAdClose?: AdEvent;
}
export const OrvikBanner = ({ onAdError, onAdClose, ...ad }: BannerProps) => (
  <AdBox {...ad} view="OrvikBannerView" native={{ onBannerError: onAdError, onBannerClose: onAdClose }} />
);

interface FeedProps extends AdProps {
  /** How many ads. */
  adNum?: number;
  onFeedError?: AdEvent;
}
export const OrvikFeed = ({ adNum = 1, onFeedError, ...ad }: FeedProps) => (
  <AdBox
    {...ad}
    view="OrvikFeedView"
    native={{
      adNum: adNum > 0 ? Math.round(adNum) : 1,
      onFeedError,
    }}
  />
);
