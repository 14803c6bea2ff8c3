/** Fills the screen while the user frames a photo. */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { ActivityIndicator, type GestureResponderEvent, Image, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import type { Area, Photo, Size } from '../../../platform/camera/photos';
import { pinchable } from '../../../platform/input/pinchable';
import { t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { colors, space } from '../../../widgets/theme';
import { Framing } from './Framing';

export interface ImageCropperProps {
  photo: Photo;
  output: Size;
  /** The framed part is being cut out. */
  loading: boolean;
  onCrop: (area: Area) => void;
  onCancel: () => void;
}

const claim = () => true;

export const ImageCropper = observer(({ photo, output, loading, onCrop, onCancel }: ImageCropperProps) => {
  const [framing] = useState(() => new Framing(photo, output));
  const { top, bottom } = useSafeAreaInsets();
  const touch = ({ nativeEvent }: GestureResponderEvent) =>
    framing.touch(nativeEvent.touches.map(({ pageX, pageY }) => ({ x: pageX, y: pageY })));
  const { style, ...mouse } = pinchable(factor => {
    framing.zoomTo(framing.state.zoom * factor);
    framing.release();
  });
  return (
    <View role="dialog" aria-label={t('裁剪')} style={[styles.page, { paddingTop: top, paddingBottom: bottom }]}>
      <View
        {...mouse}
        style={[styles.stage, style]}
        onLayout={({ nativeEvent }) => framing.layOut(nativeEvent.layout)}
        onStartShouldSetResponder={claim}
        onResponderStart={touch}
        onResponderMove={touch}
        onResponderRelease={() => framing.release()}
        onResponderTerminate={() => framing.release()}
        testID="crop-stage"
      >
        {framing.ready ? <Framed framing={framing} uri={photo.uri} /> : null}
        {loading || !framing.ready ? (
          <View style={[styles.layer, styles.waiting]}>
            <ActivityIndicator size="large" color={colors.card} />
          </View>
        ) : null}
      </View>
      <View style={styles.toolbar}>
        <Button text={t('取消')} tone="quiet" onPress={onCancel} style={styles.fill} />
        <Button text={t('裁剪')} disabled={!framing.ready} onPress={() => onCrop(framing.framed)} style={styles.fill} />
      </View>
    </View>
  );
});

const Framed = observer(({ framing, uri }: { framing: Framing; uri: string }) => {
  const { shift } = framing.state;
  const transform = [{ translateX: shift.x }, { translateY: shift.y }];
  return (
    <>
      <View style={styles.layer}>
        <Image source={{ uri }} resizeMode="stretch" style={[styles.photo, framing.shown, { transform }]} />
      </View>
      <View style={styles.masks}>
        <View style={styles.mask} />
        <View style={styles.middle}>
          <View style={styles.mask} />
          <View style={[styles.frame, framing.frame]} />
          <View style={styles.mask} />
        </View>
        <View style={styles.mask} />
      </View>
    </>
  );
});

const over = { position: 'absolute', top: 0, left: 0, right: 0, bottom: 0, pointerEvents: 'none' } as const;

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: '#000' },
  fill: { flex: 1 },
  stage: { flex: 1, overflow: 'hidden' },
  layer: { ...over, alignItems: 'center', justifyContent: 'center' },
  photo: { position: 'absolute' },
  masks: over,
  mask: { flex: 1, backgroundColor: 'rgba(0,0,0,0.6)' },
  middle: { flexDirection: 'row' },
  frame: { borderWidth: 1, borderColor: colors.card },
  waiting: { backgroundColor: 'rgba(0,0,0,0.4)' },
  toolbar: { flexDirection: 'row', gap: space, padding: space },
});
