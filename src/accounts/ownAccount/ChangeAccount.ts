/** The move of an account to another number or address: each side proves itself with a code. */
import { Screen, observableState } from '../../navigation/Screen';
import type { LoginRecord } from '../../shell/AppStart';
import { emit } from '../../shell/events';
import { globals } from '../../shell/globals';
import { t } from '../../shell/i18n';
import { noExpiry, storage, userLoginStorageDB } from '../../shell/storage';
import { withoutSpaces, parseCurrentUser, splitAccount, isAccountValid, joinAccount, mobileDialCode } from '../account';
import { endpoints } from '../endpoints';
import { VerificationCode } from '../forms/VerificationCode';

export type Side = 'old' | 'new';

/** What differs between the two kinds of account. */
export const accountKinds = {
  phone: {
    heading: 'WODE更换手机号',
    newTitle: 'WODE新手机号',
    enterNew: 'WODE请输入新手机号',
    invalidFormat: 'WODE手机号格式不正确',
    endpoint: endpoints.changePhone,
  },
  mailbox: {
    heading: 'WODE更换邮箱',
    newTitle: 'WODE新邮箱',
    enterNew: 'WODE请输入新邮箱',
    invalidFormat: 'WODE邮箱格式不正确',
    endpoint: endpoints.changeMailbox,
  },
} as const;

const cleanInput = (typed: string) => withoutSpaces(typed).replaceAll('"', '');

export class ChangeAccount extends Screen {
  readonly state = observableState({
    /** The current account's dial code, which the new one keeps. */
    curQuHao: mobileDialCode,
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

  setCurAccount(stored: string) {
    const { dialCode, account } = splitAccount(stored);
    this.state.curQuHao = dialCode;
    this.state.curAccount = account;
  }

  async getCurUserInfo() {
    const answer = await this.loadOrShowRefusal(endpoints.getCurUserInfoForChange, { lang: globals.curHouDuanYuYan });
    const user = parseCurrentUser(answer);
    if (user?.phone) this.setCurAccount(user.phone);
  }

  /** The current account is taken as it is; a new one must look like an account. */
  sendMsgCode(side: Side) {
    const code = this.codes[side];
    const { curQuHao, curAccount, newAccount } = this.state;
    if (code.state.sendMsg) return;
    const error = side === 'old' ? this.findCurrentAccountError() : this.findNewAccountError();
    if (error) return this.toast(t(error));
    const account = cleanInput(side === 'old' ? curAccount : newAccount);
    return this.runWithOverlay(async () => {
      if (await code.send(curQuHao, account, endpoints.sendMsgCodeForChange)) code.startCountdown();
    });
  }

  private findCurrentAccountError() {
    return this.state.curAccount ? undefined : 'WODE账号信息获取失败';
  }

  private findNewAccountError() {
    const { curQuHao, newAccount } = this.state;
    if (!withoutSpaces(newAccount)) return accountKinds[this.type].enterNew;
    return isAccountValid(curQuHao, newAccount) ? undefined : accountKinds[this.type].invalidFormat;
  }

  private findError() {
    const { curAccount, oldMsgCode, newAccount, newMsgCode } = this.state;
    return (
      this.findCurrentAccountError() ??
      (oldMsgCode ? undefined : 'S0000017') ??
      this.findNewAccountError() ??
      (newMsgCode ? undefined : 'S0000017') ??
      (withoutSpaces(newAccount) === curAccount ? 'WODE新账号不能与当前账号相同' : undefined)
    );
  }

  submit() {
    const error = this.findError();
    return error ? this.toast(t(error)) : this.runWithOverlay(() => this.changeAccount());
  }

  private async changeAccount() {
    const { state, type } = this;
    const { endpoint } = accountKinds[type];
    const account = withoutSpaces(state.newAccount);
    const answer = await this.sendRequest(endpoint, {
      lang: globals.curHouDuanYuYan,
      type,
      oldDianHuaQuHao: state.curQuHao,
      oldPhone: cleanInput(state.curAccount),
      oldMsgCode: state.oldMsgCode.trim(),
      newDianHuaQuHao: state.curQuHao,
      newMsgCode: state.newMsgCode.trim(),
      [type === 'phone' ? 'newPhone' : 'mailbox']: cleanInput(account),
    });
    if (!answer) return;
    if (!answer.success) return this.showRefusal(endpoint, answer);
    this.toast(answer.successMsg?.[0]);
    if (type === 'phone') void this.saveNewPhone(joinAccount({ dialCode: state.curQuHao, account }));
    await this.closeAfter(1200);
  }

  /** Only a number is kept: with a new address the app goes on under the old one until the next sign-in. */
  async saveNewPhone(phone: string) {
    globals.curUserPhone = phone;
    // The cloud tells of new shares under the new number.
    emit('refSheBeiFenLei');
    const { accountChanges } = globals;
    const updateRecord = async (storageArea: typeof storage, key: string) => {
      const record = await storageArea.load<LoginRecord>({ key }).catch(() => undefined);
      // Signed out meanwhile, the phone must not find a sign-in at its next start.
      if (record && accountChanges === globals.accountChanges)
        await storageArea.save({ key, data: { ...record, phone }, expires: noExpiry }).catch(() => undefined);
    };
    await Promise.all([updateRecord(storage, 'submitLogin'), updateRecord(userLoginStorageDB, 'lastLoginUser')]);
  }
}
