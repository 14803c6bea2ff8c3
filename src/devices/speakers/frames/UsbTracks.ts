/** The tracks on a speaker's USB stick, which come page by page among its other frames. */
import { observableState } from '../../../navigation/Screen';
import type { BluetoothLink } from '../../kit/link/BluetoothLink';
import { type FramePanel, commandDelay } from './FramePanel';
import { parseTracks, type ParsedFrame, type Track } from './incoming';
import { frames, newerCommands } from './outgoing';

const pageTimeout = 10_000;

export class UsbTracks {
  readonly state = observableState({
    geQuList: [] as Track[],
    dangQianBoFangId: '',
    /** The sheet is open. */
    chaKanLieBiao: false,
    /** A page is awaited. */
    nextPageShow: false,
    loadComplete: false,
  });
  private nowPage = 1;
  /** What was notified since the last request, as hex text. */
  private bleFanhuiNeiRong = '';
  private stopWatchdog: (() => void) | undefined;

  constructor(
    private readonly link: BluetoothLink,
    private readonly panel: FramePanel,
  ) {}

  /** Without tracks the sheet opens when the first page has come. */
  open(): void {
    if (this.state.geQuList.length) this.state.chaKanLieBiao = true;
    else this.refresh();
  }

  close(): void {
    this.state.chaKanLieBiao = false;
  }

  refresh(): void {
    this.nowPage = 1;
    this.state.loadComplete = false;
    this.requestPage(newerCommands.queryFirstPage);
  }

  loadMore(): void {
    this.nowPage++;
    this.requestPage(newerCommands.queryNextPage);
  }

  play({ id }: Track): void {
    this.panel.writeLater(frames.track(id));
  }

  private requestPage(frame: string): void {
    this.link.delayCommand(commandDelay, () => {
      this.state.nextPageShow = true;
      this.bleFanhuiNeiRong = '';
      this.startListWatchdog();
      this.panel.write(frame);
    });
  }

  private startListWatchdog(): void {
    this.stopWatchdog?.();
    this.stopWatchdog = this.link.timeout(pageTimeout, () => {
      this.state.nextPageShow = false;
      console.log('U盘列表请求超时，未收到结束帧');
    });
  }

  /** Every notification, with what it has told. */
  onNotification(hex: string, { dangQianBoFangId, endOf }: ParsedFrame): void {
    if (dangQianBoFangId) return void (this.state.dangQianBoFangId = dangQianBoFangId);
    if (endOf === 'list') this.state.loadComplete = true;
    if (endOf) this.zuZhuangYinYueList();
    if (endOf !== 'page') this.bleFanhuiNeiRong += hex;
  }

  private zuZhuangYinYueList(): void {
    this.stopWatchdog?.();
    const geQuList = [...(this.nowPage === 1 ? [] : this.state.geQuList), ...parseTracks(this.bleFanhuiNeiRong)];
    Object.assign(this.state, { geQuList, chaKanLieBiao: true, nextPageShow: false });
  }
}
