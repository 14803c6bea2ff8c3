/** The slaves of the last list, counted and filtered. Each card is watched by itself, so a list redraws only what has changed. */
import { compareShallow, computed, runInAction } from 'mobx';

import { watched } from '../../../navigation/Screen';
import { takeIn } from '../../kit/line/turn';
import { type Reading, readingOf, type SlaveRecord } from '../slaveRecord';
import { tempUnit } from '../units';

export type Filter = 'all' | 'online' | 'alarm';

/** The readings below a card's fold, top to bottom. */
export const foldedReadings = ['setV', 'setI', 'inV', 'tProbe', 'time', 'cap', 'energy'] as const satisfies Reading[];

/** One card. It outlives the lists that name its slave, and also its view, which is only there while it is near the window. */
export class Slave {
  readonly id: number;
  readonly state;

  constructor(
    readonly key: string,
    record: SlaveRecord,
  ) {
    this.id = record.id;
    this.state = watched({ record, turnOn: record.turnOn, isHomeDev: false, collapsed: true });
  }

  toggleCollapse(): void {
    this.state.collapsed = !this.state.collapsed;
  }

  /** All that a folded card shows. */
  readonly face = computed(
    () => {
      const { record, turnOn, isHomeDev } = this.state;
      const { name, on, mode, alarm } = record;
      return {
        name,
        isHomeDev,
        online: on !== 0,
        outputOn: turnOn === 1,
        tag: on ? alarm || mode : '',
        hasAlarm: on !== 0 && alarm !== '',
        tempUnit: on ? tempUnit(record.units) : '',
        tIn: readingOf(record, 'tIn'),
        outV: readingOf(record, 'outV'),
        outI: readingOf(record, 'outI'),
        outP: readingOf(record, 'outP'),
      };
    },
    { equals: compareShallow },
  );

  readonly folded = computed(() => foldedReadings.map(reading => readingOf(this.state.record, reading)), {
    equals: compareShallow,
  });
}

export class Roster {
  readonly state = watched({
    /** Nothing before the first list. */
    counts: undefined as Record<Filter, number> | undefined,
    shown: [] as readonly Slave[],
    searchQuery: '',
    /** The count that is marked. */
    filter: 'all' as Filter | undefined,
    /** The slave whose alarm is about to be cleared. */
    clearing: undefined as Slave | undefined,
  });
  private slaves: readonly Slave[] = [];

  get devices(): SlaveRecord[] {
    return this.slaves.map(({ state }) => state.record);
  }

  take(records: readonly SlaveRecord[], homeDev: number): void {
    const known = new Map(this.slaves.map(slave => [slave.key, slave]));
    const times = new Map<number, number>();
    runInAction(() => {
      this.slaves = records.map(record => {
        const time = times.get(record.id) ?? 0;
        times.set(record.id, time + 1);
        const key = `${record.id}/${time}`;
        const slave = known.get(key) ?? new Slave(key, record);
        // A protection may have stopped the output as soon as it was on.
        const hasTripped = record.alarm !== '' && record.alarm !== slave.state.record.alarm;
        slave.state.record = record;
        takeIn(slave.state, { turnOn: record.turnOn, isHomeDev: record.id === homeDev }, hasTripped);
        return slave;
      });
      const counts = {
        all: records.length,
        online: records.filter(({ on }) => on).length,
        alarm: records.filter(({ alarm }) => alarm).length,
      };
      if (!compareShallow(counts, this.state.counts)) this.state.counts = counts;
      this.sift();
    });
  }

  search(text: string): void {
    this.state.searchQuery = text;
    this.sift();
  }

  toggleFilter(filter: Filter): void {
    this.state.filter = this.state.filter === filter ? undefined : filter;
    this.sift();
  }

  private sift(): void {
    const { state } = this;
    const query = state.searchQuery.toLowerCase();
    const shown = this.slaves.filter(({ state: { record } }) => {
      if (!record.name.toLowerCase().includes(query)) return false;
      return state.filter === 'alarm' ? record.alarm !== '' : state.filter !== 'online' || record.on !== 0;
    });
    if (state.filter === 'alarm') shown.sort((a, b) => b.state.record.on - a.state.record.on);
    if (compareShallow(shown, state.shown)) return;
    const staying = new Set(shown);
    for (const slave of state.shown) if (!staying.has(slave)) slave.state.collapsed = true;
    if (state.clearing && !staying.has(state.clearing)) state.clearing = undefined;
    state.shown = shown;
  }
}
