/**
 * A chart of the last 72 hours of a device. It draws the samples in the phone's database first, then loads newer ones
 * from the cloud and stores them.
 */
import { reaction, runInAction } from 'mobx';

import type { Screen } from '../../../navigation/Screen';
import { type SampleRow, TemperatureLogDb } from '../../../shell/temperatureLog';
import type { DeviceRecord } from '../../record';
import { ChartWindow } from './ChartWindow';
import { getAllLogPages, type LogQuery } from './cloudLog';
import { loadAgainOnReturn, type ReturnWatcher } from './loadAgainOnReturn';
import { doSample, formatLogTime, parseSamples, toChartSeries } from './samples';

/** 72 hours. */
const windowSeconds = 259_200;

export interface HistoryDependencies {
  readLogPages: typeof getAllLogPages;
  store: Pick<typeof TemperatureLogDb, 'queryTemperatureByRange' | 'batchInsertTemperature'>;
  /** Returns the current time, in Unix milliseconds. */
  now: () => number;
}

type HistoryScreen = Pick<Screen, 'isOpen' | 'addCleanup'> & ReturnWatcher & { navigation: { isFocused(): boolean } };

interface LoadingOptions {
  /** Set to store and draw the last samples too if the user opens another screen while samples are being loaded. */
  keepsLastPage?: boolean;
  /**
   * Runs when loading has ended, unless the screen was closed or another call of `chaXunShuJu` has replaced this one.
   */
  onLoaded?: () => void;
}

export class SqliteChartHistory {
  readonly window = new ChartWindow();
  /** All samples of the chart, thinned by `doSample`. */
  thinnedRows: readonly SampleRow[] = [];
  private runCount = 0;
  /** All samples up to this time are loaded. In Unix milliseconds, 0 until loading has succeeded. */
  private loadedUntil = 0;
  /** Calls `chaXunShuJu` like the last time. `undefined` until the first call. */
  private loadAgain?: () => void;

  /** `usesFahrenheit` must read MobX state, so that the chart is converted when the unit changes. */
  constructor(
    private readonly screen: HistoryScreen,
    private readonly device: Pick<DeviceRecord, 'businessId' | 'macAddress'>,
    private readonly usesFahrenheit: () => boolean,
    private readonly dependencies: HistoryDependencies = {
      readLogPages: getAllLogPages,
      store: TemperatureLogDb,
      now: () => Date.now(),
    },
  ) {
    const getLoadedUntil = () => this.loadedUntil;
    loadAgainOnReturn(screen, getLoadedUntil, () => this.loadAgain?.());
  }

  /**
   * Loads and draws the samples ("query data"), first from the phone, then page by page from the cloud. If the phone's
   * database fails, the chart only shows the samples from the cloud.
   *
   * Loading stops when the user opens another screen, and starts again when the user returns.
   */
  async chaXunShuJu(topic: 'WSD' | 'SD' = 'WSD', options: LoadingOptions = {}): Promise<void> {
    const { screen, window, dependencies } = this;
    this.runCount++;
    const runNumber = this.runCount;
    // Each call ends the previous one.
    const isCurrent = () => runNumber === this.runCount && screen.isOpen;
    this.loadAgain = () => void this.chaXunShuJu(topic, options);
    const isFirstRun = runNumber === 1;
    if (isFirstRun) {
      screen.addCleanup(reaction(this.usesFahrenheit, () => this.setAndDrawRows(this.thinnedRows)));
      // A loading text replaces the slider, so show this text only the first time.
      window.state.loadLocalData = true;
    }

    const date = new Date(dependencies.now()).toUTCString();
    const now = Math.floor(dependencies.now() / 1000);
    const windowStart = now - windowSeconds;
    const { businessId, macAddress: mac } = this.device;
    const rowsFromDatabase = await dependencies.store.queryTemperatureByRange(businessId, topic, windowStart, now);
    // Format the times again, because the phone may have been in another time zone when it stored them.
    const storedRows = rowsFromDatabase.map(row => ({ ...row, time: formatLogTime(row.time_stemp) }));
    if (!isCurrent()) return;
    runInAction(() => {
      this.setAndDrawRows(storedRows);
      window.state.loadLocalData = false;
    });

    const newestStoredTime = storedRows.at(-1)?.time_stemp;
    const from = newestStoredTime ?? windowStart;
    // Load the oldest page first. If loading breaks off, the stored samples have no gap, and the next call continues
    // from them.
    const query = { store: 'wenshidu', topic, mac, from, to: now, line: 100, reverse: false, date } as const;
    await this.loadFromCloud(query, isCurrent, options);
  }

  /** Loads, stores and draws new samples, as long as `isCurrent` returns `true`. */
  private async loadFromCloud(
    query: LogQuery & { topic: 'WSD' | 'SD' },
    isCurrent: () => boolean,
    { keepsLastPage, onLoaded }: LoadingOptions,
  ): Promise<void> {
    const { screen, window, dependencies } = this;
    let unsavedRows: SampleRow[] = [];
    let canStore = true;
    // Stores the samples of the last pages in the phone's database, and shows them.
    const storeAndDraw = async () => {
      const entries = unsavedRows.map(row => ({
        time: row.time,
        dataValue: row.data_value,
        timeStemp: row.time_stemp,
      }));
      unsavedRows = [];
      // Store nothing more after a failed write: later pages would leave a gap in the stored samples.
      if (canStore) {
        canStore = await dependencies.store
          .batchInsertTemperature(this.device.businessId, query.topic, entries)
          .catch(() => false);
      }
      if (isCurrent()) window.redraw();
    };
    let pageCount = 0;
    const logEnd = await dependencies.readLogPages(
      query,
      async records => {
        if (!isCurrent()) return;
        const newRows = parseSamples(records);
        unsavedRows.push(...newRows);
        this.setRows([...this.thinnedRows, ...newRows]);
        pageCount++;
        if (pageCount % 2 === 0) await storeAndDraw();
      },
      () => isCurrent() && screen.navigation.isFocused(),
    );
    if (!isCurrent()) return;
    if (logEnd.kind === 'end') this.loadedUntil = query.to * 1000;
    // The user has opened another screen.
    if (logEnd.kind === 'stopped' && !keepsLastPage) return;
    if (logEnd.kind === 'refused' || logEnd.kind === 'failed') console.log('no page of the log', logEnd);
    // Each call thins the samples a little more.
    this.setRows(this.thinnedRows);
    await storeAndDraw();
    if (isCurrent()) onLoaded?.();
  }

  /** Replaces the samples of the chart. The chart shows them after `window.redraw()`. */
  private setRows(rows: readonly SampleRow[]): void {
    this.thinnedRows = doSample(rows);
    this.window.setFullSeries(toChartSeries(this.thinnedRows, this.usesFahrenheit()));
  }

  private setAndDrawRows(rows: readonly SampleRow[]): void {
    runInAction(() => {
      this.setRows(rows);
      this.window.redraw();
    });
  }
}
