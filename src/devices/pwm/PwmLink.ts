/** A page's line to its generator. Each page has one of its own, and the one on top has the socket. */
import type { Screen } from '../../navigation/Screen';
import { type HandedOver, ThreeWayLink, type ThreeWayPlan } from '../kit/line/ThreeWayLink';
import { commandText, type Param, type Query, queryText } from './protocol';

export interface PwmPlan extends Pick<ThreeWayPlan, 'macAddress' | 'from' | 'reports' | 'renewOn' | 'lacks'> {
  subscribes?: { topics: readonly string[]; qos: 0 | 1 };
  /** In this order, and over the broker whatever the way. */
  asks: readonly (Query | 'findport')[];
  /** By method. Each tells whether it could read its list. */
  takes: Partial<Record<'pwm_return' | 'CH-SETTING' | 'SETTING', (param: unknown[]) => boolean>>;
}

export class PwmLink extends ThreeWayLink {
  constructor(screen: Screen, { subscribes, asks, takes, ...plan }: PwmPlan) {
    const mac = plan.macAddress;
    super(screen, 'pwm', {
      ...plan,
      connectQjMqtt: () => {
        subscribes?.topics.forEach(topic => this.broker.subscribe(topic + mac, subscribes.qos));
        for (const query of asks)
          if (query === 'findport') this.broker.publish(`findport${mac}`, this.lan.findText());
          else this.broker.publish(`APPWT${mac}`, queryText(query));
      },
      reported: ({ method, param }, way) => {
        const take = Object.entries(takes).find(([name]) => name === method)?.[1];
        if (!take || !Array.isArray(param)) return;
        // Such a datagram is as good as an unreadable one.
        if (!take(param) && way === 3) this.changeConnType(1);
      },
    });
  }

  /** One number or a list, in the form of the way that it takes. */
  sheBeiSet(method: string, param: Param, blank?: string): void {
    this.command(() => this.send(commandText(this.connType, method, param, blank)));
  }

  /** Route parameters for a page above, which makes its own socket. */
  get handedOver(): HandedOver {
    const { connType, connStat, realIp, remoteIP, remotePort, udpIsConnect } = this.handOver();
    return { connType, connStat, realIp, remoteIP, remotePort, udpIsConnect };
  }
}
