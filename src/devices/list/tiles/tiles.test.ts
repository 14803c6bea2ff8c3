import { beforeEach, expect, test, vi } from 'vitest';

import { setLanguage, t } from '../../../shell/i18n';
import { type ProductSetting, settings } from '../../../shell/settings';
import type { DeviceClass, DeviceRecord } from '../../record';
import { checkDeviceError } from '../checkDeviceError';
import type { DeviceState } from '../liveDevices';
import { type Control, type Tile, type TileActions, createTile } from './tiles';

const mac = 'A4:C1:38:00:00:3F';

function createDevice(
  kind: DeviceClass,
  product?: ProductSetting,
  overrides: Partial<DeviceRecord> = {},
): DeviceRecord {
  const productIds =
    kind === 'speaker'
      ? { productClassifyBusinessId: '', productBusinessId: 'blue-device-product' }
      : {
          productClassifyBusinessId: settings.products[kind],
          productBusinessId: product ? settings.products[product] : 'other',
        };
  return { businessId: 'b1', macAddress: mac, nickName: 'Lamp', controllerURL: '', ...productIds, ...overrides };
}
const createState = (status?: unknown, overrides: Partial<DeviceState> = {}): DeviceState => ({
  online: true,
  isOnlineUnknown: false,
  status,
  comError: false,
  inRange: false,
  ...overrides,
});
/** A status list with these values at these positions, and 0 elsewhere. */
const createStatus = (values: Record<number, unknown>) =>
  Object.assign(
    Array.from({ length: 35 }, () => 0 as unknown),
    values,
  );

function describeControl(control: Control): string {
  switch (control.kind) {
    case 'switch':
      return `<${control.currentState ? 'on' : 'off'}>`;
    case 'output':
      return `<${control.tone} ${control.lines.join(' ')}>`;
    case 'run':
      return `<run ${control.currentState}>`;
    case 'emergencyStop':
      return '<stopped>';
  }
}

/** Describes in one line what the user sees on a tile. */
function describeTile({ hasAlarm, background, chips, readings, lines, icon, state, channels, control }: Tile): string {
  const reading = ({ integer, fraction, symbol }: Tile['readings'][number]) =>
    `${integer}${fraction === undefined ? '' : `.${fraction}`}${symbol}`;
  return [
    hasAlarm && 'framed',
    background && `on ${background}`,
    ...chips.map(({ text, icon: mark }) => `(${text ?? mark})`),
    ...readings.map(reading),
    ...lines.map(({ text, endText }) => (endText === undefined ? text : `${text} ${endText}`)),
    icon,
    state && t(state.text),
    ...channels.map(
      ({ chip, isRelayOn, ...c }) =>
        `| (${chip?.text ?? chip?.icon}) ${reading(c.reading)} ${c.state ? t(c.state.text) : isRelayOn} ${c.name}`,
    ),
    control && describeControl(control),
  ]
    .filter(Boolean)
    .join(' ');
}

/** Taps the tile's control, confirms any question, and returns which actions of the device list the tile has called. */
function tapControl({ control }: Tile): string[] {
  const calls: string[] = [];
  const recordCall =
    (name: string) =>
    (...values: unknown[]) =>
      calls.push([name, ...values].join(' '));
  const actions = {
    sendCommand: (verb: string, _: string, formatText: () => string) => calls.push(`${verb} ${formatText()}`),
    ...Object.fromEntries(['kaiGuan', 'sheBeiSet', 'toast'].map(name => [name, recordCall(name)])),
    askToConfirm(question: string, onConfirm: () => void) {
      calls.push(question);
      onConfirm();
    },
  } as unknown as TileActions;
  control?.onTap(actions);
  return calls;
}

beforeEach(() => {
  vi.useFakeTimers({ now: 1_700_000_000_250 });
  setLanguage('en');
});

