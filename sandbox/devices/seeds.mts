/** The simulated devices that exist when the sandbox starts: their products, categories and initial states. */
import { settings, type ProductSetting } from '../../src/shell/settings.ts';
import { createColdStore } from './climate/coldStore.mts';
import { createPianoClimate } from './climate/pianoClimate.mts';
import { createTwoRelayClimate } from './climate/twoRelayClimate.mts';
import { Device, type BehaviourFactory } from './device.mts';
import { createMaster, mixedRack } from './group/master.mts';
import { createHeatingPad } from './thermostats/heatingPad.mts';
import { createFan } from './fan.mts';
import { createMotor } from './motor.mts';
import { createPwmGenerator } from './pwm/generator.mts';
import { createReceiver } from './receiver.mts';
import { createBenchPrograms, createGrowingPrograms, runningLoop, runningSequence } from './programs/samples.mts';
import { createMultiChannelController } from './regulators/multiChannelController.mts';
import { createRegulator } from './regulators/regulator.mts';
import { createOfflineController, createPcStick, createRelay, createLoadTestRelays } from './relays.mts';
import { createAcMeter } from './supplies/acMeter.mts';
import { createClassicSupply } from './supplies/classicSupply.mts';
import { createPowerSupply } from './supplies/powerSupply.mts';
import { createHeatCoolThermostat } from './thermostats/heatCoolThermostat.mts';
import { createBaseThermostat, createRelayThermostat, createThermostat } from './thermostats/oneRelayThermostats.mts';
import { createPanelThermostat } from './thermostats/panelThermostat.mts';
import { createProgramThermostat } from './thermostats/programThermostat.mts';
import { createTimeClock } from './timeClock.mts';
import { createWeatherClock, addClockDisplay } from './weatherClock/weatherClock.mts';
import { FRIEND_CATEGORY, RECEIVED_CATEGORY } from '../cloud/store.mts';
import type { DeviceEnvironment, SeedDevices, SimulatedDevice } from '../types.mts';

/**
 * By product: the device's role, the route of its screen, and the settings with the ids of its class and its product.
 */
