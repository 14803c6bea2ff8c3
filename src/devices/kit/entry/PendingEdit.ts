/** A screen's one pending edit: what is typed into one of its fields goes out when the keyboard goes, or the next is typed in. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { keyboard } from '../../../platform/input/keyboard';
import { alertIfLost } from '../link/alertIfLost';

export interface RejectedText {
  previousText: string;
}

export class PendingEdit<Key extends string = string> {
  /** The key of the field that is being edited, and its text. */
  readonly state = observableState<{ dangQianBianJiXiang: Key | ''; dangQianBianJiXiangValue: string }>({
    dangQianBianJiXiang: '',
    dangQianBianJiXiangValue: '',
  });
  /** The text is the user's. The device's own may be old by now, and is not sent. */
  private isTyped = false;

  constructor(
    private readonly screen: Screen,
    private readonly handlers: {
      /** What the field holds after each change of its text, or the old text in place of one that is refused. */
      filter(key: Key, text: string): string | RejectedText;
      /** Gets the text as it stands: it may be empty, or have no digit. */
      commit(key: Key, text: string): void;
    },
  ) {}

  open(): void {
    this.screen.addCleanup(keyboard.onHidden(() => this.keyboardDidHideHandler()));
    this.screen.beforeClose(() => this.commit());
  }

  /** The field's own text while it is edited, else the device's. */
  textFor(key: Key, reported: string | undefined): string {
    return this.state.dangQianBianJiXiang === key ? this.state.dangQianBianJiXiangValue : (reported ?? '--');
  }

  /** What was typed into another field goes out first. A field whose value nobody knows starts empty. */
  focus(key: Key, reported: string | undefined): void {
    // A finger that drew the page back has let it go.
    if (this.state.dangQianBianJiXiang === key) return;
    this.commit();
    this.isTyped = false;
    this.setText(key, reported ?? '');
  }

  /** Tells whether the text was taken. */
  type(key: Key, text: string): boolean {
    if (this.state.dangQianBianJiXiang !== key) this.focus(key, undefined);
    const filteredText = this.handlers.filter(key, text);
    this.isTyped = typeof filteredText === 'string';
    this.setText(key, typeof filteredText === 'string' ? filteredText : filteredText.previousText);
    return this.isTyped;
  }

  private setText(key: Key, text: string): void {
    Object.assign(this.state, { dangQianBianJiXiang: key, dangQianBianJiXiangValue: text });
  }

  /** The field is gone. What stood there counts if all of its page goes. */
  onFieldUnmount(key: Key): void {
    if (!this.screen.navigation.isLeaving()) this.discard(key);
  }

  /** The edit is abandoned. */
  discard(key: Key): void {
    if (this.state.dangQianBianJiXiang === key) this.state.dangQianBianJiXiang = '';
  }

  /** A page that is drawn back may still be let go, and gets the keyboard back: what stands there counts once it closes. */
  private keyboardDidHideHandler(): void {
    if (!this.screen.navigation.isLeaving()) this.commit();
  }

  private commit(): void {
    const { dangQianBianJiXiang: key, dangQianBianJiXiangValue: text } = this.state;
    if (!key) return;
    this.discard(key);
    // A field may be left by itself, but what stood in it is an order.
    if (this.isTyped) alertIfLost(() => this.handlers.commit(key, text));
  }
}
