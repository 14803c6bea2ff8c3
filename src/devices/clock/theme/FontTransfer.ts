/**
 * Transfers a font pack to the clock. If the phone can reach the clock on the local network, the app downloads the
 * files and uploads them to the clock. Otherwise, it sends the clock the URL of the first file, and the clock downloads
 * the pack.
 */
import { type Screen, observableState } from '../../../navigation/Screen';
import { http } from '../../../platform/network/http';
import { alert } from '../../../shell/alerts';
import { I18n, joinTexts, t, type TextKey } from '../../../shell/i18n';
import { asOptionalNumber, parseRecords, asText } from '../../../shell/backEnd/records';
import { mqttClient } from '../../../shell/links/mqtt';
import type { Report } from '../../../shell/links/report';
import { settings } from '../../../shell/settings';
import { equalsCode, parseShortText } from '../../kit/readings/readings';
import type { ClockLink } from '../ClockLink';
import { checkIpReachable, parseErrorCode, hasSuccessStatus, uploadToClock } from '../clockServer';

/**
 * The font sizes of the files in a pack, in the order of their indexes. They depend on the photo format of the clock.
 */
const fontSizesByPhotoFormat = { jpeg: [16, 20, 24, 32, 40, 60, 72], bin: [16, 20, 24, 32, 45, 60, 80] };
export const fontFileCount = 7;
const lastFileIndex = fontFileCount - 1;

/** The position of a text is the state code that the clock reports. */
export const fontStateTexts: TextKey[] = [
  'WEATHER参数检测',
  'WEATHER开始升级',
  'WEATHER升级中',
  'WEATHER升级完成',
  'WEATHER升级失败',
];
const fontStates = { checking: 0, starting: 1, writing: 2, done: 3, failed: 4 };
const successText = 'SC1000349';
const timeoutText = 'SC1000168';
/** How long the transfer of one file may take. */
const fileTimeoutSeconds = 60;
/**
 * Some clocks download only six files and don't report that they have finished. If the seventh file doesn't start
 * within this time, the transfer counts as complete.
 */
const lastFileStartTimeoutSeconds = 10;

export interface FontPack {
  name: string;
  /** URL of the folder with the files, including the "/" at its end. */
  url: string;
}

const fontFolderUrl = `${settings.manufacturerSite}/morvilentafont/`;

/**
 * A transfer of a font pack. After each step, the app compares it with `state.transfer`: if they differ, the user has
 * cancelled this transfer, and may have started another one.
 */
interface Transfer {
  pack: FontPack;
  /**
   * How often the app had connected to the broker when the transfer started. If this number has changed, some of the
   * clock's reports may have been lost.
   */
  connection: number;
  /** Whether the clock has downloaded all files but the last one, and hasn't reported anything about that one yet. */
  mayBeFinished?: boolean;
}

export class FontTransfer {
  readonly state = observableState({
    fontList: ['alihei', 'ding', 'puhui'].map((name): FontPack => ({ name, url: `${fontFolderUrl}${name}/` })),
    /** The current transfer. `undefined` if there is none. The progress dialog is open during a transfer. */
    transfer: undefined as Transfer | undefined,
    transport: 'undecided' as 'undecided' | 'http' | 'mqtt',
    /** Index of the current file. */
    fontIndex: 0,
    /** A code from `fontStates`. */
    fontState: 0,
    /** Remaining seconds until the timeout. */
    fontSecond: fileTimeoutSeconds,
  });
  /** Whether the list of font packs was loaded from the manufacturer's server. */
  fontInit = false;
  private stopCountdown?: () => void;
  /** Lets the display turn off again. Set while the app itself transfers the files. */
  private releaseDisplay?: () => void;

  constructor(
    private readonly screen: Screen,
    private readonly link: ClockLink,
    private readonly photoFormat: keyof typeof fontSizesByPhotoFormat,
    private readonly getIp: () => string,
  ) {}

  open(): void {
    this.screen.addCleanup(() => this.endTransfer());
    this.loadFontPacks().catch(() => console.log('could not load the list of font packs'));
  }

  private async loadFontPacks(): Promise<void> {
    const answer = await http.request({ url: `${fontFolderUrl}setting.json?v=${Date.now()}` });
    const packs = (Object(JSON.parse(answer.text())) as Record<string, unknown>)[I18n.locale];
    this.fontInit = true;
    if (Array.isArray(packs)) this.state.fontList = parseRecords<FontPack>(packs, { name: asText, url: asText });
  }

  confirmDownload(pack: FontPack): void {
    alert(t('SC1000268'), t('WEATHER确定下载'), [
      { text: t('YINXIANGINDEX取消') },
      { text: t('SC1000269'), onPress: () => void this.startFontTask(pack) },
    ]);
  }

  /**
   * Closes the progress dialog, and shows the toast if there is one. The app then ignores the rest of the transfer: a
   * running request isn't aborted, and the clock doesn't stop its downloads.
   */
  endTransfer(toast?: string): void {
    this.stopCountdown?.();
    this.releaseDisplay?.();
    this.state.transfer = undefined;
    this.screen.toast(toast);
  }

