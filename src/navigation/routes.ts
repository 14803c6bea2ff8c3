/** The routes of all screens. The back end's device records contain route names, so the names can't be changed. */
import { globals } from '../shell/globals';
import { t, type TextKey } from '../shell/i18n';
import type { HeaderName } from './headers';

interface Route {
  /** The part of the app to which the screen belongs. */
  table: 'LoginRouters' | 'WeSheBeiRouters' | 'WoDeRouters' | 'NoticeRouters' | 'GuideRouters';
  /** The key of a text, a text that is the same in both languages, or a function that chooses the key. */
  title: TextKey | { text: string } | (() => TextKey);
  header: HeaderName;
  /** Shown in the header instead of `title`. */
  headerTitle?: TextKey;
}

/** Users with a Chinese phone number change that number here, and all others their e-mail address. */
const changeAccountTitle = (): TextKey => (globals.curUserPhone.startsWith('+86-') ? 'WODE更换手机号' : 'WODE更换邮箱');

export const routes = {
  /** The web page with notices. */
  NoticeIndexScreen: { table: 'NoticeRouters', title: { text: '' }, header: 'notInStack' },
  Login: { table: 'LoginRouters', title: 'L100001', header: 'hidden' },
  /** Registration. */
  ZhuCe: { table: 'LoginRouters', title: 'ZHUCE注册', header: 'routeTitle' },
  /** Password recovery. */
  ZhaoHuiMiMa: { table: 'LoginRouters', title: 'S0000013', header: 'routeTitle' },
  /** The privacy policy, opened from the sign-in screen. */
  YinSiZhengCeScreen: { table: 'LoginRouters', title: 'LOGIN隐私政策', header: 'routeTitle' },
  /** The user agreement, opened from the sign-in screen. */
  YongHuXieYi: { table: 'LoginRouters', title: 'LOGIN用户协议', header: 'routeTitle' },
  LoaddingIndex: { table: 'LoginRouters', title: 'L100001', header: 'notInStack' },
  /** The sign-in screen above other screens, for a login that has expired. */
  SignedOut: { table: 'LoginRouters', title: 'L100001', header: 'hidden' },
  /** The device list. */
  WoDeSheBeiIndexScreen: { table: 'WeSheBeiRouters', title: 'L000001', header: 'plain' },
  /** A relay. */
  SheBeiCaoZuo: { table: 'WeSheBeiRouters', title: 'L000003', header: 'delete' },
  /** The firmware upgrade of a PWM generator. */
  FirmwareUpgradeScreen: { table: 'WeSheBeiRouters', title: '产品固件升级', header: 'routeTitle' },
  /** The firmware upgrade of a Wi-Fi module. */
  WIFIFirmwareUpgradeScreen: { table: 'WeSheBeiRouters', title: 'WIFI固件升级', header: 'routeTitle' },
  /** The firmware upgrade of a power supply. */
  DianYuanFirmwareUpgradeScreen: { table: 'WeSheBeiRouters', title: '电源固件升级', header: 'routeTitle' },
  /** The curve editor of a four-way fan controller. */
  SiLuFengShanEditScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'label' },
  /** A four-way fan controller. */
  SheBeiCaoZuoSiLuFengShanScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'fanSettings' },
  /** The limits of a two-channel PWM generator. */
  PwmSettingPageScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'titleParam' },
  /** The settings of a two-channel PWM generator. */
  PwmCaoZuoScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'titleParam' },
  /** The limits of a single-channel PWM generator. */
  PwmDanLuSettingPageScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'titleParam' },
  /** The settings of a single-channel PWM generator. */
  PwmDanLuCaoZuoScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'titleParam' },
  /** A two-channel PWM generator. */
  SheBeiCaoZuoIndexIndexShuangLuPWMDScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'settings' },
  /** A single-channel PWM generator. */
  SheBeiCaoZuoIndexIndexDanLuPWMDScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'settings' },
  /** An offline controller. */
  SheBeiCaoZuoLiXianKongZhiQi: { table: 'WeSheBeiRouters', title: 'L000003', header: 'titleParam' },
  /** A PC power-on stick. */
  SheBeiCaoZuoKaiJiBangScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'delete' },
  /** A motor controller. */
  SheBeiCaoZuoDianji: { table: 'WeSheBeiRouters', title: 'L000003', header: 'delete' },
  /** A remote receiver. */
  SheBeiCaoZuoYaoKong: { table: 'WeSheBeiRouters', title: 'L000003', header: 'delete' },
  /** A temperature and humidity controller with two relays. */
  SheBeiCaoZuoWenShiDu01: { table: 'WeSheBeiRouters', title: 'L000003', header: 'titleParam' },
  /** The climate controller of a piano. */
  SheBeiCaoZuoWenShiDu02: { table: 'WeSheBeiRouters', title: 'L000003', header: 'titleParam' },
  /** A thermostat of the base model. */
  SheBeiCaoZuoWenDu01Screen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'settings' },
  /** A level controller. */
  SheBeiCaoZuoYeWeiDingZhiScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'settings' },
  /** The settings of a thermostat. */
  SheBeiCaoZuoIndexWenDuCaoZuoScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'titleParam' },
  /** The settings of a level controller. */
  SheBeiCaoZuoIndexWenDuCaoZuoYeWeiDingZhiScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'titleParam' },
  /** The settings of a multi-channel controller. */
  SheBeiCaoZuoIndexDuoLuCaoZuoScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'routeTitle' },
  /** The settings of a cold store. */
  SheBeiCaoZuoIndexLengKuCaoZuoScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'routeTitle' },
  /** The channel setup of a multi-channel controller. */
  SheBeiCaoZuoIndexDuoLuTongDaoCaoZuoScreen: { table: 'WeSheBeiRouters', title: 'DUOLU通道设置', header: 'routeTitle' },
  /** The settings of a thermostat with one relay. */
  SheBeiCaoZuoIndexWenDu04CaoZuoScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'titleParam' },
  /** The settings of a ZDLK8 thermostat. */
  SheBeiCaoZuoIndexWenDuZDLK8CaoZuoScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'titleParam' },
  /** The settings of a hygrostat. */
  SheBeiCaoZuoIndexWenDuZGSK8CaoZuoScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'titleParam' },
  /** A thermostat. */
  SheBeiCaoZuoWenDu02Screen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'settings' },
  /** The settings of a thermostat that heats and cools. */
  SheBeiCaoZuoIndexWenDuCaoZuo03Screen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'notInStack' },
  /** A thermostat that heats and cools. */
  SheBeiCaoZuoWenDu03Screen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'settings' },
  /** A thermostat with one relay. */
  SheBeiCaoZuoWenDu04Screen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'settings' },
  /** A ZDLK8 thermostat. */
  SheBeiCaoZuoWenDuZDLK8Screen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'settings' },
  /** A hygrostat. */
  SheBeiCaoZuoWenDuZGSK8Screen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'settings' },
  /** A thermostat that runs a program by itself. */
  SheBeiCaoZuoWenDuZiZhuScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'settings' },
  /** The log of temperatures and humidities. */
  SheBeiCaoZuoWenDu01RiZhiScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'titleParam' },
  /** The log of a level controller. */
  SheBeiCaoZuoWenDu01RiZhiYeWeiDingZhiScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'titleParam' },
  /** The logged temperatures as a curve. */
  SheBeiCaoZuoWenDu01RiZhiIndexFenDuanScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'titleParam' },
  /** The log of a power supply. */
  SheBeiCaoZuoDianYuanRiZhiScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'titleParam' },
  /** The log of a relay's actions. */
  SheBeiCaoZuoJiDianQiRiZhiScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'titleParam' },
  /** The log of a level controller's actions. */
  SheBeiCaoZuoJiDianQiRiZhiYeWeiDingZhiScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'titleParam' },
  /** How often a thermostat logs its values. */
  SheBeiCaoZuoAliSlsPinCiScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'routeTitle' },
  /** How often a cold store logs its values. */
  SheBeiCaoZuoAliSlsLengKuPinCiScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'routeTitle' },
  /** How often a power supply or an AC power meter logs its values. */
  SheBeiCaoZuoDianYuanAliSlsPinCiScreen: { table: 'WeSheBeiRouters', title: 'INDEXWENDU01上传频次', header: 'routeTitle' },
  /** How often a power supply of the second generation or a ZDLK8 thermostat logs its values. */
  SheBeiCaoZuoDianYuanAliSlsPinCi2Screen: { table: 'WeSheBeiRouters', title: 'INDEXWENDU01上传频次', header: 'routeTitle' },
  /** The purchase of credits for logging. */
  SheBeiCaoZuoGouMaiPinCiScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'routeTitle' },
  /** The purchase of credits for alarms by phone. */
  SheBeiCaoZuoGouMaiPhoneAlarmScreen: { table: 'WeSheBeiRouters', title: 'DEVICE告警电话', header: 'routeTitle' },
  /** The purchase of credits for alarms by WeChat. */
  SheBeiCaoZuoGouMaiWechatAlarmScreen: { table: 'WeSheBeiRouters', title: 'DEVICE告警电话', header: 'routeTitle' },
  /** The purchase of credits for alarms by text message. */
  SheBeiCaoZuoGouMaiSmsAlarmScreen: { table: 'WeSheBeiRouters', title: 'DEVICE告警电话', header: 'routeTitle' },
  /** The purchase of credits for alarms by e-mail. */
  SheBeiCaoZuoGouMaiEmailAlarmScreen: { table: 'WeSheBeiRouters', title: 'DEVICE告警电话', header: 'routeTitle' },
  /** The settings of a power supply. */
  SheBeiCaoZuoIndexDianYuanCaoZuoScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'titleParam' },
  /** The settings of a power supply of the second generation. */
  SheBeiCaoZuoIndexDianYuanCaoZuo02Screen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'titleParam' },
  /** The settings of a slave. */
  SheBeiCaoZuoIndexDianYuanCaoZuoChuMoPing: { table: 'WeSheBeiRouters', title: 'L000003', header: 'titleParam' },
  /** Charging a battery. */
  SheBeiCaoZuoIndexDianYuanCaoZuoDianChiScreen: { table: 'WeSheBeiRouters', title: 'DIANYUANDIANCHI智能电池充电', header: 'routeTitle', headerTitle: 'DIANYUANDIANCHI智能电池充电' },
  /** Charging from solar cells. */
  SheBeiCaoZuoIndexDianYuanCaoZuoMPPTScreen: { table: 'WeSheBeiRouters', title: 'DIANYUANDIANCHI智能电池充电', header: 'routeTitle', headerTitle: 'DIANYUANDIANCHIMPPT' },
  /** An overview of a power supply's programs. */
  SheBeiCaoZuoIndexDianYuanCaoZuoAIScreen: { table: 'WeSheBeiRouters', title: 'DIANYUANAI序列控制', header: 'routeTitle', headerTitle: 'DIANYUANAI序列控制' },
  /** The sequences of a power supply. */
  SheBeiCaoZuoIndexDianYuanCaoZuoAIXuLieScreen: { table: 'WeSheBeiRouters', title: 'DIANYUANAI序列控制', header: 'order', headerTitle: 'DIANYUANAI序列控制' },
  /** The editor for the sequences of a power supply. */
  SheBeiCaoZuoIndexDianYuanCaoZuoAIXuLieEditScreen: { table: 'WeSheBeiRouters', title: 'DIANYUANAI序列控制', header: 'routeTitle', headerTitle: 'DIANYUANAI序列编辑' },
  /** The actions in a sequence of a power supply. */
  SheBeiCaoZuoIndexDianYuanCaoZuoAIXuLieActionScreen: { table: 'WeSheBeiRouters', title: 'DIANYUANAI序列控制', header: 'routeTitle', headerTitle: 'DIANYUANAI序列动作' },
  /** The voltage and current scans of a power supply. */
  SheBeiCaoZuoIndexDianYuanCaoZuoScanListScreen: { table: 'WeSheBeiRouters', title: 'DIANYUANAI序列控制', header: 'order', headerTitle: 'DIANYUANAI电压电流扫描' },
  /** The editor for the voltage and current scans of a power supply. */
  SheBeiCaoZuoIndexDianYuanCaoZuoScanEditScreen: { table: 'WeSheBeiRouters', title: 'DIANYUANAI序列控制', header: 'routeTitle', headerTitle: 'DIANYUANAI扫描编辑' },
  /** The intervals of a power supply. */
  SheBeiCaoZuoIndexDianYuanCaoZuoAreaListScreen: { table: 'WeSheBeiRouters', title: 'DIANYUANAI序列控制', header: 'order', headerTitle: 'DIANYUANAI区间工作' },
  /** The editor for the intervals of a power supply. */
  SheBeiCaoZuoIndexDianYuanCaoZuoAreaEditScreen: { table: 'WeSheBeiRouters', title: 'DIANYUANAI序列控制', header: 'routeTitle', headerTitle: 'DIANYUANAI区间编辑' },
  /** A power supply. */
  SheBeiCaoZuoIndexDianYuanScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'settings' },
  /** An AC power meter. */
  SheBeiCaoZuoIndexJiaoLiuDianYuanScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'settings' },
  /** The settings of an AC power meter. */
  SheBeiCaoZuoIndexJiaoLiuDianYuanCaoZuoScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'titleParam' },
  /** The editor for the data groups of a power supply. */
  SheBeiCaoZuoIndexDianYuanXiuGaiFenZuScreen: { table: 'WeSheBeiRouters', title: '修改数据组', header: 'routeTitle' },
  /** The editor for the data groups of a power supply of the second generation. */
  SheBeiCaoZuoIndexDianYuanXiuGaiFenZu02Screen: { table: 'WeSheBeiRouters', title: '修改数据组', header: 'routeTitle' },
  /** The editor for the data groups of slaves. */
  SheBeiCaoZuoIndexDianYuanXiuGaiFenZuChuMoPingScreen: { table: 'WeSheBeiRouters', title: '修改数据组', header: 'routeTitle' },
  /** A power supply of the second generation. */
  SheBeiCaoZuoIndexDianYuan02Screen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'settings' },
  /** A time clock. */
  SheBeiCaoZuoShouShiScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'delete' },
  /** The alarms of a time clock. */
  SheBeiCaoZuoShouShiNaoZhongScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'routeTitle' },
  /** The alarm editor of a time clock. */
  SheBeiCaoZuoShouShiNaoZhongTianJiaScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'routeTitle' },
  /** The accounts that a device is shared with. */
  SheBeiFenXiangScreen: { table: 'WeSheBeiRouters', title: 'L000004', header: 'routeTitle' },
  /** Shares a device with another account. */
  TianJiaZhangHaoScreen: { table: 'WeSheBeiRouters', title: 'WODESHEBEI分享设备', header: 'routeTitle' },
  /** The timers of a device. */
  JiDianQiDingShiScreen: { table: 'WeSheBeiRouters', title: 'L000005', header: 'routeTitle' },
  /** Adds a timer. */
  TianJiaJiDianQiDingShiScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'routeTitle' },
  /** Changes a timer. */
  XiuGaiJiDianQiDingShiScreen: { table: 'WeSheBeiRouters', title: 'L000007', header: 'routeTitle' },
  /** The delays of a device. */
  JiDianQiYanShiScreen: { table: 'WeSheBeiRouters', title: 'L000008', header: 'routeTitle' },
  /** Adds a delay. */
  TianJiaJiDianQiYanShiScreen: { table: 'WeSheBeiRouters', title: 'L000009', header: 'routeTitle' },
  /** Changes a delay. */
  XiuGaiJiDianQiYanShiScreen: { table: 'WeSheBeiRouters', title: 'L0000010', header: 'routeTitle' },
  /** Changes the loop of a device. */
  XiuGaiJiDianQiXunHuanScreen: { table: 'WeSheBeiRouters', title: 'L0000011', header: 'routeTitle' },
  /** The slots of a thermostat. */
  FenDuanWenKongScreen: { table: 'WeSheBeiRouters', title: 'FENDUANWENKONG', header: 'routeTitle' },
  /** The slots of a level controller. */
  FenDuanWenKongYeWeDingZhiScreen: { table: 'WeSheBeiRouters', title: { text: '液位预约' }, header: 'routeTitle' },
  /** The slots of a cold store. */
  FenDuanWenKongLengKuScreen: { table: 'WeSheBeiRouters', title: 'FENDUANWENKONG', header: 'routeTitle' },
  /** The slot editor of a thermostat. */
  XiuGaiWenKongScreen: { table: 'WeSheBeiRouters', title: 'FENDUANWENKONG', header: 'routeTitle' },
  /** The slot editor of a cold store. */
  XiuGaiWenKongLengKuScreen: { table: 'WeSheBeiRouters', title: 'FENDUANWENKONG', header: 'routeTitle' },
  /** The slot editor of a level controller. */
  XiuGaiWenKongYeWeiDingZhiScreen: { table: 'WeSheBeiRouters', title: { text: '液位预约' }, header: 'routeTitle' },
  /** Adding a device: choose one of the ways to connect it. */
  TianJiaSheBeiIndexScreen: { table: 'WeSheBeiRouters', title: 'WODESHEBEI添加设备', header: 'routeTitle' },
  /** Adding a device by its hotspot, on Android. */
  AndroidApScreen: { table: 'WeSheBeiRouters', title: 'WODESHEBEI添加设备', header: 'routeTitle' },
  /** Like `TianJiaSheBeiIndexScreen`, but opened from the device list. */
  TianJiaSheBeiScreen: { table: 'WeSheBeiRouters', title: 'L0000012', header: 'routeTitle' },
  /** Adding a device: enter the Wi-Fi's name and password. */
  WifiTianXieScreen: { table: 'WeSheBeiRouters', title: 'WODESHEBEI设备配网', header: 'routeTitle' },
  /** Adding a device by its hotspot: the first page of the instructions. */
  FirstPageJianRongScreen: { table: 'WeSheBeiRouters', title: 'WODESHEBEI兼容模式', header: 'routeTitle' },
  /** Adding a device by its hotspot: the second page of the instructions. */
  SecondPageJianRongScreen: { table: 'WeSheBeiRouters', title: 'WODESHEBEI兼容模式', header: 'routeTitle' },
  /** Adding a device by ESP-Touch: the instructions. */
  FirstPageTouchScreen: { table: 'WeSheBeiRouters', title: 'WODESHEBEI快速添加', header: 'routeTitle' },
  /** Adding a device by its hotspot, on iPhones. */
  IosApScreen: { table: 'WeSheBeiRouters', title: 'L0000012', header: 'routeTitle' },
  /** Adding a device by its hotspot, on iPhones: the last step. */
  IosApScreenSecond: { table: 'WeSheBeiRouters', title: 'L0000012', header: 'routeTitle' },
  /** Searches for Bluetooth speakers. */
  BlueYinXiangScreen: { table: 'WeSheBeiRouters', title: 'L0000013', header: 'routeTitle' },
  /** A Bluetooth speaker that uses binary messages. */
  BlueYinXiangControlScreen: { table: 'WeSheBeiRouters', title: 'L0000013', header: 'routeTitle' },
  /** A Bluetooth speaker that uses JSON messages. */
  BlueYinXiangJsonControlScreen: { table: 'WeSheBeiRouters', title: 'L0000013', header: 'routeTitle' },
  /** Adding a device by ESP-Touch: the second step. */
  LianJieDiErBuScreen: { table: 'WeSheBeiRouters', title: 'L000002', header: 'routeTitle' },
  /** Adding a device by its bar code. */
  LianJieDiErBuBarCodeScreen: { table: 'WeSheBeiRouters', title: 'L000002', header: 'routeTitle' },
  /** A test console for Bluetooth modules. */
  BlueYinXiangLiScreen: { table: 'WeSheBeiRouters', title: 'L0000013', header: 'notInStack' },
  /** A weather clock. */
  SheBeiCaoZuoIndexWeatherScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'weather' },
  /** The clock display of a power supply. */
  SheBeiCaoZuoIndexWeather2Screen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'weather' },
  /** The city picker. */
  SheBeiCaoZuoIndexWeatherLocationScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'routeTitle', headerTitle: 'WEATHER搜索地区' },
  /** The night light of a weather clock. */
  SheBeiCaoZuoIndexWeatherNightLightScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'routeTitle', headerTitle: 'WEATHER小夜灯' },
  /** The alarms of a weather clock. */
  SheBeiCaoZuoIndexWeatherAlarmScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'routeTitle', headerTitle: 'SHOUSHI闹钟' },
  /** The alarm editor of a weather clock. */
  SheBeiCaoZuoIndexWeatherAlarmEditScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'alarmSave', headerTitle: 'WEATHER编辑闹钟' },
  /** Chooses the days on which an alarm is repeated. */
  SheBeiCaoZuoIndexWeatherAlarmChongFuXuanZeScreen: { table: 'WeSheBeiRouters', title: { text: '' }, header: 'alarm', headerTitle: 'WEATHER编辑闹钟' },
  /** Chooses the ringtone of an alarm. */
  SheBeiCaoZuoIndexWeatherAlarmLingShengXuanZeScreen: { table: 'WeSheBeiRouters', title: { text: '' }, header: 'alarm', headerTitle: 'WEATHER编辑闹钟' },
  /** The focus timers of a weather clock. */
  SheBeiCaoZuoIndexWeatherTomatoScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'routeTitle', headerTitle: 'WEATHER番茄时钟' },
  /** The running focus timer of a weather clock. */
  SheBeiCaoZuoIndexWeatherTomatoClockScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'routeTitle', headerTitle: 'WEATHER番茄时钟' },
  /** The chat with the owner of another weather clock. */
  SheBeiCaoZuoIndexWeatherInteractionScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'routeTitle', headerTitle: 'WEATHER互动' },
  /** The theme, fonts and photos of a weather clock. */
  SheBeiCaoZuoIndexWeatherThemeScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'routeTitle', headerTitle: 'WEATHER主题' },
  /** Uploads a photo to a weather clock. */
  SheBeiCaoZuoIndexWeatherImageCropperScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'upload', headerTitle: '图片上传' },
  /** The settings of a weather clock. */
  SheBeiCaoZuoIndexWeatherConfigScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'routeTitle', headerTitle: 'LANYA设置' },
  /** A heating pad. */
  SheBeiCaoZuoIndexDianReTanScreen: { table: 'WeSheBeiRouters', title: 'L000003', header: 'routeTitle' },
  /** The temperatures of a heating pad's zones. */
  SheBeiCaoZuoIndexDianReTanBedScreen: { table: 'WeSheBeiRouters', title: 'DIANRETAN实时温度', header: 'routeTitle' },
  /** Who gets a device's alarms. */
  SheBeiCaoZuoDianHuaGaoJingIndexScreen: { table: 'WeSheBeiRouters', title: 'DEVICE告警电话', header: 'routeTitle' },
  /** Chooses which alarms are sent by phone, text message, WeChat or e-mail. */
  SheBeiCaoZuoNoticeItemsIndexScreen: { table: 'WeSheBeiRouters', title: '通知项维护', header: 'routeTitle' },
  /** Earns credits by watching ads. */
  JiLiShiPinScreen: { table: 'WeSheBeiRouters', title: { text: '看视频领奖励' }, header: 'routeTitle' },
  /** Adding a device by Bluetooth: the instructions. */
  FirstPageTouchLanYaPeiZhiScreen: { table: 'WeSheBeiRouters', title: 'WODESHEBEI蓝牙配置', header: 'routeTitle' },
  /** Adding a device by Bluetooth: the search. */
  souSuoLanYaLanYaPeiZhiScreen: { table: 'WeSheBeiRouters', title: 'WODESHEBEI蓝牙配置', header: 'routeTitle' },
  /** Adding a device by Bluetooth: enter the Wi-Fi's name and password. */
  WifiTianXieLanYaScreen: { table: 'WeSheBeiRouters', title: 'SC1000262', header: 'routeTitle' },
  /** Adding a device by Bluetooth: the last step. */
  LianJieSheBeiLanYaScreen: { table: 'WeSheBeiRouters', title: 'SC1000110', header: 'routeTitle' },
  /** Scans a code and shows its content. */
  ScannerScreen: { table: 'WeSheBeiRouters', title: 'SC1000110', header: 'routeTitle' },
  /** A multi-channel controller. */
  SheBeiCaoZuoIndexDuoLuScreen: { table: 'WeSheBeiRouters', title: 'DUOLU多通道', header: 'settings' },
  /** A cold store. */
  SheBeiCaoZuoIndexLengKuScreen: { table: 'WeSheBeiRouters', title: 'DUOLU多通道', header: 'settings' },
  /** The temperature chart of a cold store. */
  SheBeiCaoZuoIndexLengKuTuBiaoScreen: { table: 'WeSheBeiRouters', title: 'LENGKU温度曲线', header: 'routeTitle' },
  /** An overview of a thermostat's programs. */
  SheBeiCaoZuoIndexWenDuCaoZuoAIScreen: { table: 'WeSheBeiRouters', title: { text: '' }, header: 'routeTitle', headerTitle: 'WENDUAI序列温控' },
  /** The sequences of a thermostat. */
  SheBeiCaoZuoIndexWenDuCaoZuoAIXuLieScreen: { table: 'WeSheBeiRouters', title: { text: '' }, header: 'order', headerTitle: 'WENDUAI序列温控' },
  /** The editor for the sequences of a thermostat. */
  SheBeiCaoZuoIndexWenDuCaoZuoAIXuLieEditScreen: { table: 'WeSheBeiRouters', title: { text: '' }, header: 'routeTitle', headerTitle: 'DIANYUANAI序列编辑' },
  /** The actions in a sequence of a thermostat. */
  SheBeiCaoZuoIndexWenDuCaoZuoAIXuLieActionScreen: { table: 'WeSheBeiRouters', title: { text: '' }, header: 'routeTitle', headerTitle: 'WENDUAI序列温控' },
  /** The temperature curves of a thermostat. */
  SheBeiCaoZuoIndexWenDuCaoZuoScanListScreen: { table: 'WeSheBeiRouters', title: { text: '' }, header: 'order', headerTitle: 'WENDUAI曲线温控' },
  /** The editor for the temperature curves of a thermostat. */
  SheBeiCaoZuoIndexWenDuCaoZuoScanEditScreen: { table: 'WeSheBeiRouters', title: { text: '' }, header: 'routeTitle', headerTitle: 'WENDUAI曲线温控' },
  /** The intervals of a thermostat. */
  SheBeiCaoZuoIndexWenDuCaoZuoAreaListScreen: { table: 'WeSheBeiRouters', title: { text: '' }, header: 'order', headerTitle: 'WENDUAI区间温控' },
  /** The editor for the intervals of a thermostat. */
  SheBeiCaoZuoIndexWenDuCaoZuoAreaEditScreen: { table: 'WeSheBeiRouters', title: { text: '' }, header: 'routeTitle', headerTitle: 'WENDUAI区间温控' },
  /** The timers that a thermostat runs by itself. */
  SheBeiCaoZuoIndexWenDuCaoZuoDingShiListScreen: { table: 'WeSheBeiRouters', title: 'SHEBEICAOZUO定时器', header: 'order', headerTitle: 'SHEBEICAOZUO定时器' },
  /** The editor for the timers that a thermostat runs by itself. */
  SheBeiCaoZuoIndexWenDuCaoZuoDingShiEditScreen: { table: 'WeSheBeiRouters', title: 'SHEBEICAOZUO定时器', header: 'routeTitle', headerTitle: 'SHEBEICAOZUO定时器' },
  /** The loop timers that a thermostat runs by itself. */
  SheBeiCaoZuoIndexWenDuCaoZuoXunHuanListScreen: { table: 'WeSheBeiRouters', title: 'WENDUAI循环定时器', header: 'order', headerTitle: 'WENDUAI循环定时器' },
  /** The editor for the loop timers that a thermostat runs by itself. */
  SheBeiCaoZuoIndexWenDuCaoZuoXunHuanEditScreen: { table: 'WeSheBeiRouters', title: 'WENDUAI循环定时器', header: 'routeTitle', headerTitle: 'WENDUAI循环定时器' },
  /** The slaves of a master. */
  SheBeiCaoZuoIndexQunKongScreen: { table: 'WeSheBeiRouters', title: '从机列表', header: 'groupSettings' },
  /** Moves or deletes several devices. */
  SheBeiGuanLiScreen: { table: 'WeSheBeiRouters', title: '设备管理', header: 'routeTitle' },
  /** The categories of the device list. */
  FenLeiGuanLiScreen: { table: 'WeSheBeiRouters', title: '分类管理', header: 'categoryOrder' },
  /** Edits or deletes a category. */
  FenLeiGuanLiEditAndDeleteScreen: { table: 'WeSheBeiRouters', title: '分类编辑', header: 'categoryDelete' },
  /** Moves devices to a category. */
  FenLeiGuanLiYiDongSheBeiScreen: { table: 'WeSheBeiRouters', title: '移动设备', header: 'routeTitle' },
  /** Adds a category. */
  FenLeiGuanLiAddScreen: { table: 'WeSheBeiRouters', title: '添加新分类', header: 'routeTitle' },
  /** The user's profile. */
  WoDeIndexScreen: { table: 'WoDeRouters', title: 'L100001', header: 'notInStack' },
  /** About the manufacturer and the app. */
  GuanYuWoMenScreen: { table: 'WoDeRouters', title: 'L100002', header: 'routeTitle' },
  /** Deletes the account. */
  ZhuXiaoScreen: { table: 'WoDeRouters', title: 'WODE注销账号', header: 'routeTitle' },
  /** Changes the account's phone number or e-mail address. */
  GengHuanZhangHaoScreen: { table: 'WoDeRouters', title: changeAccountTitle, header: 'routeTitle' },
  /** Sends a message to the manufacturer. */
  LuYanIndexScreen: { table: 'WoDeRouters', title: 'L100003', header: 'routeTitle' },
  /** The web page with product manuals. */
  ChanPinShuoMingScreen: { table: 'WoDeRouters', title: 'L100004', header: 'hidden' },
  /** The web page with short videos. */
  DouYinIndexScreen: { table: 'WoDeRouters', title: { text: '' }, header: 'hidden' },
  /** The privacy policy, opened from the profile. */
  WoDeYinSiZhengCeScreen: { table: 'WoDeRouters', title: { text: '' }, header: 'hidden' },
  /** The user agreement, opened from the profile. */
  WoDeYongHuXieYiScreen: { table: 'WoDeRouters', title: { text: '' }, header: 'hidden' },
  /** The account's settings. */
  ZhangHaoSheZhiScreen: { table: 'WoDeRouters', title: 'WODE设置', header: 'routeTitle' },
  /** The sub-accounts. */
  ZiZhangHaoIndexScreen: { table: 'WoDeRouters', title: 'WODE子账号管理', header: 'routeTitle' },
  /** Edits a sub-account, and the categories that it can use. */
  ShouQuanFenZuScreen: { table: 'WoDeRouters', title: 'WODE子账号管理', header: 'routeTitle' },
  /** Links the account to WeChat. */
  IndexBangDingWeiXinScreen: { table: 'WoDeRouters', title: '微信通知设置', header: 'routeTitle' },
  /** The web page with manuals in the Guide tab. */
  ChanPinWenDangScreen: { table: 'GuideRouters', title: '产品说明书', header: 'notInStack' },
} satisfies Record<string, Route>;

export type RouteName = keyof typeof routes;
const routesByName: Record<string, Route> = routes;

/** The routes that open above the tab bar. */
type StackRoute = { [Name in RouteName]: (typeof routes)[Name]['header'] extends 'notInStack' ? never : Name }[RouteName];
/** All routes that can be shown: those that open above the tab bar, and the first screens of the tabs. */
export type ShownRoute = StackRoute | 'NoticeIndexScreen' | 'ChanPinWenDangScreen' | 'WoDeIndexScreen';

/** Whether `navigate` can open the route. Device records can contain names for which it can't. */
export const isOpenableRoute = (name: string): name is StackRoute =>
  Object.hasOwn(routesByName, name) && routesByName[name]!.header !== 'notInStack';

/** The route's title in the current language. */
export function routeTitle(name: RouteName): string {
  const { headerTitle, title } = routesByName[name]!;
  if (headerTitle) return t(headerTitle);
  if (typeof title === 'object') return title.text;
  return t(typeof title === 'function' ? title() : title);
}

export const routeHeader = (name: RouteName): HeaderName => routesByName[name]!.header;
