/** A list that the back end stores for a device: the receivers of a notice channel, or the alarms that it sends. */
import type { Screen } from '../../navigation/Screen';
import { parseRecords, asText } from '../../shell/backEnd/records';
import { type Endpoint, isSignInExpired, type Value } from '../../shell/backEnd/rest';
import type { CreditParams } from '../kit/credits/creditCounts';
import { queryPropertiesList } from '../kit/settings/noticeChannels';

export interface DeviceProperty {
  businessId: string;
  /** The receiver as the user typed it, or the key of the alarm. */
  propertiesValue: string;
}

const endpoints = {
  add: { path: '/api/userDevice/addProperty', query: ['deviceBusinessId', 'property', 'type'] },
  delete: { path: '/api/userDevice/delProperty', query: ['businessId'] },
} satisfies Record<string, Endpoint>;

/** Loads and changes the list. After each change, it loads the list again. */
export class PropertyList {
  private isLoaded = false;

  constructor(
    private readonly screen: Screen<CreditParams>,
    private readonly type: string | undefined,
    /** Runs after each request. The entries are `undefined` if they are unknown, because loading them has failed. */
    private readonly onLoaded: (entries: DeviceProperty[] | undefined) => void,
  ) {}

  private get listQuery() {
    return { deviceBusinessId: this.screen.params.sheBeiBusinessId, type: this.type };
  }

  /** Loads the list. If it contains the value `added` several times, deletes the duplicates. */
  async load(added?: Value): Promise<void> {
    const onMissingAnswer = () => {
      // Keep the entries while the request is repeated.
      if (!this.isLoaded) this.onLoaded(undefined);
    };
    const answer = await this.screen.loadWithRetries(queryPropertiesList, this.listQuery, { onMissingAnswer });
    // The response is a list. `{}` stands for `null`, which is an empty list.
    this.isLoaded = Array.isArray(answer) || !Object.keys(answer).length;
    if (!this.isLoaded) return this.onLoaded(undefined);
    const entries = parseRecords<DeviceProperty>(answer, { businessId: asText, propertiesValue: asText });
    // The same value may also come from another phone, or from an earlier tap whose response was late.
    const duplicates = entries.filter(({ propertiesValue }) => propertiesValue === added).slice(1);
    for (const { businessId } of duplicates) void this.screen.sendRequest(endpoints.delete, { businessId });
    this.onLoaded(entries.filter(entry => !duplicates.includes(entry)));
  }

  /** `closeForm` runs when the back end has accepted the value, or when the user must sign in again. */
  add(property: string, closeForm?: () => void): Promise<void> {
    return this.sendChange(endpoints.add, { ...this.listQuery, property }, closeForm);
  }

  delete(businessId: string): Promise<void> {
    return this.sendChange(endpoints.delete, { businessId });
  }

  private sendChange(endpoint: Endpoint, values: Record<string, Value>, closeForm?: () => void): Promise<void> {
    return this.screen.runWithOverlay(async () => {
      const answer = await this.screen.sendRequest(endpoint, values);
      const closesForm = answer && (answer.success || isSignInExpired(endpoint, answer));
      if (closesForm) closeForm?.();
      const isAccepted = this.screen.showResult(endpoint, answer);
      // After a failure, don't wait for the list: while the phone is disconnected, the overlay would stay.
      if (isAccepted) await this.load(values['property']);
      else void this.load();
    });
  }
}
