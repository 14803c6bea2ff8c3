/** What two paired clocks' owners have said to each other. It lives on the phone, one list for each relation. */
import { watched } from '../../../navigation/Screen';
import { DateUtils } from '../../../shell/dates';
import { t } from '../../../shell/i18n';
import { maybeNumber, maybeText, recordsOf, text } from '../../../shell/backEnd/records';
import type { Report } from '../../../shell/links/report';
import { userMessageStorageDB } from '../../../shell/storage';

export const entryTypes = { own: 1, received: 2, receiptTime: 3, sendingTime: 4 };

export interface ChatEntry {
  type: number;
  /** A text, or with `emoji` 1 the emoji's number. */
  message: string | number;
  emoji?: number;
  /** Of a received message: these tell it from the next one when the broker delivers it again. */
  method?: string;
  time?: number;
}

const storedEntries = (list: unknown) =>
  recordsOf<ChatEntry>(list, {
    type: value => maybeNumber(value) ?? 0,
    message: value => (typeof value === 'number' ? value : text(value)),
    emoji: maybeNumber,
    method: maybeText,
    time: maybeNumber,
  });

const timeLine = (type: number): ChatEntry => ({ type, message: DateUtils.formatDate(new Date()), emoji: 0 });

function entriesOf({ method, content, time }: Report): ChatEntry[] {
  const received = { type: entryTypes.received, method: maybeText(method), time: maybeNumber(time) };
  if (method === 'text') return [{ ...received, message: text(content), emoji: 0 }];
  if (method === 'emoji') return [{ ...received, message: maybeNumber(content) ?? -1, emoji: 1 }];
  if (method === 'reply')
    return [timeLine(entryTypes.receiptTime), { ...received, message: t('WEATHER已读'), emoji: 0 }];
  return [];
}

/** A receipt has no content, and its word may be of another language than the stored one's. */
const isSame = (a: ChatEntry, b: ChatEntry | undefined) =>
  a.method === b?.method && a.time === b?.time && (a.method === 'reply' || a.message === b?.message);

/** Gives what is to be appended to the list as it then is. */
type Addition = (list: ChatEntry[]) => ChatEntry[];

export class ChatHistory {
  readonly state = watched({ messageList: [] as ChatEntry[] });
  private businessId = '';
  /** What has come before the stored list; gone once that is there. */
  private waiting: Addition[] | undefined = [];

  /** Until a relation is named nothing is shown or saved. Another relation has a list of its own. */
  async loadMessage(businessId: string | undefined): Promise<void> {
    if (!businessId || businessId === this.businessId) return;
    if (this.businessId) this.waiting = [];
    this.businessId = businessId;
    this.state.messageList = [];
    const stored = await userMessageStorageDB.load({ key: businessId }).catch(() => console.log('no stored chat'));
    if (businessId !== this.businessId) return;
    const early = this.waiting ?? [];
    this.waiting = undefined;
    this.state.messageList = storedEntries(stored);
    for (const addition of early) this.add(addition);
  }

  /** The broker keeps the last message of a topic, and delivers it at every subscription. */
  received(message: Report, retained: boolean): void {
    const entries = entriesOf(message);
    const entry = entries.at(-1);
    const newest = (list: ChatEntry[]) => list.findLast(({ type }) => type === entryTypes.received);
    if (entry) this.add(list => (retained && isSame(entry, newest(list)) ? [] : entries));
  }

  sent(entry: Pick<ChatEntry, 'message' | 'emoji'>): void {
    this.add(list => {
      const afterReceipt = list.length > 2 && list.at(-2)?.type === entryTypes.receiptTime;
      return [...(afterReceipt ? [timeLine(entryTypes.sendingTime)] : []), { type: entryTypes.own, ...entry }];
    });
  }

  private add(addition: Addition): void {
    if (this.waiting) return void this.waiting.push(addition);
    const entries = addition(this.state.messageList);
    if (!entries.length) return;
    this.state.messageList = [...this.state.messageList, ...entries];
    void userMessageStorageDB.save({ key: this.businessId, data: this.state.messageList, expires: null });
  }
}
