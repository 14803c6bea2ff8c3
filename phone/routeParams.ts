/** The parameters with which tests and benchmarks open the routes. */
import type { TomatoStatus } from '../src/devices/clock/focus/plans';
import type { DeviceRecord } from '../src/devices/record';
import type { RouteName } from '../src/navigation/routes';

/** Returns the record of the first device in the sandbox whose tile opens this screen. */
type FindDevice = (screen: RouteName) => DeviceRecord;

/** Most screens of a device expect its record as `shebeiValue`, and also the record's single fields. */
export const deviceParams = (record: DeviceRecord) => ({
  ...record,
  shebeiValue: record,
  fname: '',
  title: record.nickName,
});

/**
 * The parameters that a settings page passes to the screens of logs, credits and alarms. `screen` is the main screen of
 * the device.
 */
const settingsSubpageParams = (screen: RouteName, extraParams?: object) => (findDevice: FindDevice) => {
  const record = findDevice(screen);
  return { ...deviceParams(record), sheBeiBusinessId: record.businessId, ...extraParams };
};
const thermostatSubpageParams = (extraParams?: object) =>
  settingsSubpageParams('SheBeiCaoZuoWenDu01Screen', extraParams);

const clockParams = (findDevice: FindDevice) => deviceParams(findDevice('SheBeiCaoZuoIndexWeatherScreen'));
const clockSubpageParams = (findDevice: FindDevice) => ({ params: clockParams(findDevice) });
const alarmRow = [' ', 7, 30, 62, 1, 1, 0];

/** The parameters that a device's screen passes to its settings page. */
const settingsParams = (screen: RouteName) => (findDevice: FindDevice) => {
  const record = findDevice(screen);
  return { ...deviceParams(record), sheBeiBusinessId: record.businessId, zaiXian: true, chanPinGuJianVersion: 109 };
};

const supplySubpageParams = (screen: RouteName) => (findDevice: FindDevice) => ({
  macAddress: findDevice(screen).macAddress,
  powerReadParam: Array<number>(41).fill(0),
  connType: 1,
});

const speakerParams = (lianJieMAC: string) => () => ({ lianJieMAC, deviceName: 'Speaker' });

const relayTimerParams = (findDevice: FindDevice) => ({ deviceBusinessId: findDevice('SheBeiCaoZuo').businessId });

const scheduleParams = (screen: RouteName) => (findDevice: FindDevice) => ({
  macAddress: findDevice(screen).macAddress,
  unit: 'C',
  isCurrentVersion: true,
  value: { orgin: [1, 0, 0, 250, 20, 62, 1], start: 0, mode: 0, first: 250, second: 20, weekMask: 62, enabled: true },
});

/** These devices have stored programs and run one of them, so that the program screens aren't empty. */
const supplyProgramParams = () => ({ macAddress: 'A4:C1:38:00:05:04', connType: 1, fixNumber: 1000 });
const regulatorProgramParams = () => ({ macAddress: 'A4:C1:38:00:05:05', unit: 'C', fixNumber: 1 });

/**
 * The routes that need other parameters than `deviceParams`, in alphabetical order. Import only types from `src/` here:
 * `src/shell/settings.ts` must not be loaded before the sandbox has an address.
 */
