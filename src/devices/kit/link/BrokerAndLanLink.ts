/** Connects a screen to a device that reports over the broker and the LAN, but takes commands only from the broker. */
import type { Screen } from '../../../navigation/Screen';
import { type LanFamily, LanLink } from '../../../shell/links/LanLink';
import type { Report } from '../../../shell/links/report';
import { BrokerLink, type BrokerLinkOptions } from './BrokerLink';

interface BrokerAndLanLinkOptions extends BrokerLinkOptions {
  macAddress: string;
  lan: LanFamily;
  /** Runs for each status that arrives in a datagram. */
  onLanReport: (status: Report) => void;
}

export class BrokerAndLanLink extends BrokerLink {
  readonly lan: LanLink;

  /** `connectQjMqtt` must subscribe to "returnport" and send `lan.formatFindPortQuery()` to "findport". */
  constructor(screen: Screen, { macAddress, lan, onLanReport, ...brokerOptions }: BrokerAndLanLinkOptions) {
    const { connectQjMqtt, reportHandlers } = brokerOptions;
    super(screen, {
      ...brokerOptions,
      reportHandlers: { ...reportHandlers, [`returnport${macAddress}`]: report => this.lan.handleReturnPort(report) },
    });
    this.lan = new LanLink(lan, { macAddress, connectQjMqtt, onStatus: onLanReport });
  }

  override open(): void {
    super.open();
    this.lan.open();
    this.screen.addCleanup(() => this.lan.close());
  }

  /** Route parameters for a subpage. */
  get lanAddress() {
    const { realIp, realPort, remoteIP, remotePort } = this.lan.toRouteParams();
    return { realIp, realPort, remoteIP, remotePort };
  }
}
