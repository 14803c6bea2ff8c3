/** The editor of the slaves' data groups: it reads one slave's, and writes to that slave or to all. */
import { Screen } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { DataGroupForm, supplyGenerations } from '../../kit/dataGroups/DataGroupForm';
import { groupFields } from '../../kit/dataGroups/groupRecord';
import type { SubpageParams } from '../../kit/link/SubpageLink';
import { type SelectableSlave, SlaveChoice } from '../choice/SlaveChoice';
import { parseDevList } from '../slaveRecord';
import { convertValue } from '../units';

export interface SlaveGroupParams extends SubpageParams {
  /** Those that are online, each with its own units. */
  devices: readonly SelectableSlave[];
  /** Whose group is read while all are chosen: the first of `devices`. */
  firstOnLineDeviceId: number;
}

export class SlaveGroupEditor extends Screen<SlaveGroupParams> {
  readonly choice: SlaveChoice = new SlaveChoice(() => this.form.onSupplyChanged());

  readonly form: DataGroupForm = new DataGroupForm(this, {
    ...supplyGenerations.second,
    getUnits: () => this.choice.units,
    formatQuery: ground => {
      const add = this.choice.shownSlave?.id ?? this.params.firstOnLineDeviceId;
      return `{"method":"gp_find","add":${add},"ground":${ground},"MAC":"${this.params.macAddress}"}`;
    },
    formatCommands: (ground, record) =>
      this.recipients.map(({ address: add, units }) => {
        const param = record.map((raw, position) => {
          const field = groupFields[position];
          return field ? convertValue(raw, field, this.choice.units, units) : raw;
        });
        return `{"method":"gp_write","ground":${ground},"add":${add},"MAC":"${this.params.macAddress}","param":[${param.join(',')}]}`;
      }),
    // For all, and for one that may be silent while others answer.
    mustReviewChanges: () => this.choice.state.devices.every(({ id }) => id !== this.choice.state.chosen?.id),
    // One with other units may come back meanwhile.
    onReport: report => this.choice.updateSlaves(parseDevList(report)),
  });

  /** Not all, once the slave that is read has dropped out: what was told since is another's, which another phone has read. */
  private get recipients() {
    const { state, shownSlave } = this.choice;
    const isKnown = state.chosen || state.devices.some(({ id }) => id === shownSlave?.id);
    return isKnown ? this.choice.recipients(groupFields) : [];
  }

  protected override onOpen() {
    this.choice.updateSlaves(this.params.devices);
  }

  protected override onClose() {
    emit('refChuMoPingLieBiao');
  }
}
