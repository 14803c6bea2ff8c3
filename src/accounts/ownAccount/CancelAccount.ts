/** The end of an account: the user types it, agrees and confirms twice. */
import { Screen, watched } from '../../navigation/Screen';
import { alert } from '../../shell/alerts';
import { signInAgain } from '../../shell/backEnd/rest';
import { t, type TextKey } from '../../shell/i18n';
import { curUserOf, cutAccount, numberCode } from '../account';
import { endpoints } from '../endpoints';
import { shortLogout } from '../session';
import { codeDelay, VerificationCode } from '../forms/VerificationCode';

export class CancelAccount extends Screen {
  readonly state = watched({
    /** The account as the user types it, to be compared with the signed-in one. */
    zhanghao: '',
    phone: '',
    /** Dial code of the signed-in account. */
    textQuHaoInputValue: numberCode,
    /** Goes nowhere: the back end takes a cancellation without it. */
    msgCode: '',
    agree: false,
  });
  readonly code = new VerificationCode(this);
  private isCancelled = false;

  protected override open() {
    void this.dangQianYongHuXinXi();
  }

  async dangQianYongHuXinXi() {
    const user = curUserOf(await this.callToRead(endpoints.getCurUserInfo));
    if (!user) return;
    const { dialCode, account } = cutAccount(user.phone);
    this.state.textQuHaoInputValue = dialCode;
    this.state.phone = account;
  }

  /** Tells the user if not. Before the own account is known, an empty entry would be it. */
  private isOwn(wrong: string): boolean {
    const { zhanghao, phone } = this.state;
    if (phone && zhanghao === phone) return true;
    alert('', phone ? wrong : t('WODE账号信息获取失败'));
    if (!phone) void this.dangQianYongHuXinXi();
    return false;
  }

  /** Locks its button also when the account is wrong. */
  getSmsCode() {
    const { zhanghao, textQuHaoInputValue } = this.state;
    this.code.startCountdown(codeDelay);
    // The same words in both languages.
    if (this.isOwn('账号输入错误')) void this.order(() => this.code.send(textQuHaoInputValue, zhanghao.trim()));
  }

  zhuxiao() {
    if (!this.isOwn(t('ZHUXIAO账号输入错误'))) return;
    if (!this.state.agree) alert('', t('ZHUXIAO请阅读'));
    else
      confirm('WODE确定要完全删除账号', () =>
        confirm('ZHUXIAO确认删除', () => void this.order(() => this.reqShanChu())),
      );
  }

  async reqShanChu() {
    // The back end refuses to do it twice.
    const answer = this.isCancelled ? undefined : await this.ask(endpoints.cancelUser);
    // Nobody is signed in to an account that has gone already: that answer was lost.
    this.isCancelled ||= answer !== undefined && (answer.success || signInAgain(endpoints.cancelUser, answer));
    if (this.isCancelled) await shortLogout(this);
    else if (answer) alert('', t('SC1000351'));
  }
}

const confirm = (question: TextKey, onPress: () => void) =>
  alert(t('DIANYUAN提示'), t(question), [
    { text: t('DIANYUAN取消') },
    { text: t('DIANYUAN确定'), onPress, danger: true },
  ]);
