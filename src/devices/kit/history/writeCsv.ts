/** What a device measured, as a file for spreadsheets. */
import { files } from '../../../platform/storage/files';
import { pause } from '../../../platform/timers';
import { alert } from '../../../shell/alerts';
import { asOptionalNumber, asText } from '../../../shell/backEnd/records';
import { DateUtils } from '../../../shell/dates';
import { joinTexts, t } from '../../../shell/i18n';

const mimeType = 'text/csv';

const getNowDate = (): string => DateUtils.formatDate(new Date(), 'yyyyMMddhhmmss');

/** Whoever shares a device chooses its name: it must not lead out of the folder, hide the file there, nor grow too long. */
const sanitizeFileName = (nickName: string): string =>
  // oxlint-disable-next-line no-control-regex
  Array.from(nickName.replace(/^\.|[/\\:*?"<>|\0-\x1f]/g, '_'))
    .slice(0, 58)
    .join('');

/** So many lines are joined in one go; between two slices the app answers the finger. */
const linesPerSlice = 5000;

/**
 * What was logged may be anything. A part of it that a spreadsheet would run gets an apostrophe: also one with a sign as wide
 * as a Chinese character, behind what can't be seen, or behind a separator of another country. No text makes a row of its own.
 */
const escapeFormulas = (value: unknown): string =>
  asText(value)
    .replace(/[\r\n]+/g, ' ')
    .replace(/(^|[;\t])([\s"\p{C}]*[=+@\-＝＋＠－][^;\t]*)/gu, (match, separator: string, content: string) =>
      asOptionalNumber(content) === undefined ? `${separator}'${content}` : match,
    );

/** All but commas and quotation marks stands bare. */
function formatCell(value: unknown): string {
  const cell = escapeFormulas(value);
  return /[",]/.test(cell) ? `"${cell.replaceAll('"', '""')}"` : cell;
}

/** Writes the lines, each a fixed text or its cells, and gives the file's address. Fails when the file can't be written. */
export async function writeCsv(nickName: string, lines: readonly (string | readonly unknown[])[]): Promise<string> {
  const name = `${sanitizeFileName(nickName)}${getNowDate()}.csv`;
  let content = '\uFEFF';
  for (let start = 0; start < lines.length; start += linesPerSlice) {
    const sliceLines = lines.slice(start, start + linesPerSlice);
    content += sliceLines
      .map(line => `${typeof line === 'string' ? line : line.map(formatCell).join(',')}\r\n`)
      .join('');
    if (lines.length > linesPerSlice) await pause();
  }
  return files.save(name, content, mimeType);
}

export const fenXiangWenJian = (address: string): void =>
  files.share(address, { title: t('SC1000335'), type: mimeType });

/** The rows that a screen has collected: written and shared at once. The code begins the alert when that fails. */
export async function daoChuShuJu(
  nickName: string,
  header: string,
  rows: readonly (readonly unknown[])[],
  errorCode = '',
): Promise<void> {
  const address = await writeCsv(nickName, ['Company: Velmorax', header, ...rows]).catch(() => undefined);
  if (address === undefined) alert('', joinTexts(errorCode, t('SC1000345')));
  else fenXiangWenJian(address);
}
