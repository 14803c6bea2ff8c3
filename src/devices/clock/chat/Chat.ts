/** The chat through two paired clocks. Each message is addressed to a clock, and each app listens to its own clock's topic. */
import { type Screen, watched } from '../../../navigation/Screen';
import { keyboard } from '../../../platform/input/keyboard';
import { t } from '../../../shell/i18n';
import { ifLost } from '../../../shell/links/early';
import { text } from '../../../shell/backEnd/records';
import { escaped } from '../../../shell/backEnd/rest';
import { sayLost } from '../../kit/line/sayIfLost';
import { Unconfirmed } from '../../kit/line/Unconfirmed';
import { ClockLine, now } from '../ClockLine';
import { type ChatEntry, ChatHistory } from './ChatHistory';

/** What the other clock can play, by the methods' names. "roboot" is how clocks spell their eyes. */
export type Effect = 'sound' | 'roboot' | 'light';
type Panel = 'quick' | 'emoji';

/** In ms. */
const slip = 600;

export class Chat {
  readonly history: ChatHistory;
  readonly state = watched({
    input: '',
    panel: undefined as Panel | undefined,
    /** The picker of this effect is open. */
    effect: undefined as Effect | undefined,
    quickList: ['hello', 'thank u', '', '', '1'],
  });
  readonly line: ClockLine;
  /** Ends the time in which an empty text is a slip. */
  private justSent?: () => void;
  /** The quick reply whose field has the focus. */
  private editing?: number;
  /** Quick replies that the clock has told or the user has typed. The others are only our own examples. */
  private known = new Set<number>();
  /** The clock never says that it has taken one. */
  private readonly newReply: Unconfirmed;

  constructor(
    private readonly screen: Screen,
    mac: string,
    private readonly partnerMac: () => string | undefined,
  ) {
    this.history = new ChatHistory(mac);
    this.newReply = new Unconfirmed(screen, () => this.line.ask('qrep_f'));
    this.line = new ClockLine(screen, mac, {
      subscribes: { Interaction: 0, PROWT: 0 },
      asks: () => this.line.ask('qrep_f'),
      lacks: () => this.known.size < this.state.quickList.length,
      reports: {
        qrep: ({ param }) => {
          if (!Array.isArray(param)) return;
          this.newReply.told();
          const typed = (row: number) =>
            row === this.editing && this.known.has(row) ? this.state.quickList[row] : null;
          this.state.quickList = param.map((reply, row) => typed(row) ?? text(reply));
          this.known = new Set(param.keys());
        },
      },
      otherTopics: { Interaction: (message, { retained }) => this.history.received(message, retained) },
    });
  }

  private sendMessageByAddr(method: string, content: string | number, mac: string | undefined): boolean {
    const written = typeof content === 'string' ? `"${escaped(content)}"` : content;
    const message = `{"method":"${method}","content":${written},"time":${now()}}`;
    return Boolean(mac) && this.line.link.publish(`Interaction${mac}`, message, 1, true);
  }

  private sendMessage(method: string, content: string | number, sent?: () => void): void {
    const mac = this.partnerMac();
    this.line.link.command(() => this.sendMessageByAddr(method, content, mac) && sent?.());
  }

  /** Tells both clocks that their relation has ended. */
  relieve(): void {
    const macs = [this.line.mac, this.partnerMac()];
    this.line.link.command(() => macs.forEach(mac => this.sendMessageByAddr('relieve', 0, mac)));
  }

  /** An empty text right behind another is a slip: the second tap of two, or a held key. */
  sendTyped(): void {
    const isSlip = !this.state.input && this.justSent;
    this.justSent?.();
    this.justSent = this.screen.later(slip, () => (this.justSent = undefined));
    if (!isSlip) this.sendText(this.state.input);
  }

  /** A text that is lost comes back to its field, unless the next one stands there. */
  sendText(message: string): void {
    this.state.input = '';
    this.say('text', { message }, () => (this.state.input ||= message));
  }

  sendEmoji(index: number): void {
    this.say('emoji', { message: index, emoji: 1 });
    this.state.panel = undefined;
  }

  private say(method: string, entry: Pick<ChatEntry, 'message' | 'emoji'>, lost?: () => void): void {
    const takeBack = this.history.sent(entry);
    const tell = () => {
      takeBack();
      lost?.();
      sayLost();
    };
    ifLost(tell, () => this.sendMessage(method, entry.message));
  }

  sendEffect(effect: Effect, index: number): void {
    this.state.effect = undefined;
    this.sendMessage(effect, index, () => this.screen.toast(t('SC1000167')));
  }

  toggle(panel: Panel): void {
    keyboard.dismiss();
    // A field that goes with its panel tells of no blur.
    this.leaveQuick();
    this.state.panel = this.state.panel === panel ? undefined : panel;
  }

  enterQuick(index: number): void {
    if (index !== this.editing) this.leaveQuick();
    this.editing = index;
  }

  typeQuick(index: number, reply: string): void {
    this.known.add(index);
    this.state.quickList = this.state.quickList.map((other, row) => (row === index ? reply : other));
  }

  /** The clock keeps the quick replies. */
  leaveQuick(index = this.editing): void {
    if (index === undefined || index !== this.editing) return;
    this.editing = undefined;
    if (!this.known.has(index)) return;
    const reply = escaped(this.state.quickList[index] ?? '');
    this.newReply.changed();
    this.line.link.command(() =>
      this.line.tell(`{"method":"qrep_s","index":${index},"param":"${reply}","time":${now()}}`),
    );
  }
}
