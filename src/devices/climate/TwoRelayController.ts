/** The controller that has a topic for each value. It counts in °C whatever is shown, and a range goes out with "Save". */
import { DateUtils } from '../../shell/dates';
import { rollBackIfLost } from '../../shell/links/optimistic';
import type { Report } from '../../shell/links/report';
import { Inching } from '../kit/entry/Inching';
import type { PowerOnCode } from '../kit/entry/PowerOnDialog';
import { clampText, decimalTextFilter } from '../kit/entry/numberText';
import { toggleOptimistically, applyReport, setOptimistically } from '../kit/link/setOptimistically';
import { DeviceLink } from '../kit/link/DeviceLink';
import { PendingConfirmation } from '../kit/link/PendingConfirmation';
import { numberOf } from '../kit/readings/numberOf';
import { roundDecimal, shiftDecimalPoint } from '../kit/readings/decimals';
import { toCelsius, toFahrenheit } from '../kit/readings/degrees';
import { numericText, itemAt, isCode, textOf } from '../kit/readings/readings';
import type { WorkState } from '../kit/readings/workStates';
import { type Bound, bounds, type Channel } from './Channel';
import { ClimateController, type PageLayout, type Unit } from './ClimateController';

/** With "#" for the device's address. Nothing reads the first, nor those that end in the address. */
const topics = [
  '#/returnnowstatus',
  '#/returnstartendrh',
  '#/returnsdstatus',
  '#/returnselflock',
  '#/returnisonline',
  '#/returnrhtemp',
  '#/returnversion',
  '#/returnrhtempmodel',
  '#/returntempunit',
  '#/returnstartendtemp',
  '#/returnrealtemp',
  'returnisonline#',
  'returnsdstatus#',
  'returnnowstatus#',
  'returnversion#',
  '#/returnrealrh',
  '#/returnjdqkg',
  '#/returnupdate',
];

/** The first has no "/". */
const queries: [topicSuffix: string, method: string, hasTime?: true][] = [
  ['findisonline', 'isOnline'],
  ['/findtempunit', 'findTempUnit'],
  ['/findrhtemp', 'findrhtemp', true],
  ['/findrhtempmodel', 'findRhTempModel', true],
  ['/findstartendtemp', 'findStartEndTemp'],
  ['/findstartendrh', 'findStartEndRh'],
  ['/findsdstatus', 'findsdstatus'],
];

type RelayStates = readonly [off: WorkState, on: WorkState];
/** By channel. A start below the end drives the reading up, one above it down. */
const workStates: readonly [Record<'up' | 'down', RelayStates>, Record<'up' | 'down', RelayStates>] = [
  {
    up: [
      { icon: 'heatOff', text: 'SC1000224' },
      { icon: 'heat', text: 'SC1000259', activity: 'warm' },
    ],
    down: [
      { icon: 'coolOff', text: 'SC1000226' },
      { icon: 'cool', text: 'SC1000225', activity: 'cool' },
    ],
  },
  {
    up: [
      { icon: 'humidifyOff', text: 'SC1000227' },
      { icon: 'humidify', text: 'SC1000260', activity: 'cool' },
    ],
    down: [
      { icon: 'dehumidifyOff', text: 'SC1000229' },
      { icon: 'dehumidify', text: 'SC1000228', activity: 'warm' },
    ],
  },
];

const limits = { C: [-40, 110], F: [-40, 230], humidity: [0, 100] } as const;

/** From the other unit. The first rounding takes away what binary fractions have added. */
const convertToUnit = (unit: Unit, degrees: unknown, decimals: number): string | undefined =>
  roundDecimal(
    roundDecimal(unit === 'F' ? toFahrenheit(numberOf(degrees)) : toCelsius(numberOf(degrees)), 9),
    decimals,
  );

const parsePowerOn = (code: unknown) => ([0, 1, 2] as const).find(known => isCode(code, known));

/** The second channel's seconds may be typed as 0 without minutes; Confirm then refuses. */
class HumidityInching extends Inching {
  override setSeconds(text: string): void {
    if (isCode(text, 0)) this.form.change({ ...this.holdTime, baoChiShiJian: text });
    else super.setSeconds(text);
  }
}

export class TwoRelayController extends ClimateController {
  readonly layout: PageLayout = {
    section: 'SC100081',
    cards: {
      automatic: [
        { caption: 'SC1000237', fields: bounds },
        { caption: 'SC1000242', fields: bounds },
      ],
      manual: [
        { caption: 'SC1000245', fields: [] },
        { caption: 'SC1000252', fields: [] },
      ],
    },
  };
  override readonly inchings = [
    new Inching(this, () => this.getJiDianQiZiSuo(this.temperature)),
    new HumidityInching(this, () => this.getJiDianQiZiSuo(this.humidity)),
  ] as const;