const endEmergencyStop = ['Start work?', 'APPWT {"method":"stop","param":0,"time":1700000000}'];
const relayMessage = (param: string | number) => `APPWT {"method":"relay","param":${param},"time":1700000000}`;
const powerOnMessage = 'APPWT {"method":"e_stop","param":1,"time":1700000000}';
const alarmRefusal = 'toast In alarm or emergency stop state, the relay cannot be operated 1500';
const supplyMessages = (method: string, param: number, add: number | null = null) => [
  `PowerWrite {method: "${method}", param: ${param}, "time":1700000000}`,
  `APPWT {"method":"${method}","param":${param},"add":${add},"time":1700000000}`,
];

test.each<[DeviceClass, ProductSetting | undefined, unknown, string, ...string[]]>([
  ['relaySwitchClassId', undefined, undefined, 'ON <on>', `kaiGuan ${mac} 1`],
  ['relaySwitchClassId', undefined, 'close', 'OFF <off>', `kaiGuan ${mac} 0`],
  ['relaySwitchClassId', undefined, [0, 2, 1], 'OFF <off>', `kaiGuan ${mac} 0`],
  ['relaySwitchClassId', undefined, [1, 2, 1], 'ON <on>', `kaiGuan ${mac} 1`],
  ['relaySwitchClassId', 'powerPictureProductId', undefined, 'computerOff'],
  ['relaySwitchClassId', 'powerPictureProductId', [1, 0], 'computer'],
  [
    'motorControllerClassId',
    undefined,
    undefined,
    'ON <on>',
    'APPWT {"method":"pwm_sw","param":close,"time":1700000000}',
  ],
  [
    'motorControllerClassId',
    undefined,
    createStatus({}),
    'OFF <off>',
    'APPWT {"method":"pwm_sw","param":open,"time":1700000000}',
  ],
  ['thSensorClassId', undefined, undefined, '.0 .0%'],
  ['thSensorClassId', undefined, { temp: 25, rh: '51.5', unit: 'C' }, '25.0℃ 51.5%'],
  ['thSensorClassId', 'sensorArrayProductId', createStatus({ 1: 'F', 3: 725, 9: 508 }), '72.5℉ 50.8%'],
  [
    'thSensorClassId',
    'sensorArrayProductId',
    createStatus({ 1: 'C', 3: 215, 9: 508, 13: 1 }),
    'framed (warning) 21.5℃ 50.8%',
  ],
  [
    'thSensorClassId',
    'sensorArrayProductId',
    createStatus({ 1: 'C', 3: 215, 9: 508, 16: 1 }),
    'framed (Sensor err) --℃ --%',
  ],

  ['thermostatClassId', undefined, undefined, '--.-°F'],
  ['thermostatClassId', undefined, createStatus({ 3: 37.9, 4: 'C', 15: 2 }), 'framed (High temp) 37.9℃'],
  ['thermostatClassId', undefined, createStatus({ 3: 37.9, 4: 'C', 15: 1 }), 'framed (Sensor err) --.-℃'],
  ['thermostatClassId', undefined, createStatus({ 3: 37.9, 4: 'C', 15: 9 }), 'framed (warning) 37.9℃'],
  ['thermostatClassId', undefined, createStatus({ 3: 5, 18: '1' }), '5.0°F <stopped>', ...endEmergencyStop],
  [
    'thermostatClassId',
    'thermostatModeProductId',
    createStatus({ 1: 'M', 3: 21, 4: 'C' }),
    '21.0℃ <off>',
    relayMessage('"open"'),
  ],
  // During a high alarm, the relay of a heater can only be switched off.
  [
    'thermostatClassId',
    'thermostatModeProductId',
    createStatus({ 1: 'M', 3: 40, 4: 'C', 5: 'H', 10: 1, 11: 35 }),
    '40.0℃ <off>',
    alarmRefusal,
  ],
  [
    'thermostatClassId',
    'thermostatModeProductId',
    createStatus({ 0: 1, 1: 'M', 3: 40, 4: 'C', 5: 'H', 10: 1, 11: 35 }),
    '40.0℃ <on>',
    relayMessage('"close"'),
  ],
  [
    'thermostatV2ClassId',
    undefined,
    createStatus({ 1: 'M', 3: 40, 4: 'C', 5: 'C', 10: 1, 11: 35 }),
    '40.0℃ <off>',
    relayMessage('"open"'),
  ],
  [
    'thermostatClassId',
    'thermostatModeProductId',
    createStatus({ 0: 1, 1: 'A', 3: 21, 4: 'C', 5: 'C' }),
    '21.0℃ Cooling',
  ],
  ['thermostatClassId', 'thermostatAutoProductId', createStatus({ 1: 'A', 3: 21, 4: 'C' }), '21.0℃ Standby'],
  ['thermostatClassId', 'thermostatAutoProductId', createStatus({ 0: 2, 1: 'A', 3: 21, 4: 'C' }), '21.0℃ Cooling'],
  ['thermostatClassId', 'humidityProductId', undefined, '--% <on>', relayMessage('"close"')],
  [
    'thermostatClassId',
    'humidityProductId',
    createStatus({ 0: 1, 1: 'A', 3: 55.5 }),
    '55% <on>',
    relayMessage('"close"'),
  ],

  ['thermostatV2ClassId', 'thermostatPlainProductId', createStatus({ 15: 2 }), 'chip'],
  [
    'thermostatV2ClassId',
    'thermostatPoffProductId',
    createStatus({ 1: 'M', 3: 20, 4: 'C', 18: 1 }),
    '20.0℃ <violet POFF>',
    powerOnMessage,
  ],
  [
    'thermostatV2ClassId',
    undefined,
    createStatus({ 0: 1, 1: 'M', 2: 1, 3: 20, 4: 'C' }),
    '20.0℃ <on>',
    relayMessage('"close"'),
  ],
  ['thermostatV2bClassId', undefined, createStatus({ 1: '1', 2: 1, 3: 20, 4: 'C' }), '20.0℃ <off>', relayMessage(1)],
  ['thermostatV2bClassId', undefined, createStatus({ 0: 1, 1: 1, 2: 1, 3: 20, 4: 'C' }), '20.0℃ <on>', relayMessage(0)],
  [
    'thermostatV2ClassId',
    undefined,
    createStatus({ 1: '1', 2: 1, 15: 2, 18: 2 }),
    'framed (High temp) 0.0°F <off>',
    alarmRefusal,
  ],
  [
    'thermostatV2ClassId',
    undefined,
    createStatus({ 0: 1, 1: '1', 2: 1, 15: 2, 18: 2 }),
    'framed (High temp) 0.0°F <on>',
    relayMessage(0),
  ],
  ['thermostatV2bClassId', undefined, createStatus({ 1: 0, 3: 20, 20: 1 }), '20.0°F <violet POFF>', powerOnMessage],
  [
    'thermostatV2bClassId',
    undefined,
    createStatus({ 1: '1', 15: 2 }),
    'framed (High temp) 0.0°F <violet POFF>',
    powerOnMessage,
  ],
  ['thermostatV2ClassId', undefined, createStatus({ 1: 'M', 2: 1, 18: 1 }), '0.0°F <stopped>', ...endEmergencyStop],
  // At position 18, regulators report whether an alarm switches off the output. This isn't an emergency stop.
  ['thermostatV2ClassId', undefined, createStatus({ 1: 1, 2: 1, 3: 20, 18: 1 }), '20.0°F <off>', relayMessage(1)],
  ['thermostatV2ClassId', undefined, createStatus({ 1: 0, 2: 1, 3: 20, 18: 1, 20: 1 }), '20.0°F Heating'],
  ['thermostatV2ClassId', undefined, createStatus({ 1: '2', 2: 1, 3: 20, 4: 'C', 20: 5 }), '20.0℃ Humidifying'],
  ['thermostatV2bClassId', undefined, createStatus({ 1: 0, 2: 1, 3: 82.5, 4: '%', 20: 5 }), '82.5% Humidifying'],
  ['thermostatV2ClassId', undefined, createStatus({ 0: 1, 1: 'A', 3: 20, 4: 'C', 5: 'H' }), '20.0℃ Heating'],

  ['powerSupplyClassId', undefined, undefined, '--.--V --.--A'],
  [
    'powerSupplyClassId',
    undefined,
    createStatus({ 0: 500, 1: 1234, 11: 1, 16: 1, 32: 24576 }),
    '05.00V 1.234A <good CC ON>',
    ...supplyMessages('ONOFF', 0),
  ],
  [
    'powerSupplyClassId',
    undefined,
    createStatus({ 0: 1200, 1: 123, 11: 9, 15: 3, 32: 24577 }),
    '(OPP) 12.00V 01.23A <bad OFF>',
    ...supplyMessages('ONOFF', 1),
  ],
  [
    'powerSupplyClassId',
    undefined,
    createStatus({ 0: 'x', 15: 16, 16: 2 }),
    '(warning) --.--V 0.000A <violet CV>',
    ...supplyMessages('ONOFF', 2),
  ],
  [
    'powerSupplyClassId',
    undefined,
    createStatus({ 34: 1 }),
    '00.00V 0.000A <violet POFF>',
    ...supplyMessages('DEVICE', 1),
  ],
  ['acPowerMeterClassId', undefined, createStatus({ 0: 23061, 1: 4452, 9: 1 }), 'on bad 230.61V 4.452A'],
  ['acPowerMeterClassId', undefined, undefined, '-- --'],
  ['heatingPadClassId', undefined, createStatus({ 0: 37, 1: 1, 2: 42 }), '(Heating) Cur: 37℃ Set: 42℃'],
  [
    'heatingPadClassId',
    undefined,
    createStatus({ 0: 37, 1: '1', 2: 42, 20: 11 }),
    'on bad (Unheated) Cur: 37℃ Set: 42℃',
  ],

  ['pwmGeneratorClassId', undefined, undefined, '0 0% 0 0% <run 0>', `sheBeiSet ${mac} DEVICE 1`],
  [
    'pwmGeneratorBClassId',
    undefined,
    createStatus({ 0: 1, 1: 1, 4: 1, 5: 2000, 6: 805, 13: 2, 14: 125, 15: 5 }),
    '20.00KHz 80.5% 12.5KHz 0.5% <run 2>',
    `sheBeiSet ${mac} ONOFF 0`,
  ],
  [
    'pwmGeneratorClassId',
    undefined,
    createStatus({ 0: 1, 5: 50, 13: 7, 14: 77 }),
    '50Hz 0.0% 77 0.0% <run 1>',
    `sheBeiSet ${mac} ONOFF 1`,
  ],
  ['timeClockClassId', undefined, 'open', 'chip'],
  ['weatherClockClassId', undefined, undefined, 'weather'],
  ['speaker', undefined, undefined, 'speaker'],
])(
  'the tile of a %s (product: %s) shows the status %j as "%s"',
  (kind, product, status, expectedText, ...expectedCalls) => {
    const tile = createTile(createDevice(kind, product), createState(status))!;
    expect(describeTile(tile)).toBe(expectedText);
    expect(tapControl(tile)).toEqual(expectedCalls);
  },
);

