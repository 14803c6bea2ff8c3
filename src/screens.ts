/** Loads the component of each route, and declares the type of its parameters. */
import { firstScreens } from './firstScreens';
import { variantLoader } from './navigation/loadComponent';
import type { ScreenLoaders } from './navigation/getRouteComponent';

/**
 * Five routes below load this view, each with a different variant name, so the import is written
 * once. It is a function because `import()` starts loading as soon as it is evaluated: a bare
 * promise here would load the view together with this module, not when a route needs it.
 */
const thermostatSettings = () => import('./devices/thermostat/settings/ThermostatSettingsView');
/**
 * Four routes share this view, with the variants 'second', 'slave', 'classic' and 'meter'. A
 * change of the path or of the default export affects all four.
 */
const supplySettings = () => import('./devices/power/settings/SupplySettingsView');
/**
 * Pairs with `programEditor`: the eight variant names passed with this loader are also passed with
 * that one. To keep the pairs complete, a new kind of program needs two routes with the same
 * variant name, as 'scans' has one for its list and one for its editor.
 */
const programList = () => import('./devices/programs/list/ProgramListView');
/**
 * The variant names are specific to a family of devices even where the content is alike:
 * 'regulatorSequences' and 'supplySequences' are different variants. When an entry is copied from
 * one family to the other, the variant has to change along with the route name.
 */
const programEditor = () => import('./devices/programs/editor/ProgramEditorView');

/**
 * The keys are route names. The object has no type annotation, because `ScreenParams` below reads
 * the inferred type of each entry, and an annotation with `ScreenLoaders` would replace these
 * types. The assignment to `screens` does the check instead. `firstScreens` is spread first, so an
 * entry below with the same name would win over the one from there.
 */
