/** Exports measurements as a CSV file, and shares the file. */
import { files } from '../../../platform/storage/files';
import { letAppRespond } from '../../../platform/timers';
import { alert } from '../../../shell/alerts';
import { asOptionalNumber, asText } from '../../../shell/backEnd/records';
import { DateUtils } from '../../../shell/dates';
import { joinTexts, t } from '../../../shell/i18n';

const mimeType = 'text/csv';

const getNowDate = (): string => DateUtils.formatDate(new Date(), 'yyyyMMddhhmmss');

/**
 * Removes what isn't allowed in a file name. The device's name may come from another user who shares the device, so it
 * must not contain a path, hide the file or be too long. Android can't create a file with "[" or "]" in its name.
 */
const sanitizeFileName = (nickName: string): string =>
  // oxlint-disable-next-line no-control-regex
  Array.from(nickName.replace(/^\.|[/\\:*?"<>|[\]\0-\x1f]/g, '_'))
    .slice(0, 58)
    .join('');

/** How many lines are joined before a pause. The pauses keep the app responsive during a long export. */
const linesPerSlice = 1000;

/**
 * Matches the parts of a cell that a spreadsheet would run as a formula. Keep this a constant: the engine on phones
 * would create the pattern again for each cell, which is slow because of its long list of invisible characters.
 */
const formulaPattern = /(^|[;\t])([\s"\p{C}]*[=+@\-＝＋＠－][^;\t]*)/gu;

/**
 * Puts an apostrophe before text that a spreadsheet would run as a formula, because logged values may contain anything.
 * This includes formulas with full-width signs, after invisible characters, or after the separators ";" and tab, which
 * some countries use. Line breaks become spaces, so that a value can't start a new row.
 */
const escapeFormulas = (value: unknown): string =>
  asText(value)
    .replace(/[\r\n]+/g, ' ')
    .replace(formulaPattern, (match, separator: string, content: string) =>
      asOptionalNumber(content) === undefined ? `${separator}'${content}` : match,
    );

/** Adds quotation marks only where the cell contains a comma or a quotation mark. */
function formatCell(value: unknown): string {
  const cell = escapeFormulas(value);
  return /[",]/.test(cell) ? `"${cell.replaceAll('"', '""')}"` : cell;
}

const formatLine = (line: string | readonly unknown[]): string =>
  typeof line === 'string' ? line : line.map(formatCell).join(',');

/**
 * Writes the lines, each a text or a list of cells. Resolves to the file's address, and rejects if it can't be written.
 */
export async function writeCsv(nickName: string, lines: readonly (string | readonly unknown[])[]): Promise<string> {
  const name = `${sanitizeFileName(nickName)}${getNowDate()}.csv`;
  let content = '\uFEFF';
  for (let start = 0; start < lines.length; start += linesPerSlice) {
    const sliceLines = lines.slice(start, start + linesPerSlice);
    content += sliceLines.map(line => `${formatLine(line)}\r\n`).join('');
    if (lines.length > linesPerSlice) await letAppRespond();
  }
  return files.save(name, content, mimeType);
}

/** Opens the share sheet for a file. */
export const fenXiangWenJian = (address: string): void =>
  files.share(address, { title: t('SC1000335'), type: mimeType });

/**
 * Exports data: writes the rows to a file, and opens the share sheet. If the file can't be written, an alert says so.
 * Its text starts with `errorCode`.
 */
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
