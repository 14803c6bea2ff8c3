/**
 * Sends commands to a regulator or a multi-channel controller. `param` is inserted into the command as it is, so a text
 * needs quotes.
 */
import type { BusyOverlay } from '../kit/link/BusyOverlay';
import { formatCommand } from '../kit/link/commandTexts';
import type { BrokerLink } from '../kit/link/BrokerLink';

export type CommandParam = string | number;

export class RegulatorCommands {
  private readonly topic: string;

  constructor(
    private readonly link: BrokerLink,
    private readonly busy: BusyOverlay,
    mac: string,
  ) {
    this.topic = `APPWT${mac}`;
  }

  queryStatus(): void {
    this.link.publish(this.topic, formatCommand('find', '""'));
  }

  /** Changes a setting of the device. The overlay is shown at once, until the next report. */
  wenDuSheBeiSet(method: string, param: CommandParam): void {
    this.busy.showThenSend(this.link, () => this.link.publish(this.topic, formatCommand(method, param)));
  }

  /** Sends a list of values. The overlay is shown when the command is sent, which may be after a reconnect. */
  commonArrayMessage(method: string, list: readonly CommandParam[]): void {
    const param = `[${list.join(',')}]`;
    this.busy.sendWithOverlay(this.link, () => this.link.publish(this.topic, formatCommand(method, param)));
  }

  /** Sends a command without the `time` field, which the inching commands don't have. */
  sendWithoutOverlay(method: string, param: CommandParam): void {
    this.link.sendWhenConnected(() => this.link.publish(this.topic, `{"method":"${method}","param":${param}}`));
  }
}