  /** Transfers the files over HTTP if the phone can reach the clock. Otherwise, tells the clock to download them. */
  private async startFontTask(pack: FontPack): Promise<void> {
    const transfer: Transfer = { pack, connection: mqttClient.connectionCount };
    Object.assign(this.state, {
      transfer,
      transport: 'undecided',
      fontIndex: 0,
      fontState: 0,
      fontSecond: fileTimeoutSeconds,
    });
    const ip = this.getIp();
    const isReachable = ip !== '' && (await checkIpReachable(ip));
    if (this.state.transfer !== transfer) return;
    if (isReachable) await this.runFontHttpChain(transfer, ip);
    else this.uploadFonts(transfer);
  }

  private getFontFileUrl({ pack }: Transfer, index: number): string {
    return `${pack.url}font${fontSizesByPhotoFormat[this.photoFormat][index]}.bin`;
  }

  /** Downloads each file and uploads it to the clock. */
  private async runFontHttpChain(transfer: Transfer, ip: string): Promise<void> {
    this.state.transport = 'http';
    this.releaseDisplay = this.screen.keepDisplayOn();
    for (let index = 0; index < fontFileCount; index++) {
      const isStored = await this.transferOneFont(transfer, index, ip).catch(() => false);
      if (this.state.transfer !== transfer) return;
      if (!isStored) return this.endTransfer(t('WEATHER升级失败'));
    }
    this.endTransfer(t(successText));
  }

  /** Resolves to whether the clock has stored the file. */
  private async transferOneFont(transfer: Transfer, fontIndex: number, ip: string): Promise<boolean> {
    const timeout = fileTimeoutSeconds * 1000;
    this.showStep(fontIndex, fontStates.starting);
    const file = await http.request({ url: this.getFontFileUrl(transfer, fontIndex), timeout });
    const isDownloaded = hasSuccessStatus(file) && file.bytes.length > 0;
    const isCancelled = this.state.transfer !== transfer;
    if (!isDownloaded || isCancelled) return false;
    this.showStep(fontIndex, fontStates.writing);
    const answer = await uploadToClock(ip, 'font', fontIndex, file.bytes, timeout);
    return answer.status === 200 && parseErrorCode(answer) === 0;
  }

  private showStep(fontIndex: number, fontState: number): void {
    Object.assign(this.state, { fontIndex, fontState });
    this.countDown(fileTimeoutSeconds);
  }

  /** Tells the clock to download all files by itself. */
  private uploadFonts(transfer: Transfer): void {
    this.state.transport = 'mqtt';
    this.link.broker.sendWhenConnected(() => {
      if (this.state.transfer !== transfer) return;
      this.link.publishListEntry('font_all', this.getFontFileUrl(transfer, 0), 0);
    });
    this.countDown(fileTimeoutSeconds, timeoutText);
  }

  /** Runs for each report of the clock about the transfer. */
  onProgressReport({ state, err, index }: Report): void {
    const { transfer, transport } = this.state;
    if (!transfer) return;
    const hasFailed = err !== 0 || equalsCode(state, fontStates.failed);
    if (hasFailed) {
      const stateText = `state=${parseShortText(state) ?? '--'}`;
      const errorText = `err=${parseShortText(err) ?? '--'}`;
      return this.endTransfer(joinTexts(t('SC1000351'), ':', stateText, ',', errorText));
    }
    const step = asOptionalNumber(state) ?? -1;
    if (fontStateTexts[step]) this.state.fontState = step;
    // If the app itself uploads the files, it knows which one is being transferred.
    if (transport === 'mqtt') this.onDownloadStep(transfer, step, asOptionalNumber(index) ?? -1);
  }

  /** Runs when the clock reports a step of its download of a file. */
  private onDownloadStep(transfer: Transfer, step: number, fileIndex: number): void {
    if (fileIndex < 0 || fileIndex > lastFileIndex) return;
    if (step === fontStates.done) return this.onFileDone(transfer, fileIndex);
    const hasLastFileStarted = transfer.mayBeFinished && fileIndex === lastFileIndex;
    if (!hasLastFileStarted) return;
    transfer.mayBeFinished = false;
    this.countDown(fileTimeoutSeconds, timeoutText);
  }

  /** Runs when the clock has downloaded a file. It then starts with the next one by itself. */
  private onFileDone(transfer: Transfer, fileIndex: number): void {
    if (fileIndex === lastFileIndex) return this.endTransfer(t(successText));
    const nextIndex = fileIndex + 1;
    this.state.fontIndex = nextIndex;
    transfer.mayBeFinished = nextIndex === lastFileIndex;
    if (transfer.mayBeFinished) this.countDown(lastFileStartTimeoutSeconds, successText);
    else this.countDown(fileTimeoutSeconds, timeoutText);
  }

  /** If reports may have been lost, a timeout doesn't mean that the transfer has failed. */
  private get mayHaveLostReports(): boolean {
    return this.state.transfer?.connection !== mqttClient.connectionCount;
  }

  /**
   * Restarts the countdown in the dialog. If a `toast` is given, the transfer ends with this toast when the time is up.
   * Otherwise, the countdown stays at 1, and the HTTP request has its own timeout.
   */
  private countDown(seconds: number, toast?: TextKey): void {
    this.stopCountdown?.();
    const showSeconds = (secondsLeft: number) => (this.state.fontSecond = Math.max(secondsLeft, 1));
    const stopTimers = [this.screen.countDown(seconds, showSeconds)];
    if (toast) {
      const onTimeout = () => this.endTransfer(this.mayHaveLostReports ? undefined : t(toast));
      stopTimers.push(this.screen.startTimeout(seconds * 1000, onTimeout));
    }
    this.stopCountdown = () => stopTimers.forEach(stop => stop());
  }
}
