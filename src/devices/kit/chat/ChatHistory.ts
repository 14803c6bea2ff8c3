/**
 * The messages between the owners of two paired clocks. They are stored on the phone, with a separate list for each
 * pairing. The device list also uses this file, to collect messages while the chat is closed.
 */
import { observableState } from '../../../navigation/Screen';
import { coalesceCalls } from '../../../platform/timers';
import { DateUtils } from '../../../shell/dates';
import { startAccountCheck } from '../../../shell/globals';
import { t } from '../../../shell/i18n';
import { asOptionalNumber, asOptionalText, asText, isRecord, parseRecords } from '../../../shell/backEnd/records';
import { type Endpoint, request } from '../../../shell/backEnd/rest';
import { mqttClient } from '../../../shell/links/mqtt';
import type { Report } from '../../../shell/links/report';
import { loadStoredList, userMessageStorageDB } from '../../../shell/storage';
import { parseMessage } from '../link/BrokerLink';

/**
 * The codes for the lines of a chat. `own` and `received` are messages. `receiptTime` and `sendingTime` are lines that
 * show a time: when a read receipt arrived, and when the user sent the first message after the receipt.
 */
export const entryTypes = { own: 1, received: 2, receiptTime: 3, sendingTime: 4 };

/** A line in the chat: a message or a time. */
export interface ChatEntry {
  /** One of `entryTypes`. */
  type: number;
  /** The text. If `emoji` is 1, the position of the emoji in the list. */
  message: string | number;
  emoji?: number;
  /** `method` and `time` of a received message are used to recognize it if the broker delivers it again. */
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

/** Returns the lines for a received message. Empty if it isn't a message for the chat. */
function parseReceivedMessage({ method, content, time }: Report): ChatEntry[] {
  const received = { type: entryTypes.received, method: asOptionalText(method), time: asOptionalNumber(time) };
  if (method === 'text') return [{ ...received, message: asText(content), emoji: 0 }];
  if (method === 'emoji') return [{ ...received, message: asOptionalNumber(content) ?? -1, emoji: 1 }];
  if (method === 'reply')
    return [createTimeEntry(entryTypes.receiptTime), { ...received, message: t('WEATHER已读'), emoji: 0 }];
  return [];
}

/**
 * Whether two received messages are the same. Doesn't compare the texts of read receipts, because the app adds them,
 * and its language may have changed meanwhile.
 */
function isSameMessage(a: ChatEntry, b: ChatEntry | undefined): boolean {
  if (a.method !== b?.method || a.time !== b?.time) return false;
  const isReadReceipt = a.method === 'reply';
  return isReadReceipt || a.message === b?.message;
}

/** Loads the pairing of a clock with the clock of another account. */
export const pairingQuery: Endpoint = {
  path: '/api/deviceRelevance/getReleUserPhoneList',
  query: ['userDeviceMac'],
  signInExpiryField: 'none',
};

/** Returns the entries to add at the end of `list`, which has the entries so far. */
type CreateEntries = (list: ChatEntry[]) => ChatEntry[];

export class ChatHistory {
  readonly state = observableState({ messageList: [] as ChatEntry[] });
  /** Id of the pairing. Empty until it is known. */
  private businessId = '';
  /** Whether the stored messages were loaded. Nothing is saved before that, because it would overwrite them. */
  private isLoaded = false;
  /** Functions that add the messages that were sent or received before the stored messages were loaded. */
  private pendingAdditions: CreateEntries[] = [];

  /**
   * `mac` is the address of this account's clock. Both partners of a pairing may use this phone, and each of them has a
   * separate history.
   */
  constructor(private readonly mac: string) {}

  private get storageKey(): string {
    return `${this.businessId} ${this.mac}`;
  }

  /**
   * Loads the messages between two paired clocks. `businessId` is the id of their pairing. Nothing is shown or saved
   * before the first call.
   */
  loadMessage(businessId: string | undefined): void {
    if (!businessId) return;
    if (businessId !== this.businessId) {
      if (this.businessId) this.pendingAdditions = [];
      this.businessId = businessId;
      this.isLoaded = false;
      this.state.messageList = [];
    }
    void this.loadStoredMessages();
  }

  /**
   * Loads the present pairing if it isn't known yet. New messages are only saved when it is known, so a restart of the
   * app would lose them.
   */
  private readonly findPairing = coalesceCalls(async () => {
    if (this.businessId) return;
    const answer = await request(pairingQuery, { userDeviceMac: this.mac }).catch(() => undefined);
    const pairing = answer?.result;
    if (!this.businessId && isRecord(pairing)) this.loadMessage(asOptionalText(pairing['businessId']));
  });

