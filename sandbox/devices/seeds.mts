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
import { createOfflineController, createPcStick, createRelay, createLoadTestRelayFactory } from './relays.mts';
import { createAcMeter } from './supplies/acMeter.mts';
import { createClassicSupply } from './supplies/classicSupply.mts';
import { createPowerSupply } from './supplies/powerSupply.mts';
import { createHeatCoolThermostat } from './thermostats/heatCoolThermostat.mts';
import { createBaseThermostat, createRunLogThermostat, createThermostat } from './thermostats/oneRelayThermostats.mts';
import { createPanelThermostat } from './thermostats/panelThermostat.mts';
import { createProgramThermostat } from './thermostats/programThermostat.mts';
import { createTimeClock } from './timeClock.mts';
import { createWeatherClock, addClockDisplay } from './weatherClock/weatherClock.mts';
import { FRIEND_CATEGORY, RECEIVED_CATEGORY } from '../cloud/store.mts';
import type { DeviceEnvironment, SeedDevices, SimulatedDevice } from '../types.mts';

/**
 * A product: its role, the route of its screen in the app, and the names of the settings that contain its class id and
 * its product id.
 */
type Product = [role: string, route: string, classSetting: ProductSetting, productSetting?: ProductSetting];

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
  runLogThermostat: ['relay thermostat', 'SheBeiCaoZuoWenDu04Screen', 'thermostatClassId'],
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
  // The next two products have no class of their own. They use the class of the time clock, because the app's device
  // list only shows devices with a known class.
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
} satisfies Record<string, Product>;

interface SeedOptions {
  online?: false;
  /** The firmware version of the Wi-Fi module. */
  version?: string;
  /** The device's address on the bus of a master. */
  deviceAddress?: number;
  /**
   * The device's IP address on the phone's local network. Some devices write the address with colons instead of dots.
   */
  lan?: string;
  /** The names of the channels. */
  channels?: string[];
  /** The names of the channels that are hygrostats. All other channels are thermostats. */
  hygrostatChannels?: string[];
}

const NEWEST_VERSION = 'V1.3.5';

/**
 * A simulated device. `number` is the end of its MAC address: 0x0e stands for A4:C1:38:00:00:0E. `createBehaviour`
 * contains the initial state.
 */
