/**
 * The contents of the tiles in the device list. Each device class has a function that creates them from the device's
 * state.
 */
import { DateUtils } from '../../../shell/dates';
import { joinTexts, t, type TextKey } from '../../../shell/i18n';
import { settings } from '../../../shell/settings';
import type { IconName } from '../../../widgets/Icon';
import type { Tone } from '../../../widgets/theme';
import {
  itemAt,
  getYiChangZhuangTai,
  equalsCode,
  isNonZero,
  prependZeroIfTotalLengthIsThree,
  type SplitNumber,
  splitNumber,
  parseShortText,
  xianShiZhi,
} from '../../kit/readings/readings';
import { formatCommand } from '../../kit/link/commandTexts';
import { formatRawNumber } from '../../kit/readings/decimals';
import { unitSymbol } from '../../kit/readings/temperatureUnits';
import { statusPositions } from '../../kit/readings/statusPositions';
import {
  getDianYuanGongZuoMoShi,
  getDianYuanYiChang,
  getScaledValue,
  parseSupplyStatus,
  registers,
} from '../../kit/readings/registers';
import { parseNumber } from '../../kit/readings/parseNumber';
import {
  huoQuGongZuoZhuangTaiImg,
  huoQuGongZuoZhuangTaiTuBiao,
  huoQuGongZuoZhuangTaiTuBiaoLaoSheBei,
  levelControllerWorkState,
  twoRelayWorkState,
  type WorkState,
} from '../../kit/readings/workStates';
import { findDeviceClass, type DeviceClass, type DeviceRecord } from '../../record';
import { isHighAlarmReached } from '../checkDeviceError';
import { isColdStore } from '../findFaultPosition';
import type { DeviceState } from '../liveDevices';

/**
 * `chosenState` is set after a tap on the tile's control. The tile then shows this state until the device confirms it.
 */
type TileState = DeviceState & { chosenState?: number };

/** The actions of the device list that tiles can call. */
export interface TileActions {
  /**
   * Publishes a command on the topic `topicPrefix` + `mac`. If necessary, the command waits up to five seconds for the
   * connection to the broker. `formatText` runs when the command is sent, because many texts contain the time of
   * sending.
   */
  sendCommand(topicPrefix: string, mac: string, formatText: () => string): void;
  /** Switches a relay. `currentState` is its present state: 1 switches it off, 0 switches it on. */
  kaiGuan(mac: string, currentState: 0 | 1): void;
  /** Changes a setting of a PWM generator. */
  sheBeiSet(mac: string, method: string, value: number): void;
  toast(text: string, ms?: number): void;
  /** Runs `onConfirm` if the user confirms the question. */
  askToConfirm(question: string, onConfirm: () => void): void;
  /** Asks for another category, and moves the device there. */
  yiDongSheBei(record: DeviceRecord): void;
  /** Shows which account shares the device. */
  fenXiangRen(record: DeviceRecord): void;
  /** Makes a power meter report its voltage and current. */
  chaXunDianLiuDianYa(mac: string): void;
  /** Removes a Bluetooth speaker from this phone. */
  removeBlueDeviceLocalStorage(businessId: string): void;
}
type TapAction = (list: TileActions) => void;

export interface Chip {
  text?: string;
  icon?: IconName;
  tone: Tone;
}
/** A number with its unit, `symbol`. The unit is shown above the fraction. */
export interface Reading {
  integer: string;
  fraction?: string;
  symbol: string;
}
export interface Channel {
  name: string;
  chip?: Chip;
  reading: Reading;
  state?: WorkState;
  /** Only set for channels that the user switches manually. */
  isRelayOn?: boolean;
}
export interface TileLine {
  text: string;
  /** Shown at the right end of the line. */
  endText?: string;
  tone?: Tone;
}
/** The button at the right end of a tile. */
export type Control = (
  | { kind: 'switch' }
  | { kind: 'emergencyStop' }
  | { kind: 'output'; lines: string[]; tone: Tone }
  /** Starts and stops a PWM generator. */
  | { kind: 'run' }
) & {
  onTap: TapAction;
  /** The state that the button shows. For a PWM generator, 0 is off, 1 is ready and 2 is running. */
  currentState?: number;
  /** The state after a tap. Without it, the button doesn't change until the device reports. */
  nextState?: number;
};
interface ToolButton {
  icon: IconName;
  label: TextKey;
  tone?: Tone;
  onTap: TapAction;
}

