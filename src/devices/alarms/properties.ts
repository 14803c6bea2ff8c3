/** The lists that the back end keeps for a device: a channel's receivers, and the notice items that it sends. */
import type { Screen } from '../../navigation/Screen';
import { parseRecords, asText } from '../../shell/backEnd/records';
import type { Endpoint, Value } from '../../shell/backEnd/rest';
import type { CreditParams } from '../kit/credits/counts';

export interface DeviceProperty {
  businessId: string;
  /** A receiver as it was typed, or an item's key. */
  propertiesValue: string;
}

const endpoints = {
  list: { path: '/api/userDevice/queryPropertiesList', query: ['deviceBusinessId', 'type'] },
  add: { path: '/api/userDevice/addProperty', query: ['deviceBusinessId', 'property', 'type'] },
  delete: { path: '/api/userDevice/delProperty', query: ['businessId'] },
} satisfies Record<string, Endpoint>;

/** One list. It is never changed here: after each change it is loaded again. */
export class Properties {
  constructor(
    private readonly screen: Screen<CreditParams>,
    private readonly type: string | undefined,
    private readonly onLoaded: (entries: DeviceProperty[]) => void,
  ) {}

  private get listQuery() {
    return { deviceBusinessId: this.screen.params.sheBeiBusinessId, type: this.type };
  }

  /** The answer is a bare list; any other counts as an empty one. What was just added is kept once. */
  async load(added?: Value): Promise<void> {
    const answer = await this.screen.loadAnswer(endpoints.list, this.listQuery);
    const entries = parseRecords<DeviceProperty>(answer, { businessId: asText, propertiesValue: asText });
    // Another phone, or a tap whose answer came late, has added it too.
    const duplicates = entries.filter(({ propertiesValue }) => propertiesValue === added).slice(1);
    for (const { businessId } of duplicates) void this.screen.sendRequest(endpoints.delete, { businessId });
    this.onLoaded(entries.filter(entry => !duplicates.includes(entry)));
  }

  add(property: string): Promise<void> {
    return this.sendChange(endpoints.add, { ...this.listQuery, property });
  }

  delete(businessId: string): Promise<void> {
    return this.sendChange(endpoints.delete, { businessId });
  }

  private sendChange(endpoint: Endpoint, values: Record<string, Value>): Promise<void> {
    return this.screen.runWithOverlay(async () => {
      const answer = await this.screen.requestOrShowRefusal(endpoint, values);
      if (!answer) return void this.load();
      this.screen.toast(answer.successMsg?.[0]);
      await this.load(values['property']);
    });
  }
}
