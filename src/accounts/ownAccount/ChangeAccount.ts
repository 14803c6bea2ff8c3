/**
 * Changes the account's phone number or e-mail address. The user enters two verification codes: one sent to the current
 * account and one sent to the new account.
 */
import { Screen, observableState } from '../../navigation/Screen';
import { globals, startAccountCheck } from '../../shell/globals';
import { t, type TextKey } from '../../shell/i18n';
import {
  removeWhitespace,
  parseCurrentUser,
  splitAccount,
  isAccountValid,
  joinAccount,
  mobileDialCode,
} from '../account';
import { endpoints } from '../endpoints';
import { VerificationCode } from '../forms/VerificationCode';
import { saveNewPhone } from '../session';

/** The user needs a verification code for the current ("old") account, and another one for the new account. */
export type Side = 'old' | 'new';

/** The texts and endpoints for accounts with a phone number and accounts with an e-mail address. */
export const accountKinds = {
  phone: {
    heading: 'WODE更换手机号',
    newAccountTitle: 'WODE新手机号',
    newAccountPrompt: 'WODE请输入新手机号',
    invalidFormat: 'WODE手机号格式不正确',
    endpoint: endpoints.changePhone,
  },
  mailbox: {
    heading: 'WODE更换邮箱',
    newAccountTitle: 'WODE新邮箱',
    newAccountPrompt: 'WODE请输入新邮箱',
    invalidFormat: 'WODE邮箱格式不正确',
    endpoint: endpoints.changeMailbox,
  },
} as const;

const removeWhitespaceAndQuotes = (text: string) => removeWhitespace(text).replaceAll('"', '');

export class ChangeAccount extends Screen {
  readonly state = observableState({
    /** The dial code of the current account. The new account gets the same dial code. */
    curQuHao: mobileDialCode,
    /** The current account without its dial code. */
    curAccount: '',
    oldMsgCode: '',
    newAccount: '',
    newMsgCode: '',
  });
  readonly codes: Record<Side, VerificationCode> = { old: new VerificationCode(this), new: new VerificationCode(this) };

  get type(): keyof typeof accountKinds {
    return this.state.curQuHao === mobileDialCode ? 'phone' : 'mailbox';
  }

  protected override onOpen() {
    if (globals.curUserPhone) this.setCurAccount(globals.curUserPhone);
    else void this.getCurUserInfo();
  }

  /** Shows the current account. */
  setCurAccount(storedAccount: string) {
    const { dialCode, account } = splitAccount(storedAccount);
    this.state.curQuHao = dialCode;
    this.state.curAccount = account;
  }

  /** Loads and shows the current account. */
  async getCurUserInfo() {
    const answer = await this.loadOrShowError(endpoints.getCurUserInfoForChange, { lang: globals.curHouDuanYuYan });
    const user = parseCurrentUser(answer);
    if (user?.phone) this.setCurAccount(user.phone);
  }

  /** Sends a verification code to the current or the new account. */
  sendMsgCode(side: Side) {
    const code = this.codes[side];
    const { curQuHao, curAccount, newAccount } = this.state;
    if (code.state.sendMsg) return;
    const error = side === 'old' ? this.findCurrentAccountError() : this.findNewAccountError();
    if (error) return this.toast(t(error));
    const account = removeWhitespaceAndQuotes(side === 'old' ? curAccount : newAccount);
    return this.runWithOverlay(async () => {
      const isSent = await code.send(curQuHao, account, endpoints.sendMsgCodeForChange);
      if (isSent) code.startCountdown();
    });
  }

  private findCurrentAccountError(): TextKey | undefined {
    return this.state.curAccount ? undefined : 'WODE账号信息获取失败';
  }

  private findNewAccountError(): TextKey | undefined {
    const { curQuHao, newAccount } = this.state;
    const { newAccountPrompt, invalidFormat } = accountKinds[this.type];
    if (!removeWhitespace(newAccount)) return newAccountPrompt;
    return isAccountValid(curQuHao, newAccount) ? undefined : invalidFormat;
  }

  /** Returns the message for the first mistake in the form. */
  private findFormError(): TextKey | undefined {
    const { curAccount, oldMsgCode, newAccount, newMsgCode } = this.state;
    const currentAccountError = this.findCurrentAccountError();
    if (currentAccountError) return currentAccountError;
    if (!oldMsgCode) return 'S0000017';
    const newAccountError = this.findNewAccountError();
    if (newAccountError) return newAccountError;
    if (!newMsgCode) return 'S0000017';
    const isSameAccount = removeWhitespace(newAccount) === curAccount;
    return isSameAccount ? 'WODE新账号不能与当前账号相同' : undefined;
  }

  submit() {
    const error = this.findFormError();
    if (error) return this.toast(t(error));
    return this.runWithOverlay(() => this.changeAccount());
  }

  private async changeAccount() {
    const { state, type } = this;
    const { endpoint } = accountKinds[type];
    const account = removeWhitespace(state.newAccount);
    const newAccountField = type === 'phone' ? 'newPhone' : 'mailbox';
    const values = {
      lang: globals.curHouDuanYuYan,
      type,
      oldDianHuaQuHao: state.curQuHao,
      oldPhone: removeWhitespaceAndQuotes(state.curAccount),
      oldMsgCode: state.oldMsgCode.trim(),
      newDianHuaQuHao: state.curQuHao,
      newMsgCode: state.newMsgCode.trim(),
      [newAccountField]: removeWhitespaceAndQuotes(account),
    };
    const isSameAccount = startAccountCheck();
    const saveNewAccount = () => {
      // The user may have signed out before a late response.
      if (isSameAccount()) void saveNewPhone(joinAccount({ dialCode: state.curQuHao, account }));
    };
    const answer = await this.requestOrShowError(endpoint, values, { onSuccessAfterClose: saveNewAccount });
    if (!answer) return;
    this.toast(answer.successMsg?.[0]);
    saveNewAccount();
    await this.closeAfter(1200);
  }
}