export interface Tile {
  online: boolean;
  /** True until the device has reported whether it is online. */
  isOnlineUnknown?: boolean;
  name: string;
  /** Whether the tile fills a whole row. */
  isWide?: boolean;
  /** Gives the tile a red border. */
  hasAlarm?: boolean;
  /** Colors the whole tile. */
  background?: Tone;
  chips: Chip[];
  readings: Reading[];
  /** Values in small text, one per line. */
  lines: TileLine[];
  icon?: IconName;
  state?: WorkState;
  channels: Channel[];
  control?: Control;
  /** Small buttons at the lower edge. */
  tools: ToolButton[];
  /** Adds a button that opens the device, next to `tools`. A tap anywhere else on the tile does that too. */
  hasOpenButton?: boolean;
}
type PartialTile = Partial<Omit<Tile, 'name'>>;
/** The part of a tile that depends on the device class. */
interface ClassTile extends PartialTile {
  /** Shown instead of everything else while the device is offline. Most classes show nothing then. */
  offline?: PartialTile;
}

const { products } = settings;
const timestamp = () => DateUtils.getTimeStamp();
const createCommandAction = (mac: string, method: string, param: string | number): TapAction => {
  return list => list.sendCommand('APPWT', mac, () => formatCommand(method, param));
};

// Shared by several classes

/**
 * For devices without a value to show: time clocks, and the remote receivers and fans that share their device class.
 */
const iconOnlyTile: ClassTile = { icon: 'chip' };

const createReading = ({ integer, fraction }: SplitNumber, symbol: string): Reading => ({ integer, fraction, symbol });
/** For unknown fault codes, which have no text, the chip contains a warning icon. */
const createFaultChip = (text?: string): Chip => (text ? { text, tone: 'bad' } : { icon: 'warning', tone: 'bad' });

const sensorFaultCode = 1;
/** The red border and the chip for the fault code of a thermostat. */
const createFault = (code: unknown): ClassTile =>
  isNonZero(code) ? { hasAlarm: true, chips: [createFaultChip(getYiChangZhuangTai(code))] } : {};

/** Only the value 0 means off. Without a status, the device counts as on. */
const isSwitchedOn = (status: unknown, position: number): boolean => !equalsCode(itemAt(status, position), 0);

const createSwitchControl = (state: number, onTap: TapAction): Control => ({
  kind: 'switch',
  currentState: state,
  nextState: state ? 0 : 1,
  onTap,
});

interface RelayCommands {
  onParam: string | number;
  offParam: string | number;
  /**
   * Whether an alarm keeps the relay off. A tap then only says that there is an alarm. Switching off is always
   * possible.
   */
  isBlockedByAlarm: boolean;
}
function createRelayControl(
  mac: string,
  { status, chosenState }: TileState,
  { onParam, offParam, isBlockedByAlarm }: RelayCommands,
): Control {
  const shownState = chosenState ?? Number(isSwitchedOn(status, statusPositions.thermostat.relay));
  if (isBlockedByAlarm && !shownState)
    return {
      kind: 'switch',
      currentState: shownState,
      onTap: list => list.toast(t('INDEXWENDU01处于报警状态'), 1500),
    };
  return createSwitchControl(shownState, createCommandAction(mac, 'relay', shownState ? offParam : onParam));
}
/** For thermostats. During a high alarm, the relay can only be switched on if it cools. */
function createThermostatRelayControl(mac: string, state: TileState): Control {
  const { status } = state;
  const isCooling = itemAt(status, statusPositions.thermostat.direction) === 'C';
  const isBlockedByAlarm = isHighAlarmReached(status) && !isCooling;
  return createRelayControl(mac, state, { onParam: '"open"', offParam: '"close"', isBlockedByAlarm });
}

// Relays, motors, sensors, clocks

const createOnOffContent = (on: number): ClassTile => ({
  lines: [on ? { text: t('SC1000193') } : { text: t('SC1000194'), tone: 'quiet' }],
});

function relayTile(
  { macAddress: mac, productBusinessId }: DeviceRecord,
  { status, chosenState }: TileState,
): ClassTile {
  if (productBusinessId === products.powerPictureProductId)
    return { icon: equalsCode(itemAt(status, statusPositions.relay.on), 1) ? 'computer' : 'computerOff' };
  // Some relays report an array instead of "open" or "close".
  const isReportedOn = Array.isArray(status)
    ? equalsCode(itemAt(status, statusPositions.relay.on), 1)
    : status !== 'close';
  const shownState = chosenState ?? Number(isReportedOn);
  return {
    ...createOnOffContent(shownState),
    control: createSwitchControl(shownState, list => list.kaiGuan(mac, shownState ? 1 : 0)),
  };
}

