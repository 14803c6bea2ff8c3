/** What a device's tile shows and offers: one function for each class, from the record and the last status to a model. */
import { DateUtils } from '../../../shell/dates';
import { joined, t, type TextKey } from '../../../shell/i18n';
import { settings } from '../../../shell/settings';
import type { PictureName } from '../../../widgets/Picture';
import type { Tone } from '../../../widgets/theme';
import {
  at,
  getYiChangZhuangTai,
  is,
  isSet,
  prependZeroIfTotalLengthIsThree,
  type Split,
  splitNumber,
  textOf,
  xianShiZhi,
} from '../../kit/readings/readings';
import { commandText } from '../../kit/line/texts';
import { scaled } from '../../kit/readings/decimals';
import { unitSign } from '../../kit/readings/degrees';
import { places } from '../../kit/readings/places';
import {
  getDianYuanGongZuoMoShi,
  getDianYuanYiChang,
  plainOf,
  readSupply,
  registers,
} from '../../kit/readings/registers';
import { numberOf } from '../../kit/readings/numberOf';
import {
  huoQuGongZuoZhuangTaiImg,
  huoQuGongZuoZhuangTaiTuBiao,
  huoQuGongZuoZhuangTaiTuBiaoLaoSheBei,
  levelWork,
  type WorkState,
} from '../../kit/readings/workStates';
import { classOf, type DeviceClass, type DeviceRecord } from '../../record';
import type { Live } from '../live';

/** `turned`: the state that a tap on the control has chosen, until the device tells. */
type Now = Live & { turned?: number };

/** What a tap on a tile can ask of the list. */
export interface TileActions {
  /** As it stands, on the topic of that verb; lost while the broker is away. */
  send(verb: string, mac: string, text: string): void;
  kaiGuan(mac: string, state: 0 | 1): void;
  /** Waits for the broker. */
  sheBeiSet(mac: string, method: string, value: number): void;
  toast(text: string, ms?: number): void;
  yiDongSheBei(record: DeviceRecord): void;
  fenXiangRen(record: DeviceRecord): void;
  chaXunDianLiuDianYa(mac: string): void;
  removeBlueDeviceLocalStorage(businessId: string): void;
}
type Tap = (list: TileActions) => void;