test('the tile of a generator with one channel has one line', () => {
  const single = createDevice('pwmGeneratorClassId', undefined, {
    controllerURL: 'SheBeiCaoZuoIndexIndexDanLuPWMDScreen',
  });
  const tiles = [undefined, createStatus({ 5: 500, 6: 250, 13: 1, 15: 1 })].map(status =>
    describeTile(createTile(single, createState(status))!),
  );
  expect(tiles).toEqual(['0 0% <run 0>', '500Hz 25.0% <run 0>']);
});

test('a cold store reports its alarm at a position of its own, which the tile and the filter use', () => {
  const coldStore = createDevice('thermostatV2ClassId', 'thermostatPlainProductId', {
    controllerURL: 'SheBeiCaoZuoIndexLengKuScreen',
  });
  const states = [createStatus({ 1: 2, 15: 1 }), createStatus({ 1: 2, 14: 1 }), createStatus({ 14: '2' })].map(status =>
    createState(status),
  );
  expect(
    states.map(state => [describeTile(createTile(coldStore, state)!), checkDeviceError(coldStore, state)]),
  ).toEqual([
    ['chip', false],
    ['framed (Sensor err) chip', true],
    ['framed (High temp) chip', true],
  ]);
});

test('the tile of a level controller shows whether the controller works, not whether it heats or cools', () => {
  const levelController = createDevice('thermostatV2ClassId', undefined, {
    controllerURL: 'SheBeiCaoZuoYeWeiDingZhiScreen',
  });
  const tiles = [0, 1].map(on =>
    describeTile(createTile(levelController, createState(createStatus({ 0: on, 1: 'A', 3: 40, 4: '%', 5: 'H' })))!),
  );
  expect(tiles).toEqual(['40.0% Stopped', '40.0% Working']);
});

