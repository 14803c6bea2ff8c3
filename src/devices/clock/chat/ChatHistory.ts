/** What two paired clocks' owners have said to each other. It lives on the phone, one list for each relation. */
import { watched } from '../../../navigation/Screen';
import { oneAtATime } from '../../../platform/waiting';
import { DateUtils } from '../../../shell/dates';
import { t } from '../../../shell/i18n';
import { maybeNumber, maybeText, recordsOf, text } from '../../../shell/backEnd/records';
import type { Report } from '../../../shell/links/report';
import { storedList, userMessageStorageDB } from '../../../shell/storage';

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
  /** The stored list stands in the state. Until then nothing is saved: it would take that list's place. */
  private isRead = false;
  /** What has come before that, in its order. */
  private early: Addition[] = [];

  /** `mac` is the own clock's: both partners of a relation may use this phone, and each has a record of their own. */
  constructor(private readonly mac: string) {}

  private get key(): string {
    return `${this.businessId} ${this.mac}`;
  }

  /** Until a relation is named nothing is shown or saved. Another relation has a list of its own. */
  loadMessage(businessId: string | undefined): void {
    if (!businessId || businessId === this.businessId) return;
    if (this.businessId) this.early = [];
    this.businessId = businessId;
    this.isRead = false;
    this.state.messageList = [];
    void this.read();
  }

  private readonly read = oneAtATime(async () => {
    if (this.isRead) return;
    const { businessId } = this;
    const stored = await storedList(userMessageStorageDB, this.key);
    if (businessId !== this.businessId) return;
    this.isRead = stored !== undefined;
    this.state.messageList = storedEntries(stored);
    const { early } = this;
    if (this.isRead) this.early = [];
    for (const addition of early) this.append(addition);
  });

  /** The broker keeps the last message of a topic, and delivers it at every subscription. */
  received(message: Report, retained: boolean): void {
    const entries = entriesOf(message);
    const entry = entries.at(-1);
    const newest = (list: ChatEntry[]) => list.findLast(({ type }) => type === entryTypes.received);
    if (entry) this.add(list => (retained && isSame(entry, newest(list)) ? [] : entries));
  }

  /** Gives what takes the entry back when its message is lost. */
  sent(entry: Pick<ChatEntry, 'message' | 'emoji'>): () => void {
    let mine: ChatEntry[] | undefined;
    let isLost = false;
    this.add(list => {
      const afterReceipt = list.length > 2 && list.at(-2)?.type === entryTypes.receiptTime;
      mine = [...(afterReceipt ? [timeLine(entryTypes.sendingTime)] : []), { type: entryTypes.own, ...entry }];
      return isLost ? [] : mine;
    });
    return () => {
      isLost = true;
      if (mine) this.show(this.state.messageList.filter(one => !mine?.includes(one)));
    };
  }

  private add(addition: Addition): void {
    if (this.isRead) return this.append(addition);
    this.early.push(addition);
    // The store may have been locked for a moment only.
    if (this.businessId) void this.read();
  }

  private append(addition: Addition): void {
    const entries = addition(this.state.messageList);
    if (entries.length) this.show([...this.state.messageList, ...entries]);
  }

  private show(messageList: ChatEntry[]): void {
    this.state.messageList = messageList;
    if (this.isRead) void userMessageStorageDB.save({ key: this.key, data: this.state.messageList, expires: null });
  }
}