export interface Chip {
  text?: string;
  picture?: PictureName;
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
export interface Line {
  text: string;
  /** At the line's end. */
  aside?: string;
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
  tap: Tap;
  /** The state that it shows, and the one that the tap is to bring. */
  is?: number;
  next?: number;
};
interface Tool {
  picture: PictureName;
  label: TextKey;
  tone?: Tone;
  tap: Tap;
}

export interface Tile {
  online: boolean;
  /** Neither online nor offline yet. */
  unknown?: boolean;
  name: string;
  /** Spans the row. */
  wide?: boolean;
  /** A red frame. */
  alarm?: boolean;
  /** Colours the whole card. */
  ground?: Tone;
  chips: Chip[];
  readings: Reading[];
  /** Values in a line each, where a reading would be too much. */
  lines: Line[];
  picture?: PictureName;
  state?: WorkState;
  channels: Channel[];
  control?: Control;
  /** Small buttons along the lower edge. */
  tools: Tool[];
  /** Beside them a button that says what a tap on the tile does anyway: it opens the device. */
  footer?: boolean;
}
type Content = Partial<Omit<Tile, 'name'>>;
/** What a class adds to the frame that all tiles have. */
interface Part extends Content {
  /** What stays while the device is offline: of most nothing. */
  offline?: Content;
}

const { products } = settings;
const time = () => DateUtils.getTimeStamp();
const appwt = (mac: string, method: string, param: string | number): Tap => {
  return list => list.send('APPWT', mac, commandText(method, param));
};

// Makers that several classes share

/** Of kinds of device that have nothing to show here; a receiver and a fan share their class with the time clock. */
const plain: Part = { picture: 'chip' };

const readingOf = ({ integer, fraction }: Split, symbol: string): Reading => ({ integer, fraction, symbol });
/** Unknown codes have no name, but they are faults all the same. */
const faultChip = (text: string | undefined): Chip =>
  text ? { text, tone: 'bad' } : { picture: 'warning', tone: 'bad' };

/** Off when the position holds 0; on otherwise, also before the first status. */
const isOn = (status: unknown, position: number): boolean => !is(at(status, position), 0);

const turning = (on: number, tap: Tap): Control => ({ kind: 'switch', is: on, next: on ? 0 : 1, tap });

/** With a refusal the tap only says why the device would not take it. */
function relaySwitch(
  mac: string,
  { status, turned = Number(isOn(status, places.thermostat.relay)) }: Now,
  [open, close]: readonly (string | number)[],
  refusal?: TextKey,
): Control {
  if (refusal) return { kind: 'switch', is: turned, tap: list => list.toast(t(refusal), 1500) };
  return turning(turned, appwt(mac, 'relay', (turned ? close : open)!));
}
const words = ['"open"', '"close"'] as const;

// Relays, motors, sensors, clocks

const onOffWord = (on: number): Part => ({
  lines: [on ? { text: t('SC1000193') } : { text: t('SC1000194'), tone: 'quiet' }],
});

function relay({ macAddress: mac, productBusinessId }: DeviceRecord, { status, turned }: Now): Part {
  if (productBusinessId === products.powerPictureProductId)
    return { picture: is(at(status, places.relay.on), 1) ? 'computer' : 'computerOff' };
  // Controllers without a cloud of their own report a list in place of the word.
  const reported = Array.isArray(status) ? is(at(status, places.relay.on), 1) : status !== 'close';
  const on = turned ?? Number(reported);
  return { ...onOffWord(on), control: turning(on, list => list.kaiGuan(mac, on ? 1 : 0)) };
}

function motor({ macAddress: mac }: DeviceRecord, { status, turned }: Now): Part {
  const on = turned ?? Number(isOn(status, places.motor.on));
  return { ...onOffWord(on), control: turning(on, appwt(mac, 'pwm_sw', on ? 'close' : 'open')) };
}

function sensor({ productBusinessId }: DeviceRecord, { status }: Live): Part {
  const isList = productBusinessId === products.sensorArrayProductId;
  const record = (typeof status === 'object' && status ? status : {}) as Record<string, unknown>;
  const { heater, dehumidifier, unit: unitAt } = places.piano;
  const [temp, rh, unit] = isList
    ? [scaled(at(status, heater.reading), 1, 1), scaled(at(status, dehumidifier.reading), 1, 1), at(status, unitAt)]
    : [record.temp, record.rh, record.unit];
  const known = temp !== undefined || rh !== undefined;
  return {
    readings: [readingOf(splitNumber(temp ?? ''), known ? unitSign(unit) : ''), readingOf(splitNumber(rh ?? ''), '%')],
  };
}

// Thermostats

/** They name themselves by their page alone. */
const isLevel = ({ controllerURL }: DeviceRecord) => controllerURL === 'SheBeiCaoZuoYeWeiDingZhiScreen';

function thermostatReading({ productBusinessId }: DeviceRecord, { status }: Live): Part {
  const place = places.thermostat;
  const fault = at(status, place.fault);
  const reading = splitNumber(is(fault, 1) ? undefined : at(status, place.reading));
  const percent = productBusinessId === products.humidityProductId;
  return {
    alarm: isSet(fault),
    chips: isSet(fault) ? [faultChip(getYiChangZhuangTai(fault))] : [],
    readings: [
      percent ? { integer: reading.integer, symbol: '%' } : readingOf(reading, unitSign(at(status, place.unit), '°F')),
    ],
  };
}

const released = (mac: string): Control => ({ kind: 'emergencyStop', tap: appwt(mac, 'stop', 0) });
const isStopped = (status: unknown) => is(at(status, places.thermostat.stopped), 1);
function olderState(status: unknown, record: DeviceRecord): WorkState | undefined {
  const { relay: relayAt, direction } = places.thermostat;
  const on = at(status, relayAt);
  return isLevel(record) ? levelWork(on) : huoQuGongZuoZhuangTaiTuBiaoLaoSheBei(on, at(status, direction));
}

function thermostat(record: DeviceRecord, live: Now): Part {
  const { macAddress: mac, productBusinessId: product } = record;
  const { status } = live;
  const mode = at(status, places.thermostat.mode);
  const hasMode = product === products.thermostatModeProductId || product === products.thermostatAutoProductId;
  const right = (): Part => {
    if (isStopped(status)) return { control: released(mac) };
    if (product === products.humidityProductId || (hasMode && mode === 'M'))
      return { control: relaySwitch(mac, live, words) };
    if (!hasMode || mode !== 'A') return {};
    if (product === products.thermostatModeProductId) return { state: olderState(status, record) };
    return { state: huoQuGongZuoZhuangTaiTuBiao([99, 1, 3][numberOf(at(status, places.thermostat.relay))]) };
  };
  return { ...thermostatReading(record, live), ...right() };
}

function thermostatV2(record: DeviceRecord, live: Now): Part {
  const { macAddress: mac, productBusinessId: product } = record;
  if (product === products.thermostatPlainProductId) return plain;
  const { status } = live;
  const place = places.regulator;
  const mode = textOf(at(status, place.mode));
  const isOff = is(at(status, place.power), 0);
  const right = (): Part => {
    if (product === products.thermostatPoffProductId && isOff)
      return { control: { kind: 'output', lines: [t('关机K8')], tone: 'violet', tap: appwt(mac, 'e_stop', 1) } };
    // Regulators. Where thermostats have their emergency stop, these say whether an alarm stops the output.
    if (mode === '0' || mode === '2') return { state: huoQuGongZuoZhuangTaiTuBiao(at(status, place.work)) };
    if (mode === '1') {
      const refusal =
        isSet(at(status, place.shutdown)) && isSet(at(status, place.fault))
          ? 'INDEXWENDU01处于报警状态'
          : isOff
            ? '关机状态无法操作'
            : undefined;
      return { control: relaySwitch(mac, live, [1, 0], refusal) };
    }
    if (isStopped(status)) return { control: released(mac) };
    if (mode === 'M') return { control: relaySwitch(mac, live, words) };
    return mode === 'A' ? { state: olderState(status, record) } : {};
  };
  return { ...thermostatReading(record, live), ...right() };
}

function multiChannel({ childDevices }: DeviceRecord, { status }: Live): Part {
  const offline = { wide: true };
  if (!status) return { wide: true, offline };
  const place = places.channel;
  const channel = ({ nickName }: DeviceRecord, n: number): Channel => {
    const own = at(status, n);
    const [unit, mode, fault] = [at(own, place.unit), at(own, place.mode), at(own, place.fault)];
    return {
      name: nickName,
      chip: is(fault, 0)
        ? { text: t('正常'), tone: 'good' }
        : isSet(fault)
          ? faultChip(getYiChangZhuangTai(fault))
          : undefined,
      reading: readingOf(splitNumber(at(own, place.reading)), unitSign(unit, '°F', '')),
      state: is(mode, 0) || is(mode, 2) ? huoQuGongZuoZhuangTaiImg(at(own, place.work)) : undefined,
      relay: is(mode, 1) ? is(at(own, place.output), 1) : undefined,
    };
  };
  return {
    wide: true,
    offline,
    alarm: [0, 1].some(n => isSet(at(at(status, n), place.fault))),
    channels: (childDevices ?? []).map(channel),
  };
}

// Power supplies and meters

/** What is neither on nor off stays as it is. */
const opposite = (output: number) => (output === 0 ? 1 : output === 1 ? 0 : output);

function powerSupply({ macAddress: mac, deviceAddress }: DeviceRecord, live: Now): Part {
  const { online, inRange, comError, status } = live;
  const value = (text: string | undefined) => prependZeroIfTotalLengthIsThree(text ?? '--.--');
  const supply = readSupply(status);
  const code = at(status, registers.alarm.at);
  const alarm = getDianYuanYiChang(code);
  const chips: Chip[] = inRange ? [{ picture: 'bluetooth', tone: 'cool' }] : [];
  if (comError) chips.push({ text: t('通讯异常'), tone: 'bad' });
  else if (isSet(code) && alarm !== '') chips.push(faultChip(alarm));

  const output = live.turned ?? supply.ONOFF;
  const poweredOff = supply.standby === 1;
  const command = (method: string, param: number): Tap => {
    return list => {
      list.send('PowerWrite', mac, `{method: "${method}", param: ${param}, "time":${time()}}`);
      const add = deviceAddress ?? null;
      list.send('APPWT', mac, `{"method":"${method}","param":${param},"add":${add},"time":${time()}}`);
    };
  };
  const mode = getDianYuanGongZuoMoShi(supply.mode);
  const [word, tone] =
    output === 1 ? (['ON', 'good'] as const) : output === 0 ? (['OFF', 'bad'] as const) : (['', 'violet'] as const);
  return {
    online: online || inRange,
    chips,
    lines: [{ text: `${value(plainOf(supply, 'voltage'))}V` }, { text: `${value(plainOf(supply, 'current'))}A` }],
    control: poweredOff
      ? { kind: 'output', lines: ['POFF'], tone: 'violet', tap: command('DEVICE', 1) }
      : output !== undefined
        ? {
            kind: 'output',
            lines: [mode, word].filter(Boolean),
            tone,
            is: output,
            next: opposite(output),
            tap: command('ONOFF', opposite(output)),
          }
        : undefined,
  };
}

const move = (record: DeviceRecord): Tool => ({
  picture: 'move',
  label: 'SC1000145',
  tap: list => list.yiDongSheBei(record),
});
const sharer = (record: DeviceRecord): Tool[] =>
  record.share ? [{ picture: 'share', label: 'SC1000142', tap: list => list.fenXiangRen(record) }] : [];

function acPowerMeter(record: DeviceRecord, { comError, status }: Live): Part {
  const tools = [move(record), ...sharer(record)];
  const place = places.acMeter;
  const value = (position: number, decimals: number, unit: string) => {
    const text = scaled(at(status, position), decimals, decimals);
    return { text: text === undefined ? '--' : text + unit };
  };
  const refresh: Tool = {
    picture: 'refresh',
    label: '刷新',
    tap: list => list.chaXunDianLiuDianYa(record.macAddress),
  };
  return {
    ground: isSet(at(status, place.alarm)) ? 'bad' : undefined,
    lines: comError
      ? [{ text: '----' }, { text: '---- ' }]
      : [value(place.voltage, 2, 'V'), value(place.current, 3, 'A')],
    tools: [...tools, refresh],
    footer: true,
    offline: { tools, footer: true },
  };
}

function heatingPad(record: DeviceRecord, { comError, status }: Live): Part {
  const place = places.heatingPad;
  const heats = at(status, place.on) === 1;
  const value = (label: TextKey, position: number) => {
    const degrees = textOf(at(status, position));
    return { text: joined(t(label), ':', degrees === undefined ? '--' : `${degrees}℃`) };
  };
  const lines = [value('INDEXWENDU01当前', place.reading), value('DIANRETAN设定', place.setPoint)];
  const tools = [move(record), ...sharer(record)];
  return {
    ground: isSet(at(status, place.fault)) ? 'bad' : comError ? 'accent' : undefined,
    chips: [heats ? { text: t('DIANRETAN加热中'), tone: 'accent' } : { text: t('DIANRETAN未加热'), tone: 'quiet' }],
    lines,
    tools,
    footer: true,
    offline: { lines, tools, footer: true },
  };
}

// Generators and speakers

function pwmGenerator({ macAddress: mac, controllerURL }: DeviceRecord, { status, turned }: Now): Part {
  const { powered, running, channels } = places.generator;
  const now = turned ?? (is(at(status, powered), 1) ? 1 + Number(is(at(status, running), 1)) : 0);
  const channel = ({ range, frequency, duty }: (typeof channels)[number]) => {
    if (!status) return { text: '0', aside: '0%' };
    return {
      text: xianShiZhi(at(status, range), at(status, frequency)),
      aside: `${scaled(at(status, duty), 1, 1) ?? '--'}%`,
    };
  };
  const first = { ...channel(channels[0]), tone: 'teal' } as const;
  return {
    // Both kinds share their classes; the single one has its lamps where a second channel would be.
    lines:
      controllerURL === 'SheBeiCaoZuoIndexIndexDanLuPWMDScreen'
        ? [first]
        : [first, { ...channel(channels[1]), tone: 'accent' }],
    control: {
      kind: 'run',
      is: now,
      // There is no way to switch the generator off from here.
      next: now === 1 ? 2 : 1,
      tap: list => (now ? list.sheBeiSet(mac, 'ONOFF', now === 1 ? 1 : 0) : list.sheBeiSet(mac, 'DEVICE', 1)),
    },
  };
}

const speaker = ({ businessId }: DeviceRecord): Part => ({
  online: true,
  picture: 'speaker',
  tools: [
    { picture: 'delete', label: '删除', tone: 'bad', tap: list => list.removeBlueDeviceLocalStorage(businessId) },
  ],
});

const tiles: Record<DeviceClass, (record: DeviceRecord, live: Now) => Part> = {
  relaySwitchClassId: relay,
  motorControllerClassId: motor,
  thSensorClassId: sensor,
  thermostatClassId: thermostat,
  thermostatV2ClassId: thermostatV2,
  thermostatV2bClassId: thermostatV2,
  multiChannelClassId: multiChannel,
  powerSupplyClassId: powerSupply,
  acPowerMeterClassId: acPowerMeter,
  timeClockClassId: () => plain,
  pwmGeneratorClassId: pwmGenerator,
  pwmGeneratorBClassId: pwmGenerator,
  weatherClockClassId: () => ({ picture: 'weather' }),
  heatingPadClassId: heatingPad,
  speaker,
};

/** Nothing for a product that this app is too old for. */
export function tileOf(record: DeviceRecord, now: Now): Tile | undefined {
  const kind = classOf(record);
  if (!kind) return undefined;
  const { offline, ...content } = tiles[kind](record, now);
  const online = content.online ?? now.online;
  const chips: Chip[] = now.unknown ? [] : [{ text: t('离线'), tone: 'quiet' }];
  const shown = online ? content : { chips, ...offline };
  // The list shows no category beside a speaker, only the number that follows it.
  const name = kind === 'speaker' ? `${record.nickName}1` : record.nickName;
  return { chips: [], readings: [], lines: [], channels: [], tools: [], ...shown, online, unknown: now.unknown, name };
}
