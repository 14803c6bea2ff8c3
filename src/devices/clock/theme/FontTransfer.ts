/**
 * Moves a font pack onto the clock. Where the clock can be reached the app hands it file after file; otherwise the clock
 * is told where to fetch them.
 */
import { type Screen, watched } from '../../../navigation/Screen';
import { http } from '../../../platform/network/http';
import { alert } from '../../../shell/alerts';
import { I18n, joined, t, type TextKey } from '../../../shell/i18n';
import { maybeNumber, recordsOf, text } from '../../../shell/backEnd/records';
import { mqttClient } from '../../../shell/links/mqtt';
import type { Report } from '../../../shell/links/report';
import { settings } from '../../../shell/settings';
import { is, textOf } from '../../kit/readings/readings';
import type { ClockLine } from '../ClockLine';
import { checkIpReachable, errOf, isSuccess, upload } from '../clockServer';

/** By the clock's form of photos. A size's place is its file's index. */
const fontMaps = { jpeg: [16, 20, 24, 32, 40, 60, 72], bin: [16, 20, 24, 32, 45, 60, 80] };
export const fontFiles = 7;
const lastFile = fontFiles - 1;

/** By the state that the clock reports. */
export const fontSteps: TextKey[] = [
  'WEATHER参数检测',
  'WEATHER开始升级',
  'WEATHER升级中',
  'WEATHER升级完成',
  'WEATHER升级失败',
];
const states = { checking: 0, starting: 1, writing: 2, done: 3, failed: 4 };
const secondsForFile = 60;
/** Some clocks fetch one file less, and nothing but their silence tells. */
const secondsToBeginLast = 10;

export interface FontPack {
  name: string;
  /** Of its folder, with the closing "/". */
  url: string;
}

const folder = `${settings.makerSite}/morvilentafont/`;

/** Each run is a token of its own, so that no later one can revive it. */
interface Run {
  pack: FontPack;
  /** The broker's: what the clock has reported between two connections is lost. */
  connection: number;
  /** The sixth file is done, and the clock has said nothing of a seventh. */
  mayBeOver?: boolean;
}

export class FontTransfer {
  readonly state = watched({
    fontList: ['alihei', 'ding', 'puhui'].map((name): FontPack => ({ name, url: `${folder}${name}/` })),
    /** The dialog is open for as long as there is one. */
    run: undefined as Run | undefined,
    way: 'undecided' as 'undecided' | 'http' | 'mqtt',
    fontIndex: 0,
    fontState: 0,
    fontSecond: secondsForFile,
  });
  /** The maker's list of packs has come. */
  fontInit = false;
  private stopCounting?: () => void;

  constructor(
    private readonly screen: Screen,
    private readonly line: ClockLine,
    private readonly product: keyof typeof fontMaps,
    private readonly ip: () => string,
  ) {}

  open(): void {
    this.screen.own(() => this.end());
    this.loadPacks().catch(() => console.log('no list of font packs'));
  }

  private async loadPacks(): Promise<void> {
    const answer = await http.request({ url: `${folder}setting.json?v=${Date.now()}` });
    const packs = (Object(JSON.parse(answer.text())) as Record<string, unknown>)[I18n.locale];
    this.fontInit = true;
    if (Array.isArray(packs)) this.state.fontList = recordsOf<FontPack>(packs, { name: text, url: text });
  }

  choose(pack: FontPack): void {
    alert(t('SC1000268'), t('WEATHER确定下载'), [
      { text: t('YINXIANGINDEX取消') },
      { text: t('SC1000269'), onPress: () => void this.startFontTask(pack) },
    ]);
  }

  /** Transfers under way go on unheard, and a clock that fetches by itself is not told. */
  end(toast?: string): void {
    this.stopCounting?.();
    this.state.run = undefined;
    this.screen.toast(toast);
  }

  private async startFontTask(pack: FontPack): Promise<void> {
    const run: Run = { pack, connection: mqttClient.connection };
    Object.assign(this.state, { run, way: 'undecided', fontIndex: 0, fontState: 0, fontSecond: secondsForFile });
    const ip = this.ip();
    const reachable = ip !== '' && (await checkIpReachable(ip));
    if (this.state.run !== run) return;
    if (reachable) await this.runFontHttpChain(run, ip);
    else this.uploadFonts(run);
  }

  private fileOf({ pack }: Run, index: number): string {
    return `${pack.url}font${fontMaps[this.product][index]}.bin`;
  }

  private async runFontHttpChain(run: Run, ip: string): Promise<void> {
    this.state.way = 'http';
    for (let index = 0; index < fontFiles; index++) {
      const stored = await this.transferOneFont(run, index, ip).catch(() => false);
      if (this.state.run !== run) return;
      if (!stored) return this.end(t('WEATHER升级失败'));
    }
    this.end(t('SC1000349'));
  }

  private async transferOneFont(run: Run, fontIndex: number, ip: string): Promise<boolean> {
    const timeout = secondsForFile * 1000;
    this.step(fontIndex, states.starting);
    const file = await http.request({ url: this.fileOf(run, fontIndex), timeout });
    if (this.state.run !== run || !isSuccess(file) || !file.bytes.length) return false;
    this.step(fontIndex, states.writing);
    const answer = await upload(ip, 'font', fontIndex, file.bytes, timeout);
    return answer.status === 200 && errOf(answer) === 0;
  }

  private step(fontIndex: number, fontState: number): void {
    Object.assign(this.state, { fontIndex, fontState });
    this.countDown(secondsForFile);
  }

  private uploadFonts(run: Run): void {
    this.state.way = 'mqtt';
    this.line.link.command(() => this.state.run === run && this.line.setEntry('font_all', this.fileOf(run, 0), 0));
    this.countDown(secondsForFile, 'SC1000168');
  }

  reported({ state, err, index }: Report): void {
    const { run, way } = this.state;
    if (!run) return;
    if (err !== 0 || is(state, states.failed))
      return this.end(joined(t('SC1000351'), ':', `state=${textOf(state) ?? '--'}`, ',', `err=${textOf(err) ?? '--'}`));
    const [step = -1, file = -1] = [state, index].map(maybeNumber);
    if (fontSteps[step]) this.state.fontState = step;
    if (way !== 'mqtt' || file < 0 || file > lastFile) return;
    if (step === states.done) this.fileDone(run, file);
    else if (run.mayBeOver && file === lastFile) {
      run.mayBeOver = false;
      this.countDown(secondsForFile, 'SC1000168');
    }
  }

  private fileDone(run: Run, file: number): void {
    if (file === lastFile) return this.end(t('SC1000349'));
    this.state.fontIndex = file + 1;
    run.mayBeOver = file + 1 === lastFile;
    if (run.mayBeOver) this.countDown(secondsToBeginLast, 'SC1000349');
    else this.countDown(secondsForFile, 'SC1000168');
  }

  /** Silence then tells nothing: the clock may have all files. */
  private get hasMissedReports(): boolean {
    return this.state.run?.connection !== mqttClient.connection;
  }

  /** With a toast, the run ends when the time is up. Without one the count only stays at 1. */
  private countDown(seconds: number, toast?: TextKey): void {
    this.stopCounting?.();
    const stops = [this.screen.countDown(seconds, left => (this.state.fontSecond = Math.max(left, 1)))];
    if (toast)
      stops.push(this.screen.limit(seconds * 1000, () => this.end(this.hasMissedReports ? undefined : t(toast))));
    this.stopCounting = () => stops.forEach(stop => stop());
  }
}
