/** Variables that all screens share. They are not observable: a view doesn't update when one changes. */
import { settings } from './settings';

export const globals = {
  /** The back end's origin, without a trailing "/". */
  backGroundUrl: settings.backEnd,
  tenantId: settings.tenantId,
  /** The login token. Empty while signed out. */
  headerToken: '',
  /** Whether a user is signed in. "999" while the app starts, until it has checked the stored login. */
  isSignedIn: 'loadding' as 'loadding' | '999' | 'true' | 'false',
  /**
   * The signed-in account: the dial code, a hyphen, and the phone number or e-mail address, as in "+86-13800138000".
   */
  curUserPhone: '',
  /** Counts sign-ins and sign-outs. Use `startAccountCheck` to find out whether it changes during a request. */
  accountChangeCount: 0,
  /** The current language of the app's texts. */
  curYuYan: 'zh' as Language,
  /** The back end's code for the current language. */
  curHouDuanYuYan: 'zh_CN' as BackEndLanguage,
  /** The version of this app. */
  dangqianVersion: '2.2.23',
  /** True until the version check has found no update to offer, or the user has dismissed the update. */
  needUpdate: true,
  /**
   * "1" or 1 if the app shows a few extra rows, such as the consent on the sign-in screen. The back end decides this.
   */
  isIosOnline: '0' as string | number,
  /** Whether the back end has switched on ads. */
  isGuangGaoOpen: false,
  /** LAN addresses of the power supplies and PWM generators to which the first datagram was already sent. */
  dianYuanSocketIPList: [] as string[],
  /** The device's reply to the Wi-Fi settings that it got over Bluetooth: 1 success, 0 failure, 9 no reply yet. */
  LanYaPeiDui: 9,
  /** The Bluetooth id of the device that the user is adding. */
  LanYaPeiDuiSheBei: '',
  /** The id of the category that was selected when the user tapped "add device". */
  dangQainFenZuId: '',
  /** The name of the category that was selected when the user tapped "add device". */
  dangQainFenZuName: '',
};

/**
 * Call this before a request, and the returned function after the response. It returns whether the same account is
 * still signed in. If not, the response belongs to another account.
 */
export function startAccountCheck(): () => boolean {
  const countAtStart = globals.accountChangeCount;
  return () => globals.accountChangeCount === countAtStart;
}

export type Language = 'zh' | 'en';
export type BackEndLanguage = 'zh_CN' | 'en_US';
