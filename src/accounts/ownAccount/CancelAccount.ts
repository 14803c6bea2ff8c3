/** The end of an account: the user types it, agrees and confirms twice. */
import { Screen, observableState } from '../../navigation/Screen';
import { alert } from '../../shell/alerts';
import { isSignInExpired } from '../../shell/backEnd/rest';
import { t, type TextKey } from '../../shell/i18n';
import { parseCurrentUser, splitAccount, mobileDialCode } from '../account';
import { endpoints } from '../endpoints';
import { logoutAfterCancel } from '../session';
import { codeSentDelay, VerificationCode } from '../forms/VerificationCode';

export class CancelAccount extends Screen {
  readonly state = observableState({
    /** The account as the user types it, to be compared with the signed-in one. */
    zhanghao: '',
    phone: '',
    /** Dial code of the signed-in account. */
    textQuHaoInputValue: mobileDialCode,
    /** Goes nowhere: the back end takes a cancellation without it. */
    msgCode: '',
    agree: false,
  });
  readonly code = new VerificationCode(this);
  private isCancelled = false;

  protected override onOpen() {
    void this.dangQianYongHuXinXi();
  }

  async dangQianYongHuXinXi() {
    const user = parseCurrentUser(await this.loadOrShowRefusal(endpoints.getCurUserInfo));
    if (!user) return;
    const { dialCode, account } = splitAccount(user.phone);
    this.state.textQuHaoInputValue = dialCode;
    this.state.phone = account;
  }

  /** Tells the user if not. Before the own account is known, an empty entry would be it. */
  private isOwnAccountOrAlert(wrongAccountMessage: string): boolean {
    const { zhanghao, phone } = this.state;
    if (phone && zhanghao === phone) return true;
    alert('', phone ? wrongAccountMessage : t('WODE账号信息获取失败'));
    if (!phone) void this.dangQianYongHuXinXi();
    return false;
  }

  /** Locks its button also when the account is wrong. */
  getSmsCode() {
    const { zhanghao, textQuHaoInputValue } = this.state;
    this.code.startCountdown(codeSentDelay);
    // The same words in both languages.
    if (this.isOwnAccountOrAlert('账号输入错误'))
      void this.runWithOverlay(() => this.code.send(textQuHaoInputValue, zhanghao.trim()));
  }

  zhuxiao() {
    if (!this.isOwnAccountOrAlert(t('ZHUXIAO账号输入错误'))) return;
    if (!this.state.agree) alert('', t('ZHUXIAO请阅读'));
    else
      askToConfirm('WODE确定要完全删除账号', () =>
        askToConfirm('ZHUXIAO确认删除', () => void this.runWithOverlay(() => this.reqShanChu())),
      );
  }

  async reqShanChu() {
    // The back end refuses to do it twice.
    const answer = this.isCancelled ? undefined : await this.sendRequest(endpoints.cancelUser);
    // Nobody is signed in to an account that has gone already: that answer was lost.
    this.isCancelled ||= answer !== undefined && (answer.success || isSignInExpired(endpoints.cancelUser, answer));
    if (this.isCancelled) await logoutAfterCancel(this);
    else if (answer) alert('', t('SC1000351'));
  }
}

const askToConfirm = (question: TextKey, onPress: () => void) =>
  alert(t('DIANYUAN提示'), t(question), [
    { text: t('DIANYUAN取消') },
    { text: t('DIANYUAN确定'), onPress, danger: true },
  ]);
