/** The slaves of the last list, counted and filtered. Each card is watched by itself, so a list redraws only what has changed. */
import { compareShallow, computed, runInAction } from 'mobx';

import { observableState } from '../../../navigation/Screen';
import { applyReport } from '../../kit/link/setOptimistically';
import { type Reading, formatReading, type SlaveRecord } from '../slaveRecord';
import { tempUnit } from '../units';

export type Filter = 'all' | 'online' | 'alarm';

/** The readings below a card's fold, top to bottom. */
export const detailReadings = ['setV', 'setI', 'inV', 'tProbe', 'time', 'cap', 'energy'] as const satisfies Reading[];

/** One card. It outlives the lists that name its slave, and also its view, which is only there while it is near the window. */
export class Slave {
  readonly id: number;
  readonly state;

  constructor(
    readonly key: string,
    record: SlaveRecord,
  ) {
    this.id = record.id;
    this.state = observableState({ record, turnOn: record.turnOn, isHomeDev: false, collapsed: true });
  }

  toggleCollapse(): void {
    this.state.collapsed = !this.state.collapsed;
  }

  /** All that a folded card shows. */
  readonly summary = computed(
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
        tIn: formatReading(record, 'tIn'),
        outV: formatReading(record, 'outV'),
        outI: formatReading(record, 'outI'),
        outP: formatReading(record, 'outP'),
      };
    },
    { equals: compareShallow },
  );

  readonly details = computed(() => detailReadings.map(reading => formatReading(this.state.record, reading)), {
    equals: compareShallow,
  });
}

export class Roster {
  readonly state = observableState({
    /** Nothing before the first list. */
    counts: undefined as Record<Filter, number> | undefined,
    shownSlaves: [] as readonly Slave[],
    searchQuery: '',
    /** The count that is marked. */
    filter: 'all' as Filter | undefined,
    /** The slave whose alarm is about to be cleared. */
    slaveToClear: undefined as Slave | undefined,
  });
  private slaves: readonly Slave[] = [];

  get devices(): SlaveRecord[] {
    return this.slaves.map(({ state }) => state.record);
  }

  applyList(records: readonly SlaveRecord[], homeDev: number): void {
    const slavesByKey = new Map(this.slaves.map(slave => [slave.key, slave]));
    const occurrences = new Map<number, number>();
    runInAction(() => {
      this.slaves = records.map(record => {
        const occurrence = occurrences.get(record.id) ?? 0;
        occurrences.set(record.id, occurrence + 1);
        const key = `${record.id}/${occurrence}`;
        const slave = slavesByKey.get(key) ?? new Slave(key, record);
        // A protection may have stopped the output as soon as it was on.
        const hasTripped = record.alarm !== '' && record.alarm !== slave.state.record.alarm;
        slave.state.record = record;
        applyReport(slave.state, { turnOn: record.turnOn, isHomeDev: record.id === homeDev }, hasTripped);
        return slave;
      });
      const counts = {
        all: records.length,
        online: records.filter(({ on }) => on).length,
        alarm: records.filter(({ alarm }) => alarm).length,
      };
      if (!compareShallow(counts, this.state.counts)) this.state.counts = counts;
      this.updateShownSlaves();
    });
  }

  search(text: string): void {
    this.state.searchQuery = text;
    this.updateShownSlaves();
  }

  toggleFilter(filter: Filter): void {
    this.state.filter = this.state.filter === filter ? undefined : filter;
    this.updateShownSlaves();
  }

  private updateShownSlaves(): void {
    const { state } = this;
    const query = state.searchQuery.toLowerCase();
    const shownSlaves = this.slaves.filter(({ state: { record } }) => {
      if (!record.name.toLowerCase().includes(query)) return false;
      return state.filter === 'alarm' ? record.alarm !== '' : state.filter !== 'online' || record.on !== 0;
    });
    if (state.filter === 'alarm') shownSlaves.sort((a, b) => b.state.record.on - a.state.record.on);
    if (compareShallow(shownSlaves, state.shownSlaves)) return;
    const stillShown = new Set(shownSlaves);
    for (const slave of state.shownSlaves) if (!stillShown.has(slave)) slave.state.collapsed = true;
    if (state.slaveToClear && !stillShown.has(state.slaveToClear)) state.slaveToClear = undefined;
    state.shownSlaves = shownSlaves;
  }
}
