/** Cancels the user's account. The user types the account, accepts the conditions and confirms twice. */
import { Screen, observableState } from '../../navigation/Screen';
import { alert } from '../../shell/alerts';
import { isSignInExpired } from '../../shell/backEnd/rest';
import { t, type TextKey } from '../../shell/i18n';
import { parseCurrentUser, removeWhitespace, splitAccount, mobileDialCode } from '../account';
import { endpoints } from '../endpoints';
import { logoutAfterAccountCancellation } from '../session';
import { codeSentToastDelay, VerificationCode } from '../forms/VerificationCode';

export class CancelAccount extends Screen {
  readonly state = observableState({
    /** The account that the user types to confirm the cancellation. */
    zhanghao: '',
    /** The signed-in account without its dial code. Empty until it is loaded. */
    phone: '',
    /** The dial code of the signed-in account. */
    textQuHaoInputValue: mobileDialCode,
    /** The verification code. The app never sends it, because the back end doesn't require it. */
    msgCode: '',
    /** Whether the user has accepted the conditions. */
    agree: false,
  });
  readonly code = new VerificationCode(this);
  private isCancelled = false;

  protected override onOpen() {
    void this.dangQianYongHuXinXi();
  }

  /** Loads the signed-in account. */
  async dangQianYongHuXinXi() {
    const user = parseCurrentUser(await this.loadOrShowError(endpoints.getCurUserInfo));
    if (!user) return;
    const { dialCode, account } = splitAccount(user.phone);
    this.state.textQuHaoInputValue = dialCode;
    this.state.phone = account;
  }

  private get typedAccount(): string {
    return removeWhitespace(this.state.zhanghao);
  }

  /** Returns whether the user has typed the signed-in account. If not, shows an alert. */
  private checkTypedAccount(wrongAccountMessage: string): boolean {
    const { phone } = this.state;
    // The signed-in account isn't loaded yet, so an empty input would match it.
    if (!phone) {
      alert('', t('WODE账号信息获取失败'));
      void this.dangQianYongHuXinXi();
      return false;
    }
    if (this.typedAccount === phone) return true;
    alert('', wrongAccountMessage);
    return false;
  }

  /** Requests a verification code. The countdown starts even if the typed account is wrong. */
  getSmsCode() {
    this.code.startCountdown(codeSentToastDelay);
    // This text is not translated.
    const isAccountCorrect = this.checkTypedAccount('账号输入错误');
    if (isAccountCorrect)
      void this.runWithOverlay(() => this.code.send(this.state.textQuHaoInputValue, this.typedAccount));
  }

  /** Cancels the account, after two confirmation dialogs. */
  zhuxiao() {
    const isAccountCorrect = this.checkTypedAccount(t('ZHUXIAO账号输入错误'));
    if (!isAccountCorrect) return;
    if (!this.state.agree) return alert('', t('ZHUXIAO请阅读'));
    const cancelAccount = () => void this.runWithOverlay(() => this.reqShanChu());
    const askAgain = () => askToConfirm('ZHUXIAO确认删除', cancelAccount);
    askToConfirm('WODE确定要完全删除账号', askAgain);
  }

  /** Asks the back end to cancel the account, then signs out. */
  async reqShanChu() {
    // The back end rejects a second cancellation, so only sign out if the account is already cancelled.
    if (!this.isCancelled) await this.requestCancellation();
    if (this.isCancelled) await logoutAfterAccountCancellation(this);
  }

  private async requestCancellation() {
    const answer = await this.sendRequest(endpoints.cancelUser);
    if (!answer) return;
    // An expired sign-in means that an earlier request has cancelled the account, but its response was lost.
    const wasCancelled = answer.success || isSignInExpired(endpoints.cancelUser, answer);
    if (wasCancelled) this.isCancelled = true;
    // Don't show an error if another request has cancelled the account meanwhile.
    if (!this.isCancelled) alert('', answer.errorMsg?.[0] || t('SC1000351'));
  }
}

const askToConfirm = (question: TextKey, onPress: () => void) =>
  alert(t('DIANYUAN提示'), t(question), [
    { text: t('DIANYUAN取消') },
    { text: t('DIANYUAN确定'), onPress, danger: true },
  ]);
