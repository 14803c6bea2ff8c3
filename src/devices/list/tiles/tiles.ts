/** What a device's tile shows and offers: one function for each class, from the record and the last status to a model. */
import { DateUtils } from '../../../shell/dates';
import { joinTexts, t, type TextKey } from '../../../shell/i18n';
import { settings } from '../../../shell/settings';
import type { IconName } from '../../../widgets/Icon';
import type { Tone } from '../../../widgets/theme';
import {
  itemAt,
  getYiChangZhuangTai,
  isCode,
  isSet,
  prependZeroIfTotalLengthIsThree,
  type SplitNumber,
  splitNumber,
  textOf,
  xianShiZhi,
} from '../../kit/readings/readings';
import { commandText } from '../../kit/link/commandTexts';
import { shiftAndRound } from '../../kit/readings/decimals';
import { unitSymbol } from '../../kit/readings/degrees';
import { statusPositions } from '../../kit/readings/statusPositions';
import {
  getDianYuanGongZuoMoShi,
  getDianYuanYiChang,
  registerValue,
  readSupply,
  registers,
} from '../../kit/readings/registers';
import { numberOf } from '../../kit/readings/numberOf';
import {
  huoQuGongZuoZhuangTaiImg,
  huoQuGongZuoZhuangTaiTuBiao,
  huoQuGongZuoZhuangTaiTuBiaoLaoSheBei,
  levelWorkState,
  type WorkState,
} from '../../kit/readings/workStates';
import { deviceClassOf, type DeviceClass, type DeviceRecord } from '../../record';
import type { DeviceState } from '../liveDevices';

/** `turned`: the state that a tap on the control has chosen, until the device tells. */
type TileState = DeviceState & { chosenState?: number };

/** What a tap on a tile can ask of the list. */
export interface TileActions {
  /** As it stands, on the topic of that verb; lost while the broker is away. */
  send(topicPrefix: string, mac: string, text: string): void;
  kaiGuan(mac: string, state: 0 | 1): void;
  /** Waits for the broker. */
  sheBeiSet(mac: string, method: string, value: number): void;
  toast(text: string, ms?: number): void;
  yiDongSheBei(record: DeviceRecord): void;
  fenXiangRen(record: DeviceRecord): void;
  chaXunDianLiuDianYa(mac: string): void;
  removeBlueDeviceLocalStorage(businessId: string): void;
}
type TapAction = (list: TileActions) => void;

export interface Chip {
  text?: string;
  icon?: IconName;
  tone: Tone;
}
/** Number and unit of a reading; the symbol stands above the fraction. Without a fraction it stands alone. */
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
  /** Switched by hand: on or off. */
  relay?: boolean;
}
export interface TileLine {
  text: string;
  /** At the line's end. */
  endText?: string;
  tone?: Tone;
}
/** The one thing that a tap on the tile's right end does. */
export type Control = (
  | { kind: 'switch' }
  | { kind: 'emergencyStop' }
  | { kind: 'output'; lines: string[]; tone: Tone }
  /** A generator is off, ready or running. */
  | { kind: 'run' }
) & {
  onTap: TapAction;
  /** The state that it shows, and the one that the tap is to bring. */
  currentState?: number;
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
  /** Neither online nor offline yet. */
  isOnlineUnknown?: boolean;
  name: string;
  /** Spans the row. */
  isWide?: boolean;
  /** A red frame. */
  hasAlarm?: boolean;
  /** Colours the whole card. */
  background?: Tone;
  chips: Chip[];
  readings: Reading[];
  /** Values in a line each, where a reading would be too much. */
  lines: TileLine[];
  icon?: IconName;
  state?: WorkState;
  channels: Channel[];
  control?: Control;
  /** Small buttons along the lower edge. */
  tools: ToolButton[];
  /** Beside them a button that says what a tap on the tile does anyway: it opens the device. */
  hasOpenButton?: boolean;
}
type TileContent = Partial<Omit<Tile, 'name'>>;
/** What a class adds to the frame that all tiles have. */
interface ClassTile extends TileContent {
  /** What stays while the device is offline: of most nothing. */
  offline?: TileContent;
}

