/**
 * The wizard for registration and password recovery. Its steps: select the country, enter the account, then enter the
 * verification code and a new password. `WizardKind` contains the differences between registration and recovery.
 */
import { Screen, observableState } from '../../navigation/Screen';
import { delayCommand } from '../../platform/timers';
import { globals } from '../../shell/globals';
import { toBackEndLanguage, I18n, t, type TextKey } from '../../shell/i18n';
import type { Endpoint } from '../../shell/backEnd/rest';
import type { IconName } from '../../widgets/Icon';
import {
  removeWhitespace,
  strictEmailPattern,
  emailPattern,
  isAccountValid,
  joinAccount,
  mobileDialCode,
} from '../account';
import { countryNameForDialCode } from '../forms/countries';
import { endpoints } from '../endpoints';
import { type Credentials, startSignInAttempt, finishSignInByRestart, signIn } from '../session';
import { codeSentToastDelay, VerificationCode } from '../forms/VerificationCode';

interface WizardKind {
  icon: IconName;
  title: TextKey;
  /** A note below the country. */
  countryHint?: TextKey;
  /** The text of a link back to the sign-in screen, for users who already have an account. */
  loginLinkText?: TextKey;
  emailPattern: RegExp;
  /** Whether the account must be unregistered. If false, the account must exist. */
  needsUnregisteredAccount: boolean;
  /** The request that checks whether the account is registered. */
  accountCheck: Endpoint;
  wrongAccountMessage: TextKey;
  passwordHint: TextKey;
  submitText: TextKey;
  endpoint: Endpoint;
  /** The screen closes when the back end has accepted the new password. The sign-in continues without the screen. */
  closesOnSuccess?: true;
}

const registration: WizardKind = {
  icon: 'profile',
  title: 'ZHUCE注册',
  countryHint: 'ZHUCE国家提示',
  loginLinkText: 'ZHUCE已有账号',
  emailPattern: emailPattern,
  needsUnregisteredAccount: true,
  accountCheck: endpoints.getUserByAccount,
  wrongAccountMessage: 'ZHUCE账号已存在',
  passwordHint: 'S0000028',
  submitText: 'S0000031',
  endpoint: endpoints.register,
};
const passwordRecovery: WizardKind = {
  icon: 'lock',
  title: 'S0000013',
  emailPattern: strictEmailPattern,
  needsUnregisteredAccount: false,
  accountCheck: { ...endpoints.getUserByAccount, alertsIfUnanswered: true },
  wrongAccountMessage: 'ZHUCE账号不存在',
  passwordHint: 'S0000019',
  submitText: 'SC1000269',
  endpoint: endpoints.getBackPassword,
  closesOnSuccess: true,
};

export abstract class Wizard extends Screen {
  abstract readonly kind: WizardKind;

  readonly state = observableState({
    /** The visible step. The user can't go back to the previous step. */
    step: 'country' as 'country' | 'account' | 'password',
    /** The dial code with its plus sign. */
    textQuHaoInputValue: mobileDialCode,
    /** The country's name. */
    textQuHaoInputName: countryNameForDialCode(mobileDialCode) ?? '',
    /** The account as the user types it. */
    phonePad: '',
    msgCode: '',
    password: '',
    /** The password, typed again to confirm it. */
    querenPassword: '',
    /** Whether the country picker is open. */
    modalShow: false,
  });
  readonly code = new VerificationCode(this);
  /** The password that the back end has accepted. If the user submits it again, only the sign-in is repeated. */
  private acceptedPassword?: string;
  /** The last password for which there was no response. The back end may have accepted it. */
  private unconfirmedPassword?: string;
  /** Whether the last sign-in of this screen is still the app's latest attempt to sign in or out. */
  private isLatestAttempt = () => true;

  /**
   * "Is the phone available": whether the account is a valid phone number or e-mail address for the selected country.
   */
  isPoneAvailable(account: string): boolean {
    return isAccountValid(this.state.textQuHaoInputValue, account, this.kind.emailPattern);
  }

  /** The typed account without whitespace. */
  get account(): string {
    return removeWhitespace(this.state.phonePad);
  }

