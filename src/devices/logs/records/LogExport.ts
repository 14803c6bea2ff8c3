/** The steps that exports are made of; each screen takes them in its own order. */
import { type Screen, watched } from '../../../navigation/Screen';
import { never } from '../../../platform/waiting';
import { alert } from '../../../shell/alerts';
import { t } from '../../../shell/i18n';
import { text } from '../../../shell/backEnd/records';
import { aliCount, getCurUserLogSurplusCount } from '../../kit/credits/counts';
import { getAllLogPages, type LogRecord } from '../../kit/history/cloudLog';
import { fenXiangWenJian, writeCsv } from '../../kit/history/csv';
import { type LogParams, type LogSource, tellRefusal, timeOf } from './logPages';

/** Also over humidity. */
export const temperatureHead = ['Company:velMorax,F=32+C*1.8', 'Date,Time,Temp(C)'];

/** A record as the cells of a line, its values as they came. */
export const lineOf =
  (...fields: string[]) =>
  (record: LogRecord): string[] => [
    timeOf(record, 'M/d'),
    timeOf(record, 'hh:mm:ss'),
    ...fields.map(name => text(record[name])),
  ];

const toastTime = 2000;

/** As with `Screen.ask`, the steps behind an `await` do not run once the screen has closed. */
export class LogExport {
  readonly state = watched({
    waitModalShow: false,
    /** Rows gathered so far; the last run's until the first page of the next. */
    exportSize: 0,
  });
  /** The account's log credits, as last answered; nothing before that. */
  private dangQianShengYuCiShu: number | undefined;

  constructor(private readonly screen: Screen<LogParams>) {}

  show(): void {
    this.state.waitModalShow = true;
  }

  /** Stops nothing. */
  hide(): void {
    this.state.waitModalShow = false;
  }

  async getCurUserLogSurplusCount(): Promise<void> {
    this.dangQianShengYuCiShu = (await getCurUserLogSurplusCount(this.screen)) ?? this.dangQianShengYuCiShu;
  }

  /** What an export that takes credits begins with. Where nobody tells how many there are it gives up, and says so. */
  async begin(): Promise<boolean> {
    this.show();
    await this.getCurUserLogSurplusCount();
    if (this.dangQianShengYuCiShu !== undefined) return true;
    this.hide();
    alert('', t('SC1000345'));
    return false;
  }

  covers(rows: number): boolean {
    const credits = this.dangQianShengYuCiShu ?? 0;
    return credits > 0 && credits >= rows;
  }

  /** The alert speaks of 100, whatever is missing. */
  refuse(buy: () => void): void {
    this.hide();
    alert(t('WENDURIZHI次数不足2'), t('WENDURIZHI次数提醒'), [
      { text: t('DIANYUAN取消') },
      { text: t('ALISLSINDEX立即购买'), onPress: buy },
    ]);
  }

  /**
   * The whole range, or what came before a refusal; or the error of a page without answer. Records are read page by page,
   * so that no long task is left for the end.
   */
  async gather<T>(
    source: LogSource,
    read: (record: LogRecord) => T,
    wanted = () => true,
  ): Promise<T[] | { error: string }> {
    const rows: T[] = [];
    const goOn = () => this.screen.isOpen && wanted();
    const end = await getAllLogPages(
      { ...source, line: 100, reverse: true, date: new Date().toUTCString() },
      records => goOn() && (this.state.exportSize = rows.push(...records.map(read))),
      goOn,
    );
    if (!goOn() || end.kind === 'stopped') return never();
    if (end.kind === 'refused') tellRefusal(end.answer);
    if (end.kind !== 'failed') return rows;
    this.hide();
    return end;
  }

  /**
   * Writes the file, says so, shares it and has its rows deducted. From the moment that it is written, closing the screen
   * sends the deduction at once.
   */
  async deliver(head: string[], rows: string[][]): Promise<'unwritten' | 'deducted' | 'notDeducted'> {
    const { screen } = this;
    const { nickName = '', macAddress = '' } = screen.params;
    const address = await writeCsv(nickName, [...head, ...rows]).catch(() => undefined);
    this.hide();
    if (address === undefined) return screen.isOpen ? 'unwritten' : never();
    const deducted = await new Promise<boolean>(resolve => {
      const deduct = screen.own(() => resolve(aliCount(macAddress, rows.length)));
      if (!screen.isOpen) return;
      screen.toast(t('WENDURIZHI导出成功') + rows.length, toastTime);
      screen.later(toastTime, () => {
        fenXiangWenJian(address);
        deduct();
      });
    });
    if (!screen.isOpen) return never();
    return deducted ? 'deducted' : 'notDeducted';
  }
}
