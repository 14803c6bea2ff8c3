/** The steps that exports are made of; each screen takes them in its own order. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { neverResolves } from '../../../platform/timers';
import { alert } from '../../../shell/alerts';
import { t } from '../../../shell/i18n';
import { asText } from '../../../shell/backEnd/records';
import { aliCount, getCurUserLogSurplusCount } from '../../kit/credits/counts';
import { getAllLogPages, type LogRecord } from '../../kit/history/cloudLog';
import { fenXiangWenJian, writeCsv } from '../../kit/history/writeCsv';
import { type LogParams, type LogSource, alertRefusal, formatRecordTime } from './logPages';

/** Also over humidity. */
export const temperatureHeader = ['Company:velMorax,F=32+C*1.8', 'Date,Time,Temp(C)'];

/** A record as the cells of a line, its values as they came. */
export const csvRowOf =
  (...fields: string[]) =>
  (record: LogRecord): string[] => [
    formatRecordTime(record, 'M/d'),
    formatRecordTime(record, 'hh:mm:ss'),
    ...fields.map(name => asText(record[name])),
  ];

const toastDuration = 2000;

/** As with `Screen.ask`, the steps behind an `await` do not run once the screen has closed. */
export class LogExport {
  readonly state = observableState({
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
  async startPaidExport(): Promise<boolean> {
    this.show();
    await this.getCurUserLogSurplusCount();
    if (this.dangQianShengYuCiShu !== undefined) return true;
    this.hide();
    alert('', t('SC1000345'));
    return false;
  }

  hasCreditsFor(rowCount: number): boolean {
    const credits = this.dangQianShengYuCiShu ?? 0;
    return credits > 0 && credits >= rowCount;
  }

  /** The alert speaks of 100, whatever is missing. */
  alertTooFewCredits(onBuy: () => void): void {
    this.hide();
    alert(t('WENDURIZHI次数不足2'), t('WENDURIZHI次数提醒'), [
      { text: t('DIANYUAN取消') },
      { text: t('ALISLSINDEX立即购买'), onPress: onBuy },
    ]);
  }

  /**
   * The whole range, or what came before a refusal; or the error of a page without answer. Records are read page by page,
   * so that no long task is left for the end.
   */
  async loadRows<T>(
    source: LogSource,
    parseRecord: (record: LogRecord) => T,
    isStillWanted = () => true,
  ): Promise<T[] | { error: string }> {
    const rows: T[] = [];
    const shouldContinue = () => this.screen.isOpen && isStillWanted();
    const result = await getAllLogPages(
      { ...source, line: 100, reverse: true, date: new Date().toUTCString() },
      records => shouldContinue() && (this.state.exportSize = rows.push(...records.map(parseRecord))),
      shouldContinue,
    );
    if (!shouldContinue() || result.kind === 'stopped') return neverResolves();
    if (result.kind === 'refused') alertRefusal(result.answer);
    if (result.kind !== 'failed') return rows;
    this.hide();
    return result;
  }

  /**
   * Writes the file, says so, shares it and has its rows deducted. From the moment that it is written, closing the screen
   * sends the deduction at once.
   */
  async saveAndShare(headerLines: string[], rows: string[][]): Promise<'unwritten' | 'deducted' | 'notDeducted'> {
    const { screen } = this;
    const { nickName = '', macAddress = '' } = screen.params;
    const fileAddress = await writeCsv(nickName, [...headerLines, ...rows]).catch(() => undefined);
    this.hide();
    if (fileAddress === undefined) return screen.isOpen ? 'unwritten' : neverResolves();
    const isDeducted = await new Promise<boolean>(resolve => {
      const deduct = screen.addCleanup(() => resolve(aliCount(macAddress, rows.length)));
      if (!screen.isOpen) return;
      screen.toast(t('WENDURIZHI导出成功') + rows.length, toastDuration);
      screen.runAfter(toastDuration, () => {
        fenXiangWenJian(fileAddress);
        deduct();
      });
    });
    if (!screen.isOpen) return neverResolves();
    return isDeducted ? 'deducted' : 'notDeducted';
  }
}
