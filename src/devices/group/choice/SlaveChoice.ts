/** Whether the batch panel or the data group editor sends its commands to one slave or to all of them. */
import { observableState } from '../../../navigation/Screen';
import type { RegisterName } from '../../kit/readings/registers';
import { isSlaveOnline, isSlaveSelectable, type SlaveRecord } from '../slaveRecord';
import { haveSameScale, areUnitsEqual, type Units, createUnits } from '../units';

export type SelectableSlave = Pick<SlaveRecord, 'id' | 'name' | 'on' | 'units'>;

export interface Recipient {
  address: number;
  units: Units;
}

/** The address for commands to all slaves. */
export const broadcastAddress = 255;
const chipCount = 3;

const isUnchanged = (slave: SelectableSlave, previous: SelectableSlave | undefined) =>
  slave.id === previous?.id && areUnitsEqual(slave.units, previous.units);

interface SlaveChoiceOptions {
  /** Runs after the user has chosen a slave. `hasChanged` is false if it was already chosen. */
  onChosen?: (hasChanged: boolean) => void;
  /** Runs when the user chooses a slave. Runs `choose` now, later or not at all. Without it, `choose` runs at once. */
  confirmChoice?: (choose: () => void) => void;
}

export class SlaveChoice {
  readonly state = observableState({
    devices: [] as readonly SelectableSlave[],
    /**
     * `undefined` means all slaves. A slave that goes offline stays chosen, because a command for one slave must never
     * go to all of them.
     */
    chosen: undefined as SelectableSlave | undefined,
    /**
     * While all slaves are chosen, the user enters values in the units of this slave. It was the first in `devices`
     * when the user chose all slaves, and stays the same when others come online, so that the units don't change.
     */
    representative: undefined as SelectableSlave | undefined,
    /** The position in `devices` of the first slave that has a chip. */
    dangQianXianShi: 0,
    devPickerOpen: false,
  });
  /** Slaves that the user can't choose, but that are on the bus and obey commands to all slaves. */
  private unselectableSlaves: readonly SelectableSlave[] = [];

  constructor(private readonly options: SlaveChoiceOptions) {}

  /** Call this with each list that the master reports. Does nothing without a list. */
  updateSlaves(slaves?: readonly SelectableSlave[]): void {
    if (!slaves) return;
    const { state } = this;
    const devices = slaves.filter(isSlaveSelectable);
    this.unselectableSlaves = slaves.filter(slave => isSlaveOnline(slave) && !isSlaveSelectable(slave));
    const isSameList =
      devices.length === state.devices.length && devices.every((device, n) => isUnchanged(device, state.devices[n]));
    if (isSameList) return;
    state.devices = devices;
    state.representative = this.findUpdated(state.representative) ?? devices[0];
    state.chosen = this.findUpdated(state.chosen);
    this.moveChipsToChosen();
  }

  /** Returns what the master has last reported about a slave. */
  private findUpdated(slave?: SelectableSlave): SelectableSlave | undefined {
    return this.state.devices.find(({ id }) => id === slave?.id) ?? slave;
  }

  /** Chooses a slave, or all slaves if there is no argument. */
  selectDev(device?: SelectableSlave): void {
    const { state } = this;
    const { onChosen, confirmChoice } = this.options;
    const choose = () => {
      const hasChanged = device?.id !== state.chosen?.id;
      state.chosen = this.findUpdated(device);
      state.representative = state.devices[0] ?? state.representative;
      this.moveChipsToChosen();
      onChosen?.(hasChanged);
    };
    state.devPickerOpen = false;
    if (confirmChoice) confirmChoice(choose);
    else choose();
  }

  /**
   * Gives the chosen slave a chip. Exception: if the slave comes directly before the first chip, the chips stay, and
   * the "more" chip is highlighted instead.
   */
  private moveChipsToChosen(): void {
    const { devices, chosen, dangQianXianShi: firstChip } = this.state;
    const chosenIndex = devices.findIndex(({ id }) => id === chosen?.id);
    const isOutsideChips = chosenIndex < firstChip - 1 || chosenIndex >= firstChip + chipCount;
    const mustMove = chosenIndex >= 0 && isOutsideChips;
    const wantedFirstChip = mustMove ? chosenIndex : firstChip;
    const lastPossibleFirstChip = Math.max(0, devices.length - chipCount);
    this.state.dangQianXianShi = Math.min(wantedFirstChip, lastPossibleFirstChip);
  }

  /** The slaves that have a chip. */
  get slavesWithChip(): readonly SelectableSlave[] {
    const { devices, dangQianXianShi: firstChip } = this.state;
    return devices.slice(firstChip, firstChip + chipCount);
  }

  /** The chosen slave, if it has no chip. */
  get chosenWithoutChip(): SelectableSlave | undefined {
    const { chosen } = this.state;
    return this.slavesWithChip.some(({ id }) => id === chosen?.id) ? undefined : chosen;
  }

  get hasMore(): boolean {
    return this.state.devices.length > chipCount || this.chosenWithoutChip !== undefined;
  }

  /** The slave whose units apply to what the user enters. The data group editor also shows this slave's values. */
  get referenceSlave(): SelectableSlave | undefined {
    return this.state.chosen ?? this.state.representative;
  }

  get units(): Units {
    return this.referenceSlave?.units ?? createUnits({ isBigModel: false, isFahrenheit: false });
  }

  /**
   * The addresses for a command with values of these registers. For all slaves, this is the broadcast address if the
   * values mean the same for each slave. Otherwise each slave needs its own command.
   */
  getRecipients(registers: readonly RegisterName[] = []): Recipient[] {
    const { chosen, devices } = this.state;
    const { units } = this;
    if (chosen) return [{ address: chosen.id, units }];
    const slaves = [...devices, ...this.unselectableSlaves];
    const hasSameScale = (slave: SelectableSlave) => registers.every(name => haveSameScale(name, units, slave.units));
    if (slaves.every(hasSameScale)) return [{ address: broadcastAddress, units }];
    // A master may list an address twice.
    const isFirstWithAddress = ({ id }: SelectableSlave, n: number) => slaves.findIndex(other => other.id === id) === n;
    return slaves.filter(isFirstWithAddress).map(slave => ({ address: slave.id, units: slave.units }));
  }
}
