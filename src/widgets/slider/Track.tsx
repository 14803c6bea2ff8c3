/** What every lying slider looks like. */
import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

import { colors } from '../theme';
import { thumbSize } from './sliderScale';

export interface SliderLook {
  /** Only a white thumb, over a track that its owner draws. */
  bare?: boolean;
  disabled?: boolean;
  /** Up to the thumb, and behind it. */
  minimumTrackTintColor?: string;
  maximumTrackTintColor?: string;
  trackHeight?: number;
  /** Of both parts. */
  trackStyle?: StyleProp<ViewStyle>;
  thumbTintColor?: string;
  thumbWidth?: number;
  thumbHeight?: number;
  /** It changes the drawing alone, and not where the thumb stands. */
  thumbStyle?: StyleProp<ViewStyle>;
  /** In place of the round thumb. */
  thumbImage?: ReactNode;
  style?: StyleProp<ViewStyle>;
}

interface TrackProps extends SliderLook {
  /** Where the thumb stands, from 0 to 1. */
  share: number;
  /** The layer that follows the finger. */
  children: ReactNode;
}

/** Stands out from any track. */
export const bareThumb = { backgroundColor: colors.card, boxShadow: '0 1px 5px rgba(31,35,41,0.45)' } as const;

/** Room for a finger, however thin the slider is. */
const leastHeight = 44;

export function Track({
  share,
  bare,
  disabled,
  minimumTrackTintColor = colors.accent,
  maximumTrackTintColor = colors.rim,
  trackHeight = 6,
  trackStyle,
  thumbTintColor = colors.accent,
  thumbWidth = thumbSize,
  thumbHeight = thumbSize,
  thumbStyle,
  thumbImage,
  style,
  children,
}: TrackProps) {
  const along = `${share * 100}%` as const;
  const bar = [styles.bar, { height: trackHeight, borderRadius: trackHeight / 2 }];
  const thumb = { width: thumbWidth, height: thumbHeight };
  return (
    <View style={[styles.box, { height: Math.max(leastHeight, thumbHeight) }, disabled && styles.disabled, style]}>
      {bare ? null : (
        <>
          <View style={[bar, { width: '100%', backgroundColor: maximumTrackTintColor }, trackStyle]} />
          <View style={[bar, { width: along, backgroundColor: minimumTrackTintColor }, trackStyle]} />
        </>
      )}
      <View style={[styles.way, { right: thumbWidth, height: thumbHeight }]}>
        {thumbImage ? (
          <View style={[styles.picture, thumb, { left: along }]}>{thumbImage}</View>
        ) : (
          <View
            style={[
              styles.thumb,
              thumb,
              { left: along, backgroundColor: thumbTintColor },
              bare && bareThumb,
              thumbStyle,
            ]}
          />
        )}
      </View>
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  box: { justifyContent: 'center' },
  disabled: { opacity: 0.45 },
  bar: { position: 'absolute', left: 0 },
  way: { position: 'absolute', left: 0 },
  thumb: { borderRadius: 999 },
  picture: { alignItems: 'center', justifyContent: 'center' },
});
