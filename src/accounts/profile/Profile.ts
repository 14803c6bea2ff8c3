/** The profile tab: shows the account, changes its password and signs out. */
import { Screen, observableState } from '../../navigation/Screen';
import { isSignInExpired } from '../../shell/backEnd/rest';
import { globals } from '../../shell/globals';
import { type CurUserInfo, parseCurrentUser } from '../account';
import { endpoints } from '../endpoints';
import { isVisitorAccount, logout, saveNewPhone } from '../session';

export class Profile extends Screen {
  readonly state = observableState({
    /** The account with its dial code. Empty until it is loaded. */
    phone: '',
    wxOpenId: '' as CurUserInfo['wxOpenId'],
    /** Whether to show the row for sub-accounts. Only main accounts have it. */
    isShowZiZhangHao: false,
    /** Whether the dialog for changing the password is open. The next three fields are its inputs. */
    isShowXiuGaiMiMa: false,
    oldpassword: '',
    newpassword: '',
    /** The new password, typed again to confirm it. */
    qrnewpassword: '',
    /** Whether the sign-out dialog is open. */
    logOutVisable: false,
  });

  protected override onOpen() {
    this.listen('accountChanged', changes => Object.assign(this.state, changes));
    this.onFocusAgain(() => void this.dangQianYongHuXinXi());
    void this.dangQianYongHuXinXi();
  }

  /** Whether the signed-in account is the visitor's. */
  get isVisitor(): boolean {
    // Use the stored account until the account is loaded. Otherwise, a visitor would first see rows that disappear
    // again.
    return isVisitorAccount(this.state.phone || globals.curUserPhone);
  }

  /** Loads the signed-in account. The user may have changed its phone number or e-mail address on another phone. */
  async dangQianYongHuXinXi() {
    const accountAtStart = globals.curUserPhone;
    const user = parseCurrentUser(await this.loadOrShowError(endpoints.getCurUserInfo));
    if (!user) return;
    this.state.phone = user.phone;
    this.state.wxOpenId = user.wxOpenId;
    this.state.isShowZiZhangHao = !user.parentBusinessId;
    const hasDialCode = user.phone.startsWith('+');
    // If this phone has changed the account during the request, the response may be outdated.
    const mayBeOutdated = globals.curUserPhone !== accountAtStart;
    const isNewAccount = user.phone !== accountAtStart;
    if (hasDialCode && isNewAccount && !mayBeOutdated) void saveNewPhone(user.phone);
  }

  /** "Change password". The back end validates the input. If the input is invalid, the dialog stays open. */
  xiugaimima() {
    const { oldpassword, newpassword, qrnewpassword } = this.state;
    const endpoint = endpoints.updatePassword;
    return this.runWithOverlay(async () => {
      const answer = await this.sendRequest(endpoint, { oldpassword, newpassword, qrnewpassword });
      const hasSignInExpired = answer !== undefined && isSignInExpired(endpoint, answer);
      if (answer?.success || hasSignInExpired) this.state.isShowXiuGaiMiMa = false;
      const isChanged = this.showResult(endpoint, answer);
      if (isChanged) Object.assign(this.state, { oldpassword: '', newpassword: '', qrnewpassword: '' });
    });
  }

  logout() {
    this.state.logOutVisable = false;
    return this.runWithOverlay(() => logout(this));
  }
}
