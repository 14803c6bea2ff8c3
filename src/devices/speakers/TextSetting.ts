/** A speaker's name or password: what the user has typed stands there until the speaker has taken it. */
import type { Screen } from '../../navigation/Screen';
import { t } from '../../shell/i18n';
import { Draft } from '../kit/entry/Draft';

export const kinds = {
  name: { foreign: /\W/g, longest: 10, tooLong: 'LANYA最多10个字符' },
  password: { foreign: /\D/g, longest: 4, tooLong: 'LANYA最多4个字符' },
} as const;

export class TextSetting {
  private readonly form = new Draft({ text: '' });

  constructor(
    private readonly screen: Screen,
    readonly kind: (typeof kinds)[keyof typeof kinds],
    private readonly send: (text: string) => void,
  ) {}

  get text(): string {
    return this.form.shown.text;
  }

  told(text: string | undefined): void {
    if (text === undefined) return;
    this.form.reported({ text });
    if (text === this.text) this.form.drop();
  }

  type(typed: string): void {
    const { foreign, longest, tooLong } = this.kind;
    const text = typed.replace(foreign, '');
    if (text.length > longest) this.screen.toast(t(tooLong));
    else this.form.change({ text });
  }

  save(): void {
    if (this.text) this.send(this.text);
    else this.screen.toast(t('LANYA不能为空'));
  }
}
