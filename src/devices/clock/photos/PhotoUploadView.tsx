/** Shows the photo in an album slot, or the cropped photo that the user can upload to it. */
import { Image, StyleSheet, View } from 'react-native';

import { createScreen } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Overlay } from '../../../widgets/overlay/Overlay';
import { Card, CardHeader, Page } from '../../../widgets/Page';
import { colors, cardPadding } from '../../../widgets/theme';
import { LoadingOverlay } from '../../kit/link/BusyOverlayView';
import { ImageCropper } from './ImageCropper';
import { PhotoUpload } from './PhotoUpload';

function PhotoUploadView({ screen }: { screen: PhotoUpload }) {
  const { state, size } = screen;
  const uri = state.cropped || state.previewUrl;
  const title = `${t(state.cropped ? '裁剪结果' : '分辨率')}：${size.width}*${size.height}`;
  const cancelCropping = () => (state.photoToCrop = undefined);
  return (
    <Page>
      <Button
        text={t('从相册选择照片')}
        icon="photoFolder"
        disabled={state.isPicking}
        onPress={() => void screen.pickImage()}
      />
      <Card>
        <CardHeader title={title} />
        <View style={[styles.frame, { aspectRatio: size.width / size.height }]} testID="slot-photo">
          {uri ? <Image source={{ uri }} aria-label={title} resizeMode="stretch" style={styles.photo} /> : null}
        </View>
      </Card>
      {state.photoToCrop ? (
        <Overlay visible onBackKey={cancelCropping}>
          <ImageCropper
            photo={state.photoToCrop}
            output={size}
            loading={state.isCropping}
            onCrop={area => void screen.crop(area)}
            onCancel={cancelCropping}
          />
        </Overlay>
      ) : null}
      <LoadingOverlay
        visible={state.kaiGuanZheZhao}
        text={t('SC100090')}
        onClose={() => (state.kaiGuanZheZhao = false)}
        closesOnTap
        // On a slow phone, a delayed overlay would only appear after the photo was converted.
        delay={0}
      />
    </Page>
  );
}

export default createScreen(PhotoUpload, PhotoUploadView);

const styles = StyleSheet.create({
  frame: {
    width: '100%',
    marginBottom: cardPadding,
    borderWidth: 1,
    borderColor: colors.line,
    backgroundColor: colors.page,
  },
  photo: { width: '100%', height: '100%' },
});
