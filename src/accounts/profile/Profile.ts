/** The profile tab: the account, its password, and the way out. */
import { Screen, observableState } from '../../navigation/Screen';
import { globals } from '../../shell/globals';
import { type CurUserInfo, parseCurrentUser } from '../account';
import { endpoints } from '../endpoints';
import { isVisitor, logout } from '../session';

export class Profile extends Screen {
  readonly state = observableState({
    /** The account as the back end names it. */
    phone: '',
    wxOpenId: '' as CurUserInfo['wxOpenId'],
    /** A main account manages sub-accounts. */
    isShowZiZhangHao: false,
    /** The dialog for a new password is open, with its three fields. */
    isShowXiuGaiMiMa: false,
    oldpassword: '',
    newpassword: '',
    qrnewpassword: '',
    /** The sign-out dialog is open. */
    logOutVisable: false,
  });

  protected override onOpen() {
    void this.dangQianYongHuXinXi();
  }

  /** Known before the back end has answered, so that a visitor never sees rows that then go. */
  get isVisitor(): boolean {
    return isVisitor(this.state.phone || globals.curUserPhone);
  }

  async dangQianYongHuXinXi() {
    const user = parseCurrentUser(await this.loadOrShowRefusal(endpoints.getCurUserInfo));
    if (!user) return;
    this.state.phone = user.phone;
    this.state.wxOpenId = user.wxOpenId;
    this.state.isShowZiZhangHao = !user.parentBusinessId;
  }

  /** The back end judges the three fields. */
  xiugaimima() {
    const { oldpassword, newpassword, qrnewpassword } = this.state;
    this.state.isShowXiuGaiMiMa = false;
    return this.runWithOverlay(async () => {
      const answer = await this.requestOrShowRefusal(endpoints.updatePassword, {
        oldpassword,
        newpassword,
        qrnewpassword,
      });
      if (answer) this.toast(answer.successMsg?.[0]);
    });
  }

  logout() {
    this.state.logOutVisable = false;
    return this.runWithOverlay(() => logout(this));
  }
}