test('tiles show channels, communication errors, devices in Bluetooth range, and offline devices', () => {
  const channel = (nickName: string) => createDevice('relaySwitchClassId', undefined, { nickName });
  const many = createDevice('multiChannelClassId', undefined, { childDevices: ['Bed', 'Roof', 'Mist'].map(channel) });
  const status = [
    [22.5, 'C', 0, 0, 0, 0, 0, 1, 0, 0, 0, 1],
    [60, 'F', 1, 1, 0, 0, 0, 0, 0],
  ];
  const channels = '| (Normal) 22.5℃ Heating Bed | (POFF) 60.0°F true Roof';
  expect(describeTile(createTile(many, createState(status))!)).toBe(`${channels} | (undefined) --.- undefined Mist`);
  const third = [59.5, '%', 0, 2, 0, 0, 0, 0, 1, 0, 0, 8];
  expect(describeTile(createTile(many, createState([...status, third]))!)).toBe(
    `framed ${channels} | (Sensor err) 59.5% undefined Mist`,
  );
  expect(createTile(many, createState(status, { online: false }))).toMatchObject({ isWide: true, channels: [] });

  const slave = createDevice('powerSupplyClassId', undefined, { deviceAddress: 3 });
  expect(tapControl(createTile(slave, createState(createStatus({ 16: 1 })))!)).toEqual(supplyMessages('ONOFF', 0, 3));
  const inRangeState = createState(createStatus({ 0: 500, 15: 1 }), { inRange: true, comError: true });
  expect(describeTile(createTile(slave, inRangeState)!)).toBe('(bluetooth) (COMERR) 05.00V 0.000A <bad CV OFF>');
  // After a tap on the button, the supply goes offline.
  const unpluggedState = { ...inRangeState, online: false, comError: false, chosenState: 1 };
  expect(describeTile(createTile(slave, unpluggedState)!)).toBe('(bluetooth) --.--V --.--A');

  const [meter, pad] = [
    createDevice('acPowerMeterClassId'),
    createDevice('heatingPadClassId', undefined, { share: true }),
  ];
  expect(describeTile(createTile(meter, createState(createStatus({ 0: 500 }), { comError: true }))!)).toBe(
    '---- ---- ',
  );
  expect(describeTile(createTile(pad, createState(createStatus({}), { comError: true }))!)).toBe(
    'on accent (Unheated) Cur: 0℃ Set: 0℃',
  );
  const offlineState = { online: false };
  expect(describeTile(createTile(meter, createState(createStatus({ 9: 1 }), offlineState))!)).toBe('(Offline)');
  expect(describeTile(createTile(pad, createState(createStatus({ 0: 30, 20: 1 }), offlineState))!)).toBe(
    '(Offline) Cur: 30℃ Set: 0℃',
  );
  expect(createTile(pad, createState(undefined, offlineState))!.tools.map(({ icon }) => icon)).toEqual([
    'move',
    'share',
  ]);
  expect(createTile(createDevice('speaker'), createState(undefined, offlineState))).toMatchObject({
    online: true,
    name: 'Lamp',
  });
  expect(createTile({ ...createDevice('speaker'), productBusinessId: 'x' }, createState())).toBeUndefined();
});