const products = {
  relay: ['relay', 'SheBeiCaoZuo', 'relaySwitchClassId'],
  pwmRelay: ['relay with PWM', 'SheBeiCaoZuo', 'relaySwitchClassId', 'pwmRelayProductId'],
  offlineController: ['offline controller', 'SheBeiCaoZuoLiXianKongZhiQi', 'relaySwitchClassId'],
  pwmController: ['PWM controller', 'SheBeiCaoZuoLiXianKongZhiQi', 'relaySwitchClassId', 'pwmRelayProductId'],
  pcStick: ['PC power-on stick', 'SheBeiCaoZuoKaiJiBangScreen', 'relaySwitchClassId', 'powerPictureProductId'],
  motor: ['motor controller', 'SheBeiCaoZuoDianji', 'motorControllerClassId'],
  climate: ['climate controller', 'SheBeiCaoZuoWenShiDu01', 'thSensorClassId'],
  pianoClimate: ['piano climate controller', 'SheBeiCaoZuoWenShiDu02', 'thSensorClassId', 'sensorArrayProductId'],
  thermostat: ['thermostat', 'SheBeiCaoZuoWenDu02Screen', 'thermostatClassId'],
  modeThermostat: ['mode thermostat', 'SheBeiCaoZuoWenDu02Screen', 'thermostatClassId', 'thermostatModeProductId'],
  heatCool: ['heat and cool thermostat', 'SheBeiCaoZuoWenDu03Screen', 'thermostatClassId', 'thermostatAutoProductId'],
  level: ['level controller', 'SheBeiCaoZuoYeWeiDingZhiScreen', 'thermostatClassId', 'humidityProductId'],
  busThermostat: ['thermostat, second generation', 'SheBeiCaoZuoWenDu01Screen', 'thermostatV2ClassId'],
  baseThermostat: ['base thermostat', 'SheBeiCaoZuoWenDu01Screen', 'thermostatClassId', 'thermostatModeProductId'],
  busThermostat02: ['thermostat on a bus', 'SheBeiCaoZuoWenDu02Screen', 'thermostatV2ClassId', 'customLabelProductId'],
  busLevel: ['level controller on a bus', 'SheBeiCaoZuoYeWeiDingZhiScreen', 'thermostatV2ClassId'],
  programThermostat: ['program thermostat', 'SheBeiCaoZuoWenDuZiZhuScreen', 'thermostatClassId'],
  relayThermostat: ['relay thermostat', 'SheBeiCaoZuoWenDu04Screen', 'thermostatClassId'],
  controller: ['smart thermostat', 'SheBeiCaoZuoWenDuZDLK8Screen', 'thermostatV2ClassId', 'thermostatPoffProductId'],
  controllerB: ['smart thermostat, further class', 'SheBeiCaoZuoWenDuZDLK8Screen', 'thermostatV2bClassId'],
  hygrostat: ['hygrostat', 'SheBeiCaoZuoWenDuZGSK8Screen', 'thermostatV2bClassId'],
  coldStore: ['cold store', 'SheBeiCaoZuoIndexLengKuScreen', 'thermostatV2ClassId', 'thermostatPlainProductId'],
  multiChannel: ['multi-channel controller', 'SheBeiCaoZuoIndexDuoLuScreen', 'multiChannelClassId'],
  classicSupply: ['power supply', 'SheBeiCaoZuoIndexDianYuanScreen', 'powerSupplyClassId'],
  supply: ['power supply, second generation', 'SheBeiCaoZuoIndexDianYuan02Screen', 'powerSupplyClassId'],
  displaySupply: [
    'power supply with a clock',
    'SheBeiCaoZuoIndexDianYuan02Screen',
    'powerSupplyClassId',
    'displayPowerSupplyProductId',
  ],
  master: ['master of supplies', 'SheBeiCaoZuoIndexQunKongScreen', 'powerSupplyClassId'],
  acMeter: ['AC power meter', 'SheBeiCaoZuoIndexJiaoLiuDianYuanScreen', 'acPowerMeterClassId'],
  timeClock: ['time clock', 'SheBeiCaoZuoShouShiScreen', 'timeClockClassId'],
  // The next two products have no class of their own. They use another one, because the device list only shows devices
  // with a known class.
  receiver: ['remote receiver', 'SheBeiCaoZuoYaoKong', 'timeClockClassId'],
  fan: ['four-way fan controller', 'SheBeiCaoZuoSiLuFengShanScreen', 'timeClockClassId'],
  pwm: ['PWM generator, two channels', 'SheBeiCaoZuoIndexIndexShuangLuPWMDScreen', 'pwmGeneratorClassId'],
  pwmSingle: ['PWM generator, one channel', 'SheBeiCaoZuoIndexIndexDanLuPWMDScreen', 'pwmGeneratorBClassId'],
  weatherClock: ['weather clock', 'SheBeiCaoZuoIndexWeatherScreen', 'weatherClockClassId'],
  jpegClock: [
    'weather clock with JPEG photos',
    'SheBeiCaoZuoIndexWeatherScreen',
    'weatherClockClassId',
    'jpegPhotoClockProductId',
  ],
  heatingPad: ['heating pad', 'SheBeiCaoZuoIndexDianReTanScreen', 'heatingPadClassId'],
} satisfies Record<
  string,
  [role: string, route: string, classSetting: ProductSetting, productSetting?: ProductSetting]
>;

interface SeedOptions {
  online?: false;
  /** The firmware version of the Wi-Fi module. */
  version?: string;
  /** The device's address on the bus of a master. */
  deviceAddress?: number;
  /** The device's IP address on the phone's local network. Some devices report it with colons. */
  lan?: string;
  /** The names of the channels. */
  channels?: string[];
  /** The names of the channels that are hygrostats. The others are thermostats. */
  hygrostatChannels?: string[];
}

const NEWEST_VERSION = 'V1.3.5';