const loaders = {
  ...firstScreens,
  AndroidApScreen: variantLoader(() => import('./devices/provisioning/hotspot/HotspotSetupView'), 'android'),
  // The names of the four `BlueYinXiang` routes don't follow the names of their files:
  // `BlueYinXiangLiScreen` opens `TestConsoleView`, and `BlueYinXiangScreen` opens the search
  // view. Use the path to find the component of a route, not its name.
  BlueYinXiangControlScreen: () => import('./devices/speakers/frames/YinXiangControlView'),
  BlueYinXiangJsonControlScreen: () => import('./devices/speakers/json/YinXiangJsonControlView'),
  BlueYinXiangLiScreen: () => import('./devices/speakers/console/TestConsoleView'),
  BlueYinXiangScreen: () => import('./devices/speakers/search/YinXiangSearchView'),
  // The component is a named export, but a loader has to resolve to an object that has the
  // component as its `default`, so `then` wraps it. Without this step the route would get the
  // module's own default export, if there is one.
  ChanPinShuoMingScreen: () =>
    import('./accounts/profile/manufacturerPages').then(pages => ({ default: pages.ProductManual })),
  // `NoticeIndexScreen` takes another export of the same module. JavaScript keeps a module that
  // has been loaded, so whichever of the two routes opens second doesn't load it again.
  ChanPinWenDangScreen: () => import('./widgets/web/webPages').then(pages => ({ default: pages.ManualPage })),
  DouYinIndexScreen: () =>
    import('./accounts/profile/manufacturerPages').then(pages => ({ default: pages.ShortVideos })),
  FenDuanWenKongLengKuScreen: variantLoader(() => import('./devices/schedules/slots/SlotListView'), 'coldStore'),
  FenDuanWenKongScreen: variantLoader(() => import('./devices/schedules/slots/SlotListView'), 'temperature'),
  FenDuanWenKongYeWeDingZhiScreen: variantLoader(() => import('./devices/schedules/slots/SlotListView'), 'level'),
  FenLeiGuanLiAddScreen: () => import('./devices/management/categories/AddCategoryView'),
  FenLeiGuanLiEditAndDeleteScreen: () => import('./devices/management/categories/EditCategoryView'),
  FenLeiGuanLiScreen: () => import('./devices/management/categories/CategoryListView'),
  // The component is in `sorting`, next to the one of `SheBeiGuanLiScreen`, although the route
  // name begins like the three category routes above.
  FenLeiGuanLiYiDongSheBeiScreen: () => import('./devices/management/sorting/MoveDevicesView'),
  // This route, `FirmwareUpgradeScreen` and `WIFIFirmwareUpgradeScreen` load three separate
  // components, not variants of one. A change that should apply to every kind of upgrade has to be
  // made in each of them, or in code that they share.
  DianYuanFirmwareUpgradeScreen: () => import('./devices/firmware/DianYuanFirmwareUpgradeView'),
  FirmwareUpgradeScreen: () => import('./devices/firmware/FirmwareUpgradeView'),
  FirstPageJianRongScreen: variantLoader(() => import('./devices/provisioning/GuideView'), 'hotspotFirst'),
  FirstPageTouchLanYaPeiZhiScreen: variantLoader(() => import('./devices/provisioning/GuideView'), 'bluetooth'),
  FirstPageTouchScreen: variantLoader(() => import('./devices/provisioning/GuideView'), 'touch'),
  GengHuanZhangHaoScreen: () => import('./accounts/ownAccount/ChangeAccountView'),
  GuanYuWoMenScreen: () => import('./accounts/profile/AboutPage'),
  IndexBangDingWeiXinScreen: () => import('./accounts/wechat/WechatSetupView'),
  IosApScreen: variantLoader(() => import('./devices/provisioning/hotspot/HotspotSetupView'), 'iphone'),
  // Loads a component of its own, whereas `IosApScreen` shares `HotspotSetupView` with
  // `AndroidApScreen` and differs from it only by the variant.
  IosApScreenSecond: () => import('./devices/provisioning/hotspot/FinishAddingView'),
  JiLiShiPinScreen: () => import('./devices/credits/RewardedVideoView'),
  JiDianQiDingShiScreen: variantLoader(() => import('./devices/schedules/records/RecordListView'), 'timer'),
  JiDianQiYanShiScreen: variantLoader(() => import('./devices/schedules/records/RecordListView'), 'delay'),
  LianJieDiErBuBarCodeScreen: () => import('./devices/provisioning/code/BarCodeStepView'),
  LianJieDiErBuScreen: () => import('./devices/provisioning/touch/ConnectStepView'),
  LianJieSheBeiLanYaScreen: () => import('./devices/provisioning/bluetooth/BluetoothSetupView'),
  // Routes are found by their exact key, so this spelling has to be the same here and wherever the
  // route is named.
  LoaddingIndex: () => import('./accounts/signIn/LoadingPage'),
  LuYanIndexScreen: () => import('./accounts/profile/FeedbackView'),
  NoticeIndexScreen: () => import('./widgets/web/webPages').then(pages => ({ default: pages.NoticePage })),
  PwmCaoZuoScreen: variantLoader(() => import('./devices/pwm/operation/OperationView'), 'dual'),
  PwmDanLuCaoZuoScreen: variantLoader(() => import('./devices/pwm/operation/OperationView'), 'single'),
  PwmDanLuSettingPageScreen: variantLoader(() => import('./devices/pwm/limits/LimitsView'), 'single'),
  PwmSettingPageScreen: variantLoader(() => import('./devices/pwm/limits/LimitsView'), 'dual'),
  ScannerScreen: () => import('./devices/provisioning/code/ScannerView'),
  SecondPageJianRongScreen: variantLoader(() => import('./devices/provisioning/GuideView'), 'hotspotSecond'),
  // Some route names, like this one, have no `Screen` at the end. The ending has no effect here,
  // but adding it would create a different route, and `navigate` calls with the present name would
  // no longer compile.
  SheBeiCaoZuo: () => import('./devices/relay/RelaySwitchView'),
  SheBeiCaoZuoAliSlsLengKuPinCiScreen: variantLoader(
    () => import('./devices/logs/frequency/UploadFrequencyView'),
    'coldStore',
  ),
  SheBeiCaoZuoAliSlsPinCiScreen: variantLoader(
    () => import('./devices/logs/frequency/UploadFrequencyView'),
    'thermostat',
  ),
  SheBeiCaoZuoDianHuaGaoJingIndexScreen: () => import('./devices/alarms/ReceiversView'),
  SheBeiCaoZuoDianYuanAliSlsPinCi2Screen: variantLoader(
    () => import('./devices/logs/frequency/UploadFrequencyView'),
    'secondGeneration',
  ),
  SheBeiCaoZuoDianYuanAliSlsPinCiScreen: variantLoader(
    () => import('./devices/logs/frequency/UploadFrequencyView'),
    'wifiModule',
  ),
  SheBeiCaoZuoDianYuanRiZhiScreen: () => import('./devices/logs/SupplyLogView'),
  SheBeiCaoZuoDianji: () => import('./devices/motor/MotorView'),
  SheBeiCaoZuoGouMaiEmailAlarmScreen: variantLoader(() => import('./devices/credits/PurchaseView'), 'email'),
  SheBeiCaoZuoGouMaiPhoneAlarmScreen: variantLoader(() => import('./devices/credits/PurchaseView'), 'phone'),
  SheBeiCaoZuoGouMaiPinCiScreen: variantLoader(() => import('./devices/credits/PurchaseView'), 'logs'),
  SheBeiCaoZuoGouMaiSmsAlarmScreen: variantLoader(() => import('./devices/credits/PurchaseView'), 'sms'),
  SheBeiCaoZuoGouMaiWechatAlarmScreen: variantLoader(() => import('./devices/credits/PurchaseView'), 'wechat'),
  SheBeiCaoZuoIndexIndexDanLuPWMDScreen: variantLoader(() => import('./devices/pwm/generator/GeneratorView'), 'single'),
  SheBeiCaoZuoIndexIndexShuangLuPWMDScreen: variantLoader(
    () => import('./devices/pwm/generator/GeneratorView'),
    'dual',
  ),
  SheBeiCaoZuoIndexWeather2Screen: variantLoader(() => import('./devices/clock/weather/WeatherClockView'), 'supply'),
  SheBeiCaoZuoIndexWeatherAlarmChongFuXuanZeScreen: variantLoader(
    () => import('./devices/clock/alarms/AlarmPickerView'),
    'AlarmChongFuXuanZe',
  ),
  // The editor has its own component, while the routes directly above and below it are two
  // variants of `AlarmPickerView`. Their variant names repeat a part of the route name, such as
  // 'AlarmChongFuXuanZe'.
  SheBeiCaoZuoIndexWeatherAlarmEditScreen: () => import('./devices/clock/alarms/AlarmEditorView'),
  SheBeiCaoZuoIndexWeatherAlarmLingShengXuanZeScreen: variantLoader(
    () => import('./devices/clock/alarms/AlarmPickerView'),
    'AlarmLingShengXuanZe',
  ),
  // There are two files named `AlarmListView`, and two named `AlarmEditorView`. The ones in
  // `clock` belong to the `Weather` routes, the ones in `timeClock` to the `ShouShi` routes. An
  // automatic import can easily pick the wrong folder.
  SheBeiCaoZuoIndexWeatherAlarmScreen: () => import('./devices/clock/alarms/AlarmListView'),
  SheBeiCaoZuoIndexWeatherConfigScreen: () => import('./devices/clock/settings/ClockSettingsView'),
  SheBeiCaoZuoIndexWeatherImageCropperScreen: () => import('./devices/clock/photos/PhotoUploadView'),
  SheBeiCaoZuoIndexWeatherInteractionScreen: () => import('./devices/clock/chat/InteractionView'),
  SheBeiCaoZuoIndexDianReTanBedScreen: () => import('./devices/heatingPad/ZoneTemperaturesView'),
  SheBeiCaoZuoIndexDianReTanScreen: () => import('./devices/heatingPad/HeatingPadView'),
  SheBeiCaoZuoIndexDuoLuCaoZuoScreen: () => import('./devices/regulator/settings/MultiChannelSettingsView'),
  SheBeiCaoZuoIndexDuoLuScreen: () => import('./devices/regulator/multi/MultiChannelControllerView'),
  SheBeiCaoZuoIndexDuoLuTongDaoCaoZuoScreen: () => import('./devices/regulator/settings/ChannelSetupView'),
  SheBeiCaoZuoIndexLengKuCaoZuoScreen: () => import('./devices/coldStore/ColdStoreSettingsView'),
  SheBeiCaoZuoIndexLengKuScreen: () => import('./devices/coldStore/ColdStoreView'),
  SheBeiCaoZuoIndexLengKuTuBiaoScreen: () => import('./devices/coldStore/ColdStoreCurveView'),
  // The component is in `cities`, not in `clock` like those of the other `Weather` routes around
  // it.
  SheBeiCaoZuoIndexWeatherLocationScreen: () => import('./devices/cities/LocationView'),
  SheBeiCaoZuoIndexWeatherNightLightScreen: () => import('./devices/clock/light/NightLightView'),
  SheBeiCaoZuoIndexWeatherScreen: variantLoader(() => import('./devices/clock/weather/WeatherClockView'), 'clock'),
  SheBeiCaoZuoIndexWeatherThemeScreen: () => import('./devices/clock/theme/ThemeView'),
  SheBeiCaoZuoIndexWeatherTomatoClockScreen: () => import('./devices/clock/focus/TomatoClockView'),
  SheBeiCaoZuoIndexWeatherTomatoScreen: () => import('./devices/clock/focus/TomatoView'),
  SheBeiCaoZuoJiDianQiRiZhiScreen: () => import('./devices/logs/ActionLogView'),
  // The route above uses the default export of this module, and this one uses
  // `LevelActionLogScreen`. Both exports have to stay in `ActionLogView`, or one of the two routes
  // loses its component.
  SheBeiCaoZuoJiDianQiRiZhiYeWeiDingZhiScreen: () =>
    import('./devices/logs/ActionLogView').then(pages => ({ default: pages.LevelActionLogScreen })),
  SheBeiCaoZuoIndexWenDu04CaoZuoScreen: variantLoader(thermostatSettings, 'page04'),
  SheBeiCaoZuoIndexWenDuCaoZuo03Screen: variantLoader(thermostatSettings, 'page03'),
  SheBeiCaoZuoIndexWenDuCaoZuoAIScreen: variantLoader(
    () => import('./devices/programs/home/AIScreenView'),
    'regulator',
  ),
  SheBeiCaoZuoIndexWenDuCaoZuoAIXuLieActionScreen: variantLoader(
    () => import('./devices/programs/actions/ActionTableView'),
    'regulator',
  ),
  SheBeiCaoZuoIndexWenDuCaoZuoAIXuLieEditScreen: variantLoader(programEditor, 'regulatorSequences'),
  SheBeiCaoZuoIndexWenDuCaoZuoAIXuLieScreen: variantLoader(programList, 'regulatorSequences'),
  SheBeiCaoZuoIndexWenDuCaoZuoAreaEditScreen: variantLoader(programEditor, 'regulatorIntervals'),
  SheBeiCaoZuoIndexWenDuCaoZuoAreaListScreen: variantLoader(programList, 'regulatorIntervals'),
  SheBeiCaoZuoIndexWenDuCaoZuoDingShiEditScreen: variantLoader(programEditor, 'timers'),
  SheBeiCaoZuoIndexWenDuCaoZuoDingShiListScreen: variantLoader(programList, 'timers'),
  SheBeiCaoZuoIndexWenDuCaoZuoScanEditScreen: variantLoader(programEditor, 'curves'),
  SheBeiCaoZuoIndexWenDuCaoZuoScanListScreen: variantLoader(programList, 'curves'),
  SheBeiCaoZuoIndexWenDuCaoZuoXunHuanEditScreen: variantLoader(programEditor, 'loopTimers'),
  SheBeiCaoZuoIndexWenDuCaoZuoXunHuanListScreen: variantLoader(programList, 'loopTimers'),
  SheBeiCaoZuoIndexWenDuCaoZuoScreen: variantLoader(thermostatSettings, 'thermostat'),
  SheBeiCaoZuoIndexWenDuCaoZuoYeWeiDingZhiScreen: variantLoader(thermostatSettings, 'level'),
  // Not a variant of `thermostatSettings`, although the file is in the same folder. The next
  // route, for `ZGSK8`, is one ('hygrostat'). So the two devices have different settings views,
  // while their main routes further below load the same `RegulatorView`.
  SheBeiCaoZuoIndexWenDuZDLK8CaoZuoScreen: () => import('./devices/thermostat/settings/RegulatorSettingsView'),
  SheBeiCaoZuoIndexWenDuZGSK8CaoZuoScreen: variantLoader(thermostatSettings, 'hygrostat'),
  // The supplies of the second generation have a main view of their own, but share the settings
  // view and the data group editor with the classic ones. Both shared views are told the
  // generation by the variant 'second' or 'classic'.
  SheBeiCaoZuoIndexDianYuan02Screen: () => import('./devices/power/supply/SecondGenerationSupplyView'),
  SheBeiCaoZuoIndexDianYuanCaoZuo02Screen: variantLoader(supplySettings, 'second'),
  SheBeiCaoZuoIndexDianYuanCaoZuoChuMoPing: variantLoader(supplySettings, 'slave'),
  SheBeiCaoZuoIndexDianYuanCaoZuoDianChiScreen: variantLoader(
    () => import('./devices/power/charging/ChargingView'),
    'battery',
  ),
  SheBeiCaoZuoIndexDianYuanCaoZuoMPPTScreen: variantLoader(
    () => import('./devices/power/charging/ChargingView'),
    'mppt',
  ),
  SheBeiCaoZuoIndexDianYuanCaoZuoScreen: variantLoader(supplySettings, 'classic'),
  SheBeiCaoZuoIndexDianYuanCaoZuoAIScreen: variantLoader(
    () => import('./devices/programs/home/AIScreenView'),
    'supply',
  ),
  SheBeiCaoZuoIndexDianYuanCaoZuoAIXuLieActionScreen: variantLoader(
    () => import('./devices/programs/actions/ActionTableView'),
    'supply',
  ),
  SheBeiCaoZuoIndexDianYuanCaoZuoAIXuLieEditScreen: variantLoader(programEditor, 'supplySequences'),
  SheBeiCaoZuoIndexDianYuanCaoZuoAIXuLieScreen: variantLoader(programList, 'supplySequences'),
  SheBeiCaoZuoIndexDianYuanCaoZuoAreaEditScreen: variantLoader(programEditor, 'supplyIntervals'),
  SheBeiCaoZuoIndexDianYuanCaoZuoAreaListScreen: variantLoader(programList, 'supplyIntervals'),
  SheBeiCaoZuoIndexDianYuanCaoZuoScanEditScreen: variantLoader(programEditor, 'scans'),
  SheBeiCaoZuoIndexDianYuanCaoZuoScanListScreen: variantLoader(programList, 'scans'),
  SheBeiCaoZuoIndexDianYuanScreen: () => import('./devices/power/supply/ClassicSupplyView'),
  SheBeiCaoZuoIndexDianYuanXiuGaiFenZu02Screen: variantLoader(
    () => import('./devices/power/dataGroups/DataGroupEditorView'),
    'second',
  ),
  // The slave's editor is a separate component in `group`, whereas the routes above and below are
  // two variants of `DataGroupEditorView`. The slave's settings, in contrast, are a variant of
  // `supplySettings`.
  SheBeiCaoZuoIndexDianYuanXiuGaiFenZuChuMoPingScreen: () => import('./devices/group/dataGroups/SlaveGroupEditorView'),
  SheBeiCaoZuoIndexDianYuanXiuGaiFenZuScreen: variantLoader(
    () => import('./devices/power/dataGroups/DataGroupEditorView'),
    'classic',
  ),
  SheBeiCaoZuoIndexJiaoLiuDianYuanCaoZuoScreen: variantLoader(supplySettings, 'meter'),
  SheBeiCaoZuoIndexJiaoLiuDianYuanScreen: () => import('./devices/power/meter/AcMeterView'),
  SheBeiCaoZuoIndexQunKongScreen: () => import('./devices/group/list/SlaveListView'),
  SheBeiCaoZuoKaiJiBangScreen: () => import('./devices/relay/PcStickView'),
  SheBeiCaoZuoLiXianKongZhiQi: () => import('./devices/relay/OfflineControllerView'),
  SheBeiCaoZuoNoticeItemsIndexScreen: () => import('./devices/alarms/NoticeItemsView'),
  SheBeiCaoZuoShouShiNaoZhongScreen: () => import('./devices/timeClock/alarms/AlarmListView'),
  SheBeiCaoZuoShouShiNaoZhongTianJiaScreen: () => import('./devices/timeClock/alarms/AlarmEditorView'),
  SheBeiCaoZuoShouShiScreen: () => import('./devices/timeClock/TimeClockView'),
  SheBeiCaoZuoSiLuFengShanScreen: () => import('./devices/fan/FanView'),
  // Both `WenShiDu` routes take a named export of `ClimateView`: `TwoRelayScreen` for 01 and
  // `PianoScreen` for 02. A new model of this kind can be added as one more export, with an entry
  // that picks it.
  SheBeiCaoZuoWenShiDu01: () =>
    import('./devices/climate/ClimateView').then(pages => ({ default: pages.TwoRelayScreen })),
  SheBeiCaoZuoWenShiDu02: () => import('./devices/climate/ClimateView').then(pages => ({ default: pages.PianoScreen })),
  SheBeiCaoZuoWenDu01RiZhiIndexFenDuanScreen: () => import('./devices/logs/CurveLogView'),
  SheBeiCaoZuoWenDu01RiZhiScreen: () => import('./devices/logs/SampleLogView'),
  // Works like the pair of `ActionLogView` routes: the route above takes the default export of the
  // module, and this one takes the export for level controllers.
  SheBeiCaoZuoWenDu01RiZhiYeWeiDingZhiScreen: () =>
    import('./devices/logs/SampleLogView').then(pages => ({ default: pages.LevelLogScreen })),
  // Three routes load `ThermostatView` and pick different exports: this one,
  // `SheBeiCaoZuoWenDu02Screen` and `SheBeiCaoZuoYeWeiDingZhiScreen`. Opening any of them loads
  // the code of all three.
  SheBeiCaoZuoWenDu01Screen: () =>
    import('./devices/thermostat/ThermostatView').then(pages => ({ default: pages.BaseThermostatScreen })),
  SheBeiCaoZuoWenDu02Screen: () =>
    import('./devices/thermostat/ThermostatView').then(pages => ({ default: pages.SecondThermostatScreen })),
  SheBeiCaoZuoYaoKong: () => import('./devices/remote/ReceiverView'),
  // The models 03, 04 and `ZiZhu` have separate modules, so opening one of them doesn't by itself
  // load the other two, unlike the exports of `ThermostatView`.
  SheBeiCaoZuoWenDu03Screen: () => import('./devices/thermostat/variants/HeatCoolThermostatView'),
  SheBeiCaoZuoWenDu04Screen: () => import('./devices/thermostat/variants/RunLogThermostatView'),
  SheBeiCaoZuoWenDuZiZhuScreen: () => import('./devices/thermostat/variants/ProgramThermostatView'),
  SheBeiCaoZuoYeWeiDingZhiScreen: () =>
    import('./devices/thermostat/ThermostatView').then(pages => ({ default: pages.LevelControllerScreen })),
  // This entry and the next are identical, without a variant or a different export. Nothing in the
  // loaders tells the two devices apart, so the component has to find out in another way, and both
  // routes have the same parameter type.
  SheBeiCaoZuoWenDuZDLK8Screen: () => import('./devices/regulator/single/RegulatorView'),
  SheBeiCaoZuoWenDuZGSK8Screen: () => import('./devices/regulator/single/RegulatorView'),
  SheBeiFenXiangScreen: () => import('./devices/management/sharing/ShareListView'),
  SheBeiGuanLiScreen: () => import('./devices/management/sorting/ManageDevicesView'),
  ShouQuanFenZuScreen: () => import('./accounts/subAccounts/SubAccountEditorView'),
  SiLuFengShanEditScreen: () => import('./devices/fan/CurveEditorView'),
  SignedOut: () => import('./accounts/signIn/LoginView'),
  // The routes that begin with `TianJia` and `XiuGai` share the editor for timers, and another
  // pair shares the editor for delays. The loaders pass no variant, so the table doesn't say
  // whether a record is new or is being changed.
  TianJiaJiDianQiDingShiScreen: () => import('./devices/schedules/records/TimerEditorView'),
  TianJiaJiDianQiYanShiScreen: () => import('./devices/schedules/records/DelayEditorView'),
  // Keys are case-sensitive, and this one begins with a small letter, unlike the other entries
  // written out here.
  souSuoLanYaLanYaPeiZhiScreen: () => import('./devices/provisioning/bluetooth/BluetoothScanView'),
  // Two route names lead to the same component. Both have to stay as long as some code navigates
  // to either of them.
  TianJiaSheBeiIndexScreen: () => import('./devices/provisioning/MethodChooserView'),
  TianJiaSheBeiScreen: () => import('./devices/provisioning/MethodChooserView'),
  TianJiaZhangHaoScreen: () => import('./devices/management/sharing/AddShareView'),
  WIFIFirmwareUpgradeScreen: () => import('./devices/firmware/WIFIFirmwareUpgradeView'),
  // `WifiFormView` has one export for each way of sending the form, over Bluetooth and over Wi-Fi.
  // The route name decides which one opens.
  WifiTianXieLanYaScreen: () =>
    import('./devices/provisioning/wifi/WifiFormView').then(pages => ({ default: pages.WifiFormOverBluetoothScreen })),
  WifiTianXieScreen: () =>
    import('./devices/provisioning/wifi/WifiFormView').then(pages => ({ default: pages.WifiFormOverWifiScreen })),
  WoDeIndexScreen: () => import('./accounts/profile/ProfileView'),
  // The privacy policy and the user agreement can each be reached by two routes, one with the
  // prefix `WoDe` and one without it. Both routes of a pair pick the same export of
  // `legalScreens`, so a change to a text's component shows in both.
  WoDeYinSiZhengCeScreen: () =>
    import('./accounts/legal/legalScreens').then(pages => ({ default: pages.PrivacyPolicyScreen })),
  WoDeYongHuXieYiScreen: () =>
    import('./accounts/legal/legalScreens').then(pages => ({ default: pages.UserAgreementScreen })),
  XiuGaiJiDianQiDingShiScreen: () => import('./devices/schedules/records/TimerEditorView'),
  XiuGaiJiDianQiXunHuanScreen: () => import('./devices/schedules/records/LoopEditorView'),
  XiuGaiJiDianQiYanShiScreen: () => import('./devices/schedules/records/DelayEditorView'),
  XiuGaiWenKongLengKuScreen: variantLoader(() => import('./devices/schedules/slots/SlotEditorView'), 'coldStore'),
  XiuGaiWenKongScreen: variantLoader(() => import('./devices/schedules/slots/SlotEditorView'), 'temperature'),
  XiuGaiWenKongYeWeiDingZhiScreen: variantLoader(() => import('./devices/schedules/slots/SlotEditorView'), 'level'),
  YinSiZhengCeScreen: () =>
    import('./accounts/legal/legalScreens').then(pages => ({ default: pages.PrivacyPolicyScreen })),
  YongHuXieYi: () => import('./accounts/legal/legalScreens').then(pages => ({ default: pages.UserAgreementScreen })),
  ZhangHaoSheZhiScreen: () => import('./accounts/profile/AccountSettings'),
  // Password recovery and registration are two exports of one module, so the code for both is
  // loaded when either is opened.
  ZhaoHuiMiMa: () => import('./accounts/signIn/WizardView').then(pages => ({ default: pages.PasswordRecoveryScreen })),
  ZhuCe: () => import('./accounts/signIn/WizardView').then(pages => ({ default: pages.RegistrationScreen })),
  ZhuXiaoScreen: () => import('./accounts/ownAccount/CancelAccountView'),
  ZiZhangHaoIndexScreen: () => import('./accounts/subAccounts/SubAccountsView'),
};
/** The type requires an entry for every route that can be shown. */
export const screens: ScreenLoaders = loaders;

/**
 * The parameters of a screen, and the `title` that some headers show. The parameters of a component without a class are
 * unknown.
 */
type ParamsOf<Load> = Load extends () => Promise<{ default: { readonly params?: infer Params } }>
  ? unknown extends Params
    ? object
    : Params & { title?: string }
  : object;

/**
 * Adds to the global types of React Navigation, which works only in a module, that is, in a file
 * with an import or export. It creates no code at run time. With it, a call of `navigate` with an
 * unknown route or with wrong parameters doesn't compile.
 */
declare global {
  namespace ReactNavigation {
    /** Tells `navigate` the parameters of each route. */
    interface RootParamList extends ScreenParams {}
  }
}
/**
 * Maps each key of `loaders`, including those from `firstScreens`, to its parameters. If a
 * module's `default` has `params?: { id: string }`, the route gets `{ id: string } & { title?:
 * string }`; if it has no `params`, the route gets `object`. It reads `typeof loaders` because
 * `screens` has the declared type `ScreenLoaders`, not the types of the single entries.
 */
type ScreenParams = { [Name in keyof typeof loaders]: ParamsOf<(typeof loaders)[Name]> };
