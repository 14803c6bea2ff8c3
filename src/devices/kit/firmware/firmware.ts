/** Firmware versions, upgrade commands, and the codes that a device reports during an upgrade. */
import { clamp } from '../../../shell/clamp';
import { joinTexts, t, type TextKey } from '../../../shell/i18n';
import type { Report } from '../../../shell/links/report';
import { escapeJson } from '../../../shell/backEnd/rest';
import { parseNumber } from '../readings/parseNumber';
import { parseShortText } from '../readings/readings';

/** Returns the numbers of a version such as "V1.2.10" or "1.2.10". `undefined` for any other text. */
const parseVersion = (version: string): number[] | undefined =>
  /^V?\d+(\.\d+)+$/.test(version) ? version.replace('V', '').split('.').map(Number) : undefined;

/**
 * Returns a negative number if the first version is older, a positive one if it is newer, and 0 if both are the same.
 * Texts that aren't versions, such as the "--" of an unknown version, are compared as texts.
 */
export function compareVersions(first: string, second: string): number {
  const [firstNumbers, secondNumbers] = [parseVersion(first), parseVersion(second)];
  if (!firstNumbers || !secondNumbers) return Number(first > second) - Number(first < second);
  const length = Math.max(firstNumbers.length, secondNumbers.length);
  for (let n = 0; n < length; n++) {
    const difference = (firstNumbers[n] ?? 0) - (secondNumbers[n] ?? 0);
    if (difference) return difference;
  }
  return 0;
}

/** Whether `version` is `firstVersion` or a newer version. For functions that a device has since `firstVersion`. */
export const isAtLeastVersion = (version: string, firstVersion: string): boolean =>
  compareVersions(version, firstVersion) >= 0;

/**
 * Whether an upgrade makes a Wi-Fi module forget its network. Only V1.0.9 does. The device must then be paired again.
 */
export const losesNetworkInUpgrade = (version: string): boolean => compareVersions(version, 'V1.0.9') === 0;

/** Whether there is no newer version than `current`, which is "--" if it isn't known. */
export const isUpToDate = (current: string, latest: string | undefined): boolean =>
  !latest || isAtLeastVersion(current, latest);

/**
 * Formats the code that a product reports for its firmware version: 109 becomes "1.0.9". An exception is 1, for
 * "0.1.1".
 */
export function formatVersionCode(value: unknown): string | undefined {
  const code = parseNumber(value);
  if (Number.isNaN(code)) return undefined;
  return code === 1 ? '0.1.1' : String(code).slice(0, 3).split('').join('.');
}

/** Turns "V1.0.9" into "109", the form that products expect. */
const toVersionDigits = (version: string): string => version.replace('V', '').replace('.', '').replace('.', '');

/** The command that upgrades a Wi-Fi module. Some families need `wifiUploadCommand` instead. */
export const wifiUpgradeCommand = (mac: string, url: string): string =>
  `{"method":"update","MAC":"${mac}","codeurl":"${escapeJson(url)}"}`;
/** The command that upgrades a Wi-Fi module, for the families that don't know `wifiUpgradeCommand`. */
export const wifiUploadCommand = (mac: string, url: string): string =>
  `{"method":"upload","MAC":"${mac}","codeurl":"${escapeJson(url)}"}`;

/** The command that upgrades the product behind a Wi-Fi module. `undefined` if a value is missing. */
export function productUpgradeCommand(
  mac: string | undefined,
  url: string | undefined,
  modelCode: unknown,
  latest: string | undefined,
): string | undefined {
  if (!mac || !url || url === '--' || !modelCode || typeof latest !== 'string') return undefined;
  // Both numbers are sent without quotes. The version keeps its leading zeros.
  const numbers = [parseShortText(modelCode) ?? '', toVersionDigits(latest)];
  if (!numbers.every(digits => /^\d+$/.test(digits))) return undefined;
  return `{"method":"download","MAC":"${mac}","codeurl":"${escapeJson(url)}","param":[${numbers.join(',')}]}`;
}

/** Whether an upgrade report means a failure: `err` is not 0, or is missing. */
export const isFailureReport = (report: Report): boolean => parseNumber(report.err) !== 0;
export const upgradeFailureText = (error: unknown): string => joinTexts(t('SC1000162'), parseShortText(error) ?? '--');

/** What most Wi-Fi modules report after a successful upgrade. Every other result is an error code. */
export const upgradeSuccessCode = 2;
/** The result of a Wi-Fi module's upgrade as text. */
export const wifiUpgradeResultText = (code: unknown): string =>
  parseNumber(code) === upgradeSuccessCode ? t('SC1000161') : upgradeFailureText(code);

/** The codes in the "update" reports that a Wi-Fi module sends during an upgrade. */
export const wifiUpgradeCodes = { downloading: 2, finished: 3, downloadFailed: 4 };

/** Returns the progress of an upgrade in percent. Devices report a number from 0 to 10. */
export const progressPercent = (report: Report): number => clamp(parseNumber(report.percent) * 10 || 0, 0, 100);

/**
 * The codes in the "iap" reports that a product sends during an upgrade. There are two sets of codes. Each screen uses
 * one.
 */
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
