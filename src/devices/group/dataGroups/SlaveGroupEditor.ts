/** The editor of the slaves' data groups: it reads one slave's, and writes to that slave or to all. It always sends over the broker. */
import { Screen } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { DataGroupForm } from '../../kit/dataGroups/DataGroupForm';
import { groupFields, type GroupRecord } from '../../kit/dataGroups/groupRecord';
import type { Question } from '../../kit/dataGroups/OpenQuestions';
import { GuestLink, type GuestParams } from '../../kit/line/GuestLink';
import { type Candidate, SlaveChoice } from '../choice/SlaveChoice';
import { converted, sameUnits, type Units } from '../units';

export interface SlaveGroupParams extends GuestParams {
  /** The slaves to choose from, each with its own units. */
  devices: readonly Candidate[];
  /** Those that are not offered, but would obey a write to all. */
  bystanders: readonly Candidate[];
  /** Whose group is read while all are chosen: the first of `devices`. */
  firstOnLineDeviceId: number;
}

const texts = {
  read: (add: number, group: number, mac: string) =>
    `{"method":"gp_find","add":${add},"ground":${group},"MAC":"${mac}"}`,
  write: (add: number, group: number, mac: string, record: GroupRecord) =>
    `{"method":"gp_write","ground":${group},"add":${add},"MAC":"${mac}","param":[${record.join(',')}]}`,
};

export class SlaveGroupEditor extends Screen<SlaveGroupParams> {
  private readonly mac = this.params.macAddress ?? '';
  private readonly link: GuestLink = new GuestLink(this, 'dataGroups', {
    tag: 'shujuzumonitor',
    connectQjMqtt: () => this.link.broker.subscribe(`PROWT${this.mac}`, 1),
    reported: (report, way) => report['method'] === 'gp_return' && this.form.replied(report, way),
    subscribed: () => this.form.powerGDRead(),
  });

  readonly choice: SlaveChoice = new SlaveChoice(() => {
    this.form.clear();
    this.form.powerGDRead();
  });

  readonly form: DataGroupForm = new DataGroupForm(this, {
    probeRow: true,
    writesShown: true,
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

  /** `units` are those of the slave that is read or written. */
  private send(text: string, units: Units, question: Question): boolean {
    const left = this.link.send(text);
    if (left) this.form.asked({ ...question, isReadable: () => sameUnits(units, this.choice.units) });
    return left;
  }

  private read(group: number): void {
    const address = this.choice.state.chosen?.id ?? this.params.firstOnLineDeviceId;
    if (address !== undefined) this.send(texts.read(address, group, this.mac), this.choice.units, { group });
  }

  private write(group: number, record: GroupRecord): boolean {
    const { choice } = this;
    return choice.recipients(groupFields).every(({ address, units }) => {
      const own = record.map((raw, position) => {
        const field = groupFields[position];
        return field ? converted(raw, field, choice.units, units) : raw;
      });
      return this.send(texts.write(address, group, this.mac, own), units, { group, written: own });
    });
  }
}
