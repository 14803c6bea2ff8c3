/** The list of tracks on a speaker's USB stick. It arrives page by page, mixed with other notifications. */
import { observableState } from '../../../navigation/Screen';
import type { BluetoothLink } from '../../kit/link/BluetoothLink';
import { type FramePanel, commandDelay } from './FramePanel';
import { parseTracks, type ParsedFrame, type Track } from './incoming';
import { frames, newerCommands } from './outgoing';

/** How long a page of the track list may take to arrive, in ms. */
const pageTimeout = 10_000;

export class UsbTracks {
  readonly state = observableState({
    /** The tracks that are loaded. */
    geQuList: [] as Track[],
    /** The id of the track that is playing. */
    dangQianBoFangId: '',
    /** Whether the sheet with the tracks is open. */
    chaKanLieBiao: false,
    /** Whether a page is being loaded. */
    nextPageShow: false,
    /** Whether the last page has arrived. */
    loadComplete: false,
  });
  /** The number of the page that was requested last. */
  private nowPage = 1;
  /** "Bluetooth reply": the notifications since the last request, joined, as hex digits. */
  private bleFanhuiNeiRong = '';
  private stopWatchdog: (() => void) | undefined;

  constructor(
    private readonly link: BluetoothLink,
    private readonly panel: FramePanel,
  ) {}

  /** Opens the sheet. If no tracks are loaded yet, it opens when the first page has arrived. */
  openSheet(): void {
    if (this.state.geQuList.length) this.state.chaKanLieBiao = true;
    else this.reload();
  }

  closeSheet(): void {
    this.state.chaKanLieBiao = false;
  }

  reload(): void {
    this.nowPage = 1;
    this.state.loadComplete = false;
    this.requestPage(newerCommands.queryFirstPage);
  }

  loadMore(): void {
    this.nowPage++;
    this.requestPage(newerCommands.queryNextPage);
  }

  play({ id }: Track): void {
    this.panel.writeLater(frames.playTrack(id));
  }

  private requestPage(frame: string): void {
    this.link.delayCommand(commandDelay, () => {
      this.state.nextPageShow = true;
      this.bleFanhuiNeiRong = '';
      this.startListWatchdog();
      this.panel.write(frame);
    });
  }

  /** Ends the loading state if the page doesn't arrive in time. */
  private startListWatchdog(): void {
    this.stopWatchdog?.();
    this.stopWatchdog = this.link.startTimeout(pageTimeout, () => {
      this.state.nextPageShow = false;
      console.log('U盘列表请求超时，未收到结束帧');
    });
  }

  /** Handles each notification of the speaker: its hex digits, and the frame that they contain. */
  onNotification(hex: string, { dangQianBoFangId, endOf }: ParsedFrame): void {
    if (dangQianBoFangId) {
      this.state.dangQianBoFangId = dangQianBoFangId;
      return;
    }
    if (endOf === 'list') this.state.loadComplete = true;
    if (endOf) this.zuZhuangYinYueList();
    // Frames that aren't part of the list do no harm here: `parseTracks` skips them.
    if (endOf !== 'page') this.bleFanhuiNeiRong += hex;
  }

  /** "Assemble the music list": adds the tracks of a complete page. */
  private zuZhuangYinYueList(): void {
    this.stopWatchdog?.();
    const previousTracks = this.nowPage === 1 ? [] : this.state.geQuList;
    const geQuList = [...previousTracks, ...parseTracks(this.bleFanhuiNeiRong)];
    Object.assign(this.state, { geQuList, chaKanLieBiao: true, nextPageShow: false });
  }
}
