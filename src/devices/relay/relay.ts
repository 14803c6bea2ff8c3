/** What single relays and offline controllers are told, and say, in the same words. */
import type { Screen } from '../../navigation/Screen';
import type { Report } from '../../shell/links/report';
import type { BusyOverlay } from '../kit/link/BusyOverlay';
import { toggleOptimistically } from '../kit/link/setOptimistically';
import type { DeviceLink } from '../kit/link/DeviceLink';
import { numberOf } from '../kit/readings/numberOf';

export interface RelayScreen extends Screen {
  readonly mac: string;
  /** `kaiGuan`: nothing until the relay has told. */
  readonly state: { kaiGuan: boolean | undefined };
  readonly link: DeviceLink;
  readonly busy: BusyOverlay;
}

export function toggleRelay(screen: RelayScreen): void {
  const { mac, state, link, busy } = screen;
  toggleOptimistically(screen, state, 'kaiGuan', to =>
    busy.commandThenShow(link, () => {
      const word = to ? 'open' : 'close';
      link.publish(`ServerProducerToClient${mac}`, `{"method":"operate","MAC":"${mac}","switch":"${word}"}`);
    }),
  );
}

export function requestInchingSetting({ mac, link }: RelayScreen): void {
  link.command(() => link.publish(`setselflock${mac}`, `{"method":"get","MAC":"${mac}","param":""}`));
}

/** For the PWM output that one product has: how much of the time it is on, in percent. */
export function sendDuty({ mac, link }: RelayScreen, duty: number): void {
  link.publish(`setpwmduty${mac}`, `{method: "setpwmduty",duty: ${duty}, mac: "${mac}"}`);
}

export function sendPwmSwitch({ mac, link }: RelayScreen, on: boolean): void {
  link.publish(`setpwmswitch${mac}`, `{method: "setpwmswitch",switch: ${on ? 1 : 0}, mac: "${mac}"}`);
}

/** Nothing new when the report does not say whether the output is on. */
export function parsePwmReport(report: Report): { duty?: number; zhanKongBiQiYong?: boolean } {
  const on = numberOf(report.switch);
  return on === 0 || on === 1 ? { duty: numberOf(report.duty) || 0, zhanKongBiQiYong: on === 1 } : {};
}
