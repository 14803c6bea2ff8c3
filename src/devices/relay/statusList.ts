/** The line to devices that report their whole state as one list: offline controllers and power-on sticks. */
import type { Screen } from '../../navigation/Screen';
import type { Report } from '../../shell/links/report';
import { DeviceLink } from '../kit/line/DeviceLink';
import type { Upgrade } from '../kit/firmware/Upgrade';
import { secMs } from '../kit/line/texts';
import { textOf } from '../kit/readings/readings';

export interface StatusListScreen extends Screen {
  readonly mac: string;
  /** `guJianVersion` is the Wi-Fi module's firmware. */
  readonly state: { zaiXian?: boolean; guJianVersion: string };
  readonly upgrade: Upgrade;
}

export function statusListLink(
  screen: StatusListScreen,
  reported: (status: unknown[]) => void,
  more: Record<string, (report: Report) => void> = {},
): DeviceLink {
  const { mac, state, upgrade } = screen;
  let isTold = false;
  const link = new DeviceLink(screen, {
    renewOn: ['refSheBeiZaiXian'],
    connectQjMqtt() {
      link.publish(`findisonline${mac}`, `{method: "isOnline", mac: "${mac}", commandContent: ""}`);
      link.subscribe(`returnisonline${mac}`, 0);
      link.publish(`ServerProducerToClient${mac}`, `{"method": "find", "time": ${secMs()}}`, 0);
      link.subscribe(`ClientProducerToServer${mac}`, 0);
      link.subscribe(`returnversion${mac}`, 1);
      link.subscribe(`returnupdate${mac}`, 1);
      link.subscribe(`returnpwmduty${mac}`, 1);
      link.publish(`readpwmduty${mac}`, `{method: "readpwmduty", mac: "${mac}", commandContent: ""}`);
    },
    lacks: () => !isTold,
    reports: {
      [`returnisonline${mac}`]: ({ isOnLine, version }) =>
        Object.assign(state, { zaiXian: Boolean(isOnLine), guJianVersion: textOf(version) ?? '' }),
      [`ClientProducerToServer${mac}`]({ method, param }) {
        if (method === 'upload') upgrade.result(param);
        else if (method === undefined && Array.isArray(param)) {
          isTold = true;
          reported(param);
        }
      },
      [`returnupdate${mac}`]: ({ update }) => upgrade.result(update),
      ...more,
    },
  });
  return link;
}
