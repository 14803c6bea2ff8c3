/** How a device gets new firmware: versions, commands, and what it reports until it is done. */
import { type Screen, watched } from '../../../navigation/Screen';
import { clamp } from '../../../shell/clamp';
import { DateUtils } from '../../../shell/dates';
import { t, type TextKey } from '../../../shell/i18n';
import type { Report } from '../../../shell/links/report';
import { escaped } from '../../../shell/backEnd/rest';
import type { DeviceRecord } from '../../record';
import type { DeviceLink } from '../line/DeviceLink';
import { numberOf } from '../readings/numberOf';
import { textOf } from '../readings/readings';

/** Versions are ordered as texts: "V1.10.0" comes before "V1.9.0". "--" stands for one that is not known. */
export const isUpToDate = (current: string, latest: string | undefined): boolean => !latest || current >= latest;

/** The same as settings pages have it: a latest version that is missing is never reached. */
export const hasReached = (current: string, latest: string | null | undefined): boolean =>
  typeof latest === 'string' && current >= latest;

/** "V1.0.9" as the 109 that the product's chip is told. */
const versionDigits = (version: string): string => version.replace('V', '').replace('.', '').replace('.', '');

/** New firmware for the Wi-Fi module; what stands in for "update" on some families is theirs to say. */
export const wifiUpgradeText = (mac: string, url: string, method: 'update' | 'upload' = 'update'): string =>
  `{"method":"${method}","MAC":"${mac}","codeurl":"${escaped(url)}"}`;

/** New firmware for the controller behind the Wi-Fi module; no text while anything of it is missing. */
export function productUpgradeText(
  mac: string | undefined,
  url: string | undefined | null,
  modelCode: number | string | undefined | null,
  latest: string | undefined | null,
): string | undefined {
  if (!mac || !url || url === '--' || !modelCode || typeof latest !== 'string') return undefined;
  // Both go out bare, the version with its leading zeros.
  const bare = [String(modelCode), versionDigits(latest)];
  if (!bare.every(digits => /^\d+$/.test(digits))) return undefined;
  return `{"method":"download","MAC":"${mac}","codeurl":"${escaped(url)}","param":[${bare.join(',')}]}`;
}

/** Asks for the device's status after a finished product upgrade; goes to "PowerRefresh". */
export const refreshText = (mac: string): string =>
  `{"method":"refresh", "MAC": "${mac}", "time":${DateUtils.getTimeStamp()}}`;

/** A report that does not say that all went well says that something failed. */
export const hasFailed = (report: Report): boolean => numberOf(report.err) !== 0;
export const failureText = (error: unknown): string => t('SC1000162') + (textOf(error) ?? '--');

/** How the upgrade of a Wi-Fi module went: 2 is success, all else the number of an error. */
export const wifiUpgradeResult = (code: unknown): string => (numberOf(code) === 2 ? t('SC1000161') : failureText(code));

/** Asks a device to renew its Wi-Fi module; `sending` runs when the command goes out. `again` as in `DeviceLink.command`. */
export function requestWifiUpgrade(
  screen: Screen,
  link: DeviceLink,
  { macAddress, guJianDownLoadUrl: url }: Pick<DeviceRecord, 'macAddress' | 'guJianDownLoadUrl'>,
  { method, sending, again }: { method?: 'update' | 'upload'; sending?: () => void; again?: () => void } = {},
): void {
  if (!url) return screen.toast(failureText(undefined));
  link.command(() => {
    sending?.();
    link.publish(`ServerProducerToClient${macAddress}`, wifiUpgradeText(macAddress, url, method));
  }, again);
}

/** The codes of a Wi-Fi module's "update" reports. */
export const wifiStages = { downloading: 2, finished: 3, downloadFailed: 4 };

/** Devices count their progress in tenths. */
export const percentOf = (report: Report): number => clamp(numberOf(report.percent) * 10 || 0, 0, 100);

/** What the codes of a product upgrade's "iap" reports mean. Two numberings are in use; each page knows one. */
interface Stages {
  texts: Partial<Record<number, TextKey>>;
  complete: number;
}
export const stages: Stages & { writing: number } = {
  texts: {
    0: '固件下载完成',
    1: '产品进入升级状态',
    2: '开始升级',
    3: '同步分包信息',
    4: '固件写入',
    5: '固件写入完成',
    10: '升级完成',
  },
  writing: 4,
  complete: 10,
};
const olderStages: Stages = {
  texts: {
    1: 'DIANYUAN下载固件',
    2: 'DIANYUAN产品进入升级状态',
    3: 'DIANYUAN开始升级',
    4: 'DIANYUAN同步分包信息',
    5: 'DIANYUAN发送固件',
    6: 'DIANYUAN固件发送完成',
  },
  complete: 7,
};