test.each<[DeviceClass, unknown, boolean, Partial<DeviceState>?]>([
  ['relaySwitchClassId', createStatus({ 15: 1 }), false],
  ['thSensorClassId', undefined, false],
  ['thSensorClassId', createStatus({}), false],
  ['thSensorClassId', createStatus({ 13: 1 }), true],
  ['thSensorClassId', [0, 'C', 0, 230], true],
  ['thSensorClassId', { temp: 20, ERR: 1 }, true],
  ['thermostatClassId', createStatus({ 3: 5, 12: 1, 13: 5 }), true],
  ['thermostatClassId', createStatus({ 3: 5, 13: 5 }), false],
  ['thermostatV2ClassId', createStatus({ 1: 'A', 3: '30', 10: 1, 11: 30 }), true],
  // For a regulator, these values are a delay of one second and the switch of the high alarm.
  ['thermostatV2ClassId', createStatus({ 1: 0, 3: 30, 10: 1, 11: 1, 12: 40 }), false],
  ['thermostatV2bClassId', createStatus({ 15: 2 }), true],
  ['multiChannelClassId', undefined, false],
  ['multiChannelClassId', [[0, 0, 0, 0, 0, 0, 0, 0, 0]], false],
  ['multiChannelClassId', [createStatus({}), createStatus({ 8: 2 })], true],
  ['powerSupplyClassId', createStatus({}), false],
  ['powerSupplyClassId', undefined, true, { comError: true }],
  ['acPowerMeterClassId', createStatus({ 9: 3 }), true],
  ['acPowerMeterClassId', createStatus({}), false, { comError: true }],
  ['heatingPadClassId', createStatus({ 20: 1 }), true],
])('whether a %s with the status %j counts as abnormal: %s', (kind, status, isAbnormal, overrides) => {
  const childDevices = [createDevice('relaySwitchClassId'), createDevice('relaySwitchClassId')];
  expect(checkDeviceError(createDevice(kind, undefined, { childDevices }), createState(status, overrides))).toBe(
    isAbnormal,
  );
});

