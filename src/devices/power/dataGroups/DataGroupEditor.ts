/** The editor of a supply's ten data groups, in both generations. It always sends over the broker. */
import { type Place, Screen } from '../../../navigation/Screen';
import type { ConnType } from '../../../shell/links/lanLink';
import type { Report } from '../../../shell/links/report';
import { DataGroupForm, type FormPlan } from '../../kit/dataGroups/DataGroupForm';
import { GuestLink } from '../../kit/line/GuestLink';
import { SupplyUnits } from '../../kit/readings/SupplyUnits';
import type { DataGroupParams } from '../params';

interface Generation extends Pick<FormPlan, 'byStatus' | 'probeRow'> {
  topics: { read: string; write: string; reply: string };
  /** Of a reply, where other reports share its topic. */
  method?: string;
}

export const generations = {
  classic: { topics: { read: 'PowerGDRead', write: 'PowerGDWrite', reply: 'PowerGDReturn' }, byStatus: true },
  second: { topics: { read: 'APPWT', write: 'APPWT', reply: 'PROWT' }, method: 'gp_return', probeRow: true },
} satisfies Record<string, Generation>;

export class DataGroupEditor extends Screen<DataGroupParams> {
  readonly form: DataGroupForm;
  private readonly link: GuestLink;

  constructor(place: Place<DataGroupParams>, { topics, method, ...rules }: Generation) {
    super(place);
    const mac = this.params.macAddress;
    const units = new SupplyUnits(this);
    const replied = (report: Report, way: ConnType) =>
      (!method || report['method'] === method) && this.form.replied(report, way);
    this.link = new GuestLink(this, 'dataGroups', {
      tag: 'shujuzumonitor',
      connectQjMqtt: () => this.link.broker.subscribe(topics.reply + mac, 1),
      reports: { [topics.reply + mac]: report => replied(report, 1) },
      reported: (report, way) => way === 2 && replied(report, way),
      subscribed: () => this.form.powerGDRead(),
    });
    const { broker } = this.link;
    const text =
      (topic: string, group: number, param = '') =>
      () => {
        this.link.nameSupply();
        broker.publish(topic + mac, `{"ground": ${group}${param}}`);
      };
    this.form = new DataGroupForm(this, {
      ...rules,
      link: broker,
      units: () => units.known,
      read: group => text(topics.read, group),
      write: (group, record) => [text(topics.write, group, `,"param":[${record.join(',')}]`)],
    });
  }

  protected override open() {
    this.link.open();
    this.link.whenLinked(() => this.form.powerGDRead(), { lacks: () => this.form.isWaiting });
  }
}