function motorTile({ macAddress: mac }: DeviceRecord, { status, chosenState }: TileState): ClassTile {
  const shownState = chosenState ?? Number(isSwitchedOn(status, statusPositions.motor.on));
  return {
    ...createOnOffContent(shownState),
    control: createSwitchControl(shownState, createCommandAction(mac, 'pwm_sw', shownState ? 'close' : 'open')),
  };
}

function createSensorReadings(temperature: unknown, humidity: unknown, unit: unknown): Reading[] {
  const hasReading = temperature !== undefined || humidity !== undefined;
  return [
    createReading(splitNumber(temperature ?? ''), hasReading ? unitSymbol(unit) : ''),
    createReading(splitNumber(humidity ?? ''), '%'),
  ];
}

/** The climate controller for pianos reports an array. The other climate controllers report an object. */
function pianoTile(status: unknown): ClassTile {
  const positions = statusPositions.piano;
  const { heater, dehumidifier } = positions;
  const unit = itemAt(status, positions.unit);
  if (equalsCode(itemAt(status, positions.sensorMissing), 1))
    return {
      ...createFault(sensorFaultCode),
      readings: [unitSymbol(unit), '%'].map(symbol => ({ integer: '--', symbol })),
    };
  const readTenths = (position: number) => formatRawNumber(itemAt(status, position), 1);
  const hasAlarm = [heater, dehumidifier].some(({ alarm }) => equalsCode(itemAt(status, alarm), 1));
  return {
    hasAlarm,
    chips: hasAlarm ? [createFaultChip()] : [],
    readings: createSensorReadings(readTenths(heater.reading), readTenths(dehumidifier.reading), unit),
  };
}

function sensorTile({ productBusinessId }: DeviceRecord, { status }: DeviceState): ClassTile {
  if (productBusinessId === products.sensorArrayProductId) return pianoTile(status);
  const { temp, rh, unit } = (typeof status === 'object' && status ? status : {}) as Record<string, unknown>;
  return { readings: createSensorReadings(temp, rh, unit) };
}

// Thermostats

/** Only the route of its screen distinguishes a level controller from a thermostat. */
const isLevelController = ({ controllerURL }: DeviceRecord) => controllerURL === 'SheBeiCaoZuoYeWeiDingZhiScreen';

function createThermostatReading({ productBusinessId }: DeviceRecord, { status }: DeviceState): ClassTile {
  const positions = statusPositions.thermostat;
  const fault = itemAt(status, positions.fault);
  const reading = splitNumber(equalsCode(fault, sensorFaultCode) ? undefined : itemAt(status, positions.reading));
  const isHumidity = productBusinessId === products.humidityProductId;
  return {
    ...createFault(fault),
    readings: [
      isHumidity
        ? { integer: reading.integer, symbol: '%' }
        : createReading(reading, unitSymbol(itemAt(status, positions.unit), { fahrenheit: '°F' })),
    ],
  };
}

/** Ends the emergency stop, but asks first, because a heater may start then. */
const createEmergencyStopControl = (mac: string): Control => ({
  kind: 'emergencyStop',
  onTap: list => list.askToConfirm(t('INDEXWENDU01关闭急停后'), () => createCommandAction(mac, 'stop', 0)(list)),
});
const isEmergencyStopped = (status: unknown) => equalsCode(itemAt(status, statusPositions.thermostat.emergencyStop), 1);
function workStateFromRelay(status: unknown, record: DeviceRecord): WorkState | undefined {
  const positions = statusPositions.thermostat;
  const relayState = itemAt(status, positions.relay);
  return isLevelController(record)
    ? levelControllerWorkState(relayState)
    : huoQuGongZuoZhuangTaiTuBiaoLaoSheBei(relayState, itemAt(status, positions.direction));
}

