/** The last days of a device, cached on the phone as one list: the cloud is asked only for what is newer. */
import { reaction, runInAction } from 'mobx';

import type { Screen } from '../../../navigation/Screen';
import type { DeviceRecord } from '../../record';
import { numberOf } from '../readings/numberOf';
import {
  type ChartCacheEntry,
  parseEntries,
  getLocalData,
  midnightBefore,
  createColourPieces,
  queryStartTime,
  saveLocalData,
  dropOldEntries,
} from './chartCache';
import { ChartWindow, type ChartWindowOptions } from './ChartWindow';
import { getAllLogPages, type LogQuery, type LogRecord } from './cloudLog';
import { toChartSeries } from './samples';

export interface ChartCacheOptions extends ChartWindowOptions {
  /** The history begins at midnight so many days before the screen was opened. */
  days: number;
  /** Reads watched state: the series follows it. Without it the chart is in °C. */
  usesFahrenheit?: () => boolean;
  /** The samples keep the device's work state, which colours the line, and their labels keep the year. */
  colouredByState?: true;
  /** Told of a page that got no answer, while the screen is open. */
  onError?: (error: string) => void;
}

export class StorageChartHistory {
  readonly window: ChartWindow;
  /** Unix seconds. What is logged after the screen has opened belongs to its next opening. */
  readonly startTime: number;
  private readonly endTime: number;
  private entries?: readonly ChartCacheEntry[];

  constructor(
    private readonly screen: Pick<Screen, 'isOpen' | 'addCleanup'>,
    private readonly device: Pick<DeviceRecord, 'businessId' | 'macAddress'>,
    private readonly options: ChartCacheOptions,
  ) {
    const now = new Date();
    this.window = new ChartWindow(options);
    this.startTime = midnightBefore(now, options.days);
    this.endTime = Math.floor(now.getTime() / 1000);
  }

  /** One run. It goes on to its end and saves, also when the screen closes meanwhile. */
  async chaXunShuJu(): Promise<void> {
    const { screen, options, startTime } = this;
    const { state } = this.window;
    const { businessId } = this.device;
    state.loadLocalData = true;
    const cachedEntries = await getLocalData(businessId);
    runInAction(() => Object.assign(state, { loadLocalData: false, loadCloudData: true }));

    const newEntries: ChartCacheEntry[] = [];
    const isComplete = await this.readLog('WSD', queryStartTime(cachedEntries, startTime), records =>
      newEntries.push(...parseEntries(records, options.colouredByState === true)),
    );
    const entries = cachedEntries.concat(newEntries.reverse());
    // Pages come newest first: behind the part of a broken run the next one would never ask for the rest.
    if (isComplete) saveLocalData(businessId, dropOldEntries(entries, startTime));
    if (!screen.isOpen) return;

    if (!this.entries && options.usesFahrenheit)
      screen.addCleanup(reaction(options.usesFahrenheit, () => this.drawChart()));
    this.entries = entries;
    runInAction(() => {
      state.loadCloudData = false;
      this.drawChart();
    });
  }

  /** All pages of a topic up to the screen's opening, newest first. Tells whether none is missing. */
  async readLog(
    topic: LogQuery['topic'],
    from: number,
    onRecords: (records: LogRecord[]) => unknown,
  ): Promise<boolean> {
    const { macAddress: mac } = this.device;
    const date = new Date().toUTCString();
    const logEnd = await getAllLogPages(
      { store: 'wenshidu', topic, mac, from, to: this.endTime, line: 100, reverse: true, date },
      onRecords,
      () => true,
    );
    if (logEnd.kind === 'failed' && this.screen.isOpen) this.options.onError?.(logEnd.error);
    return logEnd.kind === 'end';
  }

  private drawChart() {
    const { entries = [], options, window } = this;
    const rows = entries.map(({ time, dataValue }) => ({ time, data_value: numberOf(dataValue) }));
    const series = toChartSeries(rows, options.usesFahrenheit?.() ?? false);
    runInAction(() => {
      window.setFullSeries(
        options.colouredByState
          ? { ...series, labels: rows.map(({ time }) => time), pieces: createColourPieces(entries) }
          : series,
      );
      window.setChartOption(window.riZhiDataInit);
    });
  }
}