  /** Forgets the pairing, but keeps showing its messages. */
  private leavePairing(): void {
    this.businessId = '';
    this.isLoaded = false;
    this.pendingAdditions = [];
  }

  private readonly loadStoredMessages = coalesceCalls(async () => {
    if (this.isLoaded) return;
    const { businessId } = this;
    const stored = await loadStoredList(userMessageStorageDB, this.storageKey);
    if (businessId !== this.businessId) return;
    this.isLoaded = stored !== undefined;
    this.state.messageList = parseStoredEntries(stored);
    const { pendingAdditions } = this;
    if (this.isLoaded) this.pendingAdditions = [];
    for (const createEntries of pendingAdditions) this.appendEntries(createEntries);
  });

  /**
   * Adds a received message. After each subscription, the broker delivers the last message again, with `retained` set.
   * Such a message is ignored if it is already in the list.
   */
  addReceived(message: Report, retained: boolean): void {
    // "relieve" means that the pairing has ended. The next messages belong to another pairing, whose id isn't known
    // yet. Ignore a retained "relieve", because it may be older than the present pairing.
    if (message['method'] === 'relieve' && !retained) this.leavePairing();
    const entries = parseReceivedMessage(message);
    const newMessage = entries.at(-1);
    if (!newMessage) return;
    this.addEntries(list => {
      const lastReceived = list.findLast(({ type }) => type === entryTypes.received);
      const isRepeated = retained && isSameMessage(newMessage, lastReceived);
      return isRepeated ? [] : entries;
    });
    if (!retained) void this.findPairing();
  }

  /** Adds a sent message. Returns a function that removes the message. Call that function if the message is lost. */
  addSent(entry: Pick<ChatEntry, 'message' | 'emoji'>): () => void {
    let sentEntries: ChatEntry[] | undefined;
    let isLost = false;
    this.addEntries(list => {
      if (isLost) return [];
      const message = { type: entryTypes.own, ...entry };
      const followsReceipt = list.length > 2 && list.at(-2)?.type === entryTypes.receiptTime;
      sentEntries = followsReceipt ? [createTimeEntry(entryTypes.sendingTime), message] : [message];
      return sentEntries;
    });
    return () => {
      isLost = true;
      const lostEntries = sentEntries;
      if (lostEntries) this.showAndSaveMessages(this.state.messageList.filter(shown => !lostEntries.includes(shown)));
    };
  }

  /** Adds entries now, or as soon as the stored messages are loaded. */
  private addEntries(createEntries: CreateEntries): void {
    if (this.isLoaded) return this.appendEntries(createEntries);
    this.pendingAdditions.push(createEntries);
    // If loading has failed, try again: the storage may only have been locked for a moment.
    if (this.businessId) void this.loadStoredMessages();
  }

  private appendEntries(createEntries: CreateEntries): void {
    const entries = createEntries(this.state.messageList);
    if (entries.length) this.showAndSaveMessages([...this.state.messageList, ...entries]);
  }

  private showAndSaveMessages(messageList: ChatEntry[]): void {
    this.state.messageList = messageList;
    if (this.isLoaded)
      void userMessageStorageDB.save({ key: this.storageKey, data: this.state.messageList, expires: null });
  }
}

const topicPrefix = 'Interaction';
/** The histories of the signed-in account, by the MAC address of its clock. */
const histories = new Map<string, ChatHistory>();
/** Returns whether the account of `histories` is still signed in. */
let isSameAccount = startAccountCheck();

function getHistoriesOfAccount(): typeof histories {
  if (!isSameAccount()) {
    histories.clear();
    isSameAccount = startAccountCheck();
  }
  return histories;
}

/**
 * Returns the history of a clock's chat. From the first call until the sign-out, the history collects all messages that
 * arrive, also while the chat is closed, because the broker only stores the last message. The caller must subscribe to
 * the messages once.
 */
export function getChatHistory(mac: string): ChatHistory {
  const accountHistories = getHistoriesOfAccount();
  let history = accountHistories.get(mac);
  if (!history) {
    history = new ChatHistory(mac);
    accountHistories.set(mac, history);
    mqttClient.keepSubscribed(topicPrefix + mac, 0, history);
  }
  return history;
}

/** Collects the messages to a listed clock. The broker must be connected. */
export function collectChatMessages(mac: string): void {
  getChatHistory(mac);
  mqttClient.subscribe(topicPrefix + mac, 0);
}

mqttClient.on('messageReceived', message => {
  const { destinationName, retained } = message;
  if (!destinationName.startsWith(topicPrefix)) return;
  const content = parseMessage(message);
  const history = getHistoriesOfAccount().get(destinationName.slice(topicPrefix.length));
  if (isRecord(content)) history?.addReceived(content, retained);
});
