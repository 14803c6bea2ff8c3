/** The track and the thumb of a horizontal slider. */
import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

import { colors } from '../theme';
import { thumbSize } from './sliderScale';

export interface SliderStyleProps {
  /** Draws only a white thumb, for a parent that draws its own track. */
  thumbOnly?: boolean;
  disabled?: boolean;
  /** The color of the track between its start and the thumb. */
  minimumTrackTintColor?: string;
  /** The color of the rest of the track. */
  maximumTrackTintColor?: string;
  trackHeight?: number;
  /** Applies to both parts of the track. */
  trackStyle?: StyleProp<ViewStyle>;
  thumbTintColor?: string;
  thumbWidth?: number;
  thumbHeight?: number;
  /** Doesn't affect the position of the thumb. To change its size, use `thumbWidth` and `thumbHeight`. */
  thumbStyle?: StyleProp<ViewStyle>;
  /** Replaces the round thumb. */
  thumbImage?: ReactNode;
  style?: StyleProp<ViewStyle>;
}

interface TrackProps extends SliderStyleProps {
  /** The position of the thumb, from 0 to 1. */
  fraction: number;
  /** The `TouchArea` of the slider. */
  children: ReactNode;
}

/** Can be seen on a track of any color. */
export const whiteThumbStyle = { backgroundColor: colors.card, boxShadow: '0 1px 5px rgba(31,35,41,0.45)' } as const;

/** High enough to touch, however thin the slider looks. */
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
