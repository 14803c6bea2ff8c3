/** The editor of the slaves' data groups: it reads one slave's, and writes to that slave or to all. */
import { Screen } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { DataGroupForm, generations } from '../../kit/dataGroups/DataGroupForm';
import { groupFields } from '../../kit/dataGroups/groupRecord';
import type { GuestParams } from '../../kit/line/GuestLink';
import { type Candidate, SlaveChoice } from '../choice/SlaveChoice';
import { parseDevList } from '../slaveRecord';
import { converted } from '../units';

export interface SlaveGroupParams extends GuestParams {
  /** Those that are online, each with its own units. */
  devices: readonly Candidate[];
  /** Whose group is read while all are chosen: the first of `devices`. */
  firstOnLineDeviceId: number;
}

export class SlaveGroupEditor extends Screen<SlaveGroupParams> {
  readonly choice: SlaveChoice = new SlaveChoice(() => this.form.clear());

  readonly form: DataGroupForm = new DataGroupForm(this, {
    ...generations.second,
    units: () => this.choice.units,
    read: ground => {
      const add = this.choice.shown?.id ?? this.params.firstOnLineDeviceId;
      return `{"method":"gp_find","add":${add},"ground":${ground},"MAC":"${this.params.macAddress}"}`;
    },
    write: (ground, record) =>
      this.recipients.map(({ address: add, units }) => {
        const param = record.map((raw, position) => {
          const field = groupFields[position];
          return field ? converted(raw, field, this.choice.units, units) : raw;
        });
        return `{"method":"gp_write","ground":${ground},"add":${add},"MAC":"${this.params.macAddress}","param":[${param.join(',')}]}`;
      }),
    // For all, and for one that may be silent while others answer.
    showsFirst: () => this.choice.state.devices.every(({ id }) => id !== this.choice.state.chosen?.id),
    // One with other units may come back meanwhile.
    heard: report => this.choice.offer(parseDevList(report)),
  });

  /** Not all, once the slave that is read has dropped out: what was told since is another's, which another phone has read. */
  private get recipients() {
    const { state, shown } = this.choice;
    const isKnown = state.chosen || state.devices.some(({ id }) => id === shown?.id);
    return isKnown ? this.choice.recipients(groupFields) : [];
  }

  protected override open() {
    this.choice.offer(this.params.devices);
  }

  protected override close() {
    emit('refChuMoPingLieBiao');
  }
}
