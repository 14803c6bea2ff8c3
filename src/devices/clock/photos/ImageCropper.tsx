/** A full-screen view in which the user crops a photo. */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { ActivityIndicator, type GestureResponderEvent, Image, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import type { Area, Photo, Size } from '../../../platform/camera/photos';
import { pinchProps } from '../../../platform/input/pinchProps';
import { t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { colors, cardPadding } from '../../../widgets/theme';
import { Framing } from './Framing';

export interface ImageCropperProps {
  photo: Photo;
  /** Size of the cropped photo, in pixels. */
  output: Size;
  /** Whether the photo is being cropped. */
  loading: boolean;
  onCrop: (area: Area) => void;
  onCancel: () => void;
}

const acceptTouch = () => true;

export const ImageCropper = observer(({ photo, output, loading, onCrop, onCancel }: ImageCropperProps) => {
  const [framing] = useState(() => new Framing(photo, output));
  const { top, bottom } = useSafeAreaInsets();
  const onTouch = ({ nativeEvent }: GestureResponderEvent) =>
    framing.handleTouches(nativeEvent.touches.map(({ pageX, pageY }) => ({ x: pageX, y: pageY })));
  // In a browser, the user can also zoom with the mouse wheel.
  const { style, ...mouseProps } = pinchProps(factor => {
    framing.zoomTo(framing.state.zoom * factor);
    framing.endGesture();
  });
  return (
    <View role="dialog" aria-label={t('裁剪')} style={[styles.page, { paddingTop: top, paddingBottom: bottom }]}>
      <View
        {...mouseProps}
        style={[styles.stage, style]}
        onLayout={({ nativeEvent }) => framing.setStageSize(nativeEvent.layout)}
        onStartShouldSetResponder={acceptTouch}
        onResponderStart={onTouch}
        onResponderMove={onTouch}
        onResponderRelease={() => framing.endGesture()}
        onResponderTerminate={() => framing.endGesture()}
        testID="crop-stage"
      >
        {framing.isReady ? <FramedPhoto framing={framing} uri={photo.uri} /> : null}
        {loading || !framing.isReady ? (
          <View style={[styles.layer, styles.waiting]}>
            <ActivityIndicator size="large" color={colors.card} />
          </View>
        ) : null}
      </View>
      <View style={styles.toolbar}>
        <Button text={t('取消')} tone="quiet" onPress={onCancel} style={styles.fill} />
        <Button
          text={t('裁剪')}
          disabled={!framing.isReady}
          onPress={() => onCrop(framing.framedArea)}
          style={styles.fill}
        />
      </View>
    </View>
  );
});

const FramedPhoto = observer(({ framing, uri }: { framing: Framing; uri: string }) => {
  const { shift } = framing.state;
  const transform = [{ translateX: shift.x }, { translateY: shift.y }];
  return (
    <>
      <View style={styles.layer}>
        <Image source={{ uri }} resizeMode="stretch" style={[styles.photo, framing.drawnSize, { transform }]} />
      </View>
      <View style={styles.masks}>
        <View style={styles.mask} />
        <View style={styles.middle}>
          <View style={styles.mask} />
          <View style={[styles.frame, framing.frameSize]} />
          <View style={styles.mask} />
        </View>
        <View style={styles.mask} />
      </View>
    </>
  );
});

const fullSizeOverlay = { position: 'absolute', top: 0, left: 0, right: 0, bottom: 0, pointerEvents: 'none' } as const;

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: '#000' },
  fill: { flex: 1 },
  stage: { flex: 1, overflow: 'hidden' },
  layer: { ...fullSizeOverlay, alignItems: 'center', justifyContent: 'center' },
  photo: { position: 'absolute' },
  masks: fullSizeOverlay,
  mask: { flex: 1, backgroundColor: 'rgba(0,0,0,0.6)' },
  middle: { flexDirection: 'row' },
  frame: { borderWidth: 1, borderColor: colors.card },
  waiting: { backgroundColor: 'rgba(0,0,0,0.4)' },
  toolbar: { flexDirection: 'row', gap: cardPadding, padding: cardPadding },
});
