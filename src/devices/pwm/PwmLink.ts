/** A page's line to its generator. Each page has one of its own, and the one on top has the socket. */
import type { Screen } from '../../navigation/Screen';
import {
  type LinkRouteParams,
  MultiTransportLink,
  type MultiTransportLinkOptions,
} from '../kit/link/MultiTransportLink';
import { commandText, type Param, type Query, queryText } from './protocol';

export interface PwmLinkOptions extends Pick<
  MultiTransportLinkOptions,
  'macAddress' | 'from' | 'reportHandlers' | 'reconnectOn' | 'needsData'
> {
  subscriptions?: { topics: readonly string[]; qos: 0 | 1 };
  /** In this order, and over the broker whatever the way. */
  queries: readonly (Query | 'findport')[];
  /** By method. Each tells whether it could read its list. */
  paramHandlers: Partial<Record<'pwm_return' | 'CH-SETTING' | 'SETTING', (param: unknown[]) => boolean>>;
}

export class PwmLink extends MultiTransportLink {
  constructor(screen: Screen, { subscriptions, queries, paramHandlers, ...options }: PwmLinkOptions) {
    const mac = options.macAddress;
    super(screen, 'pwm', {
      ...options,
      connectQjMqtt: () => {
        subscriptions?.topics.forEach(topic => this.broker.subscribe(topic + mac, subscriptions.qos));
        for (const query of queries)
          if (query === 'findport') this.broker.publish(`findport${mac}`, this.lan.findText());
          else this.broker.publish(`APPWT${mac}`, queryText(query));
      },
      onReport: ({ method, param }, transport) => {
        const handler = Object.entries(paramHandlers).find(([name]) => name === method)?.[1];
        if (!handler || !Array.isArray(param)) return;
        // Such a datagram is as good as an unreadable one.
        if (!handler(param) && transport === 3) this.changeConnType(1);
      },
    });
  }

  /** One number or a list, in the form of the way that it takes. */
  sheBeiSet(method: string, param: Param, spaceBeforeTime?: string): void {
    this.command(() => this.send(commandText(this.connType, method, param, spaceBeforeTime)));
  }

  /** Route parameters for a page above, which makes its own socket. */
  get routeParams(): LinkRouteParams {
    const { connType, connStat, realIp, remoteIP, remotePort, udpIsConnect } = this.toRouteParams();
    return { connType, connStat, realIp, remoteIP, remotePort, udpIsConnect };
  }
}
