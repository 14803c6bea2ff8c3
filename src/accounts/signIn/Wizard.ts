/**
 * Registration and password recovery: country, account, then the code that was sent to it with a new password. One
 * wizard, and a table of what differs.
 */
import { Screen, watched } from '../../navigation/Screen';
import { orderPause } from '../../platform/waiting';
import { globals } from '../../shell/globals';
import { backEndLanguage, I18n, t, type TextKey } from '../../shell/i18n';
import type { Endpoint } from '../../shell/backEnd/rest';
import type { PictureName } from '../../widgets/Picture';
import { bareAccount, dottedEmailAddress, emailAddress, isAccountValid, joinAccount, numberCode } from '../account';
import { countryName } from '../forms/countries';
import { endpoints } from '../endpoints';
import { takeTurn, enterByRestart, signIn } from '../session';
import { codeDelay, VerificationCode } from '../forms/VerificationCode';

interface Kind {
  picture: PictureName;
  title: TextKey;
  /** Below the country. */
  countryHint?: TextKey;
  /** A way back for those who have an account already. */
  toLogin?: TextKey;
  email: RegExp;
  /** The wizard goes on with an account that nobody has, or with one that somebody has. */
  wantsFree: boolean;
  wrongAccount: TextKey;
  passwordHint: TextKey;
  submitText: TextKey;
  endpoint: Endpoint;
  /** The screen closes when its work is done, and the sign-in goes on without it. */
  closes?: true;
}

const registration: Kind = {
  picture: 'profile',
  title: 'ZHUCE注册',
  countryHint: 'ZHUCE国家提示',
  toLogin: 'ZHUCE已有账号',
  email: emailAddress,
  wantsFree: true,
  wrongAccount: 'ZHUCE账号已存在',
  passwordHint: 'S0000028',
  submitText: 'S0000031',
  endpoint: endpoints.register,
};
const recovery: Kind = {
  picture: 'lock',
  title: 'S0000013',
  email: dottedEmailAddress,
  wantsFree: false,
  wrongAccount: 'ZHUCE账号不存在',
  passwordHint: 'S0000019',
  submitText: 'SC1000269',
  endpoint: endpoints.getBackPassword,
  closes: true,
};

export abstract class Wizard extends Screen {
  abstract readonly kind: Kind;

  readonly state = watched({
    /** Country, account, password. It only ever rises. */
    step: 1,
    textQuHaoInputValue: numberCode,
    textQuHaoInputName: countryName(numberCode) ?? '',
    /** The account. */
    phonePad: '',
    msgCode: '',
    password: '',
    querenPassword: '',
    /** The country picker is open. */
    modalShow: false,
  });
  readonly code = new VerificationCode(this);
  /** The password that the back end has taken: from then on there is nothing left but to sign in with it. */
  private taken?: string;
  /** One that it may have taken: the answer was lost. */
  private unsure?: string;
  private isLast = () => true;

  isPoneAvailable(account: string): boolean {
    return isAccountValid(this.state.textQuHaoInputValue, account, this.kind.email);
  }

  get account(): string {
    return bareAccount(this.state.phonePad);
  }

  /** Whether nobody has the account. Without an answer that counts as true. */
  private async checkAccount(account: string): Promise<boolean> {
    const values = {
      account: joinAccount({ dialCode: this.state.textQuHaoInputValue, account }),
      tenantId: globals.tenantId,
    };
    return (await this.ask(endpoints.getUserByAccount, values))?.success !== false;
  }

  sendFirstCode() {
    const { account } = this;
    if (!this.isPoneAvailable(account)) return this.toast(t('S0000023'));
    return this.order(async () => {
      const free = await this.checkAccount(account);
      // Who has taken the cover away may be typing another one.
      if (account !== this.account) return;
      if (free !== this.kind.wantsFree) return this.toast(t(this.kind.wrongAccount));
      // A code was asked for less than a minute ago.
      if (!this.code.state.sendMsg) {
        this.code.startCountdown();
        if (!(await this.getSmsCode()) || account !== this.account) return;
      }
      this.state.step = 3;
    });
  }

  sendAgain() {
    this.code.startCountdown(codeDelay);
    void this.order(() => this.getSmsCode());
  }

  private getSmsCode(): Promise<boolean> {
    return this.code.send(this.state.textQuHaoInputValue, this.account);
  }

  submit() {
    const { password, querenPassword } = this.state;
    if (password !== querenPassword) return this.toast(t('SC1000209'));
    if (!password) return this.toast(t('S000004'));
    return this.order(() => this.enter());
  }

  private async enter() {
    const { account: phone } = this;
    const { textQuHaoInputValue: dianHuaQuHao, msgCode, password } = this.state;
    const { endpoint, closes } = this.kind;
    const who = { dianHuaQuHao, phone, password, locale: backEndLanguage(I18n.locale) };
    this.isLast = takeTurn();
    if (this.unsure === password && (await this.ask(endpoints.login, { ...who, lang: who.locale }))?.success)
      this.taken = password;
    if (this.taken !== password) {
      const answer = await this.ask(endpoint, {
        lang: globals.curHouDuanYuYan,
        dianHuaQuHao,
        phone,
        msgCode,
        region: '1',
        password,
        newpassword: password,
        qrnewpassword: password,
      });
      if (!answer) this.unsure = password;
      // A second order is refused for what the first has done.
      if (!answer || this.taken === password) return;
      if (!answer.success) return this.refused(endpoint, answer);
      this.taken = password;
      this.toast(answer.successMsg?.[0]);
      // No timer of the screen's own: whoever leaves it now is signed in all the same.
      await new Promise<void>(resolve => orderPause(1000, resolve));
    }
    const signedIn = signIn(this, who, enterByRestart, () => this.isLast());
    if (closes && this.isOpen) this.place.close();
    await signedIn;
  }
}

export class Registration extends Wizard {
  readonly kind = registration;
}
export class Recovery extends Wizard {
  readonly kind = recovery;
}
