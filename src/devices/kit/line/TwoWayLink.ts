/** A screen's line to a device that reports over the broker and the LAN, and takes its commands from the broker alone. */
import type { Screen } from '../../../navigation/Screen';
import { type LanFamily, LanLink } from '../../../shell/links/lanLink';
import type { Report } from '../../../shell/links/report';
import { DeviceLink, type LinkPlan } from './DeviceLink';

interface TwoWayPlan extends LinkPlan {
  macAddress: string;
  lan: LanFamily;
  /** The device's status, as it came in a datagram. */
  overLan: (status: Report) => void;
}

export class TwoWayLink extends DeviceLink {
  readonly lan: LanLink;

  /** The set-up asks with "findport" and `lan.findText()` where the device is, and subscribes "returnport". */
  constructor(screen: Screen, { macAddress, lan, overLan, ...plan }: TwoWayPlan) {
    const { connectQjMqtt, reports } = plan;
    super(screen, {
      ...plan,
      reports: { ...reports, [`returnport${macAddress}`]: report => this.lan.returnPort(report) },
    });
    this.lan = new LanLink(lan, { macAddress, connectQjMqtt, reported: overLan });
  }

  override open(): void {
    super.open();
    this.lan.open();
    this.screen.own(() => this.lan.close());
  }

  /** For a page above. */
  get lanAddress() {
    const { realIp, realPort, remoteIP, remotePort } = this.lan.handOver();
    return { realIp, realPort, remoteIP, remotePort };
  }
}
