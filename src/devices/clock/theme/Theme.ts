/** What the clock's display shows beside time and weather: photos, an animation, fonts. */
import { Screen, watched } from '../../../navigation/Screen';
import { phone } from '../../../platform/phone';
import { I18n, t } from '../../../shell/i18n';
import { maybeNumber, text } from '../../../shell/backEnd/records';
import { settings } from '../../../shell/settings';
import { PendingEdit } from '../../kit/entry/PendingEdit';
import { cut } from '../../kit/readings/decimals';
import { takeIn, turn } from '../../kit/line/turn';
import { is } from '../../kit/readings/readings';
import { type BelowClock, ClockLine } from '../ClockLine';
import { addressOf } from '../clockServer';
import type { PhotoParams } from '../photos/PhotoUpload';
import { type Album, albumOf } from './album';
import { FontTransfer } from './FontTransfer';

export class Theme extends Screen<BelowClock> {
  private readonly device = this.params.params!.shebeiValue;
  private readonly takesJpeg = this.device.productBusinessId === settings.products.jpegPhotoClockProductId;
  readonly state = watched({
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
    choosing: undefined as 'effect' | 'animation' | undefined,
  });
  private gifInit = false;
  /** On the local network; empty until the clock has told it. */
  private ip = '';

  readonly line: ClockLine = new ClockLine(this, this.device.macAddress, {
    subscribes: { PROWT: 1, returnport: 1 },
    asks: () => {
      this.line.ask('img', 'gif');
      this.line.link.publish(`findport${this.line.mac}`, '{"method":"find"}');
    },
    lacks: () => !this.state.album,
    anyReport: () => this.line.busy.answered(),
    reports: {
      img: ({ param }) => this.takeAlbum(albumOf(param)),
      img_upload: ({ err }) => is(err, 0) && this.line.ask('img'),
      gif: ({ name, param }) => {
        if (!Array.isArray(name)) return;
        Object.assign(this.state, { gifData: name.map(text), gifIndex: maybeNumber(param) });
        this.gifInit = true;
      },
      font_upload: report => this.fonts.reported(report),
    },
    otherTopics: { returnport: ({ IP }) => (this.ip = addressOf(IP) ?? this.ip) },
  });
  readonly speed = new PendingEdit<'speed'>(this, {
    filter: (_, typed) => typed,
    commit: (_, typed) => this.setSpeed(typed),
  });
  readonly fonts = new FontTransfer(this, this.line, this.takesJpeg ? 'jpeg' : 'bin', () => this.ip);

  protected override open() {
    this.listen('refImageList', () => this.line.ask('img', 'gif'));
    const stopChecking = this.every(1000, () => {
      if (!this.state.album || !this.gifInit || !this.fonts.fontInit) return;
      this.line.busy.answered();
      stopChecking();
    });
    this.fonts.open();
    this.speed.open();
    this.line.open();
  }

  private takeAlbum(album: Album | undefined) {
    if (!album) return;
    const { autoPlay, speed } = album;
    takeIn(this.state, { album, selected: undefined, autoPlay, speed });
  }

  openSlot(imgIndex: number) {
    const { width: cropWidth, height: cropHeight } = this.state.album ?? {};
    const params = { cropWidth, cropHeight, imgIndex, ip: this.ip, isBin: !this.takesJpeg };
    this.place.navigate('SheBeiCaoZuoIndexWeatherImageCropperScreen', params satisfies Partial<PhotoParams>);
  }

  /** It does not wait for the broker: while that is away the cover runs into its time-out. */
  deletePhoto() {
    const slot = this.state.delIndex;
    if (slot === undefined) return;
    this.state.delIndex = undefined;
    this.orderPauseAnyway(600, () => {
      if (this.isOpen) this.line.busy.caoZuoZhongEnable();
      this.line.tell(`{"method":"img_del","param":${slot}}`);
    });
  }

  switchAutoPlay(on: boolean) {
    turn(this, this.state, 'autoPlay', on, () => this.line.commonSingleMessage('play_auto', Number(on)));
  }

  private setSpeed(typed: string) {
    const speed = Number(cut(typed, 0));
    if (!(speed >= 1 && speed <= 30)) return this.toast(t('WEATHER播放速度校验'));
    turn(this, this.state, 'speed', speed, () => this.line.commonSingleMessage('play_speed', speed));
  }

  chooseEffect(effect: number) {
    this.state.choosing = undefined;
    this.line.commonSingleMessage('play_mode', effect);
  }

  chooseAnimation(slot: number) {
    this.state.choosing = undefined;
    this.line.commonSingleMessage('gif_switch', slot);
    if (!this.state.gifData[slot]) this.state.gifExpand = true;
  }

  readonly editorPage = { uri: `${settings.makerSite}/mvlpic/bundle/index.html?lang=${I18n.locale}` };

  /** Routes what the editor posts to the app, then tells it where the clock is. */
  editorScript(): string {
    return `window.postMessage = function (text) { window.ReactNativeWebView.postMessage(String(text)); };
      window.APP && window.APP.invokeWebMethod("gif", {ip: ${JSON.stringify(this.ip)}}); true;`;
  }

  /** A page may have the phone open other pages, and nothing else. */
  editorPosted(link = '') {
    if (/^https?:\/\//i.test(link)) phone.open(link).catch(() => console.log('nothing opens the link'));
  }
}
