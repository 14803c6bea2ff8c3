/** The tracks on a speaker's USB stick, which come page by page among its other frames. */
import { watched } from '../../../navigation/Screen';
import type { BluetoothLink } from '../../kit/line/BluetoothLink';
import { type FramePanel, pause } from './FramePanel';
import { readTracks, type Told, type Track } from './incoming';
import { frames, heads } from './outgoing';

const patience = 10_000;

export class UsbTracks {
  readonly state = watched({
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
    this.request(heads.firstPage);
  }

  more(): void {
    this.nowPage++;
    this.request(heads.nextPage);
  }

  play({ id }: Track): void {
    this.panel.writeLater(frames.track(id));
  }

  private request(frame: string): void {
    this.link.orderPause(pause, () => {
      this.state.nextPageShow = true;
      this.bleFanhuiNeiRong = '';
      this.startListWatchdog();
      this.panel.write(frame);
    });
  }

  private startListWatchdog(): void {
    this.stopWatchdog?.();
    this.stopWatchdog = this.link.limit(patience, () => {
      this.state.nextPageShow = false;
      console.log('U盘列表请求超时，未收到结束帧');
    });
  }

  /** Every notification, with what it has told. */
  hear(hex: string, { dangQianBoFangId, endOf }: Told): void {
    if (dangQianBoFangId) return void (this.state.dangQianBoFangId = dangQianBoFangId);
    if (endOf === 'list') this.state.loadComplete = true;
    if (endOf) this.zuZhuangYinYueList();
    if (endOf !== 'page') this.bleFanhuiNeiRong += hex;
  }

  private zuZhuangYinYueList(): void {
    this.stopWatchdog?.();
    const geQuList = [...(this.nowPage === 1 ? [] : this.state.geQuList), ...readTracks(this.bleFanhuiNeiRong)];
    Object.assign(this.state, { geQuList, chaKanLieBiao: true, nextPageShow: false });
  }
}
