/** Messages that single relays and offline controllers have in common. */
import type { Screen } from '../../navigation/Screen';
import type { Report } from '../../shell/links/report';
import type { BusyOverlay } from '../kit/link/BusyOverlay';
import { toggleOptimistically } from '../kit/link/setOptimistically';
import type { BrokerLink } from '../kit/link/BrokerLink';
import { parseNumber } from '../kit/readings/parseNumber';

export interface RelayScreen extends Screen {
  readonly mac: string;
  readonly state: {
    /** Whether the relay is on. `undefined` until the device reports it. */
    kaiGuan: boolean | undefined;
  };
  readonly link: BrokerLink;
  readonly busy: BusyOverlay;
}

export function toggleRelay(screen: RelayScreen): void {
  const { mac, state, link, busy } = screen;
  toggleOptimistically(screen, state, 'kaiGuan', newValue => {
    const word = newValue === 1 ? 'open' : 'close';
    busy.sendWithOverlay(link, () => {
      link.publish(`ServerProducerToClient${mac}`, `{"method":"operate","MAC":"${mac}","switch":"${word}"}`);
    });
  });
}

export function queryInchingSetting({ mac, link }: RelayScreen): void {
  link.sendWhenConnected(() => link.publish(`setselflock${mac}`, `{"method":"get","MAC":"${mac}","param":""}`));
}

/** Sets the duty cycle of the PWM output, in percent. Only one product has this output. */
export function sendPwmDuty({ mac, link }: RelayScreen, duty: number): void {
  link.publish(`setpwmduty${mac}`, `{method: "setpwmduty",duty: ${duty}, mac: "${mac}"}`);
}

export function sendPwmSwitchState({ mac, link }: RelayScreen, on: boolean): void {
  link.publish(`setpwmswitch${mac}`, `{method: "setpwmswitch",switch: ${on ? 1 : 0}, mac: "${mac}"}`);
}

/** Parses the state of the PWM output. Returns an empty object if the report doesn't say whether the output is on. */
export function parsePwmReport(report: Report): {
  duty?: number;
  /** Whether the PWM output is on. */
  zhanKongBiQiYong?: boolean;
} {
  const on = parseNumber(report.switch);
  if (on !== 0 && on !== 1) return {};
  return { duty: parseNumber(report.duty) || 0, zhanKongBiQiYong: on === 1 };
}
