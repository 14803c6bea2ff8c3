/** Where the code of each route lies. A route without a row shows a placeholder. */
import type { Screens } from './navigation/lazyScreen';

export const screens: Screens = {
  ChanPinWenDangScreen: () => import('./widgets/webPages').then(pages => ({ default: pages.ManualPage })),
  FenLeiGuanLiAddScreen: () => import('./devices/management/AddCategoryView'),
  FenLeiGuanLiEditAndDeleteScreen: () => import('./devices/management/EditCategoryView'),
  FenLeiGuanLiScreen: () => import('./devices/management/CategoryListView'),
  FenLeiGuanLiYiDongSheBeiScreen: () => import('./devices/management/MoveDevicesView'),
  GengHuanZhangHaoScreen: () => import('./accounts/ChangeAccountView'),
  IndexBangDingWeiXinScreen: () => import('./accounts/WechatSetupView'),
  Login: () => import('./accounts/LoginView'),
  LuYanIndexScreen: () => import('./accounts/FeedbackView'),
  NoticeIndexScreen: () => import('./widgets/webPages').then(pages => ({ default: pages.NoticePage })),
  SheBeiCaoZuo: () => import('./devices/relay/RelaySwitchView'),
  SheBeiCaoZuoKaiJiBangScreen: () => import('./devices/relay/PcStickView'),
  SheBeiCaoZuoLiXianKongZhiQi: () => import('./devices/relay/OfflineControllerView'),
  SheBeiFenXiangScreen: () => import('./devices/management/ShareListView'),
  SheBeiGuanLiScreen: () => import('./devices/management/ManageDevicesView'),
  ShouQuanFenZuScreen: () => import('./accounts/SubAccountEditorView'),
  SignedOut: () => import('./accounts/LoginView'),
  TianJiaZhangHaoScreen: () => import('./devices/management/AddShareView'),
  WoDeIndexScreen: () => import('./accounts/ProfileView'),
  ZhangHaoSheZhiScreen: () => import('./accounts/AccountSettings'),
  ZhuXiaoScreen: () => import('./accounts/CancelAccountView'),
  ZiZhangHaoIndexScreen: () => import('./accounts/SubAccountsView'),
};
