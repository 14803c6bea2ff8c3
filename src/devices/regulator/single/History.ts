/** A regulator's last 72 hours: under which topic they are logged, and the chips that narrow them to one, two or three days. */
import { runInAction } from 'mobx';

import { type Screen, watched } from '../../../navigation/Screen';
import { forGood, wenDuData01Storage } from '../../../shell/storage';
import type { SampleRow } from '../../../shell/temperatureLog';
import { partOf } from '../../../widgets/charts/series';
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

const topicOf = (unit: string | undefined): Topic | undefined =>
  unit === '%' ? 'SD' : unit === 'C' || unit === 'F' ? 'WSD' : undefined;

/** A day without a sample has no chip. */
function chipsOf(rows: readonly SampleRow[], now: number): Chip[] {
  return [72, 48, 24].flatMap(hours => {
    const from = now - hours * 3600;
    const to = hours === 24 ? Infinity : from + 24 * 3600;
    const start = rows.findIndex(({ time_stemp }) => time_stemp > from && time_stemp < to);
    return start < 0 ? [] : { day: `${hours}h`, start, end: rows.length };
  });
}

export class History {
  readonly state = watched({ selectDateList: [] as Chip[], dangQianXuanZhong: '24h' });
  private readonly samples: SqliteChartHistory;
  private readonly key: string;
  private realTopic: Topic | undefined;
  private loads = 0;

  /** `unit` reads watched state. */
  constructor(
    private readonly screen: Screen,
    private readonly device: DeviceRecord,
    private readonly unit: () => string | undefined,
  ) {
    this.samples = new SqliteChartHistory(screen, device, () => unit() === 'F');
    this.key = `wenDuDataCheckK8002${device.businessId}`;
  }

  get window() {
    return this.samples.window;
  }

  /** Waits for the unit, which says the topic. Where none comes, the log service is asked which topic is the newer. */
  danWeiQueRen(): void {
    const stopPoll = this.screen.every(1000, () => {
      const topic = topicOf(this.unit());
      if (!topic) return;
      stopPoll();
      stopWaiting();
      void this.chaXunShuJu(topic);
    });
    const stopWaiting = this.screen.limit(10_000, () => {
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
    const load = ++this.loads;
    if (!(await this.samples.chaXunShuJu(topic, { keepsLastPage: true }))) return;
    const day = await this.getLocalDataCheck();
    if (load !== this.loads || !this.screen.isOpen) return;
    runInAction(() => {
      this.state.selectDateList = chipsOf(this.samples.held, Date.now() / 1000);
      this.show(day);
    });
  }

  private async getLocalDataCheck(): Promise<string> {
    const { key } = this;
    const stored = await wenDuData01Storage.load({ key }).catch((error: Error) => {
      if (error.name === 'ExpiredError') void wenDuData01Storage.remove({ key });
    });
    return (typeof stored === 'string' && stored) || '24h';
  }

  choose(day: string): void {
    void wenDuData01Storage.save({ key: this.key, data: day, expires: forGood });
    runInAction(() => this.show(day));
  }

  /** The slider stays as it is. */
  private show(day: string) {
    this.state.dangQianXuanZhong = day;
    const chip = this.state.selectDateList.find(one => one.day === day);
    if (chip) this.window.setChartOption(partOf(this.window.riZhiDataInit, [chip.start, chip.end - 1]));
  }
}
