/** The last 72 hours of a device: first what the phone holds, then what the cloud has beyond it, which the phone keeps. */
import { reaction, runInAction } from 'mobx';

import type { Screen } from '../../../navigation/Screen';
import { type SampleRow, TemperatureLogDb } from '../../../shell/temperatureLog';
import type { DeviceRecord } from '../../record';
import { ChartWindow } from './ChartWindow';
import { getAllLogPages } from './cloudLog';
import { doSample, samplesOf, seriesOf } from './samples';

const windowSeconds = 259_200;

export interface HistorySources {
  readLog: typeof getAllLogPages;
  store: Pick<typeof TemperatureLogDb, 'queryTemperatureByRange' | 'batchInsertTemperature'>;
  /** In ms. */
  now: () => number;
}

type Owner = Pick<Screen, 'isOpen' | 'own'> & { place: { isInFront(): boolean } };

export class SqliteChartHistory {
  readonly window = new ChartWindow();
  /** The thinned rows behind the whole series. */
  held: readonly SampleRow[] = [];
  /** What is logged after the screen has opened belongs to its next opening. */
  private readonly endTime: number;
  private runs = 0;

  /** `inFahrenheit` reads watched state: the series follows it. */
  constructor(
    private readonly screen: Owner,
    private readonly device: Pick<DeviceRecord, 'businessId' | 'macAddress'>,
    private readonly inFahrenheit: () => boolean,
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
    const run = ++this.runs;
    const isCurrent = () => run === this.runs && screen.isOpen;
    if (run === 1) screen.own(reaction(this.inFahrenheit, () => this.take(this.held, 'draw')));

    window.state.loadLocalData = true;
    const date = new Date(sources.now()).toUTCString();
    const now = Math.floor(sources.now() / 1000);
    const local = await sources.store.queryTemperatureByRange(businessId, topic, now - windowSeconds, now);
    if (!isCurrent()) return false;
    runInAction(() => {
      this.take(local, 'draw');
      window.state.loadLocalData = false;
    });

    const pending: SampleRow[] = [];
    let isStored = true;
    const write = async () => {
      const rows = pending
        .splice(0)
        .map(row => ({ time: row.time, dataValue: row.data_value, timeStemp: row.time_stemp }));
      // After a failed write, which the store has logged, later pages would be stored behind a hole.
      isStored &&= await sources.store.batchInsertTemperature(businessId, topic, rows).catch(() => false);
      if (isCurrent()) window.setChartOption(window.riZhiDataInit);
    };
    const from = local.at(-1)?.time_stemp ?? now - windowSeconds;
    const to = Math.floor(this.endTime / 1000);
    let pages = 0;
    // Oldest first: wherever the run breaks off, what is stored has no hole, and the next goes on from there.
    const end = await sources.readLog(
      { store: 'wenshidu', topic, mac, from, to, line: 100, reverse: false, date },
      async records => {
        if (!isCurrent()) return;
        const rows = samplesOf(records);
        pending.push(...rows);
        this.take([...this.held, ...rows]);
        if (++pages % 2 === 0) await write();
      },
      () => isCurrent() && screen.place.isInFront(),
    );
    if ((end.kind === 'stopped' && !keepsLastPage) || !isCurrent()) return isCurrent();
    if (end.kind === 'refused' || end.kind === 'failed') console.log('no page of the log', end);
    this.take(this.held);
    await write();
    return isCurrent();
  }

  private take(rows: readonly SampleRow[], draw?: 'draw') {
    this.held = doSample(rows);
    const series = seriesOf(this.held, this.inFahrenheit());
    runInAction(() => {
      this.window.replace(series);
      if (draw) this.window.setChartOption(series);
    });
  }
}
