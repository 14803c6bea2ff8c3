/** What two paired clocks' owners have said to each other. It lives on the phone, one list for each relation. */
import { observableState } from '../../../navigation/Screen';
import { oneAtATime } from '../../../platform/timers';
import { DateUtils } from '../../../shell/dates';
import { t } from '../../../shell/i18n';
import { asOptionalNumber, asOptionalText, parseRecords, asText } from '../../../shell/backEnd/records';
import type { Report } from '../../../shell/links/report';
import { loadStoredList, userMessageStorageDB } from '../../../shell/storage';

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

const parseStoredEntries = (list: unknown) =>
  parseRecords<ChatEntry>(list, {
    type: value => asOptionalNumber(value) ?? 0,
    message: value => (typeof value === 'number' ? value : asText(value)),
    emoji: asOptionalNumber,
    method: asOptionalText,
    time: asOptionalNumber,
  });

const createTimeEntry = (type: number): ChatEntry => ({ type, message: DateUtils.formatDate(new Date()), emoji: 0 });

function parseMessage({ method, content, time }: Report): ChatEntry[] {
  const received = { type: entryTypes.received, method: asOptionalText(method), time: asOptionalNumber(time) };
  if (method === 'text') return [{ ...received, message: asText(content), emoji: 0 }];
  if (method === 'emoji') return [{ ...received, message: asOptionalNumber(content) ?? -1, emoji: 1 }];
  if (method === 'reply')
    return [createTimeEntry(entryTypes.receiptTime), { ...received, message: t('WEATHER已读'), emoji: 0 }];
  return [];
}

/** A receipt has no content, and its word may be of another language than the stored one's. */
const isSameMessage = (a: ChatEntry, b: ChatEntry | undefined) =>
  a.method === b?.method && a.time === b?.time && (a.method === 'reply' || a.message === b?.message);

/** Gives what is to be appended to the list as it then is. */
type CreateEntries = (list: ChatEntry[]) => ChatEntry[];

export class ChatHistory {
  readonly state = observableState({ messageList: [] as ChatEntry[] });
  private businessId = '';
  /** The stored list stands in the state. Until then nothing is saved: it would take that list's place. */
  private isLoaded = false;
  /** What has come before that, in its order. */
  private waitingAdditions: CreateEntries[] = [];

  /** `mac` is the own clock's: both partners of a relation may use this phone, and each has a record of their own. */
  constructor(private readonly mac: string) {}

  private get key(): string {
    return `${this.businessId} ${this.mac}`;
  }

  /** Until a relation is named nothing is shown or saved. Another relation has a list of its own. */
  loadMessage(businessId: string | undefined): void {
    if (!businessId || businessId === this.businessId) return;
    if (this.businessId) this.waitingAdditions = [];
    this.businessId = businessId;
    this.isLoaded = false;
    this.state.messageList = [];
    void this.loadStoredMessages();
  }

  private readonly loadStoredMessages = oneAtATime(async () => {
    if (this.isLoaded) return;
    const { businessId } = this;
    const stored = await loadStoredList(userMessageStorageDB, this.key);
    if (businessId !== this.businessId) return;
    this.isLoaded = stored !== undefined;
    this.state.messageList = parseStoredEntries(stored);
    const { waitingAdditions } = this;
    if (this.isLoaded) this.waitingAdditions = [];
    for (const createEntries of waitingAdditions) this.appendEntries(createEntries);
  });

  /** The broker keeps the last message of a topic, and delivers it at every subscription. */
  addReceived(message: Report, retained: boolean): void {
    const entries = parseMessage(message);
    const entry = entries.at(-1);
    const findNewestReceived = (list: ChatEntry[]) => list.findLast(({ type }) => type === entryTypes.received);
    if (entry) this.addEntries(list => (retained && isSameMessage(entry, findNewestReceived(list)) ? [] : entries));
  }

  /** Gives what takes the entry back when its message is lost. */
  addSent(entry: Pick<ChatEntry, 'message' | 'emoji'>): () => void {
    let sentEntries: ChatEntry[] | undefined;
    let isLost = false;
    this.addEntries(list => {
      const followsReceipt = list.length > 2 && list.at(-2)?.type === entryTypes.receiptTime;
      sentEntries = [
        ...(followsReceipt ? [createTimeEntry(entryTypes.sendingTime)] : []),
        { type: entryTypes.own, ...entry },
      ];
      return isLost ? [] : sentEntries;
    });
    return () => {
      isLost = true;
      if (sentEntries) this.setMessages(this.state.messageList.filter(one => !sentEntries?.includes(one)));
    };
  }

  private addEntries(createEntries: CreateEntries): void {
    if (this.isLoaded) return this.appendEntries(createEntries);
    this.waitingAdditions.push(createEntries);
    // The store may have been locked for a moment only.
    if (this.businessId) void this.loadStoredMessages();
  }

  private appendEntries(createEntries: CreateEntries): void {
    const entries = createEntries(this.state.messageList);
    if (entries.length) this.setMessages([...this.state.messageList, ...entries]);
  }

  private setMessages(messageList: ChatEntry[]): void {
    this.state.messageList = messageList;
    if (this.isLoaded) void userMessageStorageDB.save({ key: this.key, data: this.state.messageList, expires: null });
  }
}
