/** The steps of an export. Each log screen runs them in its own order. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { waitForever } from '../../../platform/timers';
import { alert } from '../../../shell/alerts';
import { t } from '../../../shell/i18n';
import { asText } from '../../../shell/backEnd/records';
import { aliCount, getCurUserLogSurplusCount } from '../../kit/credits/creditCounts';
import { getAllLogPages, type LogRecord } from '../../kit/history/cloudLog';
import { fenXiangWenJian, writeCsv } from '../../kit/history/writeCsv';
import { type LogParams, type LogFilter, alertRefusal, formatRecordTime } from './createLogList';

export const temperatureHeader = ['Company:velMorax,F=32+C*1.8', 'Date,Time,Temp(C)'];
export const humidityHeader = ['Company:velMorax', 'Date,Time,Humidity(%)'];
export const levelHeader = ['Company:velMorax', 'Date,Time,Level(%)'];

/** Creates a function that converts a log record to a row: the date, the time, and the given fields unchanged. */
export const createCsvRowParser =
  (...fields: string[]) =>
  (record: LogRecord): string[] => [
    formatRecordTime(record, 'M/d'),
    formatRecordTime(record, 'hh:mm:ss'),
    ...fields.map(name => asText(record[name])),
  ];

/** How long the toast about the export is visible before the file is shared, in ms. */
const toastDuration = 2000;

/**
 * An export of a log, with its progress and the credits for it. If the screen closes during a step, the promise of this
 * step never settles, so the code after an `await` doesn't run.
 */
export class LogExport {
  readonly state = observableState({
    /** Whether the waiting dialog and the line with the number of rows are visible. */
    waitModalShow: false,
    /** The number of rows loaded so far. A new export keeps the old number until its first page has arrived. */
    exportSize: 0,
  });
  /** The log credits that the account has left. `undefined` until they were loaded. */
  private dangQianShengYuCiShu: number | undefined;

  constructor(private readonly screen: Screen<LogParams>) {}

  showProgress(): void {
    this.state.waitModalShow = true;
  }

  /** Only hides the progress. The export continues. */
  hideProgress(): void {
    this.state.waitModalShow = false;
  }

  /** Loads the remaining credits. If that fails, keeps the last known number. */
  async getCurUserLogSurplusCount(): Promise<void> {
    this.dangQianShengYuCiShu = (await getCurUserLogSurplusCount(this.screen)) ?? this.dangQianShengYuCiShu;
  }

  /** Starts an export that needs credits: loads their number. If that fails, shows an alert and returns `false`. */
  async startPaidExport(): Promise<boolean> {
    this.showProgress();
    await this.getCurUserLogSurplusCount();
    if (this.dangQianShengYuCiShu !== undefined) return true;
    this.hideProgress();
    alert('', t('SC1000345'));
    return false;
  }

  hasCreditsFor(rowCount: number): boolean {
    const credits = this.dangQianShengYuCiShu ?? 0;
    return credits > 0 && credits >= rowCount;
  }

  alertTooFewCredits(onBuy: () => void): void {
    this.hideProgress();
    const hasFewerThan100 = (this.dangQianShengYuCiShu ?? 0) < 100;
    alert(t('WENDURIZHI次数不足2'), hasFewerThan100 ? t('WENDURIZHI次数提醒') : '', [
      { text: t('DIANYUAN取消') },
      { text: t('ALISLSINDEX立即购买'), onPress: onBuy },
    ]);
  }

  /**
   * Loads all records of a time range. If the log service returns an error for a page, shows it and returns the rows of
   * the pages before. If there is no response, shows an alert and returns `undefined`. If `isStillWanted` returns
   * false, the promise never settles.
   */
  async loadRows<T>(
    filter: LogFilter,
    parseRecord: (record: LogRecord) => T,
    isStillWanted = () => true,
  ): Promise<T[] | undefined> {
    const rows: T[] = [];
    const shouldContinue = () => this.screen.isOpen && isStillWanted();
    // Parse each page when it arrives. Parsing all records at the end would block the app.
    const addRows = (records: LogRecord[]) => {
      if (!shouldContinue()) return;
      rows.push(...records.map(parseRecord));
      this.state.exportSize = rows.length;
    };
    const query = { ...filter, line: 100, reverse: true, date: new Date().toUTCString() };
    const releaseDisplay = this.screen.keepDisplayOn();
    const result = await getAllLogPages(query, addRows, shouldContinue).finally(releaseDisplay);
    if (!shouldContinue() || result.kind === 'stopped') return waitForever();
    if (result.kind === 'failed') {
      this.hideProgress();
      alert('', result.error);
      return undefined;
    }
    if (result.kind === 'refused') alertRefusal(result.answer);
    return rows;
  }

  /**
   * Writes the rows to a file, shares the file and deducts the credits. Returns whether the credits were deducted. If
   * the file can't be written, shows an alert.
   */
  async saveAndShare(headerLines: string[], rows: string[][]): Promise<boolean> {
    const { screen } = this;
    const { nickName = '', macAddress = '' } = screen.params;
    const fileAddress = await writeCsv(nickName, [...headerLines, ...rows]).catch(() => undefined);
    this.hideProgress();
    if (fileAddress === undefined) {
      if (!screen.isOpen) return waitForever();
      alert('', t('SC1000345'));
      return false;
    }
    const isDeducted = await this.shareAndDeductCredits(fileAddress, macAddress, rows.length);
    return screen.isOpen ? isDeducted : waitForever();
  }

  /**
   * Shows a toast. Two seconds later, opens the share sheet and deducts the credits. If the screen closes before, the
   * credits are deducted at once, because the file exists. Resolves to whether they were deducted.
   */
  private shareAndDeductCredits(fileAddress: string, macAddress: string, rowCount: number): Promise<boolean> {
    const { screen } = this;
    return new Promise(resolve => {
      // Runs when `deductCredits` is called below, or when the screen closes. If it is already closed, runs now.
      const deductCredits = screen.addCleanup(() => resolve(aliCount(macAddress, rowCount)));
      if (!screen.isOpen) return;
      screen.toast(t('WENDURIZHI导出成功') + rowCount, toastDuration);
      screen.runAfter(toastDuration, () => {
        fenXiangWenJian(fileAddress);
        deductCredits();
      });
    });
  }
}
