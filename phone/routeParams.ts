/** What walks open a route with, where a device's record is not enough. */
import type { DeviceRecord } from '../src/devices/record';
import type { RouteName } from '../src/navigation/routes';

/** The sandbox's first device whose own screen is this route. */
type DeviceOf = (screen: RouteName) => DeviceRecord;

/** What most screens of a device want: the record under its usual name, and spread out. */
export const about = (record: DeviceRecord) => ({ ...record, shebeiValue: record, fname: '', title: record.nickName });

/** What a settings page hands to the screens of logs, credits and alarms. */
const belowSettings = (screen: RouteName, more?: object) => (deviceOf: DeviceOf) => {
  const record = deviceOf(screen);
  return { ...about(record), sheBeiBusinessId: record.businessId, ...more };
};
const belowThermostat = (more?: object) => belowSettings('SheBeiCaoZuoWenDu01Screen', more);

const clock = (deviceOf: DeviceOf) => about(deviceOf('SheBeiCaoZuoIndexWeatherScreen'));
const belowClock = (deviceOf: DeviceOf) => ({ params: clock(deviceOf) });
const alarm = [' ', 7, 30, 62, 1, 1, 0];

/** What a device's screen hands to its settings page. */
const settingsOf = (screen: RouteName) => (deviceOf: DeviceOf) => {
  const record = deviceOf(screen);
  return { ...about(record), sheBeiBusinessId: record.businessId, zaiXian: true, chanPinGuJianVersion: 109 };
};

const belowSupply = (screen: RouteName) => (deviceOf: DeviceOf) => ({
  macAddress: deviceOf(screen).macAddress,
  powerReadParam: Array<number>(41).fill(0),
  connType: 1,
});

const speaker = (lianJieMAC: string) => () => ({ lianJieMAC, deviceName: 'Speaker' });

const recordsOf = (deviceOf: DeviceOf) => ({ deviceBusinessId: deviceOf('SheBeiCaoZuo').businessId });

const scheduleOf = (screen: RouteName) => (deviceOf: DeviceOf) => ({
  macAddress: deviceOf(screen).macAddress,
  unit: 'C',
  isCurrentVersion: true,
  value: { orgin: [1, 0, 0, 250, 20, 62, 1], start: 0, mode: 0, first: 250, second: 20, weekMask: 62, enabled: true },
});

/** Devices that hold programs and run one, so that cards, rows and the moving bar are drawn. */
const supplyPrograms = () => ({ macAddress: 'A4:C1:38:00:05:04', connType: 1, fixNumber: 1000 });
const regulatorPrograms = () => ({ macAddress: 'A4:C1:38:00:05:05', unit: 'C', fixNumber: 1 });

/**
 * A route without a row gets `about` the device whose screen it is, or else about a relay. In the order of the alphabet.
 * Import only types from `src/`: the settings must not be loaded before the sandbox has an address.
 */
