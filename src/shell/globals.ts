/** The named values that all screens share. Nothing is told when one changes; the start sets them, the named screens write them. */
import { settings } from './settings';

export const globals = {
  /** Base of every back-end address, without a trailing "/". */
  backGroundUrl: settings.backEnd,
  tenantId: settings.tenantId,
  /** The login token; empty while nobody is signed in. */
  headerToken: '',
  /** "999" while the stored token is being read. */
  isSignedIn: 'loadding' as 'loadding' | '999' | 'true' | 'false',
  /** The signed-in account: dial code with its plus sign, a hyphen, the number or address. */
  curUserPhone: '',
  /** Counts the sign-ins and sign-outs: what was begun before the last one belongs to another account. */
  accountChanges: 0,
  /** Language of the texts. */
  curYuYan: 'zh' as Language,
  /** The back end's code for it. */
  curHouDuanYuYan: 'zh_CN' as BackEndLanguage,
  /** Unix seconds. A screen's own code is loaded too late to know it. */
  startedAt: Math.trunc(Date.now() / 1000),
  dangqianVersion: '2.2.23',
  /** True until the version check has said that no update is pending. */
  needUpdate: true,
  /** The back end's switch for a few extra rows; text or number, on when it equals 1. */
  isIosOnline: '0' as string | number,
  /** The splash-ad switch. */
  isGuangGaoOpen: false,
  /** LAN addresses of the devices that are already being kept awake. */
  dianYuanSocketIPList: [] as string[],
  /** Result of putting a device on Wi-Fi over Bluetooth: 9 none yet, 0 failed, 1 done. */
  LanYaPeiDui: 9,
  /** The device chosen for it. */
  LanYaPeiDuiSheBei: '',
  /** The category that was selected when "add device" was tapped. */
  dangQainFenZuId: '',
  dangQainFenZuName: '',
};

export type Language = 'zh' | 'en';
export type BackEndLanguage = 'zh_CN' | 'en_US';
