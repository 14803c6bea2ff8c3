/** The texts that go to a regulator or a multi-channel controller. A `param` stands in them as it is given. */
import type { Busy } from '../kit/line/Busy';
import { commandText } from '../kit/line/texts';
import type { DeviceLink } from '../kit/line/DeviceLink';

export type Param = string | number;

export class Commands {
  private readonly topic: string;

  constructor(
    private readonly link: DeviceLink,
    private readonly busy: Busy,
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
  tell(method: string, param: Param): void {
    this.link.command(() => this.link.publish(this.topic, `{"method":"${method}","param":${param}}`));
  }
}