type Seed = [
  number: number,
  nickName: string,
  product: keyof typeof products,
  createBehaviour: BehaviourFactory,
  options?: SeedOptions,
];
/** The devices that exist when the sandbox starts, by the name of their category. */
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
      createThermostat({
        state: { mode: 'M', reading: 65, unit: 'F', firstThreshold: 72, highAlarm: 140, lowAlarm: 36 },
      }),
    ],
    [
      0x07,
      'Garage frost guard',
      'busThermostat',
      createBaseThermostat({ address: 2, state: { reading: 6.8, firstThreshold: 5 } }),
    ],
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
    [
      0xf242,
      '60V 老化电源',
      'supply',
      createPowerSupply({ state: { 'V-SET': 4800, output: 0, model: 24577, standby: 1 } }),
    ],
    [0x13, 'Rack supply 3', 'supply', createPowerSupply({ address: 3, state: { 'V-SET': 500 } }), { deviceAddress: 3 }],
    [0x14, '电镀电源', 'classicSupply', createClassicSupply({ state: { PROTECT: 1, output: 0 } })],
    [0x15, 'Battery charger', 'classicSupply', createClassicSupply({ wrongBusSettings: { BaudRate: 19200 } })],
    [0x0251, 'Lab supply', 'supply', createPowerSupply({ state: { probe: 264, 'V-SET': 1500 } }), { lan: '10:0:0:51' }],
    [0x0252, 'Test rig supply', 'classicSupply', createClassicSupply(), { lan: '10.0.0.52' }],
    [
      0x0253,
      '桌面时钟电源',
      'displaySupply',
      addClockDisplay(createPowerSupply({ state: { 'V-SET': 900 } })),
      { lan: '10:0:0:62' },
    ],
    [0x0254, 'Quiet supply', 'supply', createPowerSupply({ state: { 'V-SET': 330, BUZZER: 2 } })],
    [0x0255, '老款数控电源', 'supply', createPowerSupply({ statusLength: 36 })],
    [
      0x0256,
      'Anodising supply',
      'classicSupply',
      createClassicSupply({ city: false, state: { 'V-SET': 3600, model: 24578 } }),
    ],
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
      addClockDisplay(
        createMaster([1, 2, 3].map(address => ({ address, state: { 'V-SET': 420 }, ohms: 2 + address }))),
      ),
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
    [
      0x102,
      'Wax melter',
      'modeThermostat',
      createThermostat({
        state: { reading: 64.2, firstThreshold: 63, secondThreshold: 67, highAlarm: 80, model: 20481 },
      }),
    ],
    [
      0x103,
      'Powder coating oven',
      'busThermostat02',
      createThermostat({
        state: { reading: 217, firstThreshold: 220, secondThreshold: 5, highAlarm: 260, model: 21505 },
      }),
    ],
    [
      0x104,
      '清洗槽加热',
      'modeThermostat',
      createThermostat({
        state: { mode: 'M', reading: 48.5, firstThreshold: 55, highAlarm: 85, model: 0, firmware: 0 },
      }),
    ],
    [
      0x105,
      'Timber kiln',
      'heatCool',
      createHeatCoolThermostat({
        state: { reading: 126, firstThreshold: 125, secondThreshold: 3, highAlarm: 180, model: 21505 },
      }),
    ],
    [
      0x109,
      'Parts washer',
      'runLogThermostat',
      createRunLogThermostat({ state: { mode: 'M', reading: 38.5, firstThreshold: 45 } }),
    ],
    [0x10a, '恒温水浴', 'runLogThermostat', createPanelThermostat({ state: { reading: 36.4, firstThreshold: 37 } })],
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
        { reading: 23.4, firstThreshold: 22, secondThreshold: 25 },
        { output: 1, mode: 1, reading: 36, highAlarmEnabled: 1, highAlarm: 30 },
        { reading: 63.4, unit: '%', firstThreshold: 60, secondThreshold: 70 },
      ),
      { channels: ['Seed bed', '顶棚', 'Mist'], hygrostatChannels: ['Mist'] },
    ],
    [
      0x1b,
      'Orchid room',
      'heatCool',
      createHeatCoolThermostat({ state: { relay: 2, reading: 22.1, firstThreshold: 22 } }),
    ],
    [
      0x1c,
      '番茄棚',
      'thermostat',
      createThermostat({
        state: { relay: 1, mode: 'M', reading: 40, firstThreshold: 28, highAlarmEnabled: 1, highAlarm: 35 },
      }),
    ],
    [0x1d, 'Propagator', 'controller', createRegulator({ mode: 1, reading: 14 })],
    [0x1e, '备用加热器', 'controller', createRegulator({ power: 0, reading: 14 })],
    [0x1f, 'Cactus house', 'controllerB', createRegulator({ reading: 20.2, firstThreshold: 18 })],
    [
      0x400,
      '菇房加湿',
      'hygrostat',
      createRegulator({
        reading: 82.5,
        unit: '%',
        firstThreshold: 80,
        secondThreshold: 90,
        highAlarm: 98,
        lowAlarm: 40,
        thresholdKind: 2,
      }),
    ],
    [
      0x401,
      'Seed fridge',
      'controller',
      createRegulator({
        reading: 6.4,
        direction: 1,
        firstThreshold: 5,
        secondThreshold: 2,
        highAlarm: 15,
        lowAlarm: -2,
        thresholdKind: 1,
      }),
    ],
    [
      0x402,
      'Growing racks',
      'multiChannel',
      createMultiChannelController(
        {},
        { reading: 24.6, firstThreshold: 25, secondThreshold: 1.5, thresholdKind: 1 },
        { mode: 1, reading: 14, inching: 1, holdTime: 15 },
        { reading: 71.2, unit: 'F', firstThreshold: 68, secondThreshold: 75, highAlarm: 140, lowAlarm: 36 },
        { reading: -12.5, direction: 1, firstThreshold: -10, secondThreshold: -15, lowAlarm: -30 },
        { mode: 2, reading: 14 },
        { reading: 64, unit: '%', firstThreshold: 60, secondThreshold: 70, highAlarm: 95, thresholdKind: 2 },
        {
          reading: 47.5,
          unit: '%',
          direction: 1,
          firstThreshold: 45,
          secondThreshold: 5,
          highAlarm: 95,
          thresholdKind: 3,
        },
      ),
      {
        channels: ['Basil', 'Chillies', '生菜', 'Mint', '冻库', '草莓', 'Fog', 'Drying'],
        hygrostatChannels: ['Fog', 'Drying'],
      },
    ],
    [0x0505, 'Germinator', 'controller', createRegulator({ reading: 23.5, programs: runningSequence })],
    [0x0506, '换气扇', 'controller', createRegulator({ programs: runningLoop })],
    [
      0x0507,
      'Climate cabinets',
      'multiChannel',
      createMultiChannelController(
        { reading: 23.5, programs: runningSequence },
        { programs: runningLoop },
        {
          mode: 2,
          reading: 54,
          unit: '%',
          firstThreshold: 60,
          secondThreshold: 70,
          highAlarm: 95,
          thresholdKind: 2,
          programs: { records: createGrowingPrograms(65) },
        },
      ),
      { channels: ['Seedlings', '通风', 'Cuttings'], hygrostatChannels: ['Cuttings'] },
    ],
    [
      0x20,
      'Rain tank',
      'level',
      createBaseThermostat({
        state: { reading: 77, unit: '%', firstThreshold: 80, secondThreshold: 5, highAlarm: 95, lowAlarm: 10 },
      }),
    ],
    [0x21, '鲜切花冷库', 'coldStore', createColdStore()],
    [0x22, 'Roof vent', 'motor', createMotor(), { online: false }],
    [
      0x23,
      'Pump supply',
      'classicSupply',
      createClassicSupply({ wrongBusSettings: { SlaveAdd: 2 }, state: { 'V-SET': 2400 } }),
    ],
    [
      0x100,
      'Wine cellar',
      'busThermostat',
      createBaseThermostat({
        state: { reading: 13.6, direction: 'C', firstThreshold: 13, highAlarmEnabled: 1, highAlarm: 28 },
      }),
    ],
    [
      0x101,
      'Bulb store',
      'baseThermostat',
      createBaseThermostat({ state: { reading: 4.6, direction: 'C', firstThreshold: 4, highAlarm: 12, lowAlarm: 0 } }),
    ],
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
        state: { reading: 29, firstThreshold: 28, secondThreshold: 31, model: 20481 },
      }),
    ],
    [
      0x108,
      'Potting shed',
      'runLogThermostat',
      createRunLogThermostat({ state: { reading: 19.2, firstThreshold: 20 } }),
    ],
    [
      0x10b,
      'Irrigation tank',
      'busLevel',
      createBaseThermostat({
        state: { reading: 64, unit: '%', firstThreshold: 70, secondThreshold: 10, highAlarm: 95, lowAlarm: 15 },
      }),
    ],
  ],
  [RECEIVED_CATEGORY]: [
    [0x24, 'Summer house pump', 'relay', createRelay()],
    [0x25, '妈妈的电热毯', 'heatingPad', createHeatingPad()],
  ],
  [FRIEND_CATEGORY]: [[0x0601, '朋友的天气钟', 'weatherClock', createWeatherClock({ city: ['上海', 'Shanghai'] })]],
};

