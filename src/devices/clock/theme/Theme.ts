/** Settings for the clock's display: photo album, animation and fonts. */
import { Screen, observableState } from '../../../navigation/Screen';
import { phone } from '../../../platform/phone';
import { I18n, t } from '../../../shell/i18n';
import { asOptionalNumber, asText } from '../../../shell/backEnd/records';
import { settings } from '../../../shell/settings';
import { PendingEdit } from '../../kit/entry/PendingEdit';
import { applyReport, setOptimistically } from '../../kit/link/setOptimistically';
import { equalsCode } from '../../kit/readings/readings';
import { type ClockSubpageParams, ClockLink } from '../ClockLink';
import { parseIpAddress } from '../clockServer';
import type { PhotoParams } from '../photos/PhotoUpload';
import { type Album, parseAlbum } from './album';
import { FontTransfer } from './FontTransfer';

export class Theme extends Screen<ClockSubpageParams> {
  private readonly device = this.params.params!.shebeiValue!;
  private readonly usesJpeg = this.device.productBusinessId === settings.products.jpegPhotoClockProductId;
  readonly state = observableState({
    album: undefined as Album | undefined,
    /** The slot that the user has tapped, for clocks with `mustSelectFirst`. */
    selected: undefined as number | undefined,
    /** `undefined` until the clock reports it. */
    autoPlay: undefined as boolean | undefined,
    speed: undefined as number | undefined,
    /**
     * The name of the animation in each slot. Empty slots have empty names. The list is empty until the clock reports
     * it.
     */
    gifData: [] as string[],
    /** The selected animation slot. */
    gifIndex: undefined as number | undefined,
    /** Whether the animation editor is open. */
    gifExpand: false,
    /** The slot whose photo the user wants to delete. `undefined` if the confirmation dialog is closed. */
    delIndex: undefined as number | undefined,
    openChoice: undefined as 'effect' | 'animation' | undefined,
  });
  /** Whether the clock has reported its animations. */
  private gifInit = false;
  /** The clock's address on the local network. Empty until the clock reports it. */
  private ip = '';

  readonly link: ClockLink = new ClockLink(this, this.device.macAddress, {
    subscriptions: { PROWT: 1, returnport: 1 },
    sendInitialQueries: () => {
      this.link.sendQueries('img', 'gif');
      this.link.broker.publish(`findport${this.link.mac}`, '{"method":"find"}');
    },
    needsData: () => !this.state.album,
    onAnyReport: () => this.link.busy.hide(),
    reportHandlers: {
      img: ({ param }) => this.applyAlbum(parseAlbum(param)),
      img_upload: ({ err }) => {
        if (equalsCode(err, 0)) this.link.sendQueries('img');
      },
      gif: ({ name, param }) => {
        if (!Array.isArray(name)) return;
        Object.assign(this.state, { gifData: name.map(asText), gifIndex: asOptionalNumber(param) });
        this.gifInit = true;
      },
      font_upload: report => this.fonts.onProgressReport(report),
    },
    otherTopicHandlers: { returnport: ({ IP }) => (this.ip = parseIpAddress(IP) ?? this.ip) },
  });
  readonly speedEdit = new PendingEdit<'speed'>(this, {
    filter: (_, text) => text,
    commit: (_, typedSpeed) => this.setSpeed(typedSpeed),
    onMissingNumber: () => this.toast(t('WEATHER播放速度校验')),
  });
  readonly fonts = new FontTransfer(this, this.link, this.usesJpeg ? 'jpeg' : 'bin', () => this.ip);

  protected override onOpen() {
    this.listen('refImageList', () => this.link.sendQueries('img', 'gif'));
    // Hide the overlay when the album, the animations and the list of fonts have been loaded.
    const stopChecking = this.runEvery(1000, () => {
      const isLoaded = this.state.album !== undefined && this.gifInit && this.fonts.fontInit;
      if (!isLoaded) return;
      this.link.busy.hide();
      stopChecking();
    });
    this.fonts.open();
    this.link.open();
  }

  private applyAlbum(album: Album | undefined) {
    if (!album) return;
    const { autoPlay, speed } = album;
    applyReport(this.state, { album, selected: undefined, autoPlay, speed });
  }

  openPhotoUpload(imgIndex: number) {
    const { width: cropWidth, height: cropHeight } = this.state.album ?? {};
    const params = { cropWidth, cropHeight, imgIndex, ip: this.ip, isBin: !this.usesJpeg };
    this.navigation.navigate('SheBeiCaoZuoIndexWeatherImageCropperScreen', params satisfies Partial<PhotoParams>);
  }

  /**
   * Deletes the photo after the user has confirmed it, even if the screen closes meanwhile. The command doesn't wait
   * for a connection: while disconnected, it is lost, and the overlay is shown until its timeout.
   */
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

  /** Sends the speed without its decimals, which the clock can't store. */
  private setSpeed(typedSpeed: string) {
    const speed = Math.trunc(Number(typedSpeed));
    if (speed < 1 || speed > 30) return this.toast(t('WEATHER播放速度校验'));
    setOptimistically(this, this.state, 'speed', speed, () => this.link.commonSingleMessage('play_speed', speed));
  }

  setEffect(effect: number) {
    this.state.openChoice = undefined;
    this.link.commonSingleMessage('play_mode', effect);
  }

  /** Selects an animation. For an empty slot, also opens the editor, where the user can upload one. */
  setAnimation(slot: number) {
    this.state.openChoice = undefined;
    this.link.commonSingleMessage('gif_switch', slot);
    if (!this.state.gifData[slot]) this.state.gifExpand = true;
  }

  /** The animation editor is a web page of the manufacturer. */
  readonly editorPage = { uri: `${settings.manufacturerSite}/mvlpic/bundle/index.html?lang=${I18n.locale}` };

  /**
   * A script for the editor's web page. It redirects the page's messages to the app, and tells the page the clock's
   * address.
   */
  createEditorScript(): string {
    return `window.postMessage = function (text) { window.ReactNativeWebView.postMessage(String(text)); };
      window.APP && window.APP.invokeWebMethod("gif", {ip: ${JSON.stringify(this.ip)}}); true;`;
  }

  /** Opens a link from the editor's web page. Only web links are allowed, so that the page can't start other apps. */
  onEditorMessage(link = '') {
    if (/^https?:\/\//i.test(link)) phone.openUrl(link).catch(() => console.log('could not open the link'));
  }
}
