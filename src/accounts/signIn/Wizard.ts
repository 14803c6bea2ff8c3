/**
 * Registration and password recovery: country, account, then the code that was sent to it with a new password. One
 * wizard, and a table of what differs.
 */
import { Screen, observableState } from '../../navigation/Screen';
import { delayCommand } from '../../platform/timers';
import { globals } from '../../shell/globals';
import { backEndLanguage, I18n, t, type TextKey } from '../../shell/i18n';
import type { Endpoint } from '../../shell/backEnd/rest';
import type { IconName } from '../../widgets/Icon';
import {
  withoutSpaces,
  strictEmailPattern,
  emailPattern,
  isAccountValid,
  joinAccount,
  mobileDialCode,
} from '../account';
import { countryName } from '../forms/countries';
import { endpoints } from '../endpoints';
import { startAttempt, finishSignInByRestart, signIn } from '../session';
import { codeSentDelay, VerificationCode } from '../forms/VerificationCode';

interface WizardKind {
  icon: IconName;
  title: TextKey;
  /** Below the country. */
  countryHint?: TextKey;
  /** A way back for those who have an account already. */
  loginLinkText?: TextKey;
  emailPattern: RegExp;
  /** The wizard goes on with an account that nobody has, or with one that somebody has. */
  needsFreeAccount: boolean;
  wrongAccountMessage: TextKey;
  passwordHint: TextKey;
  submitText: TextKey;
  endpoint: Endpoint;
  /** The screen closes when its work is done, and the sign-in goes on without it. */
  closesOnSuccess?: true;
}

const registration: WizardKind = {
  icon: 'profile',
  title: 'ZHUCE注册',
  countryHint: 'ZHUCE国家提示',
  loginLinkText: 'ZHUCE已有账号',
  emailPattern: emailPattern,
  needsFreeAccount: true,
  wrongAccountMessage: 'ZHUCE账号已存在',
  passwordHint: 'S0000028',
  submitText: 'S0000031',
  endpoint: endpoints.register,
};
const recovery: WizardKind = {
  icon: 'lock',
  title: 'S0000013',
  emailPattern: strictEmailPattern,
  needsFreeAccount: false,
  wrongAccountMessage: 'ZHUCE账号不存在',
  passwordHint: 'S0000019',
  submitText: 'SC1000269',
  endpoint: endpoints.getBackPassword,
  closesOnSuccess: true,
};

export abstract class Wizard extends Screen {
  abstract readonly kind: WizardKind;

  readonly state = observableState({
    /** Country, account, password. It only ever rises. */
    step: 1,
    textQuHaoInputValue: mobileDialCode,
    textQuHaoInputName: countryName(mobileDialCode) ?? '',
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
  private acceptedPassword?: string;
  /** One that it may have taken: the answer was lost. */
  private unconfirmedPassword?: string;
  private isLatest = () => true;

  isPoneAvailable(account: string): boolean {
    return isAccountValid(this.state.textQuHaoInputValue, account, this.kind.emailPattern);
  }

  get account(): string {
    return withoutSpaces(this.state.phonePad);
  }

  /** Whether nobody has the account. Without an answer that counts as true. */
  private async checkAccount(account: string): Promise<boolean> {
    const values = {
      account: joinAccount({ dialCode: this.state.textQuHaoInputValue, account }),
      tenantId: globals.tenantId,
    };
    return (await this.sendRequest(endpoints.getUserByAccount, values))?.success !== false;
  }

  sendFirstCode() {
    const { account } = this;
    if (!this.isPoneAvailable(account)) return this.toast(t('S0000023'));
    return this.runWithOverlay(async () => {
      const isFree = await this.checkAccount(account);
      // Who has taken the cover away may be typing another one.
      if (account !== this.account) return;
      if (isFree !== this.kind.needsFreeAccount) return this.toast(t(this.kind.wrongAccountMessage));
      // A code was asked for less than a minute ago.
      if (!this.code.state.sendMsg) {
        this.code.startCountdown();
        if (!(await this.getSmsCode()) || account !== this.account) return;
      }
      this.state.step = 3;
    });
  }

  resendCode() {
    this.code.startCountdown(codeSentDelay);
    void this.runWithOverlay(() => this.getSmsCode());
  }

  private getSmsCode(): Promise<boolean> {
    return this.code.send(this.state.textQuHaoInputValue, this.account);
  }

  submit() {
    const { password, querenPassword } = this.state;
    if (password !== querenPassword) return this.toast(t('SC1000209'));
    if (!password) return this.toast(t('S000004'));
    return this.runWithOverlay(() => this.submitAndSignIn());
  }

  private async submitAndSignIn() {
    const { account: phone } = this;
    const { textQuHaoInputValue: dianHuaQuHao, msgCode, password } = this.state;
    const { endpoint, closesOnSuccess } = this.kind;
    const credentials = { dianHuaQuHao, phone, password, locale: backEndLanguage(I18n.locale) };
    this.isLatest = startAttempt();
    if (
      this.unconfirmedPassword === password &&
      (await this.sendRequest(endpoints.login, { ...credentials, lang: credentials.locale }))?.success
    )
      this.acceptedPassword = password;
    if (this.acceptedPassword !== password) {
      const answer = await this.sendRequest(endpoint, {
        lang: globals.curHouDuanYuYan,
        dianHuaQuHao,
        phone,
        msgCode,
        region: '1',
        password,
        newpassword: password,
        qrnewpassword: password,
      });
      if (!answer) this.unconfirmedPassword = password;
      // A second order is refused for what the first has done.
      if (!answer || this.acceptedPassword === password) return;
      if (!answer.success) return this.showRefusal(endpoint, answer);
      this.acceptedPassword = password;
      this.toast(answer.successMsg?.[0]);
      // No timer of the screen's own: whoever leaves it now is signed in all the same.
      await new Promise<void>(resolve => delayCommand(1000, resolve));
    }
    const signingIn = signIn(this, credentials, finishSignInByRestart, () => this.isLatest());
    if (closesOnSuccess && this.isOpen) this.navigation.close();
    await signingIn;
  }
}

export class Registration extends Wizard {
  readonly kind = registration;
}
export class Recovery extends Wizard {
  readonly kind = recovery;
}