const { products } = settings;
const timestamp = () => DateUtils.getTimeStamp();
const createCommand = (mac: string, method: string, param: string | number): TapAction => {
  return list => list.send('APPWT', mac, commandText(method, param));
};

// Makers that several classes share

/** Of kinds of device that have nothing to show here; a receiver and a fan share their class with the time clock. */
const iconOnlyTile: ClassTile = { icon: 'chip' };

const createReading = ({ integer, fraction }: SplitNumber, symbol: string): Reading => ({ integer, fraction, symbol });
/** Unknown codes have no name, but they are faults all the same. */
const faultChip = (text: string | undefined): Chip => (text ? { text, tone: 'bad' } : { icon: 'warning', tone: 'bad' });

/** Off when the position holds 0; on otherwise, also before the first status. */
const isOn = (status: unknown, position: number): boolean => !isCode(itemAt(status, position), 0);

const createSwitch = (state: number, onTap: TapAction): Control => ({
  kind: 'switch',
  currentState: state,
  nextState: state ? 0 : 1,
  onTap,
});

/** With a refusal the tap only says why the device would not take it. */
function createRelaySwitch(
  mac: string,
  { status, chosenState = Number(isOn(status, statusPositions.thermostat.relay)) }: TileState,
  [openParam, closeParam]: readonly (string | number)[],
  refusalKey?: TextKey,
): Control {
  if (refusalKey) return { kind: 'switch', currentState: chosenState, onTap: list => list.toast(t(refusalKey), 1500) };
  return createSwitch(chosenState, createCommand(mac, 'relay', (chosenState ? closeParam : openParam)!));
}
const openCloseParams = ['"open"', '"close"'] as const;

// Relays, motors, sensors, clocks

const onOffLine = (on: number): ClassTile => ({
  lines: [on ? { text: t('SC1000193') } : { text: t('SC1000194'), tone: 'quiet' }],
});

function relayTile(
  { macAddress: mac, productBusinessId }: DeviceRecord,
  { status, chosenState }: TileState,
): ClassTile {
  if (productBusinessId === products.powerPictureProductId)
    return { icon: isCode(itemAt(status, statusPositions.relay.on), 1) ? 'computer' : 'computerOff' };
  // Controllers without a cloud of their own report a list in place of the word.
  const isReportedOn = Array.isArray(status) ? isCode(itemAt(status, statusPositions.relay.on), 1) : status !== 'close';
  const shownState = chosenState ?? Number(isReportedOn);
  return { ...onOffLine(shownState), control: createSwitch(shownState, list => list.kaiGuan(mac, shownState ? 1 : 0)) };
}

function motorTile({ macAddress: mac }: DeviceRecord, { status, chosenState }: TileState): ClassTile {
  const shownState = chosenState ?? Number(isOn(status, statusPositions.motor.on));
  return {
    ...onOffLine(shownState),
    control: createSwitch(shownState, createCommand(mac, 'pwm_sw', shownState ? 'close' : 'open')),
  };
}

function sensorTile({ productBusinessId }: DeviceRecord, { status }: DeviceState): ClassTile {
  const reportsList = productBusinessId === products.sensorArrayProductId;
  const statusRecord = (typeof status === 'object' && status ? status : {}) as Record<string, unknown>;
  const { heater, dehumidifier, unit: unitAt } = statusPositions.piano;
  const [temperature, humidity, unit] = reportsList
    ? [
        shiftAndRound(itemAt(status, heater.reading), 1, 1),
        shiftAndRound(itemAt(status, dehumidifier.reading), 1, 1),
        itemAt(status, unitAt),
      ]
    : [statusRecord.temp, statusRecord.rh, statusRecord.unit];
  const hasReading = temperature !== undefined || humidity !== undefined;
  return {
    readings: [
      createReading(splitNumber(temperature ?? ''), hasReading ? unitSymbol(unit) : ''),
      createReading(splitNumber(humidity ?? ''), '%'),
    ],
  };
}

// Thermostats

/** They name themselves by their page alone. */
const isLevelController = ({ controllerURL }: DeviceRecord) => controllerURL === 'SheBeiCaoZuoYeWeiDingZhiScreen';

