/** What single relays and offline controllers are told, and say, in the same words. */
import type { Report } from '../../shell/links/report';
import type { Busy } from '../kit/line/Busy';
import type { DeviceLink } from '../kit/line/DeviceLink';
import { numberOf } from '../kit/readings/numberOf';

export interface RelayScreen {
  readonly mac: string;
  /** `kaiGuan`: nothing until the relay has told. */
  readonly state: { kaiGuan: boolean | undefined };
  readonly link: DeviceLink;
  readonly busy: Busy;
}

/** Only the relay's own report turns the picture. Nothing is the opposite of a state that nobody knows. */
export function toggle({ mac, state, link, busy }: RelayScreen): void {
  if (state.kaiGuan === undefined) return;
  const to = state.kaiGuan ? 'close' : 'open';
  link.command(() => {
    link.publish(`ServerProducerToClient${mac}`, `{"method":"operate","MAC":"${mac}","switch":"${to}"}`);
    busy.caoZuoZhongEnable();
  });
}

export function askInching({ mac, link }: RelayScreen): void {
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
export function pwmOf(report: Report): { duty?: number; zhanKongBiQiYong?: boolean } {
  const on = numberOf(report.switch);
  return on === 0 || on === 1 ? { duty: numberOf(report.duty) || 0, zhanKongBiQiYong: on === 1 } : {};
}
