/** A speaker's name or password: what the speaker last told, or what the user has typed since. */
import { type Screen, watched } from '../../navigation/Screen';
import { t } from '../../shell/i18n';

const kinds = {
  name: { foreign: /\W/g, longest: 10, tooLong: 'LANYA最多10个字符' },
  password: { foreign: /\D/g, longest: 4, tooLong: 'LANYA最多4个字符' },
} as const;

export class TextSetting {
  readonly state = watched({ text: '' });

  constructor(
    private readonly screen: Screen,
    private readonly kind: keyof typeof kinds,
    private readonly send: (text: string) => void,
  ) {}

  get longest(): number {
    return kinds[this.kind].longest;
  }

  /** Also while the user types. */
  told(text: string | undefined): void {
    if (text !== undefined) this.state.text = text;
  }

  type(typed: string): void {
    const { foreign, longest, tooLong } = kinds[this.kind];
    const text = typed.replace(foreign, '');
    if (text.length > longest) this.screen.toast(t(tooLong));
    else this.state.text = text;
  }

  save(): void {
    if (this.state.text) this.send(this.state.text);
    else this.screen.toast(t('LANYA不能为空'));
  }
}