function thermostatReading({ productBusinessId }: DeviceRecord, { status }: DeviceState): ClassTile {
  const positions = statusPositions.thermostat;
  const fault = itemAt(status, positions.fault);
  const reading = splitNumber(isCode(fault, 1) ? undefined : itemAt(status, positions.reading));
  const isHumidity = productBusinessId === products.humidityProductId;
  return {
    hasAlarm: isSet(fault),
    chips: isSet(fault) ? [faultChip(getYiChangZhuangTai(fault))] : [],
    readings: [
      isHumidity
        ? { integer: reading.integer, symbol: '%' }
        : createReading(reading, unitSymbol(itemAt(status, positions.unit), '°F')),
    ],
  };
}

const createEmergencyStop = (mac: string): Control => ({ kind: 'emergencyStop', onTap: createCommand(mac, 'stop', 0) });
const isStopped = (status: unknown) => isCode(itemAt(status, statusPositions.thermostat.stopped), 1);
function olderWorkState(status: unknown, record: DeviceRecord): WorkState | undefined {
  const { relay: relayAt, direction } = statusPositions.thermostat;
  const relayState = itemAt(status, relayAt);
  return isLevelController(record)
    ? levelWorkState(relayState)
    : huoQuGongZuoZhuangTaiTuBiaoLaoSheBei(relayState, itemAt(status, direction));
}

function thermostatTile(record: DeviceRecord, now: TileState): ClassTile {
  const { macAddress: mac, productBusinessId: product } = record;
  const { status } = now;
  const mode = itemAt(status, statusPositions.thermostat.mode);
  const hasMode = product === products.thermostatModeProductId || product === products.thermostatAutoProductId;
  const createRightSide = (): ClassTile => {
    if (isStopped(status)) return { control: createEmergencyStop(mac) };
    if (product === products.humidityProductId || (hasMode && mode === 'M'))
      return { control: createRelaySwitch(mac, now, openCloseParams) };
    if (!hasMode || mode !== 'A') return {};
    if (product === products.thermostatModeProductId) return { state: olderWorkState(status, record) };
    return {
      state: huoQuGongZuoZhuangTaiTuBiao([99, 1, 3][numberOf(itemAt(status, statusPositions.thermostat.relay))]),
    };
  };
  return { ...thermostatReading(record, now), ...createRightSide() };
}

function thermostatV2Tile(record: DeviceRecord, now: TileState): ClassTile {
  const { macAddress: mac, productBusinessId: product } = record;
  if (product === products.thermostatPlainProductId) return iconOnlyTile;
  const { status } = now;
  const positions = statusPositions.regulator;
  const mode = textOf(itemAt(status, positions.mode));
  const isOff = isCode(itemAt(status, positions.power), 0);
  const createRightSide = (): ClassTile => {
    if (product === products.thermostatPoffProductId && isOff)
      return {
        control: { kind: 'output', lines: [t('关机K8')], tone: 'violet', onTap: createCommand(mac, 'e_stop', 1) },
      };
    // Regulators. Where thermostats have their emergency stop, these say whether an alarm stops the output.
    if (mode === '0' || mode === '2') return { state: huoQuGongZuoZhuangTaiTuBiao(itemAt(status, positions.work)) };
    if (mode === '1') {
      const refusalKey =
        isSet(itemAt(status, positions.shutdown)) && isSet(itemAt(status, positions.fault))
          ? 'INDEXWENDU01处于报警状态'
          : isOff
            ? '关机状态无法操作'
            : undefined;
      return { control: createRelaySwitch(mac, now, [1, 0], refusalKey) };
    }
    if (isStopped(status)) return { control: createEmergencyStop(mac) };
    if (mode === 'M') return { control: createRelaySwitch(mac, now, openCloseParams) };
    return mode === 'A' ? { state: olderWorkState(status, record) } : {};
  };
  return { ...thermostatReading(record, now), ...createRightSide() };
}

