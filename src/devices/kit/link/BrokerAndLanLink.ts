/** A screen's line to a device that reports over the broker and the LAN, and takes its commands from the broker alone. */
import type { Screen } from '../../../navigation/Screen';
import { type LanFamily, LanLink } from '../../../shell/links/LanLink';
import type { Report } from '../../../shell/links/report';
import { DeviceLink, type DeviceLinkOptions } from './DeviceLink';

interface BrokerAndLanLinkOptions extends DeviceLinkOptions {
  macAddress: string;
  lan: LanFamily;
  /** The device's status, as it came in a datagram. */
  onLanReport: (status: Report) => void;
}

export class BrokerAndLanLink extends DeviceLink {
  readonly lan: LanLink;

  /** The set-up asks with "findport" and `lan.findText()` where the device is, and subscribes "returnport". */
  constructor(screen: Screen, { macAddress, lan, onLanReport, ...brokerOptions }: BrokerAndLanLinkOptions) {
    const { connectQjMqtt, reportHandlers } = brokerOptions;
    super(screen, {
      ...brokerOptions,
      reportHandlers: { ...reportHandlers, [`returnport${macAddress}`]: report => this.lan.returnPort(report) },
    });
    this.lan = new LanLink(lan, { macAddress, connectQjMqtt, onStatus: onLanReport });
  }

  override open(): void {
    super.open();
    this.lan.open();
    this.screen.addCleanup(() => this.lan.close());
  }

  /** For a page above. */
  get lanAddress() {
    const { realIp, realPort, remoteIP, remotePort } = this.lan.toRouteParams();
    return { realIp, realPort, remoteIP, remotePort };
  }
}
