/** The editor of the slaves' data groups: it reads one slave's, and writes to that slave or to all. It always sends over the broker. */
import { Screen } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { DataGroupForm, type GroupText } from '../../kit/dataGroups/DataGroupForm';
import { groupFields, type GroupRecord } from '../../kit/dataGroups/groupRecord';
import { GuestLink, type GuestParams } from '../../kit/line/GuestLink';
import { type Candidate, everybody, SlaveChoice } from '../choice/SlaveChoice';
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

  private get readFrom(): number | undefined {
    return this.choice.state.chosen?.id ?? this.params.firstOnLineDeviceId;
  }

  /** The first slave answers for all. */
  private text(address: number | undefined, group: number, text: string): GroupText {
    return {
      about: `${address === everybody ? this.readFrom : address} ${group}`,
      send: () => void (address !== undefined && this.link.send(text)),
    };
  }

  private read(group: number): GroupText {
    const { mac, readFrom } = this;
    return this.text(readFrom, group, `{"method":"gp_find","add":${readFrom},"ground":${group},"MAC":"${mac}"}`);
  }

  private write(group: number, record: GroupRecord): GroupText[] {
    const { choice, mac } = this;
    return choice.recipients(groupFields).map(({ address, units }) => {
      const own = record.map((raw, position) => {
        const field = groupFields[position];
        return field ? converted(raw, field, choice.units, units) : raw;
      });
      const param = `[${own.join(',')}]`;
      return this.text(
        address,
        group,
        `{"method":"gp_write","ground":${group},"add":${address},"MAC":"${mac}","param":${param}}`,
      );
    });
  }
}
