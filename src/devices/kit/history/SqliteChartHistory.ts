/** The last 72 hours of a device: first what the phone holds, then what the cloud has beyond it, which the phone keeps. */
import { reaction, runInAction } from 'mobx';

import type { Screen } from '../../../navigation/Screen';
import { type SampleRow, TemperatureLogDb } from '../../../shell/temperatureLog';
import type { DeviceRecord } from '../../record';
import { ChartWindow } from './ChartWindow';
import { getAllLogPages } from './cloudLog';
import { doSample, parseSamples, toChartSeries } from './samples';

const windowSeconds = 259_200;

export interface HistorySources {
  readLog: typeof getAllLogPages;
  store: Pick<typeof TemperatureLogDb, 'queryTemperatureByRange' | 'batchInsertTemperature'>;
  /** In ms. */
  now: () => number;
}

type HistoryScreen = Pick<Screen, 'isOpen' | 'addCleanup'> & { navigation: { isFocused(): boolean } };

export class SqliteChartHistory {
  readonly window = new ChartWindow();
  /** The thinned rows behind the whole series. */
  thinnedRows: readonly SampleRow[] = [];
  /** What is logged after the screen has opened belongs to its next opening. */
  private readonly endTime: number;
  private runCount = 0;

  /** `inFahrenheit` reads watched state: the series follows it. */
  constructor(
    private readonly screen: HistoryScreen,
    private readonly device: Pick<DeviceRecord, 'businessId' | 'macAddress'>,
    private readonly usesFahrenheit: () => boolean,
    private readonly sources: HistorySources = {
      readLog: getAllLogPages,
      store: TemperatureLogDb,
      now: () => Date.now(),
    },
  ) {
    this.endTime = sources.now();
  }

  /**
   * One run, which ends an older one. It stops paging once another screen lies on top. True when it has come to its
   * end; false when a newer run or the screen's closing cut it off. With `keepsLastPage` a run that is stopped so still
   * stores and draws all that has come. Where the phone's log can't be read or written, the run goes on without it.
   */
  async chaXunShuJu(topic: 'WSD' | 'SD' = 'WSD', { keepsLastPage = false } = {}): Promise<boolean> {
    const { screen, window, sources } = this;
    const { businessId, macAddress: mac } = this.device;
    const runNumber = ++this.runCount;
    const isCurrent = () => runNumber === this.runCount && screen.isOpen;
    if (runNumber === 1) screen.addCleanup(reaction(this.usesFahrenheit, () => this.setRows(this.thinnedRows, 'draw')));

    window.state.loadLocalData = true;
    const date = new Date(sources.now()).toUTCString();
    const now = Math.floor(sources.now() / 1000);
    const storedRows = await sources.store.queryTemperatureByRange(businessId, topic, now - windowSeconds, now);
    if (!isCurrent()) return false;
    runInAction(() => {
      this.setRows(storedRows, 'draw');
      window.state.loadLocalData = false;
    });

    const unsavedRows: SampleRow[] = [];
    let canStore = true;
    const storeAndDraw = async () => {
      const rows = unsavedRows
        .splice(0)
        .map(row => ({ time: row.time, dataValue: row.data_value, timeStemp: row.time_stemp }));
      // After a failed write, which the store has logged, later pages would be stored behind a hole.
      canStore &&= await sources.store.batchInsertTemperature(businessId, topic, rows).catch(() => false);
      if (isCurrent()) window.setChartOption(window.riZhiDataInit);
    };
    const from = storedRows.at(-1)?.time_stemp ?? now - windowSeconds;
    const to = Math.floor(this.endTime / 1000);
    let pageCount = 0;
    // Oldest first: wherever the run breaks off, what is stored has no hole, and the next goes on from there.
    const logEnd = await sources.readLog(
      { store: 'wenshidu', topic, mac, from, to, line: 100, reverse: false, date },
      async records => {
        if (!isCurrent()) return;
        const newRows = parseSamples(records);
        unsavedRows.push(...newRows);
        this.setRows([...this.thinnedRows, ...newRows]);
        if (++pageCount % 2 === 0) await storeAndDraw();
      },
      () => isCurrent() && screen.navigation.isFocused(),
    );
    if ((logEnd.kind === 'stopped' && !keepsLastPage) || !isCurrent()) return isCurrent();
    if (logEnd.kind === 'refused' || logEnd.kind === 'failed') console.log('no page of the log', logEnd);
    this.setRows(this.thinnedRows);
    await storeAndDraw();
    return isCurrent();
  }

  private setRows(rows: readonly SampleRow[], draw?: 'draw') {
    this.thinnedRows = doSample(rows);
    const series = toChartSeries(this.thinnedRows, this.usesFahrenheit());
    runInAction(() => {
      this.window.setFullSeries(series);
      if (draw) this.window.setChartOption(series);
    });
  }
}
