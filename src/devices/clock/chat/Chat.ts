/**
 * The chat between the owners of two paired clocks. Messages are sent to the topic of the partner's clock, and received
 * on the topic of this account's clock.
 */
import { type Screen, observableState } from '../../../navigation/Screen';
import { keyboard } from '../../../platform/input/keyboard';
import { t } from '../../../shell/i18n';
import { rollBackIfLost } from '../../../shell/links/optimisticUpdates';
import { asText } from '../../../shell/backEnd/records';
import { escapeJson } from '../../../shell/backEnd/rest';
import { type ChatEntry, type ChatHistory, getChatHistory } from '../../kit/chat/ChatHistory';
import { showCommandLostAlert } from '../../kit/link/alertIfLost';
import { PendingConfirmation } from '../../kit/link/PendingConfirmation';
import { ClockLink, getTimeStamp } from '../ClockLink';

/**
 * Effects that the user can play on the partner's clock. These are also the method names of the messages. "roboot",
 * which is misspelled in the protocol, shows robot eyes.
 */
export type Effect = 'sound' | 'roboot' | 'light';
type Panel = 'quick' | 'emoji';

interface Pairing {
  /** Returns the MAC address of the partner's clock. `undefined` if it is unknown. */
  getPartnerMac: () => string | undefined;
  /** Runs when one of the two users has ended the pairing. The broker may deliver this message again later. */
  onEnded: () => void;
}

export class Chat {
  readonly history: ChatHistory;
  readonly state = observableState({
    input: '',
    panel: undefined as Panel | undefined,
    /** The kind of effect whose picker is open. */
    effectPicker: undefined as Effect | undefined,
    /** The quick replies. These examples are shown until the clock reports its own. */
    quickList: ['hello', 'thank u', '', '', '1'],
  });
  readonly link: ClockLink;
  /** Position of the quick reply that the user is editing. */
  private editedIndex?: number;
  /**
   * Positions of the quick replies that the clock has reported or the user has typed. The others are still examples.
   */
  private knownReplies = new Set<number>();
  /**
   * After a change, queries the quick replies until the clock reports them. The clock doesn't confirm changes itself.
   */
  private readonly quickReplyConfirmation: PendingConfirmation;

  constructor(
    private readonly screen: Screen,
    mac: string,
    private readonly pairing: Pairing,
  ) {
    this.history = getChatHistory(mac);
    this.quickReplyConfirmation = new PendingConfirmation(screen, () => this.link.sendQueries('qrep_f'));
    this.link = new ClockLink(screen, mac, {
      subscriptions: { Interaction: 0, PROWT: 0 },
      sendInitialQueries: () => this.link.sendQueries('qrep_f'),
      needsData: () => this.knownReplies.size < this.state.quickList.length,
      reportHandlers: {
        qrep: ({ param }) => {
          if (Array.isArray(param)) this.applyQuickReplies(param);
        },
      },
      otherTopicHandlers: { Interaction: { relieve: pairing.onEnded } },
    });
  }

  /** Shows the quick replies that the clock has reported, except for the one that the user is typing. */
  private applyQuickReplies(reportedReplies: unknown[]): void {
    this.quickReplyConfirmation.markConfirmed();
    const { quickList } = this.state;
    this.state.quickList = reportedReplies.map((reply, row) => {
      const isBeingTyped = row === this.editedIndex && this.knownReplies.has(row);
      const typedReply = isBeingTyped ? quickList[row] : undefined;
      return typedReply ?? asText(reply);
    });
    this.knownReplies = new Set(reportedReplies.keys());
  }

  /** Sends a message to the clock with this MAC address. Returns whether it was sent. */
  private sendMessageByAddr(method: string, content: string | number, mac: string | undefined): boolean {
    if (!mac) return false;
    const formattedContent = typeof content === 'string' ? `"${escapeJson(content)}"` : content;
    const message = `{"method":"${method}","content":${formattedContent},"time":${getTimeStamp()}}`;
    // The broker keeps the message, so that the clock receives it even if it is offline now.
    const isRetained = true;
    return this.link.broker.publish(`Interaction${mac}`, message, 1, isRetained);
  }

  /** Sends a message to the partner's clock. While disconnected, waits a few seconds for a connection. */
  private sendMessage(method: string, content: string | number, onSent?: () => void): void {
    const mac = this.pairing.getPartnerMac();
    this.link.broker.sendWhenConnected(() => {
      const isSent = this.sendMessageByAddr(method, content, mac);
      if (isSent) onSent?.();
    });
  }

  /** Tells both clocks that they are no longer paired. */
  notifyPairingEnded(): void {
    const macs = [this.link.mac, this.pairing.getPartnerMac()];
    this.link.broker.sendWhenConnected(() => macs.forEach(mac => this.sendMessageByAddr('relieve', 0, mac)));
  }

  /**
   * Sends a text and clears the input field. If the message is lost, its text returns to the field, unless the user has
   * typed something else. Does nothing without a text.
   */
  sendText(message: string): void {
    if (!message.trim()) return;
    this.state.input = '';
    const restoreInput = () => {
      if (!this.state.input) this.state.input = message;
    };
    this.sendAndShowMessage('text', { message }, restoreInput);
  }

  sendEmoji(index: number): void {
    this.sendAndShowMessage('emoji', { message: index, emoji: 1 });
    this.state.panel = undefined;
  }

  private sendAndShowMessage(method: string, entry: Pick<ChatEntry, 'message' | 'emoji'>, onLost?: () => void): void {
    const rollBack = this.history.addSent(entry);
    const onMessageLost = () => {
      rollBack();
      onLost?.();
      showCommandLostAlert();
    };
    rollBackIfLost({ send: () => this.sendMessage(method, entry.message), onLost: onMessageLost });
  }

  sendEffect(effect: Effect, index: number): void {
    this.state.effectPicker = undefined;
    this.sendMessage(effect, index, () => this.screen.toast(t('SC1000167')));
  }

  togglePanel(panel: Panel): void {
    keyboard.dismiss();
    // A text field that disappears with its panel doesn't call `onBlur`.
    this.finishEditingReply();
    this.state.panel = this.state.panel === panel ? undefined : panel;
  }

  /** Runs when the text field of a quick reply gets the focus. */
  startEditingReply(index: number): void {
    // Save the reply that was edited before. If its field calls `onBlur` later, nothing more happens.
    if (index !== this.editedIndex) this.finishEditingReply();
    this.editedIndex = index;
  }

  changeReply(index: number, reply: string): void {
    this.knownReplies.add(index);
    this.state.quickList = this.state.quickList.map((oldReply, row) => (row === index ? reply : oldReply));
  }

  /** Saves the quick reply on the clock, if the user has changed it or the clock had reported it. */
  finishEditingReply(index = this.editedIndex): void {
    if (index === undefined || index !== this.editedIndex) return;
    this.editedIndex = undefined;
    if (!this.knownReplies.has(index)) return;
    const reply = escapeJson(this.state.quickList[index] ?? '');
    this.quickReplyConfirmation.expectConfirmation();
    this.link.broker.sendWhenConnected(() =>
      this.link.publishCommand(`{"method":"qrep_s","index":${index},"param":"${reply}","time":${getTimeStamp()}}`),
    );
  }
}
