/**
 * The name or the password of a speaker. A text that the user has typed stays in the field until the speaker reports
 * the same text.
 */
import type { Screen } from '../../navigation/Screen';
import { t } from '../../shell/i18n';
import { Draft } from '../kit/entry/Draft';

export const textRules = {
  name: { forbiddenCharacters: /\W/g, maxLength: 10, tooLongText: 'LANYA最多10个字符' },
  password: { forbiddenCharacters: /\D/g, maxLength: 4, tooLongText: 'LANYA最多4个字符' },
} as const;

export class TextSetting {
  private readonly draft = new Draft({ text: '' });

  constructor(
    private readonly screen: Screen,
    readonly rules: (typeof textRules)[keyof typeof textRules],
    private readonly send: (text: string) => void,
  ) {}

  get text(): string {
    return this.draft.values.text;
  }

  applyReport(text: string | undefined): void {
    if (text === undefined) return;
    this.draft.applyReport({ text });
    const isConfirmed = text === this.text;
    if (isConfirmed) this.draft.clearChanges();
  }

  /**
   * Removes characters that the speaker doesn't support. If the text is then too long, keeps the old one and says why.
   */
  changeText(typed: string): void {
    const { forbiddenCharacters, maxLength, tooLongText } = this.rules;
    const text = typed.replace(forbiddenCharacters, '');
    if (text.length > maxLength) this.screen.toast(t(tooLongText));
    else this.draft.changeSettings({ text });
  }

  /** Sends the text to the speaker, unless it is empty. */
  save(): void {
    if (this.text) this.send(this.text);
    else this.screen.toast(t('LANYA不能为空'));
  }
}
