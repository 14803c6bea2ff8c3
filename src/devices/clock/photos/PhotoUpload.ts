/** Puts one photo into one slot of the clock's album: pick, frame, convert, post. */
import { Screen, observableState } from '../../../navigation/Screen';
import { HttpError } from '../../../platform/network/HttpError';
import { type Area, type Photo, photos } from '../../../platform/camera/photos';
import { alert } from '../../../shell/alerts';
import { errorMessage } from '../../../shell/errors';
import { emit } from '../../../shell/events';
import { keepChinese, joinTexts, t } from '../../../shell/i18n';
import { requestPermissions, openAppSettings } from '../../kit/phone/permissions';
import { roundDecimal } from '../../kit/readings/decimals';
import { isCode, textOf } from '../../kit/readings/readings';
import { parseErr, isSuccess, loadSlotPhoto, uploadToClock } from '../clockServer';
import { convertJpgToBin, toDataUri, getJpegInfo, resizeJpg } from './formats';

export interface PhotoParams {
  /** Of the slot, in pixels. */
  cropWidth: number;
  cropHeight: number;
  imgIndex: number;
  ip: string;
  /** The clock takes raw pixels and not JPEG. */
  isBin: boolean;
  handleCustomButtonPress: () => void;
}

const failureReason = (error: unknown): string => {
  if (error instanceof HttpError) return t(error.reason === 'timeout' ? '超时' : '网络错误');
  return errorMessage(error);
};

export class PhotoUpload extends Screen<PhotoParams> {
  readonly size = { width: this.params.cropWidth ?? 100, height: this.params.cropHeight ?? 100 };
  private readonly slot = this.params.imgIndex ?? 0;
  private readonly ip = this.params.ip ?? '';
  readonly state = observableState({
    isPicking: false,
    /** The picked photo, while it is in the frame. */
    cropping: undefined as Photo | undefined,
    isCutting: false,
    /** Address of the cropped picture. */
    cropped: '',
    /** What the slot holds now. */
    previewUrl: '',
    kaiGuanZheZhao: false,
  });

  protected override onOpen() {
    this.navigation.setParams({ handleCustomButtonPress: () => void this.uploadCroppedImage() });
    if (this.ip)
      this.loadPreview().catch((error: unknown) => console.log('no photo of the slot', failureReason(error)));
  }

  protected override onClose() {
    emit('refImageList');
  }

  private async loadPreview() {
    const answer = await loadSlotPhoto(this.ip, this.slot);
    if (!isSuccess(answer)) throw new Error(`HTTP ${answer.status}`);
    if (this.isOpen) this.state.previewUrl = toDataUri(answer.bytes, this.size);
  }

  async pickImage() {
    const { state } = this;
    if (state.isPicking) return console.log('Picker is busy, ignoring duplicate press.');
    Object.assign(state, { isPicking: true, cropping: undefined });
    try {
      const isAllowed = await requestPermissions(['photos']);
      if (!this.isOpen) return;
      if (!isAllowed) return this.offerSettings();
      const cropping = await photos.pick();
      if (cropping) Object.assign(state, { cropping, cropped: '' });
    } catch (error) {
      console.log('no photo was picked', failureReason(error));
    } finally {
      state.isPicking = false;
    }
  }

  private offerSettings() {
    alert(t('无法访问相册'), t('请在系统设置中开启照片权限'), [
      { text: t('取消') },
      { text: t('去设置'), onPress: openAppSettings },
    ]);
  }

  /** A part that is no larger than the slot stays as it is: the conversion stretches it. */
  async crop(area: Area) {
    const { state, size } = this;
    const photo = state.cropping;
    if (!photo || state.isCutting) return;
    if (area.width <= 0 || area.height <= 0) return console.log('the frame holds nothing');
    state.isCutting = true;
    try {
      const isTooLarge = area.width > size.width || area.height > size.height;
      const cropped = await photos.crop(photo.uri, area, isTooLarge ? size : area);
      if (state.cropping === photo) Object.assign(state, { cropped, cropping: undefined });
    } catch (error) {
      console.log('the photo was not cropped', failureReason(error));
    } finally {
      state.isCutting = false;
    }
  }

  private async uploadCroppedImage() {
    const { state } = this;
    if (!state.cropped) return this.toastAtTop(keepChinese('请先选择图片'));
    state.kaiGuanZheZhao = true;
    try {
      const err = await this.postToClock(await photos.read(state.cropped));
      if (this.isOpen)
        this.toastAtTop(isCode(err, 0) ? t('上传成功') : joinTexts(t('上传失败错误码'), ':', textOf(err) ?? '--'));
    } catch (error) {
      if (this.isOpen)
        alert(t('上传失败'), joinTexts(failureReason(error), `[${t('当前移动设备和硬件设备必须在同一个局域网下')}]`));
    } finally {
      state.kaiGuanZheZhao = false;
    }
  }

  /** Gives the clock's code for how it went. */
  private async postToClock(jpeg: Uint8Array): Promise<unknown> {
    const { width, height, bitDepth } = getJpegInfo(jpeg);
    console.log(`photo of ${width}*${height}, ${bitDepth} bits, ${roundDecimal(jpeg.length / 1024, 1)} KB`);
    const convert = (this.params.isBin ?? true) ? convertJpgToBin : resizeJpg;
    const answer = await uploadToClock(this.ip, 'img', this.slot, convert(jpeg, this.size));
    if (!isSuccess(answer)) throw new Error(`HTTP ${answer.status}: ${answer.text()}`);
    return parseErr(answer);
  }
}
