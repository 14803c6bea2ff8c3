/** The chat through two paired clocks. Each message is addressed to a clock, and each app listens to its own clock's topic. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { keyboard } from '../../../platform/input/keyboard';
import { t } from '../../../shell/i18n';
import { rollBackIfLost } from '../../../shell/links/optimistic';
import { asText } from '../../../shell/backEnd/records';
import { escapeJson } from '../../../shell/backEnd/rest';
import { alertCommandLost } from '../../kit/link/alertIfLost';
import { PendingConfirmation } from '../../kit/link/PendingConfirmation';
import { ClockLink, getTimeStamp } from '../ClockLink';
import { type ChatEntry, ChatHistory } from './ChatHistory';

/** What the other clock can play, by the methods' names. "roboot" is how clocks spell their eyes. */
export type Effect = 'sound' | 'roboot' | 'light';
type Panel = 'quick' | 'emoji';

/** In ms. */
const doubleSendWindow = 600;

export class Chat {
  readonly history: ChatHistory;
  readonly state = observableState({
    input: '',
    panel: undefined as Panel | undefined,
    /** The picker of this effect is open. */
    effect: undefined as Effect | undefined,
    quickList: ['hello', 'thank u', '', '', '1'],
  });
  readonly link: ClockLink;
  /** Ends the time in which an empty text is a slip. */
  private endDoubleSendWindow?: () => void;
  /** The quick reply whose field has the focus. */
  private editedIndex?: number;
  /** Quick replies that the clock has told or the user has typed. The others are only our own examples. */
  private knownReplies = new Set<number>();
  /** The clock never says that it has taken one. */
  private readonly pendingReply: PendingConfirmation;

  constructor(
    private readonly screen: Screen,
    mac: string,
    private readonly getPartnerMac: () => string | undefined,
  ) {
    this.history = new ChatHistory(mac);
    this.pendingReply = new PendingConfirmation(screen, () => this.link.query('qrep_f'));
    this.link = new ClockLink(screen, mac, {
      subscriptions: { Interaction: 0, PROWT: 0 },
      sendQueries: () => this.link.query('qrep_f'),
      needsData: () => this.knownReplies.size < this.state.quickList.length,
      reportHandlers: {
        qrep: ({ param }) => {
          if (!Array.isArray(param)) return;
          this.pendingReply.markConfirmed();
          const typedReply = (row: number) =>
            row === this.editedIndex && this.knownReplies.has(row) ? this.state.quickList[row] : null;
          this.state.quickList = param.map((reply, row) => typedReply(row) ?? asText(reply));
          this.knownReplies = new Set(param.keys());
        },
      },
      otherTopicHandlers: { Interaction: (message, { retained }) => this.history.addReceived(message, retained) },
    });
  }

  private sendMessageByAddr(method: string, content: string | number, mac: string | undefined): boolean {
    const formattedContent = typeof content === 'string' ? `"${escapeJson(content)}"` : content;
    const message = `{"method":"${method}","content":${formattedContent},"time":${getTimeStamp()}}`;
    return Boolean(mac) && this.link.deviceLink.publish(`Interaction${mac}`, message, 1, true);
  }

  private sendMessage(method: string, content: string | number, onSent?: () => void): void {
    const mac = this.getPartnerMac();
    this.link.deviceLink.command(() => this.sendMessageByAddr(method, content, mac) && onSent?.());
  }

  /** Tells both clocks that their relation has ended. */
  notifyRelationEnded(): void {
    const macs = [this.link.mac, this.getPartnerMac()];
    this.link.deviceLink.command(() => macs.forEach(mac => this.sendMessageByAddr('relieve', 0, mac)));
  }

  /** An empty text right behind another is a slip: the second tap of two, or a held key. */
  sendInput(): void {
    const isAccidental = !this.state.input && this.endDoubleSendWindow;
    this.endDoubleSendWindow?.();
    this.endDoubleSendWindow = this.screen.runAfter(doubleSendWindow, () => (this.endDoubleSendWindow = undefined));
    if (!isAccidental) this.sendText(this.state.input);
  }

  /** A text that is lost comes back to its field, unless the next one stands there. */
  sendText(message: string): void {
    this.state.input = '';
    this.sendOptimistically('text', { message }, () => (this.state.input ||= message));
  }

  sendEmoji(index: number): void {
    this.sendOptimistically('emoji', { message: index, emoji: 1 });
    this.state.panel = undefined;
  }

  private sendOptimistically(method: string, entry: Pick<ChatEntry, 'message' | 'emoji'>, onLost?: () => void): void {
    const rollBack = this.history.addSent(entry);
    const onMessageLost = () => {
      rollBack();
      onLost?.();
      alertCommandLost();
    };
    rollBackIfLost(onMessageLost, () => this.sendMessage(method, entry.message));
  }

  sendEffect(effect: Effect, index: number): void {
    this.state.effect = undefined;
    this.sendMessage(effect, index, () => this.screen.toast(t('SC1000167')));
  }

  togglePanel(panel: Panel): void {
    keyboard.dismiss();
    // A field that goes with its panel tells of no blur.
    this.finishEditingReply();
    this.state.panel = this.state.panel === panel ? undefined : panel;
  }

  startEditingReply(index: number): void {
    if (index !== this.editedIndex) this.finishEditingReply();
    this.editedIndex = index;
  }

  changeReply(index: number, reply: string): void {
    this.knownReplies.add(index);
    this.state.quickList = this.state.quickList.map((oldReply, row) => (row === index ? reply : oldReply));
  }

  /** The clock keeps the quick replies. */
  finishEditingReply(index = this.editedIndex): void {
    if (index === undefined || index !== this.editedIndex) return;
    this.editedIndex = undefined;
    if (!this.knownReplies.has(index)) return;
    const reply = escapeJson(this.state.quickList[index] ?? '');
    this.pendingReply.markSent();
    this.link.deviceLink.command(() =>
      this.link.publishCommand(`{"method":"qrep_s","index":${index},"param":"${reply}","time":${getTimeStamp()}}`),
    );
  }
}
