/** A regulator's last 72 hours: under which topic they are logged, and the chips that narrow them to one, two or three days. */
import { runInAction } from 'mobx';

import { type Screen, observableState } from '../../../navigation/Screen';
import { noExpiry, wenDuData01Storage } from '../../../shell/storage';
import type { SampleRow } from '../../../shell/temperatureLog';
import { sliceSeries } from '../../../widgets/charts/series';
import { getLogPage } from '../../kit/history/cloudLog';
import { SqliteChartHistory } from '../../kit/history/SqliteChartHistory';
import { numberOf } from '../../kit/readings/numberOf';
import type { DeviceRecord } from '../../record';

type Topic = 'SD' | 'WSD';

/** From the first sample of its day to the newest of all. */
export interface Chip {
  day: string;
  start: number;
  end: number;
}

const topicForUnit = (unit: string | undefined): Topic | undefined =>
  unit === '%' ? 'SD' : unit === 'C' || unit === 'F' ? 'WSD' : undefined;

/** A day without a sample has no chip. */
function createChips(rows: readonly SampleRow[], now: number): Chip[] {
  return [72, 48, 24].flatMap(hours => {
    const from = now - hours * 3600;
    const to = hours === 24 ? Infinity : from + 24 * 3600;
    const start = rows.findIndex(({ time_stemp }) => time_stemp > from && time_stemp < to);
    return start < 0 ? [] : { day: `${hours}h`, start, end: rows.length };
  });
}

export class History {
  readonly state = observableState({ selectDateList: [] as Chip[], dangQianXuanZhong: '24h' });
  private readonly samples: SqliteChartHistory;
  private readonly key: string;
  private realTopic: Topic | undefined;
  private loadCount = 0;

  /** `unit` reads watched state. */
  constructor(
    private readonly screen: Screen,
    private readonly device: DeviceRecord,
    private readonly getUnit: () => string | undefined,
  ) {
    this.samples = new SqliteChartHistory(screen, device, () => getUnit() === 'F');
    this.key = `wenDuDataCheckK8002${device.businessId}`;
  }

  get window() {
    return this.samples.window;
  }

  /** Waits for the unit, which says the topic. Where none comes, the log service is asked which topic is the newer. */
  danWeiQueRen(): void {
    const stopPoll = this.screen.runEvery(1000, () => {
      const topic = topicForUnit(this.getUnit());
      if (!topic) return;
      stopPoll();
      stopWaiting();
      void this.chaXunShuJu(topic);
    });
    const stopWaiting = this.screen.timeout(10_000, () => {
      if (this.realTopic) return;
      stopPoll();
      void this.huoQuTopic();
    });
  }

  private async huoQuTopic() {
    const humidity = await this.huoQuTopicBySLS('SD');
    if (!this.screen.isOpen) return;
    const temperature = await this.huoQuTopicBySLS('WSD');
    // A unit that was heard meanwhile knows better.
    if (!this.screen.isOpen || this.realTopic || humidity === temperature) return;
    await this.chaXunShuJu(humidity > temperature ? 'SD' : 'WSD');
  }

  /** When the topic's newest entry was logged; 0 without one. */
  private async huoQuTopicBySLS(topic: Topic): Promise<number> {
    const now = new Date();
    const from = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 3).getTime() / 1000;
    const to = Math.floor(now.getTime() / 1000);
    const mac = this.device.macAddress;
    const page = await getLogPage({ store: 'wenshidu', topic, mac, from, to, line: 1, reverse: true }, 1);
    return (page.kind === 'records' && numberOf(page.records[0]?.['__time__'])) || 0;
  }

  private async chaXunShuJu(topic: Topic) {
    this.realTopic = topic;
    const loadId = ++this.loadCount;
    if (!(await this.samples.chaXunShuJu(topic, { keepsLastPage: true }))) return;
    const day = await this.getLocalDataCheck();
    if (loadId !== this.loadCount || !this.screen.isOpen) return;
    runInAction(() => {
      this.state.selectDateList = createChips(this.samples.thinnedRows, Date.now() / 1000);
      this.showDay(day);
    });
  }

  private async getLocalDataCheck(): Promise<string> {
    const { key } = this;
    const stored = await wenDuData01Storage.load({ key }).catch((error: Error) => {
      if (error.name === 'ExpiredError') void wenDuData01Storage.remove({ key });
    });
    return (typeof stored === 'string' && stored) || '24h';
  }

  selectDay(day: string): void {
    void wenDuData01Storage.save({ key: this.key, data: day, expires: noExpiry });
    runInAction(() => this.showDay(day));
  }

  /** The slider stays as it is. */
  private showDay(day: string) {
    this.state.dangQianXuanZhong = day;
    const chip = this.state.selectDateList.find(one => one.day === day);
    if (chip) this.window.setChartOption(sliceSeries(this.window.riZhiDataInit, [chip.start, chip.end - 1]));
  }
}
