/** The last days of a device, cached on the phone as one list: the cloud is asked only for what is newer. */
import { reaction, runInAction } from 'mobx';

import type { Screen } from '../../../navigation/Screen';
import type { DeviceRecord } from '../../record';
import { numberOf } from '../readings/numberOf';
import {
  type ChartCacheEntry,
  entriesOf,
  getLocalData,
  midnightBefore,
  piecesOf,
  resumeAt,
  saveLocalData,
  withoutOld,
} from './chartCache';
import { ChartWindow, type WindowRules } from './ChartWindow';
import { getAllLogPages, type LogQuery, type LogRecord } from './cloudLog';
import { seriesOf } from './samples';

export interface CachePlan extends WindowRules {
  /** The history begins at midnight so many days before the screen was opened. */
  days: number;
  /** Reads watched state: the series follows it. Without it the chart is in °C. */
  inFahrenheit?: () => boolean;
  /** The samples keep the device's work state, which colours the line, and their labels keep the year. */
  coloured?: true;
  /** Told of a page that got no answer, while the screen is open. */
  failed?: (error: string) => void;
}

export class StorageChartHistory {
  readonly window: ChartWindow;
  /** Unix seconds. What is logged after the screen has opened belongs to its next opening. */
  readonly startTime: number;
  private readonly endTime: number;
  private entries?: readonly ChartCacheEntry[];

  constructor(
    private readonly screen: Pick<Screen, 'isOpen' | 'own'>,
    private readonly device: Pick<DeviceRecord, 'businessId' | 'macAddress'>,
    private readonly plan: CachePlan,
  ) {
    const now = new Date();
    this.window = new ChartWindow(plan);
    this.startTime = midnightBefore(now, plan.days);
    this.endTime = Math.floor(now.getTime() / 1000);
  }

  /** One run. It goes on to its end and saves, also when the screen closes meanwhile. */
  async chaXunShuJu(): Promise<void> {
    const { screen, plan, startTime } = this;
    const { state } = this.window;
    const { businessId } = this.device;
    state.loadLocalData = true;
    const cached = await getLocalData(businessId);
    runInAction(() => Object.assign(state, { loadLocalData: false, loadCloudData: true }));

    const fetched: ChartCacheEntry[] = [];
    const isWhole = await this.readLog('WSD', resumeAt(cached, startTime), records =>
      fetched.push(...entriesOf(records, plan.coloured === true)),
    );
    const entries = cached.concat(fetched.reverse());
    // Pages come newest first: behind the part of a broken run the next one would never ask for the rest.
    if (isWhole) saveLocalData(businessId, withoutOld(entries, startTime));
    if (!screen.isOpen) return;

    if (!this.entries && plan.inFahrenheit) screen.own(reaction(plan.inFahrenheit, () => this.draw()));
    this.entries = entries;
    runInAction(() => {
      state.loadCloudData = false;
      this.draw();
    });
  }

  /** All pages of a topic up to the screen's opening, newest first. Tells whether none is missing. */
  async readLog(topic: LogQuery['topic'], from: number, take: (records: LogRecord[]) => unknown): Promise<boolean> {
    const { macAddress: mac } = this.device;
    const date = new Date().toUTCString();
    const end = await getAllLogPages(
      { store: 'wenshidu', topic, mac, from, to: this.endTime, line: 100, reverse: true, date },
      take,
      () => true,
    );
    if (end.kind === 'failed' && this.screen.isOpen) this.plan.failed?.(end.error);
    return end.kind === 'end';
  }

  private draw() {
    const { entries = [], plan, window } = this;
    const rows = entries.map(({ time, dataValue }) => ({ time, data_value: numberOf(dataValue) }));
    const series = seriesOf(rows, plan.inFahrenheit?.() ?? false);
    runInAction(() => {
      window.replace(
        plan.coloured ? { ...series, labels: rows.map(({ time }) => time), pieces: piecesOf(entries) } : series,
      );
      window.setChartOption(window.riZhiDataInit);
    });
  }
}
