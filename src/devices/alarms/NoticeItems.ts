/** Which of a product's alarms are told over which channel. */
import { Screen, observableState } from '../../navigation/Screen';
import { t } from '../../shell/i18n';
import { parseRecords, asText } from '../../shell/backEnd/records';
import type { Endpoint } from '../../shell/backEnd/rest';
import type { CreditParams } from '../kit/credits/counts';
import { readList } from '../kit/lists/readList';
import { type NoticeChannel, noticeChannels } from '../kit/settings/noticeChannels';
import { type DeviceProperty, Properties } from './properties';

interface NoticeItem {
  key: string;
  name: string;
}

/** An item on one channel. It is ticked by an entry of the back end, which has an id. */
export interface ChannelItem {
  key: string;
  businessId?: string;
}

const getSysConfig: Endpoint = { path: '/api/user/getSysConfig', query: ['configKey'] };

export class NoticeItems extends Screen<CreditParams> {
  readonly state = observableState({
    /** Nothing until the back end has told it, in a form that can be read. */
    itemsNotice: undefined as NoticeItem[] | undefined,
    isLost: false,
    /** By the type of a channel's items, once it has answered. */
    itemsByType: {} as Record<string, ChannelItem[]>,
  });

  protected override onOpen() {
    void this.load();
  }

  async load() {
    const { state } = this;
    const configKey = this.params.productBusinessId;
    await readList(this, state, getSysConfig, { configKey }, result => (state.itemsNotice = parseItems(result)));
    state.isLost = !state.itemsNotice;
    if (state.isLost) return;
    for (const channel of Object.values(noticeChannels)) void this.createProperties(channel).load();
  }

  private createProperties({ noticeItemsType: type }: NoticeChannel) {
    return new Properties(this, type, entries => this.setNoticeCheckStatus(type, entries));
  }

  /** An entry ticks one item only. */
  private setNoticeCheckStatus(type: string, entries: DeviceProperty[]) {
    const channelItems = (this.state.itemsNotice ?? []).map(({ key }): ChannelItem => {
      const entryIndex = entries.findIndex(({ propertiesValue }) => propertiesValue === key);
      return { key, businessId: entryIndex < 0 ? undefined : entries.splice(entryIndex, 1)[0]!.businessId };
    });
    this.state.itemsByType = { ...this.state.itemsByType, [type]: channelItems };
  }

  /** Nothing until the channel has answered. */
  itemsOfChannel(channel: NoticeChannel): readonly ChannelItem[] | undefined {
    return this.state.itemsByType[channel.noticeItemsType];
  }

  async toggle(channel: NoticeChannel, { key, businessId }: ChannelItem) {
    if (businessId !== undefined) await this.createProperties(channel).delete(businessId);
    else if (key) await this.createProperties(channel).add(key);
    else this.toast(t('内容不能为空'));
  }
}

/** Nothing of a configuration that can't be read. */
function parseItems(configuration: unknown): NoticeItem[] | undefined {
  if (configuration === null || configuration === '') return [];
  try {
    return parseRecords(JSON.parse(asText(configuration)), { key: asText, name: asText });
  } catch {
    return undefined;
  }
}