function thermostatTile(record: DeviceRecord, state: TileState): ClassTile {
  const { macAddress: mac, productBusinessId: product } = record;
  const { status } = state;
  const mode = itemAt(status, statusPositions.thermostat.mode);
  const hasMode = product === products.thermostatModeProductId || product === products.thermostatAutoProductId;
  const isManual = product === products.humidityProductId || (hasMode && mode === 'M');
  const isAutomatic = hasMode && mode === 'A';
  const createControlOrState = (): ClassTile => {
    if (isEmergencyStopped(status)) return { control: createEmergencyStopControl(mac) };
    if (isManual) return { control: createThermostatRelayControl(mac, state) };
    if (!isAutomatic) return {};
    if (product === products.thermostatModeProductId) return { state: workStateFromRelay(status, record) };
    return { state: twoRelayWorkState(parseNumber(itemAt(status, statusPositions.thermostat.relay))) };
  };
  return { ...createThermostatReading(record, state), ...createControlOrState() };
}

function thermostatV2Tile(record: DeviceRecord, state: TileState): ClassTile {
  const { macAddress: mac, productBusinessId: product } = record;
  const { status } = state;
  if (isColdStore(record)) return { ...iconOnlyTile, ...createFault(itemAt(status, statusPositions.coldStore.alarm)) };
  if (product === products.thermostatPlainProductId) return iconOnlyTile;
  const positions = statusPositions.regulator;
  const mode = parseShortText(itemAt(status, positions.mode));
  // The modes 0 to 2 are those of regulators. Thermostats report the power-on state at the position of `power`.
  const isRegulator = product === products.thermostatPoffProductId || ['0', '1', '2'].includes(mode ?? '');
  const createControlOrState = (): ClassTile => {
    if (isRegulator && equalsCode(itemAt(status, positions.power), 0))
      return {
        control: { kind: 'output', lines: [t('关机K8')], tone: 'violet', onTap: createCommandAction(mac, 'e_stop', 1) },
      };
    // `isEmergencyStopped` doesn't work for regulators: at that position, they report whether an alarm switches off the
    // output.
    if (mode === '0' || mode === '2')
      return { state: huoQuGongZuoZhuangTaiTuBiao(itemAt(status, positions.workState)) };
    if (mode === '1') {
      const isBlockedByAlarm =
        isNonZero(itemAt(status, positions.shutdown)) && isNonZero(itemAt(status, positions.fault));
      return { control: createRelayControl(mac, state, { onParam: 1, offParam: 0, isBlockedByAlarm }) };
    }
    if (isEmergencyStopped(status)) return { control: createEmergencyStopControl(mac) };
    if (mode === 'M') return { control: createThermostatRelayControl(mac, state) };
    return mode === 'A' ? { state: workStateFromRelay(status, record) } : {};
  };
  return { ...createThermostatReading(record, state), ...createControlOrState() };
}

function createChannelChip(fault: unknown, power: unknown): Chip | undefined {
  if (isNonZero(fault)) return createFaultChip(getYiChangZhuangTai(fault));
  if (equalsCode(power, 0)) return { text: t('关机K8'), tone: 'violet' };
  return equalsCode(fault, 0) ? { text: t('正常'), tone: 'good' } : undefined;
}

function multiChannelTile({ childDevices = [] }: DeviceRecord, { status }: DeviceState): ClassTile {
  const offline = { isWide: true };
  if (!status) return { isWide: true, offline };
  const positions = statusPositions.channel;
  const createChannel = ({ nickName }: DeviceRecord, n: number): Channel => {
    const channelStatus = itemAt(status, n);
    const reading = splitNumber(itemAt(channelStatus, positions.reading));
    const unit = itemAt(channelStatus, positions.unit);
    const mode = itemAt(channelStatus, positions.mode);
    const worksAutomatically = equalsCode(mode, 0) || equalsCode(mode, 2);
    const isManual = equalsCode(mode, 1);
    return {
      name: nickName,
      chip: createChannelChip(itemAt(channelStatus, positions.fault), itemAt(channelStatus, positions.power)),
      reading: createReading(reading, unitSymbol(unit, { fahrenheit: '°F', fallback: '' })),
      state: worksAutomatically ? huoQuGongZuoZhuangTaiImg(itemAt(channelStatus, positions.workState)) : undefined,
      isRelayOn: isManual ? equalsCode(itemAt(channelStatus, positions.output), 1) : undefined,
    };
  };
  return {
    isWide: true,
    offline,
    hasAlarm: childDevices.some((_, n) => isNonZero(itemAt(itemAt(status, n), positions.fault))),
    channels: childDevices.map(createChannel),
  };
}

// Power supplies and meters

/** The output button of a power supply, by the reported code: 0 is off, 1 is on. */
const outputStyles: Partial<Record<number, { text: string; tone: Tone }>> = {
  0: { text: 'OFF', tone: 'bad' },
  1: { text: 'ON', tone: 'good' },
};