/** The number is the end of the MAC address: 0x0e stands for A4:C1:38:00:00:0E. */
type Seed = [
  number: number,
  nickName: string,
  product: keyof typeof products,
  createBehaviour: BehaviourFactory,
  options?: SeedOptions,
];
const initialDevices: Record<string, Seed[]> = {
  Home: [
    [0x01, 'Living room lamp', 'relay', createRelay({ on: true })],
    [0x02, '卧室调光灯', 'pwmRelay', createRelay({ pwm: true })],
    [0x03, 'Hallway light', 'relay', createRelay(), { online: false }],
    [0x04, 'Study PC', 'pcStick', createPcStick()],
    [0x05, '客厅地暖', 'modeThermostat', createThermostat()],
    [
      0x06,
      'Guest room heater',
      'modeThermostat',
      createThermostat({ state: { 1: 'M', 3: 65, 4: 'F', 6: 72, 11: 140, 13: 36 } }),
    ],
    [0x07, 'Garage frost guard', 'busThermostat', createBaseThermostat({ address: 2, state: { 3: 6.8, 6: 5 } })],
    [0x08, '浴室温湿度', 'climate', createTwoRelayClimate()],
    [0x09, '钢琴房', 'pianoClimate', createPianoClimate()],
    [0x0a, "Grandma's heating pad", 'heatingPad', createHeatingPad({ fault: 3 })],
    [0x0b, 'Kitchen clock', 'timeClock', createTimeClock(), { version: NEWEST_VERSION }],
    [0x700, '书房时钟', 'timeClock', createTimeClock({ hasAlarms: false }), { version: 'V1.1.3' }],
    [0x701, 'Garage door', 'receiver', createReceiver()],
    [0x0c, '床头天气钟', 'weatherClock', createWeatherClock(), { lan: '10:0:0:60' }],
  ],
  Workshop: [
    [0x0d, '空压机', 'relay', createRelay({ retained: true })],
    [0x0e, 'Dust extractor', 'offlineController', createOfflineController({ on: true }), { version: NEWEST_VERSION }],
    [0x0f, '工作台灯带', 'pwmController', createOfflineController({ pwm: true })],
    [0x10, 'Band saw', 'motor', createMotor()],
    [0xf13f, 'Bench supply', 'supply', createPowerSupply()],
    [0xf242, '60V 老化电源', 'supply', createPowerSupply({ state: { 12: 4800, 16: 0, 32: 24577, 34: 1 } })],
    [0x13, 'Rack supply 3', 'supply', createPowerSupply({ address: 3, state: { 12: 500 } }), { deviceAddress: 3 }],
    [0x14, '电镀电源', 'classicSupply', createClassicSupply({ state: { 15: 1, 16: 0 } })],
    [0x15, 'Battery charger', 'classicSupply', createClassicSupply({ wrongBusSettings: { BaudRate: 19200 } })],
    [0x0251, 'Lab supply', 'supply', createPowerSupply({ state: { 10: 264, 12: 1500 } }), { lan: '10:0:0:51' }],
    [0x0252, 'Test rig supply', 'classicSupply', createClassicSupply(), { lan: '10.0.0.52' }],
    [
      0x0253,
      '桌面时钟电源',
      'displaySupply',
      addClockDisplay(createPowerSupply({ state: { 12: 900 } })),
      { lan: '10:0:0:62' },
    ],
    [0x0254, 'Quiet supply', 'supply', createPowerSupply({ state: { 12: 330, 18: 2 } })],
    [0x0255, '老款数控电源', 'supply', createPowerSupply({ length: 36 })],
    [0x0256, 'Anodising supply', 'classicSupply', createClassicSupply({ city: false, state: { 12: 3600, 32: 24578 } })],
    [
      0xf5a1,
      'Burn-in rack',
      'master',
      addClockDisplay(createMaster(mixedRack, { records: createBenchPrograms })),
      { lan: '10.0.0.55' },
    ],
    [
      0x0502,
      '电池化成柜',
      'master',
      addClockDisplay(createMaster([1, 2, 3].map(address => ({ address, state: { 12: 420 }, ohms: 2 + address })))),
    ],
    [0xf5a3, 'LED tester', 'supply', createPowerSupply({ programs: { records: createBenchPrograms } })],
    [
      0x0504,
      '循环老化台',
      'supply',
      createPowerSupply({ programs: { records: createBenchPrograms, running: [0, 1] } }),
    ],
    [0x16, 'Mains meter', 'acMeter', createAcMeter(), { lan: '10.0.0.53' }],
    [0x17, 'Signal generator', 'pwm', createPwmGenerator('dual')],
    [0x18, '单路信号源', 'pwmSingle', createPwmGenerator('single')],
    [0x702, '机柜风扇', 'fan', createFan()],
    [0x19, 'Paint booth heater', 'thermostat', createThermostat(), { online: false, version: 'V1.0.7' }],
    [0x102, 'Wax melter', 'modeThermostat', createThermostat({ state: { 3: 64.2, 6: 63, 7: 67, 11: 80, 24: 20481 } })],
    [
      0x103,
      'Powder coating oven',
      'busThermostat02',
      createThermostat({ state: { 3: 217, 6: 220, 7: 5, 11: 260, 24: 21505 } }),
    ],
    [
      0x104,
      '清洗槽加热',
      'modeThermostat',
      createThermostat({ state: { 1: 'M', 3: 48.5, 6: 55, 11: 85, 24: 0, 25: 0 } }),
    ],
    [
      0x105,
      'Timber kiln',
      'heatCool',
      createHeatCoolThermostat({ state: { 3: 126, 6: 125, 7: 3, 11: 180, 24: 21505 } }),
    ],
    [0x109, 'Parts washer', 'relayThermostat', createRelayThermostat({ state: { 1: 'M', 3: 38.5, 6: 45 } })],
    [0x10a, '恒温水浴', 'relayThermostat', createPanelThermostat({ state: { 3: 36.4, 6: 37 } })],
    [
      0x0602,
      'Photo clock',
      'jpegClock',
      createWeatherClock({ model: 'jpeg', city: ['伦敦', 'London'], zone: 14 }),
      { lan: '10:0:0:61' },
    ],
  ],
  Greenhouse: [
    [
      0x1a,
      '育苗棚三路控制器',
      'multiChannel',
      createMultiChannelController(
        { 3: 23.4, 6: 22, 7: 25 },
        { 0: 1, 1: 1, 3: 36, 11: 1, 12: 30 },
        { 3: 63.4, 4: '%', 6: 60, 7: 70 },
      ),
      { channels: ['Seed bed', '顶棚', 'Mist'], hygrostatChannels: ['Mist'] },
    ],
    [0x1b, 'Orchid room', 'heatCool', createHeatCoolThermostat({ state: { 0: 2, 3: 22.1, 6: 22 } })],
    [0x1c, '番茄棚', 'thermostat', createThermostat({ state: { 0: 1, 1: 'M', 3: 40, 6: 28, 10: 1, 11: 35 } })],
    [0x1d, 'Propagator', 'controller', createRegulator({ state: { 1: 1, 3: 14 } })],
    [0x1e, '备用加热器', 'controller', createRegulator({ state: { 2: 0, 3: 14 } })],
    [0x1f, 'Cactus house', 'controllerB', createRegulator({ state: { 3: 20.2, 6: 18 } })],
    [
      0x400,
      '菇房加湿',
      'hygrostat',
      createRegulator({ state: { 3: 82.5, 4: '%', 6: 80, 7: 90, 12: 98, 14: 40, 19: 2 } }),
    ],
    [
      0x401,
      'Seed fridge',
      'controller',
      createRegulator({ state: { 3: 6.4, 5: 1, 6: 5, 7: 2, 12: 15, 14: -2, 19: 1 } }),
    ],
    [
      0x402,
      'Growing racks',
      'multiChannel',
      createMultiChannelController(
        {},
        { 3: 24.6, 6: 25, 7: 1.5, 19: 1 },
        { 1: 1, 3: 14, 22: 1, 23: 15 },
        { 3: 71.2, 4: 'F', 6: 68, 7: 75, 12: 140, 14: 36 },
        { 3: -12.5, 5: 1, 6: -10, 7: -15, 14: -30 },
        { 1: 2, 3: 14 },
        { 3: 64, 4: '%', 6: 60, 7: 70, 12: 95, 19: 2 },
        { 3: 47.5, 4: '%', 5: 1, 6: 45, 7: 5, 12: 95, 19: 3 },
      ),
      {
        channels: ['Basil', 'Chillies', '生菜', 'Mint', '冻库', '草莓', 'Fog', 'Drying'],
        hygrostatChannels: ['Fog', 'Drying'],
      },
    ],
    [0x0505, 'Germinator', 'controller', createRegulator({ state: { 3: 23.5, programs: runningSequence } })],
    [0x0506, '换气扇', 'controller', createRegulator({ state: { programs: runningLoop } })],
    [
      0x0507,
      'Climate cabinets',
      'multiChannel',
      createMultiChannelController(
        { 3: 23.5, programs: runningSequence },
        { programs: runningLoop },
        { 1: 2, 3: 54, 4: '%', 6: 60, 7: 70, 12: 95, 19: 2, programs: { records: createGrowingPrograms(65) } },
      ),
      { channels: ['Seedlings', '通风', 'Cuttings'], hygrostatChannels: ['Cuttings'] },
    ],
    [0x20, 'Rain tank', 'level', createBaseThermostat({ state: { 3: 77, 4: '%', 6: 80, 7: 5, 11: 95, 13: 10 } })],
    [0x21, '鲜切花冷库', 'coldStore', createColdStore()],
    [0x22, 'Roof vent', 'motor', createMotor(), { online: false }],
    [
      0x23,
      'Pump supply',
      'classicSupply',
      createClassicSupply({ wrongBusSettings: { SlaveAdd: 2 }, state: { 12: 2400 } }),
    ],
    [0x100, 'Wine cellar', 'busThermostat', createBaseThermostat({ state: { 3: 13.6, 5: 'C', 6: 13, 10: 1, 11: 28 } })],
    [0x101, 'Bulb store', 'baseThermostat', createBaseThermostat({ state: { 3: 4.6, 5: 'C', 6: 4, 11: 12, 13: 0 } })],
    [
      0x106,
      'Germination chamber',
      'programThermostat',
      createProgramThermostat({
        program: [
          [1, 2, 30, 15],
          [0, 0, 0, 0],
          [1, 1, 10, 5],
        ],
      }),
    ],
    [
      0x107,
      '菌菇房',
      'programThermostat',
      createProgramThermostat({
        program: [
          [1, 12, 60, 5],
          [1, 6, 120, 10],
          [0, 0, 0, 0],
        ],
        state: { 3: 29, 6: 28, 7: 31, 24: 20481 },
      }),
    ],
    [0x108, 'Potting shed', 'relayThermostat', createRelayThermostat({ state: { 3: 19.2, 6: 20 } })],
    [
      0x10b,
      'Irrigation tank',
      'busLevel',
      createBaseThermostat({ state: { 3: 64, 4: '%', 6: 70, 7: 10, 11: 95, 13: 15 } }),
    ],
  ],
  [RECEIVED_CATEGORY]: [
    [0x24, 'Summer house pump', 'relay', createRelay()],
    [0x25, '妈妈的电热毯', 'heatingPad', createHeatingPad()],
  ],
  [FRIEND_CATEGORY]: [[0x0601, '朋友的天气钟', 'weatherClock', createWeatherClock({ city: ['上海', 'Shanghai'] })]],
};