const routeParams: Partial<Record<RouteName, (deviceOf: DeviceOf) => object>> = {
  BlueYinXiangControlScreen: speaker('A4:C1:38:00:F3:12'),
  BlueYinXiangJsonControlScreen: speaker('A4:C1:38:00:F3:26'),
  FenDuanWenKongLengKuScreen: scheduleOf('SheBeiCaoZuoIndexLengKuScreen'),
  FenDuanWenKongScreen: scheduleOf('SheBeiCaoZuoWenDu01Screen'),
  FenDuanWenKongYeWeDingZhiScreen: scheduleOf('SheBeiCaoZuoYeWeiDingZhiScreen'),
  JiLiShiPinScreen: belowThermostat({ jiLiType: 'RZ' }),
  PwmCaoZuoScreen: settingsOf('SheBeiCaoZuoIndexIndexShuangLuPWMDScreen'),
  PwmDanLuCaoZuoScreen: settingsOf('SheBeiCaoZuoIndexIndexDanLuPWMDScreen'),
  PwmDanLuSettingPageScreen: deviceOf => ({ ...about(deviceOf('SheBeiCaoZuoIndexIndexDanLuPWMDScreen')), channel: 0 }),
  PwmSettingPageScreen: deviceOf => ({ ...about(deviceOf('SheBeiCaoZuoIndexIndexShuangLuPWMDScreen')), channel: 1 }),
  SheBeiCaoZuoAliSlsLengKuPinCiScreen: belowSettings('SheBeiCaoZuoIndexLengKuScreen'),
  SheBeiCaoZuoAliSlsPinCiScreen: belowThermostat(),
  SheBeiCaoZuoDianHuaGaoJingIndexScreen: belowThermostat({ type: '4' }),
  SheBeiCaoZuoDianYuanAliSlsPinCi2Screen: belowSettings('SheBeiCaoZuoIndexDianYuan02Screen'),
  SheBeiCaoZuoDianYuanAliSlsPinCiScreen: belowSettings('SheBeiCaoZuoIndexDianYuanScreen'),
  SheBeiCaoZuoDianYuanRiZhiScreen: belowSettings('SheBeiCaoZuoIndexDianYuan02Screen'),
  SheBeiCaoZuoIndexDianReTanBedScreen: deviceOf => about(deviceOf('SheBeiCaoZuoIndexDianReTanScreen')),
  SheBeiCaoZuoIndexDianYuanCaoZuo02Screen: settingsOf('SheBeiCaoZuoIndexDianYuan02Screen'),
  SheBeiCaoZuoIndexDianYuanCaoZuoAIScreen: supplyPrograms,
  SheBeiCaoZuoIndexDianYuanCaoZuoAIXuLieActionScreen: supplyPrograms,
  SheBeiCaoZuoIndexDianYuanCaoZuoAIXuLieScreen: supplyPrograms,
  SheBeiCaoZuoIndexDianYuanCaoZuoAreaListScreen: supplyPrograms,
  SheBeiCaoZuoIndexDianYuanCaoZuoChuMoPing: settingsOf('SheBeiCaoZuoIndexDianYuan02Screen'),
  SheBeiCaoZuoIndexDianYuanCaoZuoDianChiScreen: belowSupply('SheBeiCaoZuoIndexDianYuan02Screen'),
  SheBeiCaoZuoIndexDianYuanCaoZuoMPPTScreen: belowSupply('SheBeiCaoZuoIndexDianYuan02Screen'),
  SheBeiCaoZuoIndexDianYuanCaoZuoScanListScreen: supplyPrograms,
  SheBeiCaoZuoIndexDianYuanCaoZuoScreen: settingsOf('SheBeiCaoZuoIndexDianYuanScreen'),
  SheBeiCaoZuoIndexDianYuanXiuGaiFenZu02Screen: belowSupply('SheBeiCaoZuoIndexDianYuan02Screen'),
  SheBeiCaoZuoIndexDianYuanXiuGaiFenZuChuMoPingScreen: deviceOf => ({
    macAddress: deviceOf('SheBeiCaoZuoIndexQunKongScreen').macAddress,
    connType: 1,
    devices: [1, 2, 3, 7].map(id => ({ id, name: `Slave 00${id}`, on: 1, units: { model: 0x6000, 'F-C': 0 } })),
    firstOnLineDeviceId: 1,
  }),
  SheBeiCaoZuoIndexDianYuanXiuGaiFenZuScreen: belowSupply('SheBeiCaoZuoIndexDianYuanScreen'),
  SheBeiCaoZuoIndexDuoLuCaoZuoScreen: deviceOf => ({
    ...settingsOf('SheBeiCaoZuoIndexDuoLuScreen')(deviceOf),
    sheBeiValueChilds: deviceOf('SheBeiCaoZuoIndexDuoLuScreen').childDevices,
  }),
  SheBeiCaoZuoIndexDuoLuTongDaoCaoZuoScreen: settingsOf('SheBeiCaoZuoIndexDuoLuScreen'),
  SheBeiCaoZuoIndexJiaoLiuDianYuanCaoZuoScreen: settingsOf('SheBeiCaoZuoIndexJiaoLiuDianYuanScreen'),
  SheBeiCaoZuoIndexLengKuCaoZuoScreen: settingsOf('SheBeiCaoZuoIndexLengKuScreen'),
  SheBeiCaoZuoIndexLengKuTuBiaoScreen: deviceOf => about(deviceOf('SheBeiCaoZuoIndexLengKuScreen')),
  SheBeiCaoZuoIndexWeather2Screen: clock,
  SheBeiCaoZuoIndexWeatherAlarmChongFuXuanZeScreen: () => ({ data: alarm }),
  SheBeiCaoZuoIndexWeatherAlarmEditScreen: deviceOf => ({ ...clock(deviceOf), data: alarm, index: 0 }),
  SheBeiCaoZuoIndexWeatherAlarmLingShengXuanZeScreen: () => ({ data: alarm }),
  SheBeiCaoZuoIndexWeatherAlarmScreen: belowClock,
  SheBeiCaoZuoIndexWeatherConfigScreen: clock,
  SheBeiCaoZuoIndexWeatherImageCropperScreen: () => ({ cropWidth: 240, cropHeight: 240, imgIndex: 0, ip: '' }),
  SheBeiCaoZuoIndexWeatherInteractionScreen: clock,
  SheBeiCaoZuoIndexWeatherLocationScreen: belowClock,
  SheBeiCaoZuoIndexWeatherNightLightScreen: belowClock,
  SheBeiCaoZuoIndexWeatherThemeScreen: belowClock,
  SheBeiCaoZuoIndexWeatherTomatoClockScreen: deviceOf => ({
    ...clock(deviceOf),
    data: { state: 'idle', resting: false, cycle: 0, plan: 0, length: 1500, left: 1500, heardAt: 0 },
  }),
  SheBeiCaoZuoIndexWeatherTomatoScreen: belowClock,
  SheBeiCaoZuoIndexWenDu04CaoZuoScreen: settingsOf('SheBeiCaoZuoWenDu04Screen'),
  SheBeiCaoZuoIndexWenDuCaoZuoAIXuLieActionScreen: regulatorPrograms,
  SheBeiCaoZuoIndexWenDuCaoZuoAIXuLieScreen: regulatorPrograms,
  SheBeiCaoZuoIndexWenDuCaoZuoAreaListScreen: regulatorPrograms,
  SheBeiCaoZuoIndexWenDuCaoZuoDingShiListScreen: regulatorPrograms,
  SheBeiCaoZuoIndexWenDuCaoZuoScanListScreen: regulatorPrograms,
  SheBeiCaoZuoIndexWenDuCaoZuoScreen: settingsOf('SheBeiCaoZuoWenDu02Screen'),
  SheBeiCaoZuoIndexWenDuCaoZuoXunHuanListScreen: regulatorPrograms,
  SheBeiCaoZuoIndexWenDuCaoZuoYeWeiDingZhiScreen: settingsOf('SheBeiCaoZuoYeWeiDingZhiScreen'),
  SheBeiCaoZuoIndexWenDuZDLK8CaoZuoScreen: settingsOf('SheBeiCaoZuoWenDuZDLK8Screen'),
  SheBeiCaoZuoIndexWenDuZGSK8CaoZuoScreen: settingsOf('SheBeiCaoZuoWenDuZGSK8Screen'),
  SheBeiCaoZuoNoticeItemsIndexScreen: belowThermostat(),
  SheBeiCaoZuoShouShiNaoZhongScreen: deviceOf => about(deviceOf('SheBeiCaoZuoShouShiScreen')),
  SheBeiCaoZuoShouShiNaoZhongTianJiaScreen: deviceOf => ({
    ...about(deviceOf('SheBeiCaoZuoShouShiScreen')),
    value: [1, 1_700_000_000, 62, 1],
    xingQi: '0111110',
  }),
  SheBeiCaoZuoWenDu01RiZhiIndexFenDuanScreen: belowThermostat({ wenDuDanWei: 'C' }),
  SheBeiCaoZuoWenDu01RiZhiScreen: belowThermostat({ wenDuDanWei: 'C' }),
  SheBeiCaoZuoWenDu01RiZhiYeWeiDingZhiScreen: belowSettings('SheBeiCaoZuoYeWeiDingZhiScreen'),
  SheBeiFenXiangScreen: deviceOf => about(deviceOf('SheBeiCaoZuoLiXianKongZhiQi')),
  ShouQuanFenZuScreen: () => ({ ziZhangHao: { businessId: 'new', phone: '13700137000' } }),
  TianJiaJiDianQiDingShiScreen: recordsOf,
  TianJiaJiDianQiYanShiScreen: recordsOf,
  XiuGaiJiDianQiDingShiScreen: deviceOf => ({ ...recordsOf(deviceOf), businessId: 'stored', type: '1' }),
  XiuGaiJiDianQiXunHuanScreen: recordsOf,
  XiuGaiJiDianQiYanShiScreen: deviceOf => ({ ...recordsOf(deviceOf), businessId: 'stored', yanShiTian: '3' }),
  XiuGaiWenKongLengKuScreen: scheduleOf('SheBeiCaoZuoIndexLengKuScreen'),
  XiuGaiWenKongScreen: scheduleOf('SheBeiCaoZuoWenDu01Screen'),
  XiuGaiWenKongYeWeiDingZhiScreen: scheduleOf('SheBeiCaoZuoYeWeiDingZhiScreen'),
};

/** What a route is opened with, for who has these devices. */
export function paramsFor(route: RouteName, held: readonly DeviceRecord[]): object {
  const records = held.flatMap(record => [record, ...(record.childDevices ?? [])]);
  const recordOf = (screen: RouteName) => records.find(({ controllerURL }) => controllerURL === screen);
  const deviceOf: DeviceOf = screen => {
    const record = recordOf(screen);
    if (!record) throw new Error(`no device of the sandbox opens ${screen}`);
    return record;
  };
  return routeParams[route]?.(deviceOf) ?? about(recordOf(route) ?? deviceOf('SheBeiCaoZuo'));
}
