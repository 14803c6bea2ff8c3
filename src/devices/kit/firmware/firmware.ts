/** How a device gets new firmware: versions, commands, and what it reports until it is done. */
import { clamp } from '../../../shell/clamp';
import { joinTexts, t, type TextKey } from '../../../shell/i18n';
import type { Report } from '../../../shell/links/report';
import { escapeJson } from '../../../shell/backEnd/rest';
import { numberOf } from '../readings/numberOf';
import { textOf } from '../readings/readings';

/** Versions are ordered as texts: "V1.10.0" comes before "V1.9.0". "--" stands for one that is not known. */
export const isUpToDate = (current: string, latest: string | undefined): boolean => !latest || current >= latest;

/** The product's firmware, of which a status has the code: 109 is "1.0.9". */
export function versionFromCode(value: unknown): string | undefined {
  const code = numberOf(value);
  if (Number.isNaN(code)) return undefined;
  return code === 1 ? '0.1.1' : String(code).slice(0, 3).split('').join('.');
}

/** "V1.0.9" as the 109 that the product's chip is told. */
const toVersionDigits = (version: string): string => version.replace('V', '').replace('.', '').replace('.', '');

/** New firmware for the Wi-Fi module. Some families have another word for it. */
export const wifiUpgradeCommand = (mac: string, url: string): string =>
  `{"method":"update","MAC":"${mac}","codeurl":"${escapeJson(url)}"}`;
export const wifiUploadCommand = (mac: string, url: string): string =>
  `{"method":"upload","MAC":"${mac}","codeurl":"${escapeJson(url)}"}`;

/** New firmware for the controller behind the Wi-Fi module; no text while anything of it is missing. */
export function productUpgradeCommand(
  mac: string | undefined,
  url: string | undefined,
  modelCode: number | string | undefined,
  latest: string | undefined,
): string | undefined {
  if (!mac || !url || url === '--' || !modelCode || typeof latest !== 'string') return undefined;
  // Both go out bare, the version with its leading zeros.
  const numbers = [String(modelCode), toVersionDigits(latest)];
  if (!numbers.every(digits => /^\d+$/.test(digits))) return undefined;
  return `{"method":"download","MAC":"${mac}","codeurl":"${escapeJson(url)}","param":[${numbers.join(',')}]}`;
}

/** A report that does not say that all went well says that something failed. */
export const hasFailed = (report: Report): boolean => numberOf(report.err) !== 0;
export const failureText = (error: unknown): string => joinTexts(t('SC1000162'), textOf(error) ?? '--');

/** How the upgrade of a Wi-Fi module went: 2 is success, all else the number of an error. */
export const wifiUpgradeResult = (code: unknown): string => (numberOf(code) === 2 ? t('SC1000161') : failureText(code));

/** The codes of a Wi-Fi module's "update" reports. */
export const wifiUpgradeCodes = { downloading: 2, finished: 3, downloadFailed: 4 };

/** Devices count their progress in tenths. */
export const progressPercent = (report: Report): number => clamp(numberOf(report.percent) * 10 || 0, 0, 100);

/** What the codes of a product upgrade's "iap" reports mean. Two numberings are in use; each page knows one. */
interface UpgradeStages {
  texts: Partial<Record<number, TextKey>>;
  complete: number;
}
export const upgradeStages: UpgradeStages & { writing: number } = {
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
export const olderUpgradeStages: UpgradeStages = {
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