function multiChannelTile({ childDevices }: DeviceRecord, { status }: DeviceState): ClassTile {
  const offline = { isWide: true };
  if (!status) return { isWide: true, offline };
  const positions = statusPositions.channel;
  const createChannel = ({ nickName }: DeviceRecord, n: number): Channel => {
    const channelStatus = itemAt(status, n);
    const [unit, mode, fault] = [
      itemAt(channelStatus, positions.unit),
      itemAt(channelStatus, positions.mode),
      itemAt(channelStatus, positions.fault),
    ];
    return {
      name: nickName,
      chip: isCode(fault, 0)
        ? { text: t('正常'), tone: 'good' }
        : isSet(fault)
          ? faultChip(getYiChangZhuangTai(fault))
          : undefined,
      reading: createReading(splitNumber(itemAt(channelStatus, positions.reading)), unitSymbol(unit, '°F', '')),
      state:
        isCode(mode, 0) || isCode(mode, 2)
          ? huoQuGongZuoZhuangTaiImg(itemAt(channelStatus, positions.work))
          : undefined,
      relay: isCode(mode, 1) ? isCode(itemAt(channelStatus, positions.output), 1) : undefined,
    };
  };
  return {
    isWide: true,
    offline,
    hasAlarm: [0, 1].some(n => isSet(itemAt(itemAt(status, n), positions.fault))),
    channels: (childDevices ?? []).map(createChannel),
  };
}

// Power supplies and meters

/** What is neither on nor off stays as it is. */
const oppositeOutput = (output: number) => (output === 0 ? 1 : output === 1 ? 0 : output);

function powerSupplyTile({ macAddress: mac, deviceAddress }: DeviceRecord, now: TileState): ClassTile {
  const { online, inRange, comError, status } = now;
  const formatValue = (text: string | undefined) => prependZeroIfTotalLengthIsThree(text ?? '--.--');
  const supply = readSupply(status);
  const code = itemAt(status, registers.alarm.at);
  const alarm = getDianYuanYiChang(code);
  const chips: Chip[] = inRange ? [{ icon: 'bluetooth', tone: 'cool' }] : [];
  if (comError) chips.push({ text: t('通讯异常'), tone: 'bad' });
  else if (isSet(code) && alarm !== '') chips.push(faultChip(alarm));

  const output = now.chosenState ?? supply.ONOFF;
  const isPoweredOff = supply.standby === 1;
  const createPowerCommand = (method: string, param: number): TapAction => {
    return list => {
      list.send('PowerWrite', mac, `{method: "${method}", param: ${param}, "time":${timestamp()}}`);
      const add = deviceAddress ?? null;
      list.send('APPWT', mac, `{"method":"${method}","param":${param},"add":${add},"time":${timestamp()}}`);
    };
  };
  const mode = getDianYuanGongZuoMoShi(supply.mode);
  const [outputText, tone] =
    output === 1 ? (['ON', 'good'] as const) : output === 0 ? (['OFF', 'bad'] as const) : (['', 'violet'] as const);
  return {
    online: online || inRange,
    chips,
    lines: [
      { text: `${formatValue(registerValue(supply, 'voltage'))}V` },
      { text: `${formatValue(registerValue(supply, 'current'))}A` },
    ],
    control: isPoweredOff
      ? { kind: 'output', lines: ['POFF'], tone: 'violet', onTap: createPowerCommand('DEVICE', 1) }
      : output !== undefined
        ? {
            kind: 'output',
            lines: [mode, outputText].filter(Boolean),
            tone,
            currentState: output,
            nextState: oppositeOutput(output),
            onTap: createPowerCommand('ONOFF', oppositeOutput(output)),
          }
        : undefined,
  };
}

const moveButton = (record: DeviceRecord): ToolButton => ({
  icon: 'move',
  label: 'SC1000145',
  onTap: list => list.yiDongSheBei(record),
});
const shareButtons = (record: DeviceRecord): ToolButton[] =>
  record.share ? [{ icon: 'share', label: 'SC1000142', onTap: list => list.fenXiangRen(record) }] : [];

