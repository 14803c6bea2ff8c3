/**
 * Connects a screen to its PWM generator. Each screen has its own link, and the LAN socket belongs to the topmost
 * screen.
 */
import type { Screen } from '../../navigation/Screen';
import { transports } from '../../shell/links/LanLink';
import {
  type LinkRouteParams,
  MultiTransportLink,
  type MultiTransportLinkOptions,
} from '../kit/link/MultiTransportLink';
import { formatCommand, type Param, type Query, formatQuery } from './protocol';

export interface PwmLinkOptions extends Pick<
  MultiTransportLinkOptions,
  'macAddress' | 'inheritedLink' | 'reportHandlers' | 'refreshOn' | 'needsData'
> {
  subscriptions?: { topics: readonly string[]; qos: 0 | 1 };
  /**
   * Sent in this order over the broker when the link opens and after each reconnect. If there was no reply over the
   * broker, also sent over Bluetooth or the LAN. "findport" queries the device's LAN address.
   */
  queries: readonly (Query | 'findport')[];
  /** By method of the report: the handler for its `param`. Returns whether `param` was valid. */
  paramHandlers: Partial<Record<'pwm_return' | 'CH-SETTING' | 'SETTING', (param: unknown[]) => boolean>>;
}

/** The time for a reply over the broker after Bluetooth or the LAN has connected, in ms. */
const brokerReplyTime = 1000;

export class PwmLink extends MultiTransportLink {
  constructor(screen: Screen, { subscriptions, queries, paramHandlers, ...options }: PwmLinkOptions) {
    const mac = options.macAddress;
    const reportedMethods = new Set<unknown>();
    /**
     * Queries the limits and settings of a generator that isn't connected to the broker. Over Bluetooth and the LAN, it
     * only reports its status by itself.
     */
    const queryMissingDataDirectly = () => {
      const { connType } = this;
      if (connType === transports.broker) return;
      for (const query of queries) {
        const isQueryForSettings = query === 'CH-SETTING' || query === 'SETTING';
        if (!isQueryForSettings || reportedMethods.has(query)) continue;
        const text = formatCommand(connType, query, 0);
        if (connType === transports.bluetooth) void this.bluetooth.link.write(text);
        else this.lan.sendUdpMessage(text);
      }
    };
    super(screen, 'pwm', {
      ...options,
      connectQjMqtt: () => {
        subscriptions?.topics.forEach(topic => this.broker.subscribe(topic + mac, subscriptions.qos));
        for (const query of queries) {
          if (query === 'findport') this.broker.publish(`findport${mac}`, this.lan.formatFindPortQuery());
          else this.broker.publish(`APPWT${mac}`, formatQuery(query));
        }
      },
      onReport: ({ method, param }, transport) => {
        const handler = Object.entries(paramHandlers).find(([name]) => name === method)?.[1];
        if (!handler || !Array.isArray(param)) return;
        // After an invalid datagram, commands go over the broker. `LanLink` does the same for datagrams that it can't
        // parse.
        const isValid = handler(param);
        if (isValid) reportedMethods.add(method);
        if (!isValid && transport === transports.lan) this.changeConnType(transports.broker);
      },
      onTransportChange: to => {
        if (to !== transports.broker) screen.runAfter(brokerReplyTime, queryMissingDataDirectly);
      },
    });
  }

  /** "Set device": sends a command in the format of the transport in use. */
  sheBeiSet(method: string, param: Param, spaceBeforeTime?: string): void {
    this.sendWhenConnected(() => this.send(formatCommand(this.connType, method, param, spaceBeforeTime)));
  }

  /** Route parameters for a subpage, which opens its own socket. */
  get routeParams(): LinkRouteParams {
    const { connType, connStat, realIp, remoteIP, remotePort, udpIsConnect } = this.toRouteParams();
    const { isOnlineAtBroker } = this;
    return { connType, connStat, realIp, remoteIP, remotePort, udpIsConnect, isOnlineAtBroker };
  }
}
