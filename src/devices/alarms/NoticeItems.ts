/** Which of a product's alarms are told over which channel. */
import { Screen, watched } from '../../navigation/Screen';
import { chinese, t } from '../../shell/i18n';
import { recordsOf, text } from '../../shell/backEnd/records';
import type { Endpoint } from '../../shell/backEnd/rest';
import type { CreditParams } from '../kit/credits/counts';
import { type NoticeChannel, noticeChannels } from '../kit/settings/noticeChannels';
import { type DeviceProperty, Properties } from './properties';

interface NoticeItem {
  key: string;
  name: string;
}

/** An item on one channel. It is ticked by an entry of the back end, which has an id. */
export interface Mark {
  key?: string;
  businessId?: string;
}

const getSysConfig: Endpoint = { path: '/api/user/getSysConfig', query: ['configKey'] };
const placeholders: readonly Mark[] = [{}, {}, {}];

export class NoticeItems extends Screen<CreditParams> {
  readonly state = watched({
    itemsNotice: [{ key: '1N', name: chinese('高温报警') }] as NoticeItem[],
    /** By the type of a channel's items, once it has answered. */
    columns: {} as Record<string, Mark[]>,
  });

  protected override open() {
    void this.load();
  }

  private async load() {
    const answer = await this.askToRead(getSysConfig, { configKey: this.params.productBusinessId });
    const items = answer && itemsOf(answer.result);
    if (!items) return;
    this.state.itemsNotice = items;
    for (const channel of Object.values(noticeChannels)) void this.entriesOf(channel).load();
  }

  private entriesOf({ items: type }: NoticeChannel) {
    return new Properties(this, type, entries => this.setNoticeCheckStatus(type, entries));
  }

  /** An entry ticks one item only. */
  private setNoticeCheckStatus(type: string, entries: DeviceProperty[]) {
    const marks = this.state.itemsNotice.map(({ key }): Mark => {
      const found = entries.findIndex(({ propertiesValue }) => propertiesValue === key);
      return { key, businessId: found < 0 ? undefined : entries.splice(found, 1)[0]!.businessId };
    });
    this.state.columns = { ...this.state.columns, [type]: marks };
  }

  marksOf(channel: NoticeChannel): readonly Mark[] {
    return this.state.columns[channel.items] ?? placeholders;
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
