/** The history chart of a regulator. It shows the last 24, 48 or 72 hours. */
import { runInAction } from 'mobx';

import { type Screen, observableState } from '../../../navigation/Screen';
import { loadValue, noExpiry, wenDuData01Storage } from '../../../shell/storage';
import type { SampleRow } from '../../../shell/temperatureLog';
import { getLogPage } from '../../kit/history/cloudLog';
import type { Period } from '../../kit/history/ChartWindow';
import { SqliteChartHistory } from '../../kit/history/SqliteChartHistory';
import { parseNumber } from '../../kit/readings/parseNumber';
import type { DeviceRecord } from '../../record';

/** The topic in the cloud log: "SD" for humidity, "WSD" for temperature. */
type Topic = 'SD' | 'WSD';

/** A button that selects how many hours the chart shows. */
export interface DayChip {
  /** "24h", "48h" or "72h". */
  day: string;
  /** The time of the first sample to show, in Unix seconds. */
  from: number;
}

function getTopicForUnit(unit: string | undefined): Topic | undefined {
  if (unit === '%') return 'SD';
  return unit === 'C' || unit === 'F' ? 'WSD' : undefined;
}

/** Creates the chips. A chip is missing if there are no samples in the first 24 hours of its period. */
function createDayChips(rows: readonly SampleRow[], now: number): DayChip[] {
  const chips: DayChip[] = [];
  for (const hours of [72, 48, 24]) {
    const from = now - hours * 3600;
    const to = hours === 24 ? Infinity : from + 24 * 3600;
    const firstRow = rows.find(({ time_stemp }) => time_stemp > from && time_stemp < to);
    if (firstRow) chips.push({ day: `${hours}h`, from: firstRow.time_stemp });
  }
  return chips;
}

export class RegulatorHistory {
  readonly state = observableState({
    selectDateList: [] as DayChip[],
    /** The `day` of the selected chip. */
    dangQianXuanZhong: '24h',
  });
  private readonly chartHistory: SqliteChartHistory;
  /** The period of the last chip that was drawn. */
  private shownDayPeriod: Period;
  private readonly key: string;
  /** The topic with the device's samples. `undefined` until it is known. */
  private realTopic: Topic | undefined;

  /** `getUnit` must read MobX state, so that the chart is converted when the unit changes. */
  constructor(
    private readonly screen: Screen,
    private readonly device: DeviceRecord,
    private readonly getUnit: () => string | undefined,
  ) {
    this.chartHistory = new SqliteChartHistory(screen, device, () => getUnit() === 'F');
    this.shownDayPeriod = this.window.shownPeriod;
    this.key = `wenDuDataCheckK8002${device.businessId}`;
  }

  get window() {
    return this.chartHistory.window;
  }

  /**
   * Loads the chart as soon as the device has reported its unit, which determines the topic. If there is no unit after
   * ten seconds, the topic with the newest log entry is used.
   */
  danWeiQueRen(): void {
    const stopPoll = this.screen.runEvery(1000, () => {
      const topic = getTopicForUnit(this.getUnit());
      if (!topic) return;
      stopPoll();
      stopWaiting();
      void this.chaXunShuJu(topic);
    });
    const stopWaiting = this.screen.startTimeout(10_000, () => {
      // If an earlier call has found the topic, keep waiting for the unit.
      if (this.realTopic) return;
      stopPoll();
      void this.huoQuTopic();
    });
  }

  /** Finds the topic with the newest log entry, and loads the chart. */
  private async huoQuTopic() {
    const humidityTime = await this.huoQuTopicBySLS('SD');
    if (!this.screen.isOpen) return;
    const temperatureTime = await this.huoQuTopicBySLS('WSD');
    // Another call of `danWeiQueRen` may have found the topic meanwhile.
    if (!this.screen.isOpen || this.realTopic) return;
    // Both are 0 if neither topic has an entry.
    if (humidityTime === temperatureTime) return;
    await this.chaXunShuJu(humidityTime > temperatureTime ? 'SD' : 'WSD');
  }

  /** Loads the time of a topic's newest entry in the last three days, in Unix seconds. 0 if there is none. */
  private async huoQuTopicBySLS(topic: Topic): Promise<number> {
    const now = new Date();
    const from = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 3).getTime() / 1000;
    const to = Math.floor(now.getTime() / 1000);
    const mac = this.device.macAddress;
    const page = await getLogPage({ store: 'wenshidu', topic, mac, from, to, line: 1, reverse: true }, 1);
    if (page.kind !== 'records') return 0;
    return parseNumber(page.records[0]?.['__time__']) || 0;
  }

  /** Loads and draws the samples. */
  private async chaXunShuJu(topic: Topic) {
    this.realTopic = topic;
    await this.chartHistory.chaXunShuJu(topic, {
      keepsLastPage: true,
      onLoaded: () => void this.showSelectedDay(),
    });
  }

  /** Creates the chips and draws the samples of the selected one. If the user has moved the slider, the chart stays. */
  private async showSelectedDay() {
    const day = await this.getLocalDataCheck();
    if (!this.screen.isOpen) return;
    runInAction(() => {
      this.state.selectDateList = createDayChips(this.chartHistory.thinnedRows, Date.now() / 1000);
      const wasSliderMoved = this.window.shownPeriod !== this.shownDayPeriod;
      if (!wasSliderMoved) this.showDay(day);
    });
  }

  /** Loads the `day` of the chip that the user selected last. */
  private async getLocalDataCheck(): Promise<string> {
    const { value: storedDay } = await loadValue(wenDuData01Storage, this.key);
    return typeof storedDay === 'string' && storedDay ? storedDay : '24h';
  }

  selectDay(day: string): void {
    void wenDuData01Storage.save({ key: this.key, data: day, expires: noExpiry });
    runInAction(() => this.showDay(day));
  }

  /** Draws the samples of a chip. The range slider doesn't move. */
  private showDay(day: string) {
    this.state.dangQianXuanZhong = day;
    const selectedChip = this.state.selectDateList.find(chip => chip.day === day);
    if (!selectedChip) return;
    this.shownDayPeriod = { from: selectedChip.from, to: Infinity };
    this.window.showPeriod(this.shownDayPeriod);
  }
}
