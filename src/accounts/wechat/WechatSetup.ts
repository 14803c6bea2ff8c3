/** The two steps after which a device's notices reach the user's WeChat: binding it, and following the maker's service account. */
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
/** Followed, but the service account's link not opened yet: nobody tells the app of it. */
export const FOLLOW_FOLLOWED = 'followed';
export const FOLLOW_LINKED = 'linked';

/** Brings up the WeChat app. */
const wechatApp = 'weixin://';

export type StepStatus = 'done' | 'active' | 'lock';

/** A plain part, a bold one and a tail, by the first state that holds. */
const tips = {
  linked: [undefined, '全部设置完成', '设备通知与告警已通过维墨拉克服务号推送到你的微信'],
  bound: [undefined, '第1步已完成', '接下来请前往微信关注维墨拉克服务号以开启设备通知'],
  unbound: ['欢迎使用微信通知服务请先完成', '第1步', '授权绑定你的微信账号'],
} satisfies Record<string, [TextKey | undefined, TextKey, TextKey]>;

export class WechatSetup extends Screen {
  readonly state = observableState({
    wxOpenId: '' as CurUserInfo['wxOpenId'],
    linked: FOLLOW_NONE as typeof FOLLOW_NONE | typeof FOLLOW_LINKED,
  });
  private isInFront = true;

  protected override onOpen() {
    this.addCleanup(appUnfocused.onChange(isElsewhere => this.handleAppStateChange(!isElsewhere)));
    void this.dangQianYongHuXinXi();
  }

  /** The service account talks to the back end only: what came of it is learnt on the way back. */
  handleAppStateChange(active: boolean) {
    if (active && !this.isInFront) void this.dangQianYongHuXinXi();
    this.isInFront = active;
  }

  async dangQianYongHuXinXi() {
    const user = parseCurrentUser(await this.loadOrShowRefusal(endpoints.getCurUserInfo));
    if (!user) return;
    this.state.wxOpenId = user.wxOpenId;
    this.state.linked = user.gzhOpenId ? FOLLOW_LINKED : FOLLOW_NONE;
  }

  handleBind() {
    return this.runWithOverlay(async () => {
      if (await sendShouQuan(this)) await this.dangQianYongHuXinXi();
    });
  }

  async handleFollow() {
    if (!this.state.wxOpenId) return;
    await phone.open(wechatApp).catch(() => this.toast(t('未能自动打开,请在微信中搜索关注'), 2000));
  }

  getStepMeta() {
    const bound = Boolean(this.state.wxOpenId);
    const linked = this.state.linked === FOLLOW_LINKED;
    const step1Status: StepStatus = bound ? 'done' : 'active';
    const step2Status: StepStatus = linked ? 'done' : bound ? 'active' : 'lock';
    return { bound, linked, step1Status, step2Status };
  }

  getTipText() {
    const { bound, linked } = this.getStepMeta();
    return tips[linked ? 'linked' : bound ? 'bound' : 'unbound'];
  }
}
