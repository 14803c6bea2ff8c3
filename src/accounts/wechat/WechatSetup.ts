/**
 * Sets up device notifications in WeChat. The user first binds WeChat to the account, then follows the manufacturer's
 * service account.
 */
import { Screen, observableState } from '../../navigation/Screen';
import { appUnfocused } from '../../platform/appState';
import { phone } from '../../platform/phone';
import { t, type TextKey } from '../../shell/i18n';
import { type CurUserInfo, parseCurrentUser } from '../account';
import { endpoints } from '../endpoints';
import { sendShouQuan } from './wechatBinding';

export const BIND_UNBOUND = 'unbound';
export const BIND_BOUND = 'bound';
export const FOLLOW_NONE = 'none';
/**
 * The user follows the service account, but hasn't opened its link yet. Unused, because the back end doesn't report
 * this.
 */
export const FOLLOW_FOLLOWED = 'followed';
export const FOLLOW_LINKED = 'linked';

/** Opens the WeChat app. */
const wechatAppUrl = 'weixin://';

/** "lock": the user has to finish another step first. */
export type StepStatus = 'done' | 'active' | 'lock';

/** The hint for each state, in three parts: plain text, bold text, plain text. */
const tips = {
  linked: [undefined, '全部设置完成', '设备通知与告警已通过维墨拉克服务号推送到你的微信'],
  bound: [undefined, '第1步已完成', '接下来请前往微信关注维墨拉克服务号以开启设备通知'],
  unbound: ['欢迎使用微信通知服务请先完成', '第1步', '授权绑定你的微信账号'],
} satisfies Record<string, [TextKey | undefined, TextKey, TextKey]>;

export class WechatSetup extends Screen {
  readonly state = observableState({
    /** The user's WeChat id. Empty until WeChat is bound to the account. */
    wxOpenId: '' as CurUserInfo['wxOpenId'],
    /** Whether the service account is linked to the user's account. */
    linked: FOLLOW_NONE as typeof FOLLOW_NONE | typeof FOLLOW_LINKED,
  });
  private isInForeground = true;

  protected override onOpen() {
    this.addCleanup(appUnfocused.onChange(isUnfocused => this.handleAppStateChange(!isUnfocused)));
    void this.dangQianYongHuXinXi();
  }

  /**
   * Reloads the account when the user returns to the app, because they may have followed the service account in WeChat.
   */
  handleAppStateChange(active: boolean) {
    if (active && !this.isInForeground) void this.dangQianYongHuXinXi();
    this.isInForeground = active;
  }

  /** Loads the signed-in account. */
  async dangQianYongHuXinXi() {
    const user = parseCurrentUser(await this.loadOrShowError(endpoints.getCurUserInfo));
    if (!user) return;
    this.state.wxOpenId = user.wxOpenId;
    this.state.linked = user.gzhOpenId ? FOLLOW_LINKED : FOLLOW_NONE;
  }

  /** Binds WeChat to the account. */
  handleBind() {
    return this.runWithOverlay(async () => {
      const isBound = await sendShouQuan(this);
      if (isBound) await this.dangQianYongHuXinXi();
    });
  }

  /** Opens WeChat, where the user can follow the service account. */
  async handleFollow() {
    if (!this.state.wxOpenId) return;
    await phone.openUrl(wechatAppUrl).catch(() => this.toast(t('未能自动打开,请在微信中搜索关注'), 2000));
  }

  /** The status of both steps. */
  getStepMeta() {
    const bound = Boolean(this.state.wxOpenId);
    const linked = this.state.linked === FOLLOW_LINKED;
    const step1Status: StepStatus = bound ? 'done' : 'active';
    const statusUntilLinked: StepStatus = bound ? 'active' : 'lock';
    const step2Status: StepStatus = linked ? 'done' : statusUntilLinked;
    return { bound, linked, step1Status, step2Status };
  }

  /** The hint for the present state, an entry of `tips`. */
  getTipText() {
    const { bound, linked } = this.getStepMeta();
    if (linked) return tips.linked;
    return bound ? tips.bound : tips.unbound;
  }
}
