/** What every lying slider looks like. */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { colors } from '../theme';
import { thumbWidth } from './sliderScale';

export interface TrackProps {
  /** Where the thumb stands, from 0 to 1. */
  share: number;
  /** Only a white thumb, over a track that its owner draws. */
  bare?: boolean;
  disabled?: boolean;
  /** The layer that follows the finger. */
  children: ReactNode;
}

export function Track({ share, bare, disabled, children }: TrackProps) {
  const along = `${share * 100}%` as const;
  return (
    <View style={[styles.box, disabled && styles.disabled]}>
      {bare ? null : (
        <View style={styles.track}>
          <View style={[styles.filled, { width: along }]} />
        </View>
      )}
      <View style={styles.way}>
        <View style={[styles.thumb, bare && styles.standingOut, { left: along }]} />
      </View>
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  box: { height: 44, justifyContent: 'center' },
  disabled: { opacity: 0.45 },
  track: { height: 6, borderRadius: 3, backgroundColor: colors.rim },
  filled: { height: 6, borderRadius: 3, backgroundColor: colors.accent },
  way: { position: 'absolute', left: 0, right: thumbWidth, height: thumbWidth },
  thumb: { width: thumbWidth, height: thumbWidth, borderRadius: thumbWidth / 2, backgroundColor: colors.accent },
  standingOut: { backgroundColor: colors.card, boxShadow: '0 1px 5px rgba(31,35,41,0.45)' },
});
