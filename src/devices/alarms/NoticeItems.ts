/** Which of a product's alarms are told over which channel. */
import { Screen, watched } from '../../navigation/Screen';
import { t } from '../../shell/i18n';
import { recordsOf, text } from '../../shell/backEnd/records';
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
export interface Mark {
  key: string;
  businessId?: string;
}

const getSysConfig: Endpoint = { path: '/api/user/getSysConfig', query: ['configKey'] };

export class NoticeItems extends Screen<CreditParams> {
  readonly state = watched({
    /** Nothing until the back end has told it, in a form that can be read. */
    itemsNotice: undefined as NoticeItem[] | undefined,
    isLost: false,
    /** By the type of a channel's items, once it has answered. */
    columns: {} as Record<string, Mark[]>,
  });

  protected override open() {
    void this.load();
  }

  async load() {
    const { state } = this;
    const configKey = this.params.productBusinessId;
    await readList(this, state, getSysConfig, { configKey }, result => (state.itemsNotice = itemsOf(result)));
    state.isLost = !state.itemsNotice;
    if (state.isLost) return;
    for (const channel of Object.values(noticeChannels)) void this.entriesOf(channel).load();
  }

  private entriesOf({ items: type }: NoticeChannel) {
    return new Properties(this, type, entries => this.setNoticeCheckStatus(type, entries));
  }

  /** An entry ticks one item only. */
  private setNoticeCheckStatus(type: string, entries: DeviceProperty[]) {
    const marks = (this.state.itemsNotice ?? []).map(({ key }): Mark => {
      const found = entries.findIndex(({ propertiesValue }) => propertiesValue === key);
      return { key, businessId: found < 0 ? undefined : entries.splice(found, 1)[0]!.businessId };
    });
    this.state.columns = { ...this.state.columns, [type]: marks };
  }

  /** Nothing until the channel has answered. */
  marksOf(channel: NoticeChannel): readonly Mark[] | undefined {
    return this.state.columns[channel.items];
  }

  async tap(channel: NoticeChannel, { key, businessId }: Mark) {
    if (businessId !== undefined) await this.entriesOf(channel).delete(businessId);
    else if (key) await this.entriesOf(channel).add(key);
    else this.toast(t('内容不能为空'));
  }
}

/** Nothing of a configuration that can't be read. */
function itemsOf(configuration: unknown): NoticeItem[] | undefined {
  if (configuration === null || configuration === '') return [];
  try {
    return recordsOf(JSON.parse(text(configuration)), { key: text, name: text });
  } catch {
    return undefined;
  }
}
