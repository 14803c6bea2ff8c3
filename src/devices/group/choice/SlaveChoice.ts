/** Whom the batch panel and the editor of data groups mean, one slave or all: the chips to choose by, and who gets a command. */
import { observableState } from '../../../navigation/Screen';
import type { RegisterName } from '../../kit/readings/registers';
import type { SlaveRecord } from '../slaveRecord';
import { haveSameScale, isSameUnits, type Units, createUnits } from '../units';

export type SelectableSlave = Pick<SlaveRecord, 'id' | 'name' | 'on' | 'units'>;

export interface Recipient {
  address: number;
  units: Units;
}

const broadcastAddress = 255;
const chipCount = 3;

const isSameSlave = (one: SelectableSlave, other: SelectableSlave | undefined) =>
  one.id === other?.id && isSameUnits(one.units, other.units);

export class SlaveChoice {
  readonly state = observableState({
    devices: [] as readonly SelectableSlave[],
    /** None means all. One that drops out stays chosen: a command for one must never reach all. */
    chosen: undefined as SelectableSlave | undefined,
    /** Stands for all: the first that was offered when they were chosen. What is typed keeps its units, whoever comes back. */
    representative: undefined as SelectableSlave | undefined,
    /** Where in `devices` the chips begin. */
    dangQianXianShi: 0,
    devPickerOpen: false,
  });
  private unselectableSlaves: readonly SelectableSlave[] = [];

  constructor(private readonly onChosen?: () => void) {}

  /** Out of the master's list. Some are not offered, but they are on the bus and would obey a command to all. */
  updateSlaves(slaves?: readonly SelectableSlave[]): void {
    if (!slaves) return;
    const { state } = this;
    const devices = slaves.filter(({ on }) => on === 1);
    this.unselectableSlaves = slaves.filter(({ on }) => on !== 0 && on !== 1);
    if (devices.length === state.devices.length && devices.every((device, n) => isSameSlave(device, state.devices[n])))
      return;
    const findUpdated = (slave?: SelectableSlave) => devices.find(({ id }) => id === slave?.id) ?? slave;
    state.devices = devices;
    state.representative = findUpdated(state.representative) ?? devices[0];
    state.chosen = findUpdated(state.chosen);
    this.moveChips();
  }

  selectDev(device?: SelectableSlave): void {
    const { representative, devices } = this.state;
    Object.assign(this.state, { chosen: device, representative: devices[0] ?? representative, devPickerOpen: false });
    this.moveChips();
    this.onChosen?.();
  }

  /** The slave just before the chips does not move them: the last chip then stands for it. */
  private moveChips(): void {
    const { devices, chosen, dangQianXianShi: firstChip } = this.state;
    const chosenIndex = devices.findIndex(({ id }) => id === chosen?.id);
    const mustMove = chosenIndex >= 0 && (chosenIndex < firstChip - 1 || chosenIndex >= firstChip + chipCount);
    this.state.dangQianXianShi = Math.max(0, Math.min(mustMove ? chosenIndex : firstChip, devices.length - chipCount));
  }

  get chips(): readonly SelectableSlave[] {
    const { devices, dangQianXianShi: firstChip } = this.state;
    return devices.slice(firstChip, firstChip + chipCount);
  }

  /** The chosen slave, where it has no chip of its own. */
  get chosenWithoutChip(): SelectableSlave | undefined {
    const { chosen } = this.state;
    return this.chips.some(({ id }) => id === chosen?.id) ? undefined : chosen;
  }

  get hasMore(): boolean {
    return this.state.devices.length > chipCount || this.chosenWithoutChip !== undefined;
  }

  /** Whose values are shown, in whose units they are typed. */
  get shownSlave(): SelectableSlave | undefined {
    return this.state.chosen ?? this.state.representative;
  }

  get units(): Units {
    return this.shownSlave?.units ?? createUnits(false, false);
  }

  /** One text for all where these registers mean the same to all; otherwise one for each slave. */
  recipients(registers: readonly RegisterName[] = []): Recipient[] {
    const { chosen, devices } = this.state;
    const { units } = this;
    if (chosen) return [{ address: chosen.id, units }];
    const hasSameScale = (slave: SelectableSlave) => registers.every(name => haveSameScale(name, units, slave.units));
    if (devices.every(hasSameScale) && this.unselectableSlaves.every(hasSameScale))
      return [{ address: broadcastAddress, units }];
    return devices
      .filter(({ id }, n) => devices.findIndex(other => other.id === id) === n)
      .map(slave => ({ address: slave.id, units: slave.units }));
  }
}