export const wifiUpgradeLimit = 180_000;
export const productUpgradeLimit = 300_000;

/**
 * One upgrade on a page of its own. The page calls `heard` for every report, then what the report means, in whatever
 * state the run is: an upgrade may have been started elsewhere, and a late report revives one that was given up.
 */
export class UpgradeRun {
  readonly state = watched({
    uiState: 'idle' as 'idle' | 'latest' | 'running' | 'done' | 'fail',
    /** Of the whole upgrade. */
    percent: 0,
    /** The last stage that a product's chip has told; -1 before the first. */
    stepCode: -1,
    /** Of the stage that writes the firmware. */
    writePct: 0,
    /** What the latest failure was called. */
    failTitle: '',
    /** The device's own number for it; empty when there is none. */
    failErr: '',
  });
  private waiting?: () => void;
  private leaving?: () => void;

  constructor(
    private readonly screen: Screen,
    /** How long the device may stay silent after the command. */
    private readonly limit?: number,
  ) {}

  /** The command has gone out. */
  start(): void {
    this.waiting?.();
    this.progress({ percent: 0, stepCode: -1, writePct: 0 });
    if (!this.limit) return;
    this.waiting = this.screen.later(this.limit, () => {
      if (this.state.uiState === 'running') this.fail(t('SC1000168'));
    });
  }

  /** The first report ends the time-out for good. */
  heard(): void {
    this.waiting?.();
  }

  progress(now: { percent?: number; stepCode?: number; writePct?: number }): void {
    Object.assign(this.state, now, { uiState: 'running' });
  }

  fail(failTitle: string, failErr = ''): void {
    Object.assign(this.state, { uiState: 'fail', failTitle, failErr });
  }

  done(): void {
    Object.assign(this.state, { uiState: 'done', percent: 100 });
  }

  /** The page goes by itself after a moment, unless the device has said since that more is to come. */
  leaveSoon(): void {
    this.leaving ??= this.screen.later(2000, () => {
      this.leaving = undefined;
      if (this.state.uiState === 'done') this.screen.place.close();
    });
  }

  /** Goes back now. The clock must not do it once more. */
  leave(): void {
    this.leaving?.();
    this.screen.place.close();
  }
}

/** An upgrade that a device's own page waits for, under a cover that nobody can lift. */
export class UpgradeWait {
  readonly state = watched({ isShengJiVisable: false, shengJiTiShi: '' });
  private waiting?: () => void;

  constructor(
    private readonly screen: Screen,
    /** How long the device may stay silent, after the command and after each report: then the cover goes. */
    private readonly limit = wifiUpgradeLimit,
  ) {}

  raise(shengJiTiShi: string = t('SC1000160')): void {
    Object.assign(this.state, { isShengJiVisable: true, shengJiTiShi });
    this.waitOn();
  }

  private waitOn(): void {
    this.waiting?.();
    this.waiting = this.screen.later(this.limit, () => {
      this.lower();
      this.screen.toast(t('SC1000168'));
    });
  }

  /** `requestWifiUpgrade` under this cover. */
  request(
    link: DeviceLink,
    device: Pick<DeviceRecord, 'macAddress' | 'guJianDownLoadUrl'>,
    method: 'update' | 'upload',
    again?: () => void,
  ): void {
    requestWifiUpgrade(this.screen, link, device, { method, again, sending: () => this.raise() });
  }

  lower(): void {
    this.waiting?.();
    this.state.isShengJiVisable = false;
  }

  /** The device says how its Wi-Fi module's upgrade went. */
  result(code: unknown): void {
    this.lower();
    this.screen.toast(wifiUpgradeResult(code));
  }

  /** Takes an "iap" report: one more line on the cover, or its end. Tells whether the upgrade is complete. */
  stage(report: Report, { texts, complete }: Stages = olderStages): boolean {
    const code = numberOf(report.code);
    const text = texts[code];
    const failed = hasFailed(report);
    if (failed) this.screen.toast(failureText(report.err));
    if (failed || code === complete) this.lower();
    else if (this.state.isShengJiVisable) {
      this.waitOn();
      if (text) this.state.shengJiTiShi += `\n${t(text)}`;
    }
    return !failed && code === complete;
  }
}
