/** Where the code of each route lies. Its type demands a row for every route that can be shown. */
import type { pages as supplyPages } from './devices/power/settings/pages';
import type { KindName as ProgramKind } from './devices/programs/kinds/kinds';
import type { pages as settingsPages } from './devices/thermostat/settings/pages';
import { firstScreens } from './firstScreens';
import { rowOf } from './navigation/code';
import type { Screens } from './navigation/screenOf';

const thermostatSettings = (page: keyof typeof settingsPages) => () =>
  import('./devices/thermostat/settings/ThermostatSettingsView').then(view => rowOf(view.SettingsScreen, page));

const supplySettings = (page: keyof typeof supplyPages) => () =>
  import('./devices/power/settings/SupplySettingsView').then(view => rowOf(view.SettingsScreen, page));

const programList = (kind: ProgramKind) => () =>
  import('./devices/programs/list/ProgramListView').then(view => rowOf(view.ListScreen, kind));
const programEditor = (kind: ProgramKind) => () =>
  import('./devices/programs/editor/ProgramEditorView').then(view => rowOf(view.EditorScreen, kind));

export const screens: Screens = {
  ...firstScreens,
  AndroidApScreen: () =>
    import('./devices/provisioning/hotspot/HotspotView').then(pages => ({ default: pages.OnAndroid })),
  BlueYinXiangControlScreen: () => import('./devices/speakers/frames/YinXiangControlView'),
  BlueYinXiangJsonControlScreen: () => import('./devices/speakers/json/YinXiangJsonControlView'),
  BlueYinXiangLiScreen: () => import('./devices/speakers/console/TestConsoleView'),
  BlueYinXiangScreen: () => import('./devices/speakers/search/YinXiangSearchView'),
  ChanPinShuoMingScreen: () =>
    import('./accounts/profile/makerPages').then(pages => ({ default: pages.ProductManual })),
  ChanPinWenDangScreen: () => import('./widgets/web/webPages').then(pages => ({ default: pages.ManualPage })),
  DouYinIndexScreen: () => import('./accounts/profile/makerPages').then(pages => ({ default: pages.ShortVideos })),
  FenDuanWenKongLengKuScreen: () =>
    import('./devices/schedules/slots/SlotListView').then(pages => ({ default: pages.ColdStoreSlots })),
  FenDuanWenKongScreen: () =>
    import('./devices/schedules/slots/SlotListView').then(pages => ({ default: pages.TemperatureSlots })),
  FenDuanWenKongYeWeDingZhiScreen: () =>
    import('./devices/schedules/slots/SlotListView').then(pages => ({ default: pages.LevelSlots })),
  FenLeiGuanLiAddScreen: () => import('./devices/management/categories/AddCategoryView'),
  FenLeiGuanLiEditAndDeleteScreen: () => import('./devices/management/categories/EditCategoryView'),
  FenLeiGuanLiScreen: () => import('./devices/management/categories/CategoryListView'),
  FenLeiGuanLiYiDongSheBeiScreen: () => import('./devices/management/sorting/MoveDevicesView'),
  DianYuanFirmwareUpgradeScreen: () => import('./devices/firmware/SupplyUpgradeView'),
  FirmwareUpgradeScreen: () => import('./devices/firmware/PwmUpgradeView'),
  FirstPageJianRongScreen: () =>
    import('./devices/provisioning/GuideView').then(pages => ({ default: pages.FirstHotspotGuide })),
  FirstPageTouchLanYaPeiZhiScreen: () =>
    import('./devices/provisioning/GuideView').then(pages => ({ default: pages.BluetoothIntro })),
  FirstPageTouchScreen: () => import('./devices/provisioning/GuideView').then(pages => ({ default: pages.TouchGuide })),
  GengHuanZhangHaoScreen: () => import('./accounts/ownAccount/ChangeAccountView'),
  GuanYuWoMenScreen: () => import('./accounts/profile/AboutPage'),
  IndexBangDingWeiXinScreen: () => import('./accounts/wechat/WechatSetupView'),
  IosApScreen: () => import('./devices/provisioning/hotspot/HotspotView').then(pages => ({ default: pages.OnIphone })),
  IosApScreenSecond: () => import('./devices/provisioning/hotspot/FinishAddingView'),
  JiLiShiPinScreen: () => import('./devices/credits/RewardedVideoView'),
  JiDianQiDingShiScreen: () =>
    import('./devices/schedules/records/RecordListView').then(pages => ({ default: pages.TimerList })),
  JiDianQiYanShiScreen: () =>
    import('./devices/schedules/records/RecordListView').then(pages => ({ default: pages.DelayList })),
  LianJieDiErBuBarCodeScreen: () => import('./devices/provisioning/code/BarCodeStepView'),
  LianJieDiErBuScreen: () => import('./devices/provisioning/touch/SecondStepView'),
  LianJieSheBeiLanYaScreen: () => import('./devices/provisioning/bluetooth/BluetoothRunView'),
  LoaddingIndex: () => import('./accounts/signIn/LoadingPage'),
  LuYanIndexScreen: () => import('./accounts/profile/FeedbackView'),
  NoticeIndexScreen: () => import('./widgets/web/webPages').then(pages => ({ default: pages.NoticePage })),
  PwmCaoZuoScreen: () =>
    import('./devices/pwm/operation/OperationView').then(pages => ({ default: pages.DualOperation })),
  PwmDanLuCaoZuoScreen: () =>
    import('./devices/pwm/operation/OperationView').then(pages => ({ default: pages.SingleOperation })),
  PwmDanLuSettingPageScreen: () =>
    import('./devices/pwm/limits/LimitsView').then(pages => ({ default: pages.SingleLimits })),
  PwmSettingPageScreen: () => import('./devices/pwm/limits/LimitsView').then(pages => ({ default: pages.DualLimits })),
  ScannerScreen: () => import('./devices/provisioning/code/ScannerView'),
  SecondPageJianRongScreen: () =>
    import('./devices/provisioning/GuideView').then(pages => ({ default: pages.SecondHotspotGuide })),
  SheBeiCaoZuo: () => import('./devices/relay/RelaySwitchView'),
  SheBeiCaoZuoAliSlsLengKuPinCiScreen: () =>
    import('./devices/logs/frequency/UploadFrequencyView').then(view => rowOf(view.FrequencyScreen, 'coldStore')),
  SheBeiCaoZuoAliSlsPinCiScreen: () =>
    import('./devices/logs/frequency/UploadFrequencyView').then(view => rowOf(view.FrequencyScreen, 'thermostat')),
  SheBeiCaoZuoDianHuaGaoJingIndexScreen: () => import('./devices/alarms/ReceiversView'),
  SheBeiCaoZuoDianYuanAliSlsPinCi2Screen: () =>
    import('./devices/logs/frequency/UploadFrequencyView').then(view =>
      rowOf(view.FrequencyScreen, 'secondGeneration'),
    ),
  SheBeiCaoZuoDianYuanAliSlsPinCiScreen: () =>
    import('./devices/logs/frequency/UploadFrequencyView').then(view => rowOf(view.FrequencyScreen, 'wifiModule')),
  SheBeiCaoZuoDianYuanRiZhiScreen: () => import('./devices/logs/SupplyLogView'),
  SheBeiCaoZuoDianji: () => import('./devices/motor/MotorView'),
  SheBeiCaoZuoGouMaiEmailAlarmScreen: () =>
    import('./devices/credits/PurchaseView').then(view => rowOf(view.PurchaseScreen, 'email')),
  SheBeiCaoZuoGouMaiPhoneAlarmScreen: () =>
    import('./devices/credits/PurchaseView').then(view => rowOf(view.PurchaseScreen, 'phone')),
  SheBeiCaoZuoGouMaiPinCiScreen: () =>
    import('./devices/credits/PurchaseView').then(view => rowOf(view.PurchaseScreen, 'logs')),
  SheBeiCaoZuoGouMaiSmsAlarmScreen: () =>
    import('./devices/credits/PurchaseView').then(view => rowOf(view.PurchaseScreen, 'sms')),
  SheBeiCaoZuoGouMaiWechatAlarmScreen: () =>
    import('./devices/credits/PurchaseView').then(view => rowOf(view.PurchaseScreen, 'wechat')),
  SheBeiCaoZuoIndexIndexDanLuPWMDScreen: () =>
    import('./devices/pwm/generator/GeneratorView').then(pages => ({ default: pages.SingleGenerator })),
  SheBeiCaoZuoIndexIndexShuangLuPWMDScreen: () =>
    import('./devices/pwm/generator/GeneratorView').then(pages => ({ default: pages.DualGenerator })),
  SheBeiCaoZuoIndexWeather2Screen: () =>
    import('./devices/clock/weather/WeatherClockView').then(pages => ({ default: pages.ReducedClockScreen })),
  SheBeiCaoZuoIndexWeatherAlarmChongFuXuanZeScreen: () =>
    import('./devices/clock/alarms/AlarmPickerView').then(pages => ({ default: pages.AlarmChongFuXuanZe })),
  SheBeiCaoZuoIndexWeatherAlarmEditScreen: () => import('./devices/clock/alarms/AlarmEditorView'),
  SheBeiCaoZuoIndexWeatherAlarmLingShengXuanZeScreen: () =>
    import('./devices/clock/alarms/AlarmPickerView').then(pages => ({ default: pages.AlarmLingShengXuanZe })),
  SheBeiCaoZuoIndexWeatherAlarmScreen: () => import('./devices/clock/alarms/AlarmListView'),
  SheBeiCaoZuoIndexWeatherConfigScreen: () => import('./devices/clock/settings/ClockSettingsView'),
  SheBeiCaoZuoIndexWeatherImageCropperScreen: () => import('./devices/clock/photos/PhotoUploadView'),
  SheBeiCaoZuoIndexWeatherInteractionScreen: () => import('./devices/clock/chat/InteractionView'),
  SheBeiCaoZuoIndexDianReTanBedScreen: () => import('./devices/heatingPad/ZonesView'),
  SheBeiCaoZuoIndexDianReTanScreen: () => import('./devices/heatingPad/HeatingPadView'),
  SheBeiCaoZuoIndexDuoLuCaoZuoScreen: () => import('./devices/regulator/settings/IndexDuoLuView'),
  SheBeiCaoZuoIndexDuoLuScreen: () => import('./devices/regulator/multi/MultiChannelView'),
  SheBeiCaoZuoIndexDuoLuTongDaoCaoZuoScreen: () => import('./devices/regulator/settings/IndexDuoLuTongDaoView'),
  SheBeiCaoZuoIndexLengKuCaoZuoScreen: () => import('./devices/coldStore/ColdStoreSettingsView'),
  SheBeiCaoZuoIndexLengKuScreen: () => import('./devices/coldStore/ColdStoreView'),
  SheBeiCaoZuoIndexLengKuTuBiaoScreen: () => import('./devices/coldStore/CurveView'),
  SheBeiCaoZuoIndexWeatherLocationScreen: () => import('./devices/cities/LocationView'),
  SheBeiCaoZuoIndexWeatherNightLightScreen: () => import('./devices/clock/light/NightLightView'),
  SheBeiCaoZuoIndexWeatherScreen: () =>
    import('./devices/clock/weather/WeatherClockView').then(pages => ({ default: pages.WeatherClockScreen })),
  SheBeiCaoZuoIndexWeatherThemeScreen: () => import('./devices/clock/theme/ThemeView'),
  SheBeiCaoZuoIndexWeatherTomatoClockScreen: () => import('./devices/clock/focus/TomatoClockView'),
  SheBeiCaoZuoIndexWeatherTomatoScreen: () => import('./devices/clock/focus/TomatoView'),
  SheBeiCaoZuoJiDianQiRiZhiScreen: () => import('./devices/logs/ActionLogView'),
  SheBeiCaoZuoJiDianQiRiZhiYeWeiDingZhiScreen: () =>
    import('./devices/logs/ActionLogView').then(pages => ({ default: pages.LevelActionLogScreen })),
  SheBeiCaoZuoIndexWenDu04CaoZuoScreen: thermostatSettings('page04'),
  SheBeiCaoZuoIndexWenDuCaoZuo03Screen: thermostatSettings('page03'),
  SheBeiCaoZuoIndexWenDuCaoZuoAIScreen: () =>
    import('./devices/programs/home/AIScreenView').then(pages => ({ default: pages.ThermostatHome })),
  SheBeiCaoZuoIndexWenDuCaoZuoAIXuLieActionScreen: () =>
    import('./devices/programs/actions/ActionTableView').then(pages => ({ default: pages.ThermostatActions })),
  SheBeiCaoZuoIndexWenDuCaoZuoAIXuLieEditScreen: programEditor('thermostatSequences'),
  SheBeiCaoZuoIndexWenDuCaoZuoAIXuLieScreen: programList('thermostatSequences'),
  SheBeiCaoZuoIndexWenDuCaoZuoAreaEditScreen: programEditor('thermostatIntervals'),
  SheBeiCaoZuoIndexWenDuCaoZuoAreaListScreen: programList('thermostatIntervals'),
  SheBeiCaoZuoIndexWenDuCaoZuoDingShiEditScreen: programEditor('timers'),
  SheBeiCaoZuoIndexWenDuCaoZuoDingShiListScreen: programList('timers'),
  SheBeiCaoZuoIndexWenDuCaoZuoScanEditScreen: programEditor('curves'),
  SheBeiCaoZuoIndexWenDuCaoZuoScanListScreen: programList('curves'),
  SheBeiCaoZuoIndexWenDuCaoZuoXunHuanEditScreen: programEditor('loopTimers'),
  SheBeiCaoZuoIndexWenDuCaoZuoXunHuanListScreen: programList('loopTimers'),
  SheBeiCaoZuoIndexWenDuCaoZuoScreen: thermostatSettings('thermostat'),
  SheBeiCaoZuoIndexWenDuCaoZuoYeWeiDingZhiScreen: thermostatSettings('level'),
  SheBeiCaoZuoIndexWenDuZDLK8CaoZuoScreen: () => import('./devices/thermostat/settings/RegulatorSettingsView'),
  SheBeiCaoZuoIndexWenDuZGSK8CaoZuoScreen: thermostatSettings('hygrostat'),
  SheBeiCaoZuoIndexDianYuan02Screen: () => import('./devices/power/supply/IndexDianYuan02View'),
  SheBeiCaoZuoIndexDianYuanCaoZuo02Screen: supplySettings('second'),
  SheBeiCaoZuoIndexDianYuanCaoZuoChuMoPing: supplySettings('slave'),
  SheBeiCaoZuoIndexDianYuanCaoZuoDianChiScreen: () =>
    import('./devices/power/charging/ChargingView').then(view => rowOf(view.ChargingPage, 'battery')),
  SheBeiCaoZuoIndexDianYuanCaoZuoMPPTScreen: () =>
    import('./devices/power/charging/ChargingView').then(view => rowOf(view.ChargingPage, 'mppt')),
  SheBeiCaoZuoIndexDianYuanCaoZuoScreen: supplySettings('classic'),
  SheBeiCaoZuoIndexDianYuanCaoZuoAIScreen: () =>
    import('./devices/programs/home/AIScreenView').then(pages => ({ default: pages.PowerHome })),
  SheBeiCaoZuoIndexDianYuanCaoZuoAIXuLieActionScreen: () =>
    import('./devices/programs/actions/ActionTableView').then(pages => ({ default: pages.PowerActions })),
  SheBeiCaoZuoIndexDianYuanCaoZuoAIXuLieEditScreen: programEditor('powerSequences'),
  SheBeiCaoZuoIndexDianYuanCaoZuoAIXuLieScreen: programList('powerSequences'),
  SheBeiCaoZuoIndexDianYuanCaoZuoAreaEditScreen: programEditor('powerIntervals'),
  SheBeiCaoZuoIndexDianYuanCaoZuoAreaListScreen: programList('powerIntervals'),
  SheBeiCaoZuoIndexDianYuanCaoZuoScanEditScreen: programEditor('scans'),
  SheBeiCaoZuoIndexDianYuanCaoZuoScanListScreen: programList('scans'),
  SheBeiCaoZuoIndexDianYuanScreen: () => import('./devices/power/supply/IndexDianYuanView'),
  SheBeiCaoZuoIndexDianYuanXiuGaiFenZu02Screen: () =>
    import('./devices/power/dataGroups/DataGroupEditorView').then(view => rowOf(view.EditorScreen, 'second')),
  SheBeiCaoZuoIndexDianYuanXiuGaiFenZuChuMoPingScreen: () => import('./devices/group/dataGroups/SlaveGroupEditorView'),
  SheBeiCaoZuoIndexDianYuanXiuGaiFenZuScreen: () =>
    import('./devices/power/dataGroups/DataGroupEditorView').then(view => rowOf(view.EditorScreen, 'classic')),
  SheBeiCaoZuoIndexJiaoLiuDianYuanCaoZuoScreen: supplySettings('meter'),
  SheBeiCaoZuoIndexJiaoLiuDianYuanScreen: () => import('./devices/power/meter/AcMeterView'),
  SheBeiCaoZuoIndexQunKongScreen: () => import('./devices/group/list/SlaveListView'),
  SheBeiCaoZuoKaiJiBangScreen: () => import('./devices/relay/PcStickView'),
  SheBeiCaoZuoLiXianKongZhiQi: () => import('./devices/relay/OfflineControllerView'),
  SheBeiCaoZuoNoticeItemsIndexScreen: () => import('./devices/alarms/NoticeItemsView'),
  SheBeiCaoZuoShouShiNaoZhongScreen: () => import('./devices/timeClock/alarms/AlarmListView'),
  SheBeiCaoZuoShouShiNaoZhongTianJiaScreen: () => import('./devices/timeClock/alarms/AlarmEditorView'),
  SheBeiCaoZuoShouShiScreen: () => import('./devices/timeClock/TimeClockView'),
  SheBeiCaoZuoSiLuFengShanScreen: () => import('./devices/fan/FanView'),
  SheBeiCaoZuoWenShiDu01: () =>
    import('./devices/climate/ClimateView').then(pages => ({ default: pages.TwoRelayScreen })),
  SheBeiCaoZuoWenShiDu02: () => import('./devices/climate/ClimateView').then(pages => ({ default: pages.PianoScreen })),
  SheBeiCaoZuoWenDu01RiZhiIndexFenDuanScreen: () => import('./devices/logs/CurveLogView'),
  SheBeiCaoZuoWenDu01RiZhiScreen: () => import('./devices/logs/SampleLogView'),
  SheBeiCaoZuoWenDu01RiZhiYeWeiDingZhiScreen: () =>
    import('./devices/logs/SampleLogView').then(pages => ({ default: pages.LevelLogScreen })),
  SheBeiCaoZuoWenDu01Screen: () =>
    import('./devices/thermostat/ThermostatView').then(pages => ({ default: pages.BaseThermostat })),
  SheBeiCaoZuoWenDu02Screen: () =>
    import('./devices/thermostat/ThermostatView').then(pages => ({ default: pages.SecondThermostat })),
  SheBeiCaoZuoYaoKong: () => import('./devices/remote/ReceiverView'),
  SheBeiCaoZuoWenDu03Screen: () => import('./devices/thermostat/variants/HeatCoolView'),
  SheBeiCaoZuoWenDu04Screen: () => import('./devices/thermostat/variants/RelayThermostatView'),
  SheBeiCaoZuoWenDuZiZhuScreen: () => import('./devices/thermostat/variants/ProgramThermostatView'),
  SheBeiCaoZuoYeWeiDingZhiScreen: () =>
    import('./devices/thermostat/ThermostatView').then(pages => ({ default: pages.LevelController })),
  SheBeiCaoZuoWenDuZDLK8Screen: () => import('./devices/regulator/single/IndexWenDuZDLK8View'),
  SheBeiCaoZuoWenDuZGSK8Screen: () => import('./devices/regulator/single/IndexWenDuZDLK8View'),
  SheBeiFenXiangScreen: () => import('./devices/management/sharing/ShareListView'),
  SheBeiGuanLiScreen: () => import('./devices/management/sorting/ManageDevicesView'),
  ShouQuanFenZuScreen: () => import('./accounts/subAccounts/SubAccountEditorView'),
  SiLuFengShanEditScreen: () => import('./devices/fan/CurveEditorView'),
  SignedOut: () => import('./accounts/signIn/LoginView'),
  TianJiaJiDianQiDingShiScreen: () => import('./devices/schedules/records/TimerEditorView'),
  TianJiaJiDianQiYanShiScreen: () => import('./devices/schedules/records/DelayEditorView'),
  souSuoLanYaLanYaPeiZhiScreen: () => import('./devices/provisioning/bluetooth/ScanView'),
  TianJiaSheBeiIndexScreen: () => import('./devices/provisioning/ChooserView'),
  TianJiaSheBeiScreen: () => import('./devices/provisioning/ChooserView'),
  TianJiaZhangHaoScreen: () => import('./devices/management/sharing/AddShareView'),
  WIFIFirmwareUpgradeScreen: () => import('./devices/firmware/WifiUpgradeView'),
  WifiTianXieLanYaScreen: () =>
    import('./devices/provisioning/wifi/WifiFormView').then(pages => ({ default: pages.OverBluetooth })),
  WifiTianXieScreen: () =>
    import('./devices/provisioning/wifi/WifiFormView').then(pages => ({ default: pages.OverWifi })),
  WoDeIndexScreen: () => import('./accounts/profile/ProfileView'),
  WoDeYinSiZhengCeScreen: () => import('./accounts/legal/LegalPage').then(pages => ({ default: pages.PrivacyPolicy })),
  WoDeYongHuXieYiScreen: () => import('./accounts/legal/LegalPage').then(pages => ({ default: pages.UserAgreement })),
  XiuGaiJiDianQiDingShiScreen: () => import('./devices/schedules/records/TimerEditorView'),
  XiuGaiJiDianQiXunHuanScreen: () => import('./devices/schedules/records/LoopEditorView'),
  XiuGaiJiDianQiYanShiScreen: () => import('./devices/schedules/records/DelayEditorView'),
  XiuGaiWenKongLengKuScreen: () =>
    import('./devices/schedules/slots/SlotEditorView').then(pages => ({ default: pages.ColdStoreSlot })),
  XiuGaiWenKongScreen: () =>
    import('./devices/schedules/slots/SlotEditorView').then(pages => ({ default: pages.TemperatureSlot })),
  XiuGaiWenKongYeWeiDingZhiScreen: () =>
    import('./devices/schedules/slots/SlotEditorView').then(pages => ({ default: pages.LevelSlot })),
  YinSiZhengCeScreen: () => import('./accounts/legal/LegalPage').then(pages => ({ default: pages.PrivacyPolicy })),
  YongHuXieYi: () => import('./accounts/legal/LegalPage').then(pages => ({ default: pages.UserAgreement })),
  ZhangHaoSheZhiScreen: () => import('./accounts/profile/AccountSettings'),
  ZhaoHuiMiMa: () => import('./accounts/signIn/WizardView').then(pages => ({ default: pages.RecoveryScreen })),
  ZhuCe: () => import('./accounts/signIn/WizardView').then(pages => ({ default: pages.RegistrationScreen })),
  ZhuXiaoScreen: () => import('./accounts/ownAccount/CancelAccountView'),
  ZiZhangHaoIndexScreen: () => import('./accounts/subAccounts/SubAccountsView'),
};
