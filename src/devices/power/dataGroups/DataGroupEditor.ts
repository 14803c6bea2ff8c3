/** The editor of a supply's ten data groups, in both generations. It always sends over the broker. */
import { type Place, Screen } from '../../../navigation/Screen';
import type { ConnType } from '../../../shell/links/lanLink';
import type { Report } from '../../../shell/links/report';
import { DataGroupForm, type FormRules } from '../../kit/dataGroups/DataGroupForm';
import type { GroupRecord } from '../../kit/dataGroups/groupRecord';
import type { Question } from '../../kit/dataGroups/OpenQuestions';
import { GuestLink } from '../../kit/line/GuestLink';
import { SupplyUnits } from '../../kit/readings/SupplyUnits';
import type { DataGroupParams } from '../params';

interface Generation extends FormRules {
  topics: { read: string; write: string; reply: string };
  /** Of a reply, where other reports share its topic. */
  method?: string;
}

export const generations = {
  classic: { topics: { read: 'PowerGDRead', write: 'PowerGDWrite', reply: 'PowerGDReturn' }, byStatus: true },
  second: { topics: { read: 'APPWT', write: 'APPWT', reply: 'PROWT' }, method: 'gp_return', probeRow: true },
} satisfies Record<string, Generation>;

const texts = {
  read: (group: number) => `{"ground": ${group}}`,
  write: (group: number, record: GroupRecord) => `{"ground": ${group},"param":[${record.join(',')}]}`,
};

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
    const send = (topic: string, text: string, question: Question) => {
      const left = broker.publish(topic + mac, text);
      if (left) this.form.asked(question);
      return left;
    };
    this.form = new DataGroupForm(this, {
      ...rules,
      link: broker,
      units: () => units.known,
      read: group => send(topics.read, texts.read(group), { group }),
      write: (group, record) => send(topics.write, texts.write(group, record), { group, written: record }),
    });
  }

  protected override open() {
    this.link.open();
    this.link.whenLinked(() => this.form.powerGDRead(), { lacks: () => this.form.isWaiting });
  }
}
