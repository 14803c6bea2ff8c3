/** What the clock's display shows beside time and weather: photos, an animation, fonts. */
import { Screen, observableState } from '../../../navigation/Screen';
import { phone } from '../../../platform/phone';
import { I18n, t } from '../../../shell/i18n';
import { asOptionalNumber, asText } from '../../../shell/backEnd/records';
import { settings } from '../../../shell/settings';
import { PendingEdit } from '../../kit/entry/PendingEdit';
import { truncateDecimal } from '../../kit/readings/decimals';
import { applyReport, setOptimistically } from '../../kit/link/setOptimistically';
import { isCode } from '../../kit/readings/readings';
import { type ClockSubpageParams, ClockLink } from '../ClockLink';
import { parseIpAddress } from '../clockServer';
import type { PhotoParams } from '../photos/PhotoUpload';
import { type Album, parseAlbum } from './album';
import { FontTransfer } from './FontTransfer';

export class Theme extends Screen<ClockSubpageParams> {
  private readonly device = this.params.params!.shebeiValue;
  private readonly takesJpeg = this.device.productBusinessId === settings.products.jpegPhotoClockProductId;
  readonly state = observableState({
    album: undefined as Album | undefined,
    selected: undefined as number | undefined,
    /** Nothing until the clock has told. */
    autoPlay: undefined as boolean | undefined,
    speed: undefined as number | undefined,
    /** The names of the animation slots; an empty slot has none, and there are none until the clock has told. */
    gifData: [] as string[],
    gifIndex: undefined as number | undefined,
    /** The picture editor is open. */
    gifExpand: false,
    /** The slot whose deletion is being asked about. */
    delIndex: undefined as number | undefined,
    openChoice: undefined as 'effect' | 'animation' | undefined,
  });
  private gifInit = false;
  /** On the local network; empty until the clock has told it. */
  private ip = '';

  readonly link: ClockLink = new ClockLink(this, this.device.macAddress, {
    subscriptions: { PROWT: 1, returnport: 1 },
    sendQueries: () => {
      this.link.query('img', 'gif');
      this.link.deviceLink.publish(`findport${this.link.mac}`, '{"method":"find"}');
    },
    needsData: () => !this.state.album,
    onAnyReport: () => this.link.busy.hide(),
    reportHandlers: {
      img: ({ param }) => this.applyAlbum(parseAlbum(param)),
      img_upload: ({ err }) => isCode(err, 0) && this.link.query('img'),
      gif: ({ name, param }) => {
        if (!Array.isArray(name)) return;
        Object.assign(this.state, { gifData: name.map(asText), gifIndex: asOptionalNumber(param) });
        this.gifInit = true;
      },
      font_upload: report => this.fonts.onReport(report),
    },
    otherTopicHandlers: { returnport: ({ IP }) => (this.ip = parseIpAddress(IP) ?? this.ip) },
  });
  readonly speedEdit = new PendingEdit<'speed'>(this, {
    filter: (_, text) => text,
    commit: (_, text) => this.setSpeed(text),
  });
  readonly fonts = new FontTransfer(this, this.link, this.takesJpeg ? 'jpeg' : 'bin', () => this.ip);

  protected override onOpen() {
    this.listen('refImageList', () => this.link.query('img', 'gif'));
    const stopChecking = this.runEvery(1000, () => {
      if (!this.state.album || !this.gifInit || !this.fonts.fontInit) return;
      this.link.busy.hide();
      stopChecking();
    });
    this.fonts.open();
    this.speedEdit.open();
    this.link.open();
  }

  private applyAlbum(album: Album | undefined) {
    if (!album) return;
    const { autoPlay, speed } = album;
    applyReport(this.state, { album, selected: undefined, autoPlay, speed });
  }

  openSlot(imgIndex: number) {
    const { width: cropWidth, height: cropHeight } = this.state.album ?? {};
    const params = { cropWidth, cropHeight, imgIndex, ip: this.ip, isBin: !this.takesJpeg };
    this.navigation.navigate('SheBeiCaoZuoIndexWeatherImageCropperScreen', params satisfies Partial<PhotoParams>);
  }

  /** It does not wait for the broker: while that is away the cover runs into its time-out. */
  deletePhoto() {
    const slot = this.state.delIndex;
    if (slot === undefined) return;
    this.state.delIndex = undefined;
    this.delayCommandEvenIfClosed(600, () => {
      if (this.isOpen) this.link.busy.caoZuoZhongEnable();
      this.link.publishCommand(`{"method":"img_del","param":${slot}}`);
    });
  }

  setAutoPlay(on: boolean) {
    setOptimistically(this, this.state, 'autoPlay', on, () => this.link.commonSingleMessage('play_auto', Number(on)));
  }

  private setSpeed(text: string) {
    const speed = Number(truncateDecimal(text, 0));
    if (!(speed >= 1 && speed <= 30)) return this.toast(t('WEATHER播放速度校验'));
    setOptimistically(this, this.state, 'speed', speed, () => this.link.commonSingleMessage('play_speed', speed));
  }

  setEffect(effect: number) {
    this.state.openChoice = undefined;
    this.link.commonSingleMessage('play_mode', effect);
  }

  setAnimation(slot: number) {
    this.state.openChoice = undefined;
    this.link.commonSingleMessage('gif_switch', slot);
    if (!this.state.gifData[slot]) this.state.gifExpand = true;
  }

  readonly editorPage = { uri: `${settings.makerSite}/mvlpic/bundle/index.html?lang=${I18n.locale}` };

  /** Routes what the editor posts to the app, then tells it where the clock is. */
  editorScript(): string {
    return `window.postMessage = function (text) { window.ReactNativeWebView.postMessage(String(text)); };
      window.APP && window.APP.invokeWebMethod("gif", {ip: ${JSON.stringify(this.ip)}}); true;`;
  }

  /** A page may have the phone open other pages, and nothing else. */
  onEditorMessage(link = '') {
    if (/^https?:\/\//i.test(link)) phone.open(link).catch(() => console.log('nothing opens the link'));
  }
}