  /**
   * Resolves to whether the account is unregistered, or to `undefined` if this is unknown and the wizard can't
   * continue.
   */
  private async checkAccount(account: string): Promise<boolean | undefined> {
    const values = {
      account: joinAccount({ dialCode: this.state.textQuHaoInputValue, account }),
      tenantId: globals.tenantId,
    };
    const { accountCheck, needsUnregisteredAccount } = this.kind;
    const answer = await this.sendRequest(accountCheck, values);
    if (answer?.success !== undefined) return answer.success;
    // Without a valid response, a registration continues anyway.
    if (needsUnregisteredAccount) return true;
    this.showFailure(accountCheck, answer);
    return undefined;
  }

  /** Checks the account, requests a verification code and opens the last step. */
  checkAccountAndSendCode() {
    const { account } = this;
    if (!this.isPoneAvailable(account)) return this.toast(t('S0000023'));
    return this.runWithOverlay(async () => {
      const isUnregistered = await this.checkAccount(account);
      // The user can close the waiting overlay and type another account before the response arrives.
      if (isUnregistered === undefined || account !== this.account) return;
      if (isUnregistered !== this.kind.needsUnregisteredAccount) return this.toast(t(this.kind.wrongAccountMessage));
      // Don't request another code during the countdown.
      if (!this.code.state.sendMsg) {
        this.code.startCountdown();
        const isSent = await this.getSmsCode();
        if (!isSent || account !== this.account) return;
      }
      this.state.step = 'password';
    });
  }

  resendCode() {
    this.code.startCountdown(codeSentToastDelay);
    void this.runWithOverlay(() => this.getSmsCode());
  }

  /** Requests a verification code. Resolves to whether it was sent. */
  private getSmsCode(): Promise<boolean> {
    return this.code.send(this.state.textQuHaoInputValue, this.account);
  }

  submit() {
    const { password, querenPassword } = this.state;
    if (password !== querenPassword) return this.toast(t('SC1000209'));
    if (!password) return this.toast(t('S000004'));
    return this.runWithOverlay(() => this.submitAndSignIn());
  }

  /** Submits the password and signs in with it. If the back end has already accepted the password, only signs in. */
  private async submitAndSignIn() {
    const { textQuHaoInputValue: dianHuaQuHao, msgCode, password } = this.state;
    const credentials = { dianHuaQuHao, phone: this.account, password, locale: toBackEndLanguage(I18n.locale) };
    this.isLatestAttempt = startSignInAttempt();
    if (this.unconfirmedPassword === password) {
      // There was no response to an earlier request with this password. If the sign-in works, the back end had accepted
      // it.
      const answer = await this.sendRequest(endpoints.login, { ...credentials, lang: credentials.locale });
      if (answer?.success) this.acceptedPassword = password;
    }
    if (this.acceptedPassword !== password) {
      const isAccepted = await this.submitPassword(credentials, msgCode);
      if (!isAccepted) return;
    }
    // `isLatestAttempt` is read again after each response. So if the user submits twice, both sign-ins count as the
    // latest.
    const signingIn = signIn(this, credentials, finishSignInByRestart, () => this.isLatestAttempt());
    if (this.kind.closesOnSuccess && this.isOpen) this.navigation.close();
    await signingIn;
  }

  /** Registers the account or sets its new password. Resolves to whether the app should sign in now. */
  private async submitPassword({ dianHuaQuHao, phone, password }: Credentials, msgCode: string): Promise<boolean> {
    const { endpoint } = this.kind;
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
    if (!answer) {
      this.unconfirmedPassword = password;
      return false;
    }
    // The user has submitted twice. The first request has succeeded, so the back end rejects the second one.
    if (this.acceptedPassword === password) return false;
    if (!answer.success) {
      this.showFailure(endpoint, answer);
      return false;
    }
    this.acceptedPassword = password;
    this.toast(answer.successMsg?.[0]);
    // Not `this.delayCommand`: closing the screen would cancel that delay, and then the user wouldn't be signed in.
    await new Promise<void>(resolve => delayCommand(1000, resolve));
    return true;
  }
}

export class Registration extends Wizard {
  readonly kind = registration;
}
export class PasswordRecovery extends Wizard {
  readonly kind = passwordRecovery;
}
