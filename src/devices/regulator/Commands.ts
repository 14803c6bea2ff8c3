/** The texts that go to a regulator or a multi-channel controller. A `param` stands in them as it is given. */
import type { BusyOverlay } from '../kit/link/BusyOverlay';
import { commandText } from '../kit/link/commandTexts';
import type { DeviceLink } from '../kit/link/DeviceLink';

export type Param = string | number;

export class Commands {
  private readonly topic: string;

  constructor(
    private readonly link: DeviceLink,
    private readonly busy: BusyOverlay,
    mac: string,
  ) {
    this.topic = `APPWT${mac}`;
  }

  find(): void {
    this.link.publish(this.topic, commandText('find', '""'));
  }

  /** The device's next status is the answer. */
  wenDuSheBeiSet(method: string, param: Param): void {
    this.busy.command(this.link, () => this.link.publish(this.topic, commandText(method, param)));
  }

  /** Under the cover once it goes out. */
  commonArrayMessage(method: string, list: readonly Param[]): void {
    this.link.command(() => this.wenDuSheBeiSet(method, `[${list.join(',')}]`));
  }

  /** Without a time and without the cover. */
  sendWithoutOverlay(method: string, param: Param): void {
    this.link.command(() => this.link.publish(this.topic, `{"method":"${method}","param":${param}}`));
  }
}
