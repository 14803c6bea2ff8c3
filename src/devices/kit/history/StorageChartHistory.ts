/**
 * A chart of the last days of a device. The samples are cached on the phone, and only newer ones are loaded from the
 * cloud.
 */
import { reaction, runInAction } from 'mobx';

import type { Screen } from '../../../navigation/Screen';
import { coalesceCalls } from '../../../platform/timers';
import type { DeviceRecord } from '../../record';
import { parseNumber } from '../readings/parseNumber';
import {
  type ChartCacheEntry,
  parseCacheEntries,
  getLocalData,
  midnightDaysBefore,
  createColourPieces,
  mergeEntries,
  saveLocalData,
  dropOldEntries,
} from './chartCache';
import { ChartWindow, type ChartWindowOptions } from './ChartWindow';
import { getAllLogPages, type LogQuery, type LogRecord } from './cloudLog';
import { loadAgainOnReturn, type ReturnWatcher } from './loadAgainOnReturn';
import { toChartSeries } from './samples';

export interface StorageChartHistoryOptions extends ChartWindowOptions {
  /** The chart starts at midnight, this many days before the screen was opened. */
  days: number;
  /**
   * Must read MobX state, so that the chart is converted when the unit changes. Without this function, the chart is in
   * °C.
   */
  usesFahrenheit?: () => boolean;
  /** Colors the line by the device's work state, and shows the year in the labels. */
  colouredByState?: true;
  /** Runs when a page of the log can't be loaded, unless the screen has closed. */
  onError?: (error: string) => void;
  /** Runs when the chart has been loaded and drawn, also if some samples couldn't be loaded. */
  onLoaded?: () => void;
}

export class StorageChartHistory {
  readonly window: ChartWindow;
  /** Where the chart starts, in Unix seconds. */
  readonly startTime: number;
  private entries?: readonly ChartCacheEntry[];
  /** All samples up to this time are loaded. In Unix milliseconds, 0 until loading has succeeded. */
  private loadedUntil = 0;

  constructor(
    private readonly screen: Pick<Screen, 'isOpen' | 'addCleanup'> & ReturnWatcher,
    private readonly device: Pick<DeviceRecord, 'businessId' | 'macAddress'>,
    private readonly options: StorageChartHistoryOptions,
  ) {
    this.window = new ChartWindow(options);
    this.startTime = midnightDaysBefore(new Date(), options.days);
    const getLoadedUntil = () => this.loadedUntil;
    loadAgainOnReturn(screen, getLoadedUntil, () => void this.chaXunShuJu());
  }

  /**
   * Loads the samples ("query data"), draws them and updates the cache. If the screen closes meanwhile, the cache is
   * still updated. If you call this while samples are being loaded, they are loaded once more afterwards.
   */
  readonly chaXunShuJu = coalesceCalls(() => this.loadSamples());

  private async loadSamples(): Promise<void> {
    const { screen, options, startTime } = this;
    const { state } = this.window;
    const { businessId } = this.device;
    const now = Date.now();
    // A loading text replaces the slider. Don't show this text if the chart already has samples.
    const isEmpty = !this.entries?.length;
    state.loadLocalData = isEmpty;
    const cache = await getLocalData(businessId);
    runInAction(() => Object.assign(state, { loadLocalData: false, loadCloudData: isEmpty }));

    const newEntries: ChartCacheEntry[] = [];
    const queryStart = cache.loadedUntil === undefined ? startTime : cache.loadedUntil + 1;
    const isComplete = await this.readLogPages('WSD', queryStart, records =>
      newEntries.push(...parseCacheEntries(records, options.colouredByState === true)),
    );
    const entries = mergeEntries(cache.entries, newEntries.reverse());
    // Don't cache an incomplete result. The newest samples are loaded first, and the next call only loads samples that
    // are newer than those in the cache, so the missing ones would never be loaded.
    if (isComplete) {
      saveLocalData(businessId, dropOldEntries(entries, startTime));
      this.loadedUntil = now;
    }
    if (!screen.isOpen) return;

    const isFirstLoad = !this.entries;
    if (isFirstLoad && options.usesFahrenheit)
      screen.addCleanup(reaction(options.usesFahrenheit, () => this.drawChart()));
    this.entries = entries;
    runInAction(() => {
      state.loadCloudData = false;
      this.drawChart();
    });
    options.onLoaded?.();
  }

  /** Loads all pages of a topic, newest first. Resolves to `false` if a page is missing. */
  async readLogPages(
    topic: LogQuery['topic'],
    from: number,
    onRecords: (records: LogRecord[]) => unknown,
  ): Promise<boolean> {
    const { macAddress: mac } = this.device;
    const now = new Date();
    const to = Math.floor(now.getTime() / 1000);
    const logEnd = await getAllLogPages(
      { store: 'wenshidu', topic, mac, from, to, line: 100, reverse: true, date: now.toUTCString() },
      onRecords,
      () => true,
    );
    if (logEnd.kind === 'failed' && this.screen.isOpen) this.options.onError?.(logEnd.error);
    return logEnd.kind === 'end';
  }

  /** Shows the loaded samples, converted to the device's unit. */
  private drawChart() {
    const { entries = [], options, window } = this;
    const rows = entries.map(({ time, timeStemp, dataValue }) => ({
      time,
      time_stemp: timeStemp,
      data_value: parseNumber(dataValue),
    }));
    let series = toChartSeries(rows, options.usesFahrenheit?.() ?? false);
    if (options.colouredByState)
      series = { ...series, labels: rows.map(({ time }) => time), pieces: createColourPieces(entries) };
    runInAction(() => {
      window.setFullSeries(series);
      window.redraw();
    });
  }
}
