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
    /** The checkboxes of each channel, by `noticeItemsType`. `undefined` if loading them has failed. */
    itemsByType: {} as Record<string, ChannelItem[] | undefined>,
  });
  private readonly propertyLists = new Map(
    Object.values(noticeChannels).map((channel: NoticeChannel) => [channel, this.createPropertyList(channel)]),
  );

  protected override onOpen() {
    void this.loadNoticeItems();
  }

  async loadNoticeItems() {
    const { state } = this;
    state.itemsByType = {};
    const configKey = this.params.productBusinessId;
    await loadList(this, state, getSysConfig, { configKey }, result => (state.itemsNotice = parseNoticeItems(result)));
    state.hasLoadingFailed = !state.itemsNotice;
    if (state.hasLoadingFailed) return;
    for (const list of this.propertyLists.values()) void list.load();
  }

  /** Whether the alarms or the checkboxes of a channel could not be loaded. */
  get hasLoadingFailed(): boolean {
    return this.state.hasLoadingFailed || Object.values(this.state.itemsByType).includes(undefined);
  }

  private createPropertyList({ noticeItemsType: type }: NoticeChannel) {
    return new PropertyList(this, type, entries => this.setNoticeCheckStatus(type, entries));
  }

  /** Updates a channel's checkboxes. Each entry checks only one box. */
  private setNoticeCheckStatus(type: string, entries: DeviceProperty[] | undefined) {
    const remainingEntries = [...(entries ?? [])];
    const channelItems = (this.state.itemsNotice ?? []).map(({ key }): ChannelItem => {
      const entry = remainingEntries.find(({ propertiesValue }) => propertiesValue === key);
      if (entry) remainingEntries.splice(remainingEntries.indexOf(entry), 1);
      return { key, businessId: entry?.businessId };
    });
    this.state.itemsByType = { ...this.state.itemsByType, [type]: entries && channelItems };
  }

  /** The channel's checkboxes, in the order of the alarms. `undefined` while they are unknown. */
  getChannelItems(channel: NoticeChannel): readonly ChannelItem[] | undefined {
    return this.state.itemsByType[channel.noticeItemsType];
  }

  async toggleCheckbox(channel: NoticeChannel, { key, businessId }: ChannelItem) {
    const list = this.propertyLists.get(channel);
    if (businessId !== undefined) await list?.delete(businessId);
    else if (key) await list?.add(key);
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
