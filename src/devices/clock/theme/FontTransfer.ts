/**
 * Moves a font pack onto the clock. Where the clock can be reached the app hands it file after file; otherwise the clock
 * is told where to fetch them.
 */
import { type Screen, observableState } from '../../../navigation/Screen';
import { http } from '../../../platform/network/http';
import { alert } from '../../../shell/alerts';
import { I18n, joinTexts, t, type TextKey } from '../../../shell/i18n';
import { asOptionalNumber, parseRecords, asText } from '../../../shell/backEnd/records';
import { mqttClient } from '../../../shell/links/mqtt';
import type { Report } from '../../../shell/links/report';
import { settings } from '../../../shell/settings';
import { isCode, textOf } from '../../kit/readings/readings';
import type { ClockLink } from '../ClockLink';
import { checkIpReachable, parseErr, isSuccess, uploadToClock } from '../clockServer';

/** By the clock's form of photos. A size's place is its file's index. */
const fontMaps = { jpeg: [16, 20, 24, 32, 40, 60, 72], bin: [16, 20, 24, 32, 45, 60, 80] };
export const fontFileCount = 7;
const lastFile = fontFileCount - 1;

/** By the state that the clock reports. */
export const fontStateTexts: TextKey[] = [
  'WEATHER参数检测',
  'WEATHER开始升级',
  'WEATHER升级中',
  'WEATHER升级完成',
  'WEATHER升级失败',
];
const fontStates = { checking: 0, starting: 1, writing: 2, done: 3, failed: 4 };
const fileTimeoutSeconds = 60;
/** Some clocks fetch one file less, and nothing but their silence tells. */
const lastFileStartSeconds = 10;

export interface FontPack {
  name: string;
  /** Of its folder, with the closing "/". */
  url: string;
}

const fontFolderUrl = `${settings.makerSite}/morvilentafont/`;

/** Each run is a token of its own, so that no later one can revive it. */
interface TransferRun {
  pack: FontPack;
  /** The broker's: what the clock has reported between two connections is lost. */
  connection: number;
  /** The sixth file is done, and the clock has said nothing of a seventh. */
  mayBeFinished?: boolean;
}

export class FontTransfer {
  readonly state = observableState({
    fontList: ['alihei', 'ding', 'puhui'].map((name): FontPack => ({ name, url: `${fontFolderUrl}${name}/` })),
    /** The dialog is open for as long as there is one. */
    run: undefined as TransferRun | undefined,
    transport: 'undecided' as 'undecided' | 'http' | 'mqtt',
    fontIndex: 0,
    fontState: 0,
    fontSecond: fileTimeoutSeconds,
  });
  /** The maker's list of packs has come. */
  fontInit = false;
  private stopCountdown?: () => void;

  constructor(
    private readonly screen: Screen,
    private readonly link: ClockLink,
    private readonly photoFormat: keyof typeof fontMaps,
    private readonly getIp: () => string,
  ) {}

  open(): void {
    this.screen.addCleanup(() => this.endTransfer());
    this.loadPacks().catch(() => console.log('no list of font packs'));
  }

  private async loadPacks(): Promise<void> {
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

  /** Transfers under way go on unheard, and a clock that fetches by itself is not told. */
  endTransfer(toast?: string): void {
    this.stopCountdown?.();
    this.state.run = undefined;
    this.screen.toast(toast);
  }

  private async startFontTask(pack: FontPack): Promise<void> {
    const run: TransferRun = { pack, connection: mqttClient.connectionCount };
    Object.assign(this.state, {
      run,
      transport: 'undecided',
      fontIndex: 0,
      fontState: 0,
      fontSecond: fileTimeoutSeconds,
    });
    const ip = this.getIp();
    const isReachable = ip !== '' && (await checkIpReachable(ip));
    if (this.state.run !== run) return;
    if (isReachable) await this.runFontHttpChain(run, ip);
    else this.uploadFonts(run);
  }

  private fontFileUrl({ pack }: TransferRun, index: number): string {
    return `${pack.url}font${fontMaps[this.photoFormat][index]}.bin`;
  }

  private async runFontHttpChain(run: TransferRun, ip: string): Promise<void> {
    this.state.transport = 'http';
    for (let index = 0; index < fontFileCount; index++) {
      const isStored = await this.transferOneFont(run, index, ip).catch(() => false);
      if (this.state.run !== run) return;
      if (!isStored) return this.endTransfer(t('WEATHER升级失败'));
    }
    this.endTransfer(t('SC1000349'));
  }

  private async transferOneFont(run: TransferRun, fontIndex: number, ip: string): Promise<boolean> {
    const timeout = fileTimeoutSeconds * 1000;
    this.startStep(fontIndex, fontStates.starting);
    const file = await http.request({ url: this.fontFileUrl(run, fontIndex), timeout });
    if (this.state.run !== run || !isSuccess(file) || !file.bytes.length) return false;
    this.startStep(fontIndex, fontStates.writing);
    const answer = await uploadToClock(ip, 'font', fontIndex, file.bytes, timeout);
    return answer.status === 200 && parseErr(answer) === 0;
  }

  private startStep(fontIndex: number, fontState: number): void {
    Object.assign(this.state, { fontIndex, fontState });
    this.countDown(fileTimeoutSeconds);
  }

  private uploadFonts(run: TransferRun): void {
    this.state.transport = 'mqtt';
    this.link.deviceLink.command(
      () => this.state.run === run && this.link.publishEntry('font_all', this.fontFileUrl(run, 0), 0),
    );
    this.countDown(fileTimeoutSeconds, 'SC1000168');
  }

  onReport({ state, err, index }: Report): void {
    const { run, transport } = this.state;
    if (!run) return;
    if (err !== 0 || isCode(state, fontStates.failed))
      return this.endTransfer(
        joinTexts(t('SC1000351'), ':', `state=${textOf(state) ?? '--'}`, ',', `err=${textOf(err) ?? '--'}`),
      );
    const [step = -1, file = -1] = [state, index].map(asOptionalNumber);
    if (fontStateTexts[step]) this.state.fontState = step;
    if (transport !== 'mqtt' || file < 0 || file > lastFile) return;
    if (step === fontStates.done) this.onFileDone(run, file);
    else if (run.mayBeFinished && file === lastFile) {
      run.mayBeFinished = false;
      this.countDown(fileTimeoutSeconds, 'SC1000168');
    }
  }

  private onFileDone(run: TransferRun, file: number): void {
    if (file === lastFile) return this.endTransfer(t('SC1000349'));
    this.state.fontIndex = file + 1;
    run.mayBeFinished = file + 1 === lastFile;
    if (run.mayBeFinished) this.countDown(lastFileStartSeconds, 'SC1000349');
    else this.countDown(fileTimeoutSeconds, 'SC1000168');
  }

  /** Silence then tells nothing: the clock may have all files. */
  private get hasMissedReports(): boolean {
    return this.state.run?.connection !== mqttClient.connectionCount;
  }

  /** With a toast, the run ends when the time is up. Without one the count only stays at 1. */
  private countDown(seconds: number, toast?: TextKey): void {
    this.stopCountdown?.();
    const stopTimers = [
      this.screen.countDown(seconds, secondsLeft => (this.state.fontSecond = Math.max(secondsLeft, 1))),
    ];
    if (toast)
      stopTimers.push(
        this.screen.timeout(seconds * 1000, () => this.endTransfer(this.hasMissedReports ? undefined : t(toast))),
      );
    this.stopCountdown = () => stopTimers.forEach(stop => stop());
  }
}
