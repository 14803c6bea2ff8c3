/**
 * The slaves that the master has reported, with their number, a filter and a search. Each slave is observable
 * separately, so a new list redraws only the cards that have changed.
 */
import { compareShallow, computed, runInAction } from 'mobx';

import { observableState } from '../../../navigation/Screen';
import { matchesSearch } from '../../../shell/matchesSearch';
import { applyReport } from '../../kit/link/setOptimistically';
import { type ReadingName, formatReading, isSlaveOnline, outputStates, type SlaveRecord } from '../slaveRecord';
import { getTemperatureUnit } from '../units';

export type Filter = 'all' | 'online' | 'alarm';

/** The readings that only an expanded card shows, from top to bottom. */
export const detailReadings = [
  'setV',
  'setI',
  'inV',
  'tProbe',
  'time',
  'cap',
  'energy',
] as const satisfies ReadingName[];

/** The state of a slave's card. It is kept when a new list arrives, and while the card is scrolled out of view. */
export class Slave {
  readonly id: number;
  readonly state;

  constructor(
    /** The slave's address, and a number in case the master lists the address twice. */
    readonly key: string,
    record: SlaveRecord,
  ) {
    this.id = record.id;
    this.state = observableState({ record, turnOn: record.turnOn, isHomeDev: false, collapsed: true });
  }

  applyRecord(record: SlaveRecord, { isHomeDev }: { isHomeDev: boolean }): void {
    // After a new alarm, the reported state counts even if the user has just switched the output on, because the
    // protection may have switched it off at once.
    const hasTripped = record.alarm !== '' && record.alarm !== this.state.record.alarm;
    this.state.record = record;
    applyReport(this.state, { turnOn: record.turnOn, isHomeDev }, { replacesTap: hasTripped });
  }

  toggleCollapse(): void {
    this.state.collapsed = !this.state.collapsed;
  }

  /** The texts and states that a collapsed card shows. */
  readonly summary = computed(
    () => {
      const { record, turnOn, isHomeDev } = this.state;
      const { name, mode, alarm } = record;
      const online = isSlaveOnline(record);
      return {
        name,
        isHomeDev,
        online,
        outputOn: turnOn === outputStates.on,
        tag: online ? alarm || mode : '',
        hasAlarm: online && alarm !== '',
        tempUnit: online ? getTemperatureUnit(record.units) : '',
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

function matchesFilter(record: SlaveRecord, filter: Filter | undefined): boolean {
  if (filter === 'alarm') return record.alarm !== '';
  if (filter === 'online') return isSlaveOnline(record);
  return true;
}

/** Returns the key of each slave: its address, and a number in case the master lists the address twice. */
function createSlaveKeys(records: readonly SlaveRecord[]): string[] {
  const occurrences = new Map<number, number>();
  return records.map(({ id }) => {
    const occurrence = occurrences.get(id) ?? 0;
    occurrences.set(id, occurrence + 1);
    return `${id}/${occurrence}`;
  });
}

export class SlaveCollection {
  readonly state = observableState({
    /** The number of slaves for each filter. `undefined` until the master has reported its slaves. */
    counts: undefined as Record<Filter, number> | undefined,
    shownSlaves: [] as readonly Slave[],
    searchQuery: '',
    /** The selected filter. `undefined` if the user has deselected it: all slaves are then shown. */
    filter: 'all' as Filter | undefined,
    /** The slave whose alarm the user is asked to clear. */
    slaveToClear: undefined as Slave | undefined,
  });
  private allSlaves: readonly Slave[] = [];

  get records(): SlaveRecord[] {
    return this.allSlaves.map(({ state }) => state.record);
  }

  /**
   * Call this with each list that the master reports. `homeDev` is the address of the home slave, see
   * `DeviceActionPanel`.
   */
  applyList(records: readonly SlaveRecord[], homeDev: number): void {
    const slavesByKey = new Map(this.allSlaves.map(slave => [slave.key, slave]));
    const keys = createSlaveKeys(records);
    runInAction(() => {
      this.allSlaves = records.map((record, n) => {
        const key = keys[n]!;
        const slave = slavesByKey.get(key) ?? new Slave(key, record);
        slave.applyRecord(record, { isHomeDev: record.id === homeDev });
        return slave;
      });
      const counts = {
        all: records.length,
        online: records.filter(isSlaveOnline).length,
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
    const shownSlaves = this.allSlaves.filter(
      ({ state: { record } }) => matchesSearch(record.name, state.searchQuery) && matchesFilter(record, state.filter),
    );
    // Slaves that are offline have the alarm "OFFLINE". They come last.
    if (state.filter === 'alarm') shownSlaves.sort((a, b) => b.state.record.on - a.state.record.on);
    if (compareShallow(shownSlaves, state.shownSlaves)) return;
    const stillShown = new Set(shownSlaves);
    const hiddenSlaves = state.shownSlaves.filter(slave => !stillShown.has(slave));
    for (const slave of hiddenSlaves) slave.state.collapsed = true;
    if (state.slaveToClear && !stillShown.has(state.slaveToClear)) state.slaveToClear = undefined;
    state.shownSlaves = shownSlaves;
  }
}
