/**
 * Connects a screen to a device that reports its whole status as one list: an offline controller or a power-on stick.
 */
import type { Screen } from '../../navigation/Screen';
import type { Report } from '../../shell/links/report';
import { BrokerLink } from '../kit/link/BrokerLink';
import type { Upgrade } from '../kit/firmware/Upgrade';
import { formatUnixTime } from '../kit/link/commandTexts';
import { parseShortText } from '../kit/readings/readings';

export interface StatusListScreen extends Screen {
  readonly mac: string;
  readonly state: {
    /** Whether the device is online. */
    zaiXian?: boolean;
    /** The firmware version of the Wi-Fi module. */
    guJianVersion: string;
  };
  readonly upgrade: Upgrade;
}

export function createStatusListLink(
  screen: StatusListScreen,
  /** Runs for each reported status. */
  onStatus: (status: unknown[]) => void,
  /** Handlers for other reports of the device, by topic with the MAC address. */
  additionalHandlers: Record<string, (report: Report) => void> = {},
): BrokerLink {
  const { mac, state, upgrade } = screen;
  let hasReported = false;
  const link = new BrokerLink(screen, {
    refreshOn: ['refSheBeiZaiXian'],
    connectQjMqtt() {
      link.publish(`findisonline${mac}`, `{method: "isOnline", mac: "${mac}", commandContent: ""}`);
      link.subscribe(`returnisonline${mac}`, 0);
      link.publish(`ServerProducerToClient${mac}`, `{"method": "find", "time": ${formatUnixTime()}}`, 0);
      link.subscribe(`ClientProducerToServer${mac}`, 0);
      link.subscribe(`returnversion${mac}`, 1);
      link.subscribe(`returnupdate${mac}`, 1);
      link.subscribe(`returnpwmduty${mac}`, 1);
      link.publish(`readpwmduty${mac}`, `{method: "readpwmduty", mac: "${mac}", commandContent: ""}`);
    },
    needsData: () => !hasReported,
    reportHandlers: {
      [`returnisonline${mac}`]: ({ isOnLine, version }) =>
        Object.assign(state, {
          zaiXian: Boolean(isOnLine),
          guJianVersion: parseShortText(version) || state.guJianVersion,
        }),
      [`ClientProducerToServer${mac}`]({ method, param }) {
        if (method === 'upload') upgrade.applyResultCode(param);
        // Only the status has no method.
        if (method === undefined && Array.isArray(param)) {
          hasReported = true;
          onStatus(param);
        }
      },
      [`returnupdate${mac}`]: ({ update }) => upgrade.applyResultCode(update),
      ...additionalHandlers,
    },
  });
  return link;
}
