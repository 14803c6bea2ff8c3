/** A screen's one pending edit: what is typed into one of its fields goes out when the phone's keyboard goes. */
import { type Screen, watched } from '../../../navigation/Screen';
import { keyboard } from '../../../platform/input/keyboard';

export class PendingEdit<Key extends string = string> {
  /** The key of the field that is being edited, and its text. */
  readonly state = watched<{ dangQianBianJiXiang: Key | ''; dangQianBianJiXiangValue: string }>({
    dangQianBianJiXiang: '',
    dangQianBianJiXiangValue: '',
  });

  constructor(
    private readonly screen: Screen,
    private readonly rules: {
      /** What the field holds after each change of its text. */
      filter(key: Key, text: string): string;
      /** Gets the text as it stands: it may be empty, or have no digit. */
      commit(key: Key, text: string): void;
    },
  ) {}

  open(): void {
    this.screen.own(keyboard.onGone(() => this.keyboardDidHideHandler()));
  }

  /** The field's own text while it is edited, else the device's. */
  shown(key: Key, reported: string | undefined): string {
    return this.state.dangQianBianJiXiang === key ? this.state.dangQianBianJiXiangValue : (reported ?? '--');
  }

  /** An edit of another field is dropped unsent. A field whose value nobody knows starts empty. */
  focus(key: Key, reported: string | undefined): void {
    Object.assign(this.state, { dangQianBianJiXiang: key, dangQianBianJiXiangValue: reported ?? '' });
  }

  type(key: Key, text: string): void {
    this.focus(key, this.rules.filter(key, text));
  }

  /** The field is gone, and its edit with it. */
  drop(key: Key): void {
    if (this.state.dangQianBianJiXiang === key) this.state.dangQianBianJiXiang = '';
  }

  private keyboardDidHideHandler(): void {
    const { dangQianBianJiXiang: key, dangQianBianJiXiangValue: text } = this.state;
    if (!key) return;
    this.drop(key);
    // The navigator takes the keyboard away from a screen that closes: that entry was abandoned.
    if (this.screen.place.isLeaving()) return;
    // Android's back key hides the keyboard and leaves the focus: the next tap into the field would begin no edit.
    keyboard.dismiss();
    this.rules.commit(key, text);
  }
}
