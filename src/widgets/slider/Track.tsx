/** What every lying slider looks like. */
import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

import { colors } from '../theme';
import { thumbSize } from './sliderScale';

export interface SliderStyleProps {
  /** Only a white thumb, over a track that its owner draws. */
  thumbOnly?: boolean;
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

interface TrackProps extends SliderStyleProps {
  /** Where the thumb stands, from 0 to 1. */
  fraction: number;
  /** The layer that follows the finger. */
  children: ReactNode;
}

/** Stands out from any track. */
export const whiteThumbStyle = { backgroundColor: colors.card, boxShadow: '0 1px 5px rgba(31,35,41,0.45)' } as const;

/** Room for a finger, however thin the slider is. */
const minHeight = 44;

export function Track({
  fraction,
  thumbOnly,
  disabled,
  minimumTrackTintColor = colors.accent,
  maximumTrackTintColor = colors.border,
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
  const percent = `${fraction * 100}%` as const;
  const barStyle = [styles.bar, { height: trackHeight, borderRadius: trackHeight / 2 }];
  const thumbDimensions = { width: thumbWidth, height: thumbHeight };
  return (
    <View style={[styles.box, { height: Math.max(minHeight, thumbHeight) }, disabled && styles.disabled, style]}>
      {thumbOnly ? null : (
        <>
          <View style={[barStyle, { width: '100%', backgroundColor: maximumTrackTintColor }, trackStyle]} />
          <View style={[barStyle, { width: percent, backgroundColor: minimumTrackTintColor }, trackStyle]} />
        </>
      )}
      <View style={[styles.thumbTravel, { right: thumbWidth, height: thumbHeight }]}>
        {thumbImage ? (
          <View style={[styles.thumbImage, thumbDimensions, { left: percent }]}>{thumbImage}</View>
        ) : (
          <View
            style={[
              styles.thumb,
              thumbDimensions,
              { left: percent, backgroundColor: thumbTintColor },
              thumbOnly && whiteThumbStyle,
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
  thumbTravel: { position: 'absolute', left: 0 },
  thumb: { borderRadius: 999 },
  thumbImage: { alignItems: 'center', justifyContent: 'center' },
});
