/** The line to devices that report their whole state as one list: offline controllers and power-on sticks. */
import type { Screen } from '../../navigation/Screen';
import type { Report } from '../../shell/links/report';
import { DeviceLink } from '../kit/link/DeviceLink';
import type { Upgrade } from '../kit/firmware/Upgrade';
import { unixTimeText } from '../kit/link/commandTexts';
import { textOf } from '../kit/readings/readings';

export interface StatusListScreen extends Screen {
  readonly mac: string;
  /** `guJianVersion` is the Wi-Fi module's firmware. */
  readonly state: { zaiXian?: boolean; guJianVersion: string };
  readonly upgrade: Upgrade;
}

export function statusListLink(
  screen: StatusListScreen,
  onStatus: (status: unknown[]) => void,
  moreHandlers: Record<string, (report: Report) => void> = {},
): DeviceLink {
  const { mac, state, upgrade } = screen;
  let hasReported = false;
  const link = new DeviceLink(screen, {
    reconnectOn: ['refSheBeiZaiXian'],
    connectQjMqtt() {
      link.publish(`findisonline${mac}`, `{method: "isOnline", mac: "${mac}", commandContent: ""}`);
      link.subscribe(`returnisonline${mac}`, 0);
      link.publish(`ServerProducerToClient${mac}`, `{"method": "find", "time": ${unixTimeText()}}`, 0);
      link.subscribe(`ClientProducerToServer${mac}`, 0);
      link.subscribe(`returnversion${mac}`, 1);
      link.subscribe(`returnupdate${mac}`, 1);
      link.subscribe(`returnpwmduty${mac}`, 1);
      link.publish(`readpwmduty${mac}`, `{method: "readpwmduty", mac: "${mac}", commandContent: ""}`);
    },
    needsData: () => !hasReported,
    reportHandlers: {
      [`returnisonline${mac}`]: ({ isOnLine, version }) =>
        Object.assign(state, { zaiXian: Boolean(isOnLine), guJianVersion: textOf(version) ?? '' }),
      [`ClientProducerToServer${mac}`]({ method, param }) {
        if (method === 'upload') upgrade.applyResult(param);
        else if (method === undefined && Array.isArray(param)) {
          hasReported = true;
          onStatus(param);
        }
      },
      [`returnupdate${mac}`]: ({ update }) => upgrade.applyResult(update),
      ...moreHandlers,
    },
  });
  return link;
}
