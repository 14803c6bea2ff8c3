/** Whom the batch panel and the editor of data groups mean, one slave or all: the chips to choose by, and who gets a command. */
import { watched } from '../../../navigation/Screen';
import type { RegisterName } from '../../kit/readings/registers';
import type { SlaveRecord } from '../slaveRecord';
import { countAlike, sameUnits, type Units, unitsOf } from '../units';

export type Candidate = Pick<SlaveRecord, 'id' | 'name' | 'on' | 'units'>;

export interface Recipient {
  address: number;
  units: Units;
}

const everybody = 255;
const chipCount = 3;

const same = (one: Candidate, other: Candidate | undefined) =>
  one.id === other?.id && sameUnits(one.units, other.units);

export class SlaveChoice {
  readonly state = watched({
    devices: [] as readonly Candidate[],
    /** None means all. One that drops out stays chosen: a command for one must never reach all. */
    chosen: undefined as Candidate | undefined,
    /** Stands for all: the first that was offered when they were chosen. What is typed keeps its units, whoever comes back. */
    first: undefined as Candidate | undefined,
    /** Where in `devices` the chips begin. */
    dangQianXianShi: 0,
    devPickerOpen: false,
  });
  private bystanders: readonly Candidate[] = [];

  constructor(private readonly chose?: () => void) {}

  /** Out of the master's list. Some are not offered, but they are on the bus and would obey a command to all. */
  offer(slaves?: readonly Candidate[]): void {
    if (!slaves) return;
    const { state } = this;
    const devices = slaves.filter(({ on }) => on === 1);
    this.bystanders = slaves.filter(({ on }) => on !== 0 && on !== 1);
    if (devices.length === state.devices.length && devices.every((one, n) => same(one, state.devices[n]))) return;
    const renewed = (slave?: Candidate) => devices.find(({ id }) => id === slave?.id) ?? slave;
    state.devices = devices;
    state.first = renewed(state.first) ?? devices[0];
    state.chosen = renewed(state.chosen);
    this.moveChips();
  }

  selectDev(device?: Candidate): void {
    const { first, devices } = this.state;
    Object.assign(this.state, { chosen: device, first: devices[0] ?? first, devPickerOpen: false });
    this.moveChips();
    this.chose?.();
  }

  /** The slave just before the chips does not move them: the last chip then stands for it. */
  private moveChips(): void {
    const { devices, chosen, dangQianXianShi: first } = this.state;
    const at = devices.findIndex(({ id }) => id === chosen?.id);
    const moves = at >= 0 && (at < first - 1 || at >= first + chipCount);
    this.state.dangQianXianShi = Math.max(0, Math.min(moves ? at : first, devices.length - chipCount));
  }

  get chips(): readonly Candidate[] {
    const { devices, dangQianXianShi: first } = this.state;
    return devices.slice(first, first + chipCount);
  }

  /** The chosen slave, where it has no chip of its own. */
  get chosenElsewhere(): Candidate | undefined {
    const { chosen } = this.state;
    return this.chips.some(({ id }) => id === chosen?.id) ? undefined : chosen;
  }

  get hasMore(): boolean {
    return this.state.devices.length > chipCount || this.chosenElsewhere !== undefined;
  }

  /** Whose values are shown, in whose units they are typed. */
  get shown(): Candidate | undefined {
    return this.state.chosen ?? this.state.first;
  }

  get units(): Units {
    return this.shown?.units ?? unitsOf(false, false);
  }

  /** One text for all where these registers mean the same to all; otherwise one for each slave. */
  recipients(registers: readonly RegisterName[] = []): Recipient[] {
    const { chosen, devices } = this.state;
    const { units } = this;
    if (chosen) return [{ address: chosen.id, units }];
    const agrees = (slave: Candidate) => registers.every(name => countAlike(name, units, slave.units));
    if (devices.every(agrees) && this.bystanders.every(agrees)) return [{ address: everybody, units }];
    return devices
      .filter(({ id }, n) => devices.findIndex(other => other.id === id) === n)
      .map(slave => ({ address: slave.id, units: slave.units }));
  }
}