// The browser test with broken reports doesn't cover this reliably, because tiles only show the last report before each
// redraw.
test('wrong values in a status never break a tile or the filter, and are never displayed as nonsense', () => {
  const settingNames = Object.keys(settings.products);
  const kinds = settingNames.filter(name => name.endsWith('ClassId')) as DeviceClass[];
  const products = [undefined, ...(settingNames.filter(name => name.endsWith('ProductId')) as ProductSetting[])];
  const wrongValues: unknown[] = [null, true, '', 'constructor', 1e308, [], { a: 1 }, { toString: 1, valueOf: 1 }];
  const statuses = wrongValues.flatMap(wrong => [
    wrong,
    { temp: wrong, rh: wrong, unit: wrong, ERR: wrong },
    ...createStatus({}).flatMap((_, position) => [
      createStatus({ [position]: wrong }),
      createStatus({})
        .fill(1)
        .fill(wrong, position, position + 1),
      [createStatus({ [position]: wrong })],
    ]),
  ]);
  const childDevices = [createDevice('relaySwitchClassId')];
  const shown = new Set<string>();
  for (const record of kinds.flatMap(kind => products.map(product => createDevice(kind, product, { childDevices }))))
    for (const status of statuses) {
      checkDeviceError(record, createState(status));
      shown.add(describeTile(createTile(record, createState(status))!));
    }
  expect([...shown].filter(text => /NaN|Infinity|\[object |function|null/.test(text))).toEqual([]);
}, 30_000);