/** The code that switches the output on or off. Returns unknown codes unchanged. */
function oppositeOutput(output: number): number {
  if (output === 0) return 1;
  return output === 1 ? 0 : output;
}

function powerSupplyTile({ macAddress: mac, deviceAddress }: DeviceRecord, state: TileState): ClassTile {
  const { online, isOnlineUnknown, inRange, comError } = state;
  // A supply in Bluetooth range has a normal tile even if it is offline, but its last report is outdated then.
  const status = online || isOnlineUnknown ? state.status : undefined;
  const formatValue = (text: string | undefined) => prependZeroIfTotalLengthIsThree(text ?? '--.--');
  const supply = parseSupplyStatus(status);
  const code = itemAt(status, registers.alarm.position);
  const alarm = getDianYuanYiChang(code);
  const chips: Chip[] = inRange ? [{ icon: 'bluetooth', tone: 'cool' }] : [];
  if (comError) chips.push({ text: t('通讯异常'), tone: 'bad' });
  else if (isNonZero(code) && alarm !== '') chips.push(createFaultChip(alarm));

  const createPowerAction = (method: string, param: number): TapAction => {
    return list => {
      // First-generation supplies read the first command, and all others the second.
      list.sendCommand('PowerWrite', mac, () => `{method: "${method}", param: ${param}, "time":${timestamp()}}`);
      const add = deviceAddress ?? null;
      list.sendCommand(
        'APPWT',
        mac,
        () => `{"method":"${method}","param":${param},"add":${add},"time":${timestamp()}}`,
      );
    };
  };
  const createControl = (): Control | undefined => {
    const isPoweredOff = supply.standby === 1;
    if (isPoweredOff) return { kind: 'output', lines: ['POFF'], tone: 'violet', onTap: createPowerAction('DEVICE', 1) };
    if (supply.ONOFF === undefined) return undefined;
    const output = state.chosenState ?? supply.ONOFF;
    const { text, tone } = outputStyles[output] ?? { text: '', tone: 'violet' };
    return {
      kind: 'output',
      lines: [getDianYuanGongZuoMoShi(supply.mode), text].filter(Boolean),
      tone,
      currentState: output,
      nextState: oppositeOutput(output),
      onTap: createPowerAction('ONOFF', oppositeOutput(output)),
    };
  };
  return {
    online: online || inRange,
    chips,
    lines: [
      { text: `${formatValue(getScaledValue(supply, 'voltage'))}V` },
      { text: `${formatValue(getScaledValue(supply, 'current'))}A` },
    ],
    control: createControl(),
  };
}

const createMoveButton = (record: DeviceRecord): ToolButton => ({
  icon: 'move',
  label: 'SC1000145',
  onTap: list => list.yiDongSheBei(record),
});
const createShareButtons = (record: DeviceRecord): ToolButton[] =>
  record.share ? [{ icon: 'share', label: 'SC1000142', onTap: list => list.fenXiangRen(record) }] : [];

function acPowerMeterTile(record: DeviceRecord, { comError, status }: DeviceState): ClassTile {
  const tools = [createMoveButton(record), ...createShareButtons(record)];
  const positions = statusPositions.acMeter;
  const formatValue = (position: number, decimals: number, unit: string) => {
    const text = formatRawNumber(itemAt(status, position), decimals);
    return { text: text === undefined ? '--' : text + unit };
  };
  const refreshButton: ToolButton = {
    icon: 'refresh',
    label: '刷新',
    onTap: list => list.chaXunDianLiuDianYa(record.macAddress),
  };
  return {
    background: isNonZero(itemAt(status, positions.alarm)) ? 'bad' : undefined,
    lines: comError
      ? [{ text: '----' }, { text: '---- ' }]
      : [formatValue(positions.voltage, 2, 'V'), formatValue(positions.current, 3, 'A')],
    tools: [...tools, refreshButton],
    hasOpenButton: true,
    offline: { tools, hasOpenButton: true },
  };
}