  protected readonly link: DeviceLink = new DeviceLink(this, {
    reconnectOn: ['refSheBeiZaiXian'],
    connectQjMqtt: () => {
      for (const topic of topics) this.link.subscribe(topic.replace('#', this.mac), 0);
      for (const [topicSuffix, method, hasTime] of queries)
        this.publishCommand(topicSuffix, method, hasTime ? `"", "time":${DateUtils.getTimeStamp()}` : '""');
    },
    needsData: () => {
      const reportedValues = this.channels.flatMap(({ state, range }) => [state.reading, range.reported.start]);
      const { unit, isZiDong } = this.state;
      return [unit, isZiDong, this.temperature.state.shangDianStatus, ...reportedValues].includes(undefined);
    },
    reportHandlers: {
      [`${this.mac}/returnisonline`]: report => {
        this.state.zaiXian = Boolean(report['isOnLine']);
        this.applyVersion(report);
      },
      [`${this.mac}/returnversion`]: report => this.applyVersion(report),
      [`${this.mac}/returnrhtempmodel`]: ({ model }) =>
        model !== undefined && applyReport(this.state, { isZiDong: model === 'Z' }),
      [`${this.mac}/returntempunit`]: this.fieldHandler('unit', unit => {
        this.pendingUnit.markConfirmed();
        this.showInUnit(unit === 'C' ? 'C' : 'F');
      }),
      [`${this.mac}/returnrhtemp`]: this.fieldHandler('param', param => this.applyReadings(param)),
      [`${this.mac}/returnstartendtemp`]: this.fieldHandler('param', param => this.applyRange(this.temperature, param)),
      [`${this.mac}/returnstartendrh`]: this.fieldHandler('param', param => this.applyRange(this.humidity, param)),
      [`${this.mac}/returnrealtemp`]: this.fieldHandler('param', param =>
        applyOffset(this.temperature, numericText(param)),
      ),
      [`${this.mac}/returnrealrh`]: this.fieldHandler('param', param =>
        applyOffset(this.humidity, roundDecimal(param, 1)),
      ),
      [`${this.mac}/returnjdqkg`]: this.fieldHandler('param', param => this.applyRelays(param)),
      [`${this.mac}/returnupdate`]: this.fieldHandler('update', code => this.upgrade.applyResult(code)),
      [`${this.mac}/returnsdstatus`]: report => this.onPowerOnReport(report),
      [`${this.mac}/returnselflock`]: ({ commandContent }) => this.onInchingReport(commandContent),
    },
  });

  /** A reply that lowers the cover, whichever command has raised it; but not without its field. */
  private fieldHandler(field: string, applyValue: (value: unknown) => void) {
    return (report: Report) => {
      if (report[field] === undefined || report[field] === null) return;
      applyValue(report[field]);
      this.busy.hide();
    };
  }

  private applyVersion({ version }: Report) {
    this.state.guJianVersion = textOf(version) ?? this.state.guJianVersion;
  }

  private toShownUnit({ isTemperature }: Channel, value: unknown): string | undefined {
    return isTemperature && this.state.unit === 'F' ? convertToUnit('F', value, 1) : roundDecimal(value, 1);
  }

  private applyReadings(param: unknown) {
    const readings = [this.toShownUnit(this.temperature, itemAt(param, 0)), numericText(itemAt(param, 1))];
    for (const { state, index } of this.channels) state.reading = readings[index] ?? state.reading;
    this.applyRelays([itemAt(param, 2), itemAt(param, 3)]);
    this.setSheBeiGongZuoStatus();
  }

  private applyRelays(param: unknown) {
    for (const { state, index } of this.channels) {
      const relay = numberOf(itemAt(param, index));
      if (relay === 0 || relay === 1) applyReport(state, { kaiGuan: relay === 1 });
    }
  }

  private applyRange(channel: Channel, param: unknown) {
    const { reported } = channel.range;
    const [start = reported.start, end = reported.end] = [0, 1].map(position =>
      this.toShownUnit(channel, itemAt(param, position)),
    );
    channel.range.applyReport({ start, end });
    this.setSheBeiGongZuoStatus();
  }

  /** A range without a direction leaves the last word standing. */
  private setSheBeiGongZuoStatus() {
    for (const { state, range, index } of this.channels) {
      const direction = numberOf(range.reported.end) - numberOf(range.reported.start);
      if (direction && state.kaiGuan !== undefined)
        state.workState = workStates[index][direction > 0 ? 'up' : 'down'][state.kaiGuan ? 1 : 0];
    }
  }

  /** Some controllers send the single `state` of the relay families, which names nothing on the page. */
  private onPowerOnReport({ state, commandContent }: Report) {
    this.temperature.state.shangDianStatus = parsePowerOn(state);
    for (const channel of this.channels) {
      const code = parsePowerOn(itemAt(commandContent, channel.index));
      if (code !== undefined) channel.applyPowerOn(code);
    }
    this.busy.hide();
  }

  private onInchingReport(content: unknown) {
    const [index = NaN, mode, seconds] = [0, 1, 2].map(position => numberOf(itemAt(content, position)));
    const inching = this.inchings[index];
    if (!inching || !Number.isFinite(mode) || !Number.isFinite(seconds)) return;
    inching.applyReport(mode, seconds);
    this.busy.hide();
  }

