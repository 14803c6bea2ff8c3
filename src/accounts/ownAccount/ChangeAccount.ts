/** The move of an account to another number or address: each side proves itself with a code. */
import { Screen, watched } from '../../navigation/Screen';
import type { LoginRecord } from '../../shell/AppStart';
import { emit } from '../../shell/events';
import { globals } from '../../shell/globals';
import { t } from '../../shell/i18n';
import { forGood, storage, userLoginStorageDB } from '../../shell/storage';
import { bareAccount, curUserOf, cutAccount, isAccountValid, joinAccount, numberCode } from '../account';
import { endpoints } from '../endpoints';
import { VerificationCode } from '../forms/VerificationCode';

export type Side = 'old' | 'new';

/** What differs between the two kinds of account. */
export const kinds = {
  phone: {
    heading: 'WODE更换手机号',
    newTitle: 'WODE新手机号',
    enterNew: 'WODE请输入新手机号',
    malformed: 'WODE手机号格式不正确',
    endpoint: endpoints.changePhone,
  },
  mailbox: {
    heading: 'WODE更换邮箱',
    newTitle: 'WODE新邮箱',
    enterNew: 'WODE请输入新邮箱',
    malformed: 'WODE邮箱格式不正确',
    endpoint: endpoints.changeMailbox,
  },
} as const;

const sent = (typed: string) => bareAccount(typed).replaceAll('"', '');

export class ChangeAccount extends Screen {
  readonly state = watched({
    /** The current account's dial code, which the new one keeps. */
    curQuHao: numberCode,
    curAccount: '',
    oldMsgCode: '',
    newAccount: '',
    newMsgCode: '',
  });
  readonly codes: Record<Side, VerificationCode> = { old: new VerificationCode(this), new: new VerificationCode(this) };

  get type(): keyof typeof kinds {
    return this.state.curQuHao === numberCode ? 'phone' : 'mailbox';
  }

  protected override open() {
    if (globals.curUserPhone) this.setCurAccount(globals.curUserPhone);
    else void this.getCurUserInfo();
  }

  setCurAccount(stored: string) {
    const { dialCode, account } = cutAccount(stored);
    this.state.curQuHao = dialCode;
    this.state.curAccount = account;
  }

  async getCurUserInfo() {
    const answer = await this.callToRead(endpoints.getCurUserInfoForChange, { lang: globals.curHouDuanYuYan });
    const user = curUserOf(answer);
    if (user?.phone) this.setCurAccount(user.phone);
  }

  /** The current account is taken as it is; a new one must look like an account. */
  sendMsgCode(side: Side) {
    const code = this.codes[side];
    const { curQuHao, curAccount, newAccount } = this.state;
    if (code.state.sendMsg) return;
    const fault = side === 'old' ? this.currentFault() : this.newFault();
    if (fault) return this.toast(t(fault));
    const account = sent(side === 'old' ? curAccount : newAccount);
    return this.order(async () => {
      if (await code.send(curQuHao, account, endpoints.sendMsgCodeForChange)) code.startCountdown();
    });
  }

  private currentFault() {
    return this.state.curAccount ? undefined : 'WODE账号信息获取失败';
  }

  private newFault() {
    const { curQuHao, newAccount } = this.state;
    if (!bareAccount(newAccount)) return kinds[this.type].enterNew;
    return isAccountValid(curQuHao, newAccount) ? undefined : kinds[this.type].malformed;
  }

  private fault() {
    const { curAccount, oldMsgCode, newAccount, newMsgCode } = this.state;
    return (
      this.currentFault() ??
      (oldMsgCode ? undefined : 'S0000017') ??
      this.newFault() ??
      (newMsgCode ? undefined : 'S0000017') ??
      (bareAccount(newAccount) === curAccount ? 'WODE新账号不能与当前账号相同' : undefined)
    );
  }

  submit() {
    const fault = this.fault();
    return fault ? this.toast(t(fault)) : this.order(() => this.change());
  }

  private async change() {
    const { state, type } = this;
    const { endpoint } = kinds[type];
    const account = bareAccount(state.newAccount);
    const answer = await this.ask(endpoint, {
      lang: globals.curHouDuanYuYan,
      type,
      oldDianHuaQuHao: state.curQuHao,
      oldPhone: sent(state.curAccount),
      oldMsgCode: state.oldMsgCode.trim(),
      newDianHuaQuHao: state.curQuHao,
      newMsgCode: state.newMsgCode.trim(),
      [type === 'phone' ? 'newPhone' : 'mailbox']: sent(account),
    });
    if (!answer) return;
    if (!answer.success) return this.refused(endpoint, answer);
    this.toast(answer.successMsg?.[0]);
    if (type === 'phone') void this.saveNewPhone(joinAccount({ dialCode: state.curQuHao, account }));
    await this.closeIn(1200);
  }

  /** Only a number is kept: with a new address the app goes on under the old one until the next sign-in. */
  async saveNewPhone(phone: string) {
    globals.curUserPhone = phone;
    // The cloud tells of new shares under the new number.
    emit('refSheBeiFenLei');
    const { accountChanges } = globals;
    const keepIn = async (area: typeof storage, key: string) => {
      const record = await area.load<LoginRecord>({ key }).catch(() => undefined);
      // Signed out meanwhile, the phone must not find a sign-in at its next start.
      if (record && accountChanges === globals.accountChanges)
        await area.save({ key, data: { ...record, phone }, expires: forGood }).catch(() => undefined);
    };
    await Promise.all([keepIn(storage, 'submitLogin'), keepIn(userLoginStorageDB, 'lastLoginUser')]);
  }
}