/** Returns a function that creates the same random numbers after every start, so that faults can be reproduced. */
function createRandomGenerator(seed: number) {
  return () => {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed / 2_147_483_647;
  };
}

function createDeviceFactory(environment: DeviceEnvironment) {
  const random = createRandomGenerator(1);

  return (category: string, [number, nickName, productName, createBehaviour, options = {}]: Seed) => {
    const [role, controllerURL, classSetting, productSetting] = products[productName] as [
      string,
      string,
      ProductSetting,
      ProductSetting?,
    ];
    const digits = number.toString(16).toUpperCase().padStart(6, '0');
    const macAddress = `A4:C1:38:${digits.match(/../g)!.join(':')}`;
    const ids = {
      productClassifyBusinessId: settings.products[classSetting],
      productBusinessId:
        settings.products[productSetting!] ?? `9a0d0c70-0000-4000-9000-${settings.products[classSetting].slice(-12)}`,
    };
    /** The newest firmware of the Wi-Fi module, and its URL. The records of channels contain them too. */
    const moduleFirmware = {
      guJianBanBen: NEWEST_VERSION,
      guJianDownLoadUrl: `${settings.backEnd}/firmware/module-${NEWEST_VERSION}.bin`,
    };
    const channels = options.channels?.map((channel, i) => ({
      ...ids,
      ...moduleFirmware,
      businessId: '',
      macAddress: `${macAddress}_${i + 1}`,
      nickName: channel,
      controllerURL: products[options.hygrostatChannels?.includes(channel) ? 'hygrostat' : 'controller'][1],
    }));
    const record = {
      ...ids,
      macAddress,
      nickName,
      controllerURL,
      ...moduleFirmware,
      ...(options.deviceAddress && { deviceAddress: options.deviceAddress }),
      ...(channels && { isHaveChild: 1, childDevices: channels }),
    };
    const device = new Device(environment, random, { role, category, record }, createBehaviour, options);
    if (options.lan) device.lan = { IP: options.lan, PORT: 5000 };
    return device;
  };
}

/** Creates a relay that isn't connected to a network and doesn't belong to an account yet. */
export const createNewRelay = (environment: DeviceEnvironment, number: number): SimulatedDevice =>
  createDeviceFactory(environment)('', [number, 'New relay', 'relay', createRelay(), { online: false }]);

export const seedDevices: SeedDevices = (environment, loadRelayCount) => {
  const createDevice = createDeviceFactory(environment);
  const devices: SimulatedDevice[] = [];

  for (const [category, seeds] of Object.entries(initialDevices))
    for (const seed of seeds) devices.push(createDevice(category, seed));
  const createLoadRelay = createLoadTestRelays(loadRelayCount, environment);
  for (let i = 1; i <= loadRelayCount; i++)
    devices.push(createDevice('Load', [0x100000 + i, `Relay ${i}`, 'relay', createLoadRelay]));
  return devices;
};
