/** The editor of the slaves' data groups: it reads one slave's, and writes to that slave or to all. It always sends over the broker. */
import { Screen } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { DataGroupForm } from '../../kit/dataGroups/DataGroupForm';
import { groupFields, type GroupRecord } from '../../kit/dataGroups/groupRecord';
import { GuestLink, type GuestParams } from '../../kit/line/GuestLink';
import { type Candidate, SlaveChoice } from '../choice/SlaveChoice';
import { converted } from '../units';

export interface SlaveGroupParams extends GuestParams {
  /** The slaves to choose from, each with its own units. */
  devices: readonly Candidate[];
  /** Those that are not offered, but would obey a write to all. */
  bystanders: readonly Candidate[];
  /** Whose group is read while all are chosen: the first of `devices`. */
  firstOnLineDeviceId: number;
}

export class SlaveGroupEditor extends Screen<SlaveGroupParams> {
  private readonly mac = this.params.macAddress ?? '';
  private readonly link: GuestLink = new GuestLink(this, 'dataGroups', {
    tag: 'shujuzumonitor',
    connectQjMqtt: () => this.link.broker.subscribe(`PROWT${this.mac}`, 1),
    reported: (report, way) => report['method'] === 'gp_return' && this.form.replied(report, way),
    subscribed: () => this.form.powerGDRead(),
  });

  readonly choice: SlaveChoice = new SlaveChoice(() => this.form.clear());

  readonly form: DataGroupForm = new DataGroupForm(this, {
    probeRow: true,
    link: this.link.broker,
    units: () => this.choice.units,
    read: group => this.read(group),
    write: (group, record) => this.write(group, record),
  });

  protected override open() {
    this.choice.offer(this.params.devices ?? [], this.params.bystanders ?? []);
    this.link.open();
    this.link.whenLinked(() => this.form.powerGDRead(), { lacks: () => this.form.isWaiting });
  }

  protected override close() {
    emit('refChuMoPingLieBiao');
  }

  private read(group: number): () => void {
    const address = this.choice.state.chosen?.id ?? this.params.firstOnLineDeviceId;
    const text = `{"method":"gp_find","add":${address},"ground":${group},"MAC":"${this.mac}"}`;
    return () => void (address !== undefined && this.link.send(text));
  }

  private write(group: number, record: GroupRecord): (() => void)[] {
    const { choice, mac } = this;
    return choice.recipients(groupFields).map(({ address, units }) => {
      const own = record.map((raw, position) => {
        const field = groupFields[position];
        return field ? converted(raw, field, choice.units, units) : raw;
      });
      const param = `[${own.join(',')}]`;
      const text = `{"method":"gp_write","ground":${group},"add":${address},"MAC":"${mac}","param":${param}}`;
      return () => void this.link.send(text);
    });
  }
}