  /** What is no number stays as it is, and an offset is never converted. Until the unit is known all are in °C. */
  private showInUnit(unit: Unit | undefined) {
    const isOtherUnit = (unit === 'F') !== (this.state.unit === 'F');
    this.state.unit = unit;
    if (!isOtherUnit) return;
    const { state, range } = this.temperature;
    const convert = (text: string | undefined) => convertToUnit(unit ?? 'C', text, 1) ?? text;
    const convertBounds = (texts: object) =>
      Object.fromEntries(Object.entries(texts).map(([bound, text]) => [bound, convert(text)]));
    state.reading = convert(state.reading);
    range.applyReport(convertBounds(range.reported));
    range.change(convertBounds(range.changes));
  }

  private publishCommand(topicSuffix: string, method: string, content: string) {
    this.link.publish(this.mac + topicSuffix, `{method: "${method}", mac: "${this.mac}", commandContent: ${content}}`);
  }

  /** Relays and inching have a form of their own. */
  private publishJsonCommand(topicSuffix: string, method: string, content: string) {
    this.link.publish(this.mac + topicSuffix, `{"method":"${method}","MAC":"${this.mac}","commandContent":${content}}`);
  }

  private readonly pendingUnit = new PendingConfirmation(this, () =>
    this.publishCommand('/findtempunit', 'findTempUnit', '""'),
  );

  setUnit(unit: Unit) {
    this.pendingUnit.markSent();
    const previousUnit = this.state.unit;
    this.showInUnit(unit);
    this.busy.caoZuoZhongEnable();
    rollBackIfLost(
      () => this.showInUnit(previousUnit),
      () => this.link.command(() => this.publishCommand('/settempunit', 'setTempUnit', `"${unit}"`)),
    );
  }

  sheZhiMoShi(automatic: boolean) {
    const send = () => this.publishCommand('/setrhtempmodel', 'setRhTempModel', automatic ? '"Z"' : '"S"');
    setOptimistically(this, this.state, 'isZiDong', automatic, () => this.link.command(send));
  }

  /** Only this command counts the channels from 1. */
  kaiGuan({ state, index }: Channel) {
    toggleOptimistically(this, state, 'kaiGuan', newValue =>
      this.busy.commandThenShow(this.link, () =>
        this.publishJsonCommand('/setjdqkg', 'setJdqKg', `[${index + 1},${newValue}]`),
      ),
    );
  }

  protected upShangDianStatus({ index }: Channel, code: PowerOnCode) {
    this.link.command(() => this.publishCommand('/updatesdstatus', 'updatesdstatus', `[${index},${code}]`));
  }

  override changeBound({ isTemperature, range }: Channel, bound: Bound, input: string) {
    const text = decimalTextFilter(input, { decimals: 1, negative: isTemperature });
    const [min, max] = limits[isTemperature ? (this.state.unit ?? 'C') : 'humidity'];
    range.change({ [bound]: clampText(text, min, max) });
  }

  override save(channel: Channel) {
    const range = bounds.map(bound => this.toWireBound(channel, channel.range.values[bound]));
    if (range.includes(undefined)) return this.toastNotANumber();
    const send = () => {
      if (channel.isTemperature) this.publishCommand('/setstartendtemp', 'setStartEndTemp', `[${range.join(',')}]`);
      else this.publishCommand('/setstartendrh', 'setStartEndRh', `[${range.join(',')}]`);
    };
    channel.range.send(() => this.busy.commandThenShow(this.link, send));
  }

  /** A field that was emptied counts as 0; one that has never held anything does not. */
  private toWireBound({ isTemperature }: Channel, text: string | undefined): string | undefined {
    const value = text === '' ? 0 : text;
    if (!isTemperature) return shiftDecimalPoint(value, 0);
    return this.state.unit === 'F' ? convertToUnit('C', value, 6) : roundDecimal(value, 6);
  }

  protected jiaoZheng({ state, isTemperature }: Channel, offset: string) {
    state.isShowJiaoZheng = false;
    this.busy.commandThenShow(this.link, () => {
      if (isTemperature) this.publishCommand('/setrealtemp', 'setRealTemp', offset);
      else this.publishCommand('/setrealrh', 'setRealRh', offset);
    });
  }

  private getJiDianQiZiSuo({ index }: Channel) {
    this.link.command(() => this.publishJsonCommand('/findselflock', 'findselflock', `"${index}"`));
  }

  override jiDianQiZiSuoUpdate({ index }: Channel) {
    const showOverlay = () => this.busy.showWithoutTimeout();
    this.inchings[index].save(this.link, showOverlay, (mode, seconds) =>
      this.publishJsonCommand('/setselflock', 'setselflock', `["${index}","${mode}","${seconds}"]`),
    );
  }
}

function applyOffset({ offset }: Channel, text: string | undefined) {
  if (text !== undefined) offset.applyReport({ text });
}
