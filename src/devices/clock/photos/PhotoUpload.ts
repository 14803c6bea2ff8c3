/**
 * Uploads a photo to a slot of the clock's album. The user picks and crops it, and the app converts it for the clock.
 */
import { Screen, observableState } from '../../../navigation/Screen';
import { HttpError } from '../../../platform/network/HttpError';
import { type Area, type Photo, photos } from '../../../platform/camera/photos';
import { alert } from '../../../shell/alerts';
import { errorMessage } from '../../../shell/errors';
import { emit } from '../../../shell/events';
import { keepChinese, joinTexts, t } from '../../../shell/i18n';
import { requestPermissions, openAppSettings } from '../../kit/phone/permissions';
import { roundDecimal } from '../../kit/readings/decimals';
import { equalsCode, parseShortText } from '../../kit/readings/readings';
import { parseErrorCode, hasSuccessStatus, loadSlotPhoto, uploadToClock } from '../clockServer';
import { convertJpgToBin, toDataUri, getJpegInfo, resizeJpg } from './formats';

export interface PhotoParams {
  /** Size of the clock's photos, in pixels. */
  cropWidth: number;
  cropHeight: number;
  /** The album slot. */
  imgIndex: number;
  /** The clock's address on the local network. Empty if it is unknown. */
  ip: string;
  /** Whether the clock needs raw pixels instead of a JPEG file. */
  isBin: boolean;
}

const formatFailureReason = (error: unknown): string => {
  if (error instanceof HttpError) return t(error.reason === 'timeout' ? '超时' : '网络错误');
  return errorMessage(error);
};

export class PhotoUpload extends Screen<PhotoParams> {
  readonly size = { width: this.params.cropWidth ?? 100, height: this.params.cropHeight ?? 100 };
  private readonly slot = this.params.imgIndex ?? 0;
  private readonly ip = this.params.ip ?? '';
  readonly state = observableState({
    isPicking: false,
    /** The photo that the user has picked and is cropping. */
    photoToCrop: undefined as Photo | undefined,
    isCropping: false,
    /** URL of the cropped photo. Empty if there is none. */
    cropped: '',
    /** Data URI of the photo that is stored in the slot. Empty until it is loaded. */
    previewUrl: '',
    /** Whether the overlay is shown, during an upload. */
    kaiGuanZheZhao: false,
  });

  protected override onOpen() {
    this.setHeaderAction(() => void this.uploadCroppedImage(), 'handleCustomButtonPress');
    if (this.ip)
      this.loadPreview().catch((error: unknown) =>
        console.log('could not load the photo of the slot', formatFailureReason(error)),
      );
  }

  protected override onClose() {
    emit('refImageList');
  }

  private async loadPreview() {
    const answer = await loadSlotPhoto(this.ip, this.slot);
    if (!hasSuccessStatus(answer)) throw new Error(`HTTP ${answer.status}`);
    if (this.isOpen) this.state.previewUrl = toDataUri(answer.bytes, this.size);
  }

  async pickImage() {
    const { state } = this;
    if (state.isPicking) return console.log('Picker is busy, ignoring duplicate press.');
    Object.assign(state, { isPicking: true, photoToCrop: undefined });
    try {
      const isAllowed = await requestPermissions(['photos']);
      if (!this.isOpen) return;
      if (!isAllowed) return this.showPermissionAlert();
      const photoToCrop = await photos.pick();
      if (photoToCrop) Object.assign(state, { photoToCrop, cropped: '' });
    } catch (error) {
      console.log('no photo was picked', formatFailureReason(error));
    } finally {
      state.isPicking = false;
    }
  }

  private showPermissionAlert() {
    alert(t('无法访问相册'), t('请在系统设置中开启照片权限'), [
      { text: t('取消') },
      { text: t('去设置'), onPress: openAppSettings },
    ]);
  }

  /** Reduces a large area to the size of the slot. Smaller areas are enlarged by the conversion before the upload. */
  async crop(area: Area) {
    const { state, size } = this;
    const photo = state.photoToCrop;
    if (!photo || state.isCropping) return;
    if (area.width <= 0 || area.height <= 0) return console.log('the crop area is empty');
    state.isCropping = true;
    try {
      const isLargerThanSlot = area.width > size.width || area.height > size.height;
      const croppedSize = isLargerThanSlot ? size : area;
      const cropped = await photos.crop(photo.uri, area, croppedSize);
      if (state.photoToCrop === photo) Object.assign(state, { cropped, photoToCrop: undefined });
    } catch (error) {
      console.log('the photo was not cropped', formatFailureReason(error));
    } finally {
      state.isCropping = false;
    }
  }

  private async uploadCroppedImage() {
    const { state } = this;
    if (!state.cropped) return this.toastAtTop(keepChinese('请先选择图片'));
    state.kaiGuanZheZhao = true;
    try {
      const jpeg = await photos.read(state.cropped);
      const errorCode = await this.uploadPhoto(jpeg);
      if (!this.isOpen) return;
      if (equalsCode(errorCode, 0)) this.toastAtTop(t('上传成功'));
      else this.toastAtTop(joinTexts(t('上传失败错误码'), ':', parseShortText(errorCode) ?? '--'));
    } catch (error) {
      if (!this.isOpen) return;
      const hint = `[${t('当前移动设备和硬件设备必须在同一个局域网下')}]`;
      alert(t('上传失败'), joinTexts(formatFailureReason(error), hint));
    } finally {
      state.kaiGuanZheZhao = false;
    }
  }

  /** Converts and uploads the photo. Resolves to the clock's error code, which is 0 after a success. */
  private async uploadPhoto(jpeg: Uint8Array): Promise<unknown> {
    const { width, height, bitDepth } = getJpegInfo(jpeg);
    console.log(`photo of ${width}*${height}, ${bitDepth} bits, ${roundDecimal(jpeg.length / 1024, 1)} KB`);
    const { isBin = true } = this.params;
    const file = isBin ? convertJpgToBin(jpeg, this.size) : resizeJpg(jpeg, this.size);
    const answer = await uploadToClock(this.ip, 'img', this.slot, file);
    if (!hasSuccessStatus(answer)) throw new Error(`HTTP ${answer.status}: ${answer.text()}`);
    return parseErrorCode(answer);
  }
}
