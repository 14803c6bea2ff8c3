/** A device screen's line to its device over the broker. */
import type { Screen } from '../../../navigation/Screen';
import type { EventName } from '../../../shell/events';
import { mqttClient, mqttInit, type Message } from '../../../shell/mqtt';
import { parseRelaxedJson } from '../../../shell/relaxedJson';
import type { Report } from '../../../shell/report';

export class DeviceLink {
  private linked = false;

  constructor(
    private readonly screen: Screen,
    private readonly plan: {
      /** Subscriptions and first queries, in the order that the family needs. Runs again whenever the link is renewed. */
      connectQjMqtt: () => void;
      /** Full topics, and what each report does. Other devices' reports arrive here too and find nothing. */
      reports: Record<string, (report: Report) => void>;
      /** Events that renew the link. */
      renewOn: EventName[];
    },
  ) {}

  open(): void {
    mqttClient.on('messageReceived', this.received);
    this.screen.own(() => {
      mqttClient.removeListener('messageReceived', this.received);
      mqttClient.release(this);
    });
    for (const event of this.plan.renewOn) this.screen.listen(event, () => this.connect());
    // A page that opens during an outage hears its device once that is over, whatever else renews it.
    this.screen.listen('mqttChongLian', () => this.linked || this.connect());
    this.connect();
  }

  /** At once, or when the client has connected; never for a screen that has closed meanwhile. */
  private connect(): void {
    mqttInit(() => this.screen.isOpen && this.setUp());
  }

  private setUp(): void {
    this.plan.connectQjMqtt();
    this.linked = true;
  }

  /**
   * Sends a command now, or once the client has connected again, with everything in it made afresh: `again` is the whole
   * operation where that begins earlier, with a question. A connect that fails drops it: it goes out once or never.
   */
  command(act: () => void, again = act): void {
    if (mqttClient.isConnected()) return act();
    mqttInit(() => {
      if (!this.screen.isOpen) return;
      again();
      this.setUp();
    });
  }

  /** Tells whether the text went out. While the client is down it is lost. */
  publish(topic: string, text: string, qos: 0 | 1 = 1): boolean {
    if (!mqttClient.isConnected()) return false;
    mqttClient.send(topic, text, qos, false);
    return true;
  }

  subscribe(topic: string, qos: 0 | 1): void {
    mqttClient.subscribe(topic, qos, this);
  }

  private readonly received = ({ destinationName, payloadString }: Message): void => {
    const take = this.plan.reports[destinationName];
    // An empty text only clears what the broker kept.
    if (take && payloadString) take(parseRelaxedJson(payloadString) as Report);
  };
}
