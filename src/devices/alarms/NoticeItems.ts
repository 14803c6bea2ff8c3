/** The screen where the user chooses through which channels the back end sends each alarm of a device. */
import { Screen, observableState } from '../../navigation/Screen';
import { t } from '../../shell/i18n';
import { parseRecords, asText } from '../../shell/backEnd/records';
import type { Endpoint } from '../../shell/backEnd/rest';
import type { CreditParams } from '../kit/credits/creditCounts';
import { loadList } from '../kit/lists/loadList';
import { type NoticeChannel, noticeChannels } from '../kit/settings/noticeChannels';
import { type DeviceProperty, PropertyList } from './PropertyList';

/** An alarm that the product can raise. */
interface NoticeItem {
  key: string;
  name: string;
}

/** The checkbox that says whether an alarm is sent through a channel. */
export interface ChannelItem {
  /** The key of the alarm. */
  key: string;
  /** The id of the back end's entry for this alarm and channel. Without an entry, the box isn't checked. */
  businessId?: string;
}

const getSysConfig: Endpoint = { path: '/api/user/getSysConfig', query: ['configKey'] };

export class NoticeItems extends Screen<CreditParams> {
  readonly state = observableState({
    /** The alarms. `undefined` until the back end has sent a valid list. */
    itemsNotice: undefined as NoticeItem[] | undefined,
    hasLoadingFailed: false,
    /** The checkboxes of each channel, by `noticeItemsType`. */
    itemsByType: {} as Record<string, ChannelItem[]>,
  });

  protected override onOpen() {
    void this.loadNoticeItems();
  }

  async loadNoticeItems() {
    const { state } = this;
    const configKey = this.params.productBusinessId;
    await loadList(this, state, getSysConfig, { configKey }, result => (state.itemsNotice = parseNoticeItems(result)));
    state.hasLoadingFailed = !state.itemsNotice;
    if (state.hasLoadingFailed) return;
    for (const channel of Object.values(noticeChannels)) void this.createPropertyList(channel).load();
  }

  private createPropertyList({ noticeItemsType: type }: NoticeChannel) {
    return new PropertyList(this, type, entries => this.setNoticeCheckStatus(type, entries));
  }

  /** Updates a channel's checkboxes. Each entry checks only one box, so it is removed from `entries` afterwards. */
  private setNoticeCheckStatus(type: string, entries: DeviceProperty[]) {
    const channelItems = (this.state.itemsNotice ?? []).map(({ key }): ChannelItem => {
      const entry = entries.find(({ propertiesValue }) => propertiesValue === key);
      if (entry) entries.splice(entries.indexOf(entry), 1);
      return { key, businessId: entry?.businessId };
    });
    this.state.itemsByType = { ...this.state.itemsByType, [type]: channelItems };
  }

  /** The channel's checkboxes, in the order of the alarms. `undefined` until they are loaded. */
  getChannelItems(channel: NoticeChannel): readonly ChannelItem[] | undefined {
    return this.state.itemsByType[channel.noticeItemsType];
  }

  async toggleCheckbox(channel: NoticeChannel, { key, businessId }: ChannelItem) {
    if (businessId !== undefined) await this.createPropertyList(channel).delete(businessId);
    else if (key) await this.createPropertyList(channel).add(key);
    else this.toast(t('内容不能为空'));
  }
}

/** Reads the alarms from the product's configuration. Returns `undefined` if it isn't valid JSON. */
function parseNoticeItems(configuration: unknown): NoticeItem[] | undefined {
  if (configuration === null || configuration === '') return [];
  try {
    return parseRecords(JSON.parse(asText(configuration)), { key: asText, name: asText });
  } catch {
    return undefined;
  }
}
