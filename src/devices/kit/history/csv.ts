/** What a device measured, as a file for spreadsheets. */
import { files } from '../../../platform/storage/files';
import { pause } from '../../../platform/waiting';
import { alert } from '../../../shell/alerts';
import { maybeNumber, text } from '../../../shell/backEnd/records';
import { DateUtils } from '../../../shell/dates';
import { joined, t } from '../../../shell/i18n';

const type = 'text/csv';

const getNowDate = (): string => DateUtils.formatDate(new Date(), 'yyyyMMddhhmmss');

/** Whoever shares a device chooses its name: it must not lead out of the folder, hide the file there, nor grow too long. */
const plainName = (nickName: string): string =>
  // oxlint-disable-next-line no-control-regex
  Array.from(nickName.replace(/^\.|[/\\:*?"<>|\0-\x1f]/g, '_'))
    .slice(0, 58)
    .join('');

/** So many lines are joined in one go; between two slices the app answers the finger. */
const slice = 5000;

/**
 * What was logged may be anything. A part of it that a spreadsheet would run gets an apostrophe: also one with a sign as wide
 * as a Chinese character, behind what can't be seen, or behind a separator of another country. No text makes a row of its own.
 */
const harmless = (value: unknown): string =>
  text(value)
    .replace(/[\r\n]+/g, ' ')
    .replace(/(^|[;\t])([\s"\p{C}]*[=+@\-＝＋＠－][^;\t]*)/gu, (whole, before: string, part: string) =>
      maybeNumber(part) === undefined ? `${before}'${part}` : whole,
    );

/** All but commas and quotation marks stands bare. */
function cellOf(value: unknown): string {
  const cell = harmless(value);
  return /[",]/.test(cell) ? `"${cell.replaceAll('"', '""')}"` : cell;
}

/** Writes the lines, each a fixed text or its cells, and gives the file's address. Fails when the file can't be written. */
export async function writeCsv(nickName: string, lines: readonly (string | readonly unknown[])[]): Promise<string> {
  const name = `${plainName(nickName)}${getNowDate()}.csv`;
  let whole = '\uFEFF';
  for (let from = 0; from < lines.length; from += slice) {
    const some = lines.slice(from, from + slice);
    whole += some.map(line => `${typeof line === 'string' ? line : line.map(cellOf).join(',')}\r\n`).join('');
    if (lines.length > slice) await pause();
  }
  return files.save(name, whole, type);
}

export const fenXiangWenJian = (address: string): void => files.share(address, { title: t('SC1000335'), type });

/** The rows that a screen has collected: written and shared at once. The code begins the alert when that fails. */
export async function daoChuShuJu(
  nickName: string,
  header: string,
  rows: readonly (readonly unknown[])[],
  code = '',
): Promise<void> {
  const address = await writeCsv(nickName, ['Company: Velmorax', header, ...rows]).catch(() => undefined);
  if (address === undefined) alert('', joined(code, t('SC1000345')));
  else fenXiangWenJian(address);
}
