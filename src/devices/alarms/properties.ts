/** The lists that the back end keeps for a device: a channel's receivers, and the notice items that it sends. */
import type { Screen } from '../../navigation/Screen';
import { recordsOf, text } from '../../shell/backEnd/records';
import type { Endpoint, Value } from '../../shell/backEnd/rest';
import type { CreditParams } from '../kit/credits/counts';

export interface DeviceProperty {
  businessId: string;
  /** A receiver as it was typed, or an item's key. */
  propertiesValue: string;
}

const calls = {
  list: { path: '/api/userDevice/queryPropertiesList', query: ['deviceBusinessId', 'type'] },
  add: { path: '/api/userDevice/addProperty', query: ['deviceBusinessId', 'property', 'type'] },
  delete: { path: '/api/userDevice/delProperty', query: ['businessId'] },
} satisfies Record<string, Endpoint>;

/** One list. It is never changed here: after each change it is loaded again. */
export class Properties {
  constructor(
    private readonly screen: Screen<CreditParams>,
    private readonly type: string | undefined,
    private readonly loaded: (entries: DeviceProperty[]) => void,
  ) {}

  private get list() {
    return { deviceBusinessId: this.screen.params.sheBeiBusinessId, type: this.type };
  }

  /** The answer is a bare list; any other counts as an empty one. What was just added is kept once. */
  async load(added?: Value): Promise<void> {
    const answer = await this.screen.askToRead(calls.list, this.list);
    const entries = recordsOf<DeviceProperty>(answer, { businessId: text, propertiesValue: text });
    // Another phone, or a tap whose answer came late, has added it too.
    const again = entries.filter(({ propertiesValue }) => propertiesValue === added).slice(1);
    for (const { businessId } of again) void this.screen.ask(calls.delete, { businessId });
    this.loaded(entries.filter(entry => !again.includes(entry)));
  }

  add(property: string): Promise<void> {
    return this.change(calls.add, { ...this.list, property });
  }

  delete(businessId: string): Promise<void> {
    return this.change(calls.delete, { businessId });
  }

  private change(call: Endpoint, values: Record<string, Value>): Promise<void> {
    return this.screen.order(async () => {
      const answer = await this.screen.call(call, values);
      if (!answer) return void this.load();
      this.screen.toast(answer.successMsg?.[0]);
      await this.load(values['property']);
    });
  }
}