/**
 * Returns a function that creates random numbers. They are the same after every start of the sandbox, so that faults
 * can be reproduced.
 */
function createRandomGenerator(seed: number) {
  return () => {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed / 2_147_483_647;
  };
}

/** Converts a device's number to its MAC address: 0x0e becomes "A4:C1:38:00:00:0E". */
function toMacAddress(number: number) {
  const digits = number.toString(16).toUpperCase().padStart(6, '0');
  return `A4:C1:38:${digits.match(/../g)!.join(':')}`;
}

/** Returns a function that creates devices. All these devices share one generator of random numbers. */
function createDeviceFactory(environment: DeviceEnvironment) {
  const random = createRandomGenerator(1);

  return (category: string, [number, nickName, productName, createBehaviour, options = {}]: Seed) => {
    const [role, controllerURL, classSetting, productSetting]: Product = products[productName];
    const macAddress = toMacAddress(number);
    const classId = settings.products[classSetting];
    const defaultProductId = `9a0d0c70-0000-4000-9000-${classId.slice(-12)}`;
    const ids = {
      productClassifyBusinessId: classId,
      productBusinessId: productSetting ? settings.products[productSetting] : defaultProductId,
    };
    /**
     * The version and the URL of the Wi-Fi module's newest firmware. The records of the device and of its channels
     * contain both.
     */
    const moduleFirmware = {
      guJianBanBen: NEWEST_VERSION,
      guJianDownLoadUrl: `${settings.backEnd}/firmware/module-${NEWEST_VERSION}.bin`,
    };
    const channels = options.channels?.map((channel, i) => {
      const [, channelRoute] = options.hygrostatChannels?.includes(channel) ? products.hygrostat : products.controller;
      return {
        ...ids,
        ...moduleFirmware,
        businessId: '',
        macAddress: `${macAddress}_${i + 1}`,
        nickName: channel,
        controllerURL: channelRoute,
      };
    });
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
  const createLoadRelay = createLoadTestRelayFactory(loadRelayCount, environment);
  for (let i = 1; i <= loadRelayCount; i++)
    devices.push(createDevice('Load', [0x100000 + i, `Relay ${i}`, 'relay', createLoadRelay]));
  return devices;
};