const routeParams: Partial<Record<RouteName, (findDevice: FindDevice) => object>> = {
  BlueYinXiangControlScreen: speakerParams('A4:C1:38:00:F3:12'),
  BlueYinXiangJsonControlScreen: speakerParams('A4:C1:38:00:F3:26'),
  FenDuanWenKongLengKuScreen: scheduleParams('SheBeiCaoZuoIndexLengKuScreen'),
  FenDuanWenKongScreen: scheduleParams('SheBeiCaoZuoWenDu01Screen'),
  FenDuanWenKongYeWeDingZhiScreen: scheduleParams('SheBeiCaoZuoYeWeiDingZhiScreen'),
  JiLiShiPinScreen: thermostatSubpageParams({ jiLiType: 'RZ' }),
  PwmCaoZuoScreen: settingsParams('SheBeiCaoZuoIndexIndexShuangLuPWMDScreen'),
  PwmDanLuCaoZuoScreen: settingsParams('SheBeiCaoZuoIndexIndexDanLuPWMDScreen'),
  PwmDanLuSettingPageScreen: findDevice => ({
    ...deviceParams(findDevice('SheBeiCaoZuoIndexIndexDanLuPWMDScreen')),
    channel: 0,
  }),
  PwmSettingPageScreen: findDevice => ({
    ...deviceParams(findDevice('SheBeiCaoZuoIndexIndexShuangLuPWMDScreen')),
    channel: 1,
  }),
  SheBeiCaoZuoAliSlsLengKuPinCiScreen: settingsSubpageParams('SheBeiCaoZuoIndexLengKuScreen'),
  SheBeiCaoZuoAliSlsPinCiScreen: thermostatSubpageParams(),
  SheBeiCaoZuoDianHuaGaoJingIndexScreen: thermostatSubpageParams({ type: '4' }),
  SheBeiCaoZuoDianYuanAliSlsPinCi2Screen: settingsSubpageParams('SheBeiCaoZuoIndexDianYuan02Screen'),
  SheBeiCaoZuoDianYuanAliSlsPinCiScreen: settingsSubpageParams('SheBeiCaoZuoIndexDianYuanScreen'),
  SheBeiCaoZuoDianYuanRiZhiScreen: settingsSubpageParams('SheBeiCaoZuoIndexDianYuan02Screen'),
  SheBeiCaoZuoIndexDianReTanBedScreen: findDevice => deviceParams(findDevice('SheBeiCaoZuoIndexDianReTanScreen')),
  SheBeiCaoZuoIndexDianYuanCaoZuo02Screen: settingsParams('SheBeiCaoZuoIndexDianYuan02Screen'),
  SheBeiCaoZuoIndexDianYuanCaoZuoAIScreen: supplyProgramParams,
  SheBeiCaoZuoIndexDianYuanCaoZuoAIXuLieActionScreen: supplyProgramParams,
  SheBeiCaoZuoIndexDianYuanCaoZuoAIXuLieScreen: supplyProgramParams,
  SheBeiCaoZuoIndexDianYuanCaoZuoAreaListScreen: supplyProgramParams,
  SheBeiCaoZuoIndexDianYuanCaoZuoChuMoPing: settingsParams('SheBeiCaoZuoIndexDianYuan02Screen'),
  SheBeiCaoZuoIndexDianYuanCaoZuoDianChiScreen: supplySubpageParams('SheBeiCaoZuoIndexDianYuan02Screen'),
  SheBeiCaoZuoIndexDianYuanCaoZuoMPPTScreen: supplySubpageParams('SheBeiCaoZuoIndexDianYuan02Screen'),
  SheBeiCaoZuoIndexDianYuanCaoZuoScanListScreen: supplyProgramParams,
  SheBeiCaoZuoIndexDianYuanCaoZuoScreen: settingsParams('SheBeiCaoZuoIndexDianYuanScreen'),
  SheBeiCaoZuoIndexDianYuanXiuGaiFenZu02Screen: supplySubpageParams('SheBeiCaoZuoIndexDianYuan02Screen'),
  SheBeiCaoZuoIndexDianYuanXiuGaiFenZuChuMoPingScreen: findDevice => ({
    macAddress: findDevice('SheBeiCaoZuoIndexQunKongScreen').macAddress,
    connType: 1,
    devices: [1, 2, 3, 7].map(id => ({ id, name: `Slave 00${id}`, on: 1, units: { model: 0x6000, 'F-C': 0 } })),
    firstOnLineDeviceId: 1,
  }),
  SheBeiCaoZuoIndexDianYuanXiuGaiFenZuScreen: supplySubpageParams('SheBeiCaoZuoIndexDianYuanScreen'),
  SheBeiCaoZuoIndexDuoLuCaoZuoScreen: findDevice => ({
    ...settingsParams('SheBeiCaoZuoIndexDuoLuScreen')(findDevice),
    sheBeiValueChilds: findDevice('SheBeiCaoZuoIndexDuoLuScreen').childDevices,
  }),
  SheBeiCaoZuoIndexDuoLuTongDaoCaoZuoScreen: settingsParams('SheBeiCaoZuoIndexDuoLuScreen'),
  SheBeiCaoZuoIndexJiaoLiuDianYuanCaoZuoScreen: settingsParams('SheBeiCaoZuoIndexJiaoLiuDianYuanScreen'),
  SheBeiCaoZuoIndexLengKuCaoZuoScreen: settingsParams('SheBeiCaoZuoIndexLengKuScreen'),
  SheBeiCaoZuoIndexLengKuTuBiaoScreen: findDevice => deviceParams(findDevice('SheBeiCaoZuoIndexLengKuScreen')),
  SheBeiCaoZuoIndexWeather2Screen: clockParams,
  SheBeiCaoZuoIndexWeatherAlarmChongFuXuanZeScreen: () => ({ data: alarmRow }),
  SheBeiCaoZuoIndexWeatherAlarmEditScreen: findDevice => ({ ...clockParams(findDevice), data: alarmRow, index: 0 }),
  SheBeiCaoZuoIndexWeatherAlarmLingShengXuanZeScreen: () => ({ data: alarmRow }),
  SheBeiCaoZuoIndexWeatherAlarmScreen: clockSubpageParams,
  SheBeiCaoZuoIndexWeatherConfigScreen: clockParams,
  SheBeiCaoZuoIndexWeatherImageCropperScreen: () => ({ cropWidth: 240, cropHeight: 240, imgIndex: 0, ip: '' }),
  SheBeiCaoZuoIndexWeatherInteractionScreen: clockParams,
  SheBeiCaoZuoIndexWeatherLocationScreen: clockSubpageParams,
  SheBeiCaoZuoIndexWeatherNightLightScreen: clockSubpageParams,
  SheBeiCaoZuoIndexWeatherThemeScreen: clockSubpageParams,
  SheBeiCaoZuoIndexWeatherTomatoClockScreen: findDevice => ({
    ...clockParams(findDevice),
    data: {
      state: 'idle',
      isResting: false,
      cycle: 0,
      plan: 0,
      periodSeconds: 1500,
      secondsLeft: 1500,
      reportedAt: 0,
    } satisfies TomatoStatus,
  }),
  SheBeiCaoZuoIndexWeatherTomatoScreen: clockSubpageParams,
  SheBeiCaoZuoIndexWenDu04CaoZuoScreen: settingsParams('SheBeiCaoZuoWenDu04Screen'),
  SheBeiCaoZuoIndexWenDuCaoZuoAIXuLieActionScreen: regulatorProgramParams,
  SheBeiCaoZuoIndexWenDuCaoZuoAIXuLieScreen: regulatorProgramParams,
  SheBeiCaoZuoIndexWenDuCaoZuoAreaListScreen: regulatorProgramParams,
  SheBeiCaoZuoIndexWenDuCaoZuoDingShiListScreen: regulatorProgramParams,
  SheBeiCaoZuoIndexWenDuCaoZuoScanListScreen: regulatorProgramParams,
  SheBeiCaoZuoIndexWenDuCaoZuoScreen: settingsParams('SheBeiCaoZuoWenDu02Screen'),
  SheBeiCaoZuoIndexWenDuCaoZuoXunHuanListScreen: regulatorProgramParams,
  SheBeiCaoZuoIndexWenDuCaoZuoYeWeiDingZhiScreen: settingsParams('SheBeiCaoZuoYeWeiDingZhiScreen'),
  SheBeiCaoZuoIndexWenDuZDLK8CaoZuoScreen: settingsParams('SheBeiCaoZuoWenDuZDLK8Screen'),
  SheBeiCaoZuoIndexWenDuZGSK8CaoZuoScreen: settingsParams('SheBeiCaoZuoWenDuZGSK8Screen'),
  SheBeiCaoZuoNoticeItemsIndexScreen: thermostatSubpageParams(),
  SheBeiCaoZuoShouShiNaoZhongScreen: findDevice => deviceParams(findDevice('SheBeiCaoZuoShouShiScreen')),
  SheBeiCaoZuoShouShiNaoZhongTianJiaScreen: findDevice => ({
    ...deviceParams(findDevice('SheBeiCaoZuoShouShiScreen')),
    value: [1, 1_700_000_000, 62, 1],
    xingQi: '0111110',
  }),
  SheBeiCaoZuoWenDu01RiZhiIndexFenDuanScreen: thermostatSubpageParams({ wenDuDanWei: 'C' }),
  SheBeiCaoZuoWenDu01RiZhiScreen: thermostatSubpageParams({ wenDuDanWei: 'C' }),
  SheBeiCaoZuoWenDu01RiZhiYeWeiDingZhiScreen: settingsSubpageParams('SheBeiCaoZuoYeWeiDingZhiScreen'),
  SheBeiFenXiangScreen: findDevice => deviceParams(findDevice('SheBeiCaoZuoLiXianKongZhiQi')),
  ShouQuanFenZuScreen: () => ({ ziZhangHao: { businessId: 'new', phone: '13700137000' } }),
  TianJiaJiDianQiDingShiScreen: relayTimerParams,
  TianJiaJiDianQiYanShiScreen: relayTimerParams,
  XiuGaiJiDianQiDingShiScreen: findDevice => ({ ...relayTimerParams(findDevice), businessId: 'stored', type: '1' }),
  XiuGaiJiDianQiXunHuanScreen: relayTimerParams,
  XiuGaiJiDianQiYanShiScreen: findDevice => ({
    ...relayTimerParams(findDevice),
    businessId: 'stored',
    yanShiTian: '3',
  }),
  XiuGaiWenKongLengKuScreen: scheduleParams('SheBeiCaoZuoIndexLengKuScreen'),
  XiuGaiWenKongScreen: scheduleParams('SheBeiCaoZuoWenDu01Screen'),
  XiuGaiWenKongYeWeiDingZhiScreen: scheduleParams('SheBeiCaoZuoYeWeiDingZhiScreen'),
};

/**
 * Returns the parameters with which a test can open the route. Routes that are not in `routeParams` get a device: the
 * first one that uses this screen, or else a relay.
 */
export function createRouteParams(route: RouteName, deviceRecords: readonly DeviceRecord[]): object {
  const records = deviceRecords.flatMap(record => [record, ...(record.childDevices ?? [])]);
  const findRecord = (screen: RouteName) => records.find(({ controllerURL }) => controllerURL === screen);
  const findDevice: FindDevice = screen => {
    const record = findRecord(screen);
    if (!record) throw new Error(`no device of the sandbox opens ${screen}`);
    return record;
  };
  return routeParams[route]?.(findDevice) ?? deviceParams(findRecord(route) ?? findDevice('SheBeiCaoZuo'));
}