function acPowerMeterTile(record: DeviceRecord, { comError, status }: DeviceState): ClassTile {
  const tools = [moveButton(record), ...shareButtons(record)];
  const positions = statusPositions.acMeter;
  const formatValue = (position: number, decimals: number, unit: string) => {
    const text = shiftAndRound(itemAt(status, position), decimals, decimals);
    return { text: text === undefined ? '--' : text + unit };
  };
  const refreshButton: ToolButton = {
    icon: 'refresh',
    label: '刷新',
    onTap: list => list.chaXunDianLiuDianYa(record.macAddress),
  };
  return {
    background: isSet(itemAt(status, positions.alarm)) ? 'bad' : undefined,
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
  const formatTemperature = (label: TextKey, position: number) => {
    const degrees = textOf(itemAt(status, position));
    return { text: joinTexts(t(label), ':', degrees === undefined ? '--' : `${degrees}℃`) };
  };
  const lines = [
    formatTemperature('INDEXWENDU01当前', positions.reading),
    formatTemperature('DIANRETAN设定', positions.setPoint),
  ];
  const tools = [moveButton(record), ...shareButtons(record)];
  return {
    background: isSet(itemAt(status, positions.fault)) ? 'bad' : comError ? 'accent' : undefined,
    chips: [isHeating ? { text: t('DIANRETAN加热中'), tone: 'accent' } : { text: t('DIANRETAN未加热'), tone: 'quiet' }],
    lines,
    tools,
    hasOpenButton: true,
    offline: { lines, tools, hasOpenButton: true },
  };
}

// Generators and speakers

function pwmGeneratorTile(
  { macAddress: mac, controllerURL }: DeviceRecord,
  { status, chosenState }: TileState,
): ClassTile {
  const { powered, running, channels } = statusPositions.generator;
  const currentState =
    chosenState ?? (isCode(itemAt(status, powered), 1) ? 1 + Number(isCode(itemAt(status, running), 1)) : 0);
  const formatChannel = ({ range, frequency, duty }: (typeof channels)[number]) => {
    if (!status) return { text: '0', endText: '0%' };
    return {
      text: xianShiZhi(itemAt(status, range), itemAt(status, frequency)),
      endText: `${shiftAndRound(itemAt(status, duty), 1, 1) ?? '--'}%`,
    };
  };
  const firstLine = { ...formatChannel(channels[0]), tone: 'teal' } as const;
  return {
    // Both kinds share their classes; the single one has its lamps where a second channel would be.
    lines:
      controllerURL === 'SheBeiCaoZuoIndexIndexDanLuPWMDScreen'
        ? [firstLine]
        : [firstLine, { ...formatChannel(channels[1]), tone: 'accent' }],
    control: {
      kind: 'run',
      currentState: currentState,
      // There is no way to switch the generator off from here.
      nextState: currentState === 1 ? 2 : 1,
      onTap: list =>
        currentState ? list.sheBeiSet(mac, 'ONOFF', currentState === 1 ? 1 : 0) : list.sheBeiSet(mac, 'DEVICE', 1),
    },
  };
}

const speakerTile = ({ businessId }: DeviceRecord): ClassTile => ({
  online: true,
  icon: 'speaker',
  tools: [{ icon: 'delete', label: '删除', tone: 'bad', onTap: list => list.removeBlueDeviceLocalStorage(businessId) }],
});

const tilesByClass: Record<DeviceClass, (record: DeviceRecord, live: TileState) => ClassTile> = {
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

/** Nothing for a product that this app is too old for. */
export function createTile(record: DeviceRecord, now: TileState): Tile | undefined {
  const deviceClass = deviceClassOf(record);
  if (!deviceClass) return undefined;
  const { offline, ...content } = tilesByClass[deviceClass](record, now);
  const online = content.online ?? now.online;
  const chips: Chip[] = now.isOnlineUnknown ? [] : [{ text: t('离线'), tone: 'quiet' }];
  const shownContent = online ? content : { chips, ...offline };
  // The list shows no category beside a speaker, only the number that follows it.
  const name = deviceClass === 'speaker' ? `${record.nickName}1` : record.nickName;
  return {
    chips: [],
    readings: [],
    lines: [],
    channels: [],
    tools: [],
    ...shownContent,
    online,
    isOnlineUnknown: now.isOnlineUnknown,
    name,
  };
}
