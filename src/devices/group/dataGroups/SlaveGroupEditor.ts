/**
 * The editor of the slaves' data groups. It reads a group from one slave, and writes it to that slave or to all of
 * them.
 */
import { Screen } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { DataGroupForm, supplyGenerations } from '../../kit/dataGroups/DataGroupForm';
import { groupFields } from '../../kit/dataGroups/groupRecord';
import type { SubpageParams } from '../../kit/link/SubpageLink';
import { type SelectableSlave, SlaveChoice } from '../choice/SlaveChoice';
import { parseDevList } from '../slaveRecord';
import { convertRawValue } from '../units';

export interface SlaveGroupParams extends SubpageParams {
  /** The slaves that are online. */
  devices: readonly SelectableSlave[];
  /** The address of the slave whose data group is read while all slaves are chosen. */
  firstOnLineDeviceId: number;
}

export class SlaveGroupEditor extends Screen<SlaveGroupParams> {
  readonly choice: SlaveChoice = new SlaveChoice({
    onChosen: () => this.form.resetForNewSupply(),
    confirmChoice: choose => this.form.confirmDiscarding(choose),
  });

  readonly form: DataGroupForm = new DataGroupForm(this, {
    ...supplyGenerations.second,
    getUnits: () => this.choice.units,
    formatQuery: ground => {
      const add = this.choice.referenceSlave?.id ?? this.params.firstOnLineDeviceId;
      return `{"method":"gp_find","add":${add},"ground":${ground},"MAC":"${this.params.macAddress}"}`;
    },
    formatCommands: (ground, record) =>
      this.recipients.map(({ address, units }) => {
        const param = record.map((raw, position) => {
          const field = groupFields[position];
          return field ? convertRawValue(raw, field, this.choice.units, units) : raw;
        });
        return `{"method":"gp_write","ground":${ground},"add":${address},"MAC":"${this.params.macAddress}","param":[${param.join(',')}]}`;
      }),
    // True if all slaves are chosen, because they must not get values that the user hasn't seen. Also true if the
    // chosen slave is offline, because new values may then come from another slave.
    mustReviewChanges: () => {
      const { devices, chosen } = this.choice.state;
      const isChosenOnline = devices.some(({ id }) => id === chosen?.id);
      return !isChosenOnline;
    },
    // A slave with other units may come online while the editor is open, or somebody may change the unit.
    onReport: report => {
      const { 'F-C': previousUnit } = this.choice.units;
      this.choice.updateSlaves(parseDevList(report));
      if (this.choice.units['F-C'] !== previousUnit) this.form.handleUnitChange();
    },
  });

  /**
   * The slaves to which a data group is written. None if all slaves are chosen, but the one whose data group is shown
   * is offline: a data group that arrives now belongs to another slave, which another phone has queried.
   */
  private get recipients() {
    const { state, referenceSlave } = this.choice;
    const isReferenceOnline = state.devices.some(({ id }) => id === referenceSlave?.id);
    if (!state.chosen && !isReferenceOnline) return [];
    return this.choice.getRecipients(groupFields);
  }

  protected override onOpen() {
    this.choice.updateSlaves(this.params.devices);
  }

  protected override onClose() {
    // The list of slaves subscribes again.
    emit('refChuMoPingLieBiao');
  }
}