function heatingPadTile(record: DeviceRecord, { comError, status }: DeviceState): ClassTile {
  const positions = statusPositions.heatingPad;
  const isHeating = itemAt(status, positions.on) === 1;
  const hasFault = isNonZero(itemAt(status, positions.fault));
  const formatTemperature = (label: TextKey, position: number) => {
    const degrees = parseShortText(itemAt(status, position));
    return { text: joinTexts(t(label), ':', degrees === undefined ? '--' : `${degrees}℃`) };
  };
  const lines = [
    formatTemperature('INDEXWENDU01当前', positions.reading),
    formatTemperature('DIANRETAN设定', positions.setPoint),
  ];
  const tools = [createMoveButton(record), ...createShareButtons(record)];
  const warningColor = comError ? 'accent' : undefined;
  return {
    background: hasFault ? 'bad' : warningColor,
    chips: [isHeating ? { text: t('DIANRETAN加热中'), tone: 'accent' } : { text: t('DIANRETAN未加热'), tone: 'quiet' }],
    lines,
    tools,
    hasOpenButton: true,
    offline: { lines, tools, hasOpenButton: true },
  };
}

// Generators and speakers

/** Whether a PWM generator is off (0), ready (1) or running (2). */
function generatorState(status: unknown): 0 | 1 | 2 {
  const positions = statusPositions.generator;
  if (!equalsCode(itemAt(status, positions.powered), 1)) return 0;
  return equalsCode(itemAt(status, positions.running), 1) ? 2 : 1;
}

function pwmGeneratorTile(
  { macAddress: mac, controllerURL }: DeviceRecord,
  { status, chosenState }: TileState,
): ClassTile {
  const [firstPositions, secondPositions] = statusPositions.generator.channels;
  const currentState = chosenState ?? generatorState(status);
  const createLine = (positions: typeof firstPositions | typeof secondPositions, tone: Tone): TileLine => {
    if (!status) return { text: '0', endText: '0%', tone };
    return {
      text: xianShiZhi(itemAt(status, positions.range), itemAt(status, positions.frequency)),
      endText: `${formatRawNumber(itemAt(status, positions.duty), 1) ?? '--'}%`,
      tone,
    };
  };
  const firstLine = createLine(firstPositions, 'teal');
  // Generators with one or two channels have the same device class. Those with one channel report other values at the
  // positions of the second.
  const hasOneChannel = controllerURL === 'SheBeiCaoZuoIndexIndexDanLuPWMDScreen';
  return {
    lines: hasOneChannel ? [firstLine] : [firstLine, createLine(secondPositions, 'accent')],
    control: {
      kind: 'run',
      currentState,
      // The button can't switch the generator off (0).
      nextState: currentState === 1 ? 2 : 1,
      onTap: list => {
        if (currentState) list.sheBeiSet(mac, 'ONOFF', currentState === 1 ? 1 : 0);
        else list.sheBeiSet(mac, 'DEVICE', 1);
      },
    },
  };
}

const speakerTile = ({ businessId }: DeviceRecord): ClassTile => ({
  online: true,
  icon: 'speaker',
  tools: [{ icon: 'delete', label: '删除', tone: 'bad', onTap: list => list.removeBlueDeviceLocalStorage(businessId) }],
});

const tilesByClass: Record<DeviceClass, (record: DeviceRecord, state: TileState) => ClassTile> = {
  relaySwitchClassId: relayTile,
  motorControllerClassId: motorTile,
  thSensorClassId: sensorTile,
  thermostatClassId: thermostatTile,
  thermostatV2ClassId: thermostatV2Tile,
  thermostatV2bClassId: thermostatV2Tile,
  multiChannelClassId: multiChannelTile,
  powerSupplyClassId: powerSupplyTile,
  acPowerMeterClassId: acPowerMeterTile,
  timeClockClassId: () => iconOnlyTile,
  pwmGeneratorClassId: pwmGeneratorTile,
  pwmGeneratorBClassId: pwmGeneratorTile,
  weatherClockClassId: () => ({ icon: 'weather' }),
  heatingPadClassId: heatingPadTile,
  speaker: speakerTile,
};

/** Returns `undefined` for products that this version of the app doesn't know. */
export function createTile(record: DeviceRecord, state: TileState): Tile | undefined {
  const deviceClass = findDeviceClass(record);
  if (!deviceClass) return undefined;
  const { offline, ...content } = tilesByClass[deviceClass](record, state);
  const online = content.online ?? state.online;
  const chips: Chip[] = state.isOnlineUnknown ? [] : [{ text: t('离线'), tone: 'quiet' }];
  const shownContent = online ? content : { chips, ...offline };
  return {
    chips: [],
    readings: [],
    lines: [],
    channels: [],
    tools: [],
    ...shownContent,
    online,
    isOnlineUnknown: state.isOnlineUnknown,
    name: record.nickName,
  };
}
