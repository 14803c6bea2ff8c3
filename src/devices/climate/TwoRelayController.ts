/**
 * The screen of the climate controller with two relays. The device has a topic for each value, and always uses °C. The
 * user taps "Save" to send a range.
 */
import { DateUtils } from '../../shell/dates';
import { t } from '../../shell/i18n';
import { rollBackIfLost } from '../../shell/links/optimisticUpdates';
import type { Report } from '../../shell/links/report';
import { Inching } from '../kit/entry/Inching';
import type { PowerOnCode } from '../kit/entry/PowerOnDialog';
import { decimalTextFilter } from '../kit/entry/numberText';
import { toggleOptimistically, applyReport, setOptimistically } from '../kit/link/setOptimistically';
import { BrokerLink } from '../kit/link/BrokerLink';
import { parseNumber } from '../kit/readings/parseNumber';
import { roundDecimal, normalizeDecimal } from '../kit/readings/decimals';
import { toCelsius, toFahrenheit } from '../kit/readings/temperatureUnits';
import { parseNumericText, itemAt, equalsCode, parseShortText } from '../kit/readings/readings';
import type { WorkState } from '../kit/readings/workStates';
import { type Bound, bounds, type Channel } from './Channel';
import { ClimateController, type PageLayout, type Unit } from './ClimateController';

/**
 * "#" stands for the MAC address of the device. This screen ignores the messages on the first topic and on those that
 * end with "#".
 */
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

/** The topic consists of the MAC address and the suffix. Only the first suffix doesn't start with "/". */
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
/** The work states of each channel: `up` if the start of its range is below the end, otherwise `down`. */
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

/** The limits of each range, and the toast for a number outside. */
const limits = {
  C: [-40, 110, 'INDEXWENDU0140110之间'],
  F: [-40, 230, 'INDEXWENDU0140230之间'],
  humidity: [0, 100, 'SC1000254'],
} as const;

/** Converts a temperature from the other unit to `unit`. */
function convertToUnit(unit: Unit, degrees: unknown, decimals: number): string | undefined {
  const number = parseNumber(degrees);
  const converted = unit === 'F' ? toFahrenheit(number) : toCelsius(number);
  // Rounding to nine decimals first removes binary rounding errors.
  return roundDecimal(roundDecimal(converted, 9), decimals);
}

const parsePowerOnState = (code: unknown) => ([0, 1, 2] as const).find(known => equalsCode(code, known));

/** The inching setting of the humidity. Its field also accepts 0 seconds, but such a hold time can't be saved. */
class HumidityInching extends Inching {
  override setSeconds(text: string): void {
    if (equalsCode(text, 0)) this.form.changeSettings({ ...this.holdTime, baoChiShiJian: text });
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

  /** Unlike the displayed unit, this only changes when the device reports it. */
  private reportedUnit?: Unit;

  protected readonly link: BrokerLink = new BrokerLink(this, {
    refreshOn: ['refSheBeiZaiXian'],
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
      [`${this.mac}/returnrhtempmodel`]: ({ model }) => {
        if (model !== undefined) applyReport(this.state, { isZiDong: model === 'Z' });
      },
      [`${this.mac}/returntempunit`]: this.createFieldHandler('unit', unit => {
        this.reportedUnit = unit === 'C' ? 'C' : 'F';
        this.changeShownUnit(this.reportedUnit);
      }),
      [`${this.mac}/returnrhtemp`]: this.createFieldHandler('param', param => this.applyReadings(param)),
      [`${this.mac}/returnstartendtemp`]: this.createFieldHandler('param', param =>
        this.applyRange(this.temperature, param),
      ),
      [`${this.mac}/returnstartendrh`]: this.createFieldHandler('param', param =>
        this.applyRange(this.humidity, param),
      ),
      [`${this.mac}/returnrealtemp`]: this.createFieldHandler('param', param =>
        applyOffset(this.temperature, parseNumericText(param)),
      ),
      [`${this.mac}/returnrealrh`]: this.createFieldHandler('param', param =>
        applyOffset(this.humidity, roundDecimal(param, 1)),
      ),
      [`${this.mac}/returnjdqkg`]: this.createFieldHandler('param', param => this.applyRelayStates(param)),
      [`${this.mac}/returnupdate`]: this.createFieldHandler('update', code => this.upgrade.applyResultCode(code)),
      [`${this.mac}/returnsdstatus`]: report => this.applyPowerOnReport(report),
      [`${this.mac}/returnselflock`]: ({ commandContent }) => this.applyInchingReport(commandContent),
    },
  });

  /**
   * Creates a handler for reports with one value. It also hides the overlay, whichever command has shown it. Reports
   * without the value are ignored.
   */
  private createFieldHandler(field: string, applyValue: (value: unknown) => void) {
    return (report: Report) => {
      if (report[field] === undefined || report[field] === null) return;
      applyValue(report[field]);
      this.busy.hide();
    };
  }

  private applyVersion({ version }: Report) {
    this.state.guJianVersion = parseShortText(version) ?? this.state.guJianVersion;
  }

  private convertToShownUnit({ isTemperature }: Channel, value: unknown): string | undefined {
    return isTemperature && this.state.unit === 'F' ? convertToUnit('F', value, 1) : roundDecimal(value, 1);
  }

  private applyReadings(param: unknown) {
    const temperature = this.convertToShownUnit(this.temperature, itemAt(param, 0));
    const humidity = parseNumericText(itemAt(param, 1));
    const relayStates = [itemAt(param, 2), itemAt(param, 3)];
    if (temperature !== undefined) this.temperature.state.reading = temperature;
    if (humidity !== undefined) this.humidity.state.reading = humidity;
    this.applyRelayStates(relayStates);
    this.setSheBeiGongZuoStatus();
  }

  private applyRelayStates(param: unknown) {
    for (const { state, index } of this.channels) {
      const relay = parseNumber(itemAt(param, index));
      if (relay === 0 || relay === 1) applyReport(state, { kaiGuan: relay === 1 });
    }
  }

  private applyRange(channel: Channel, param: unknown) {
    const { reported } = channel.range;
    const start = this.convertToShownUnit(channel, itemAt(param, 0)) ?? reported.start;
    const end = this.convertToShownUnit(channel, itemAt(param, 1)) ?? reported.end;
    channel.range.applyReport({ start, end });
    this.setSheBeiGongZuoStatus();
  }

  /** "Set device work status": updates the work state of both channels. */
  private setSheBeiGongZuoStatus() {
    for (const { state, range, index } of this.channels) {
      const difference = parseNumber(range.reported.end) - parseNumber(range.reported.start);
      // The difference is NaN if a limit is unknown. If the limits are equal, the work state doesn't change.
      const isDirectionKnown = !Number.isNaN(difference) && difference !== 0;
      if (!isDirectionKnown || state.kaiGuan === undefined) continue;
      const [offState, onState] = workStates[index][difference > 0 ? 'up' : 'down'];
      state.workState = state.kaiGuan ? onState : offState;
    }
  }

  /**
   * Some controllers report a single `state`, as relays do. It only changes the selection in the dialog, not the text
   * on the card.
   */
  private applyPowerOnReport({ state, commandContent }: Report) {
    this.temperature.state.shangDianStatus = parsePowerOnState(state);
    for (const channel of this.channels) {
      const code = parsePowerOnState(itemAt(commandContent, channel.index));
      if (code !== undefined) channel.applyPowerOnState(code);
    }
    // A single `state` doesn't say to which channel it belongs, so it confirms any command.
    if (!Array.isArray(commandContent)) this.busy.acceptAnyReport();
    this.busy.hide();
  }

  private applyInchingReport(content: unknown) {
    const channelIndex = parseNumber(itemAt(content, 0));
    const inching = this.inchings[channelIndex];
    const mode = parseNumber(itemAt(content, 1));
    const seconds = parseNumber(itemAt(content, 2));
    if (!inching || !Number.isFinite(mode) || !Number.isFinite(seconds)) return;
    inching.applyReport(mode, seconds);
    this.busy.hide();
  }

  /**
   * Changes the displayed unit and converts the temperatures, except for the calibration offset. Texts that aren't
   * numbers stay unchanged. An unknown unit counts as °C.
   */
  private changeShownUnit(unit: Unit | undefined) {
    const isOtherUnit = (unit === 'F') !== (this.state.unit === 'F');
    this.state.unit = unit;
    if (!isOtherUnit) return;
    const { state, range } = this.temperature;
    const convert = (text: string | undefined) => convertToUnit(unit ?? 'C', text, 1) ?? text;
    const convertBounds = (texts: object) =>
      Object.fromEntries(Object.entries(texts).map(([bound, text]) => [bound, convert(text)]));
    state.reading = convert(state.reading);
    range.applyReport(convertBounds(range.reported));
    range.changeSettings(convertBounds(range.changes));
  }

  private publishCommand(topicSuffix: string, method: string, content: string) {
    this.link.publish(this.mac + topicSuffix, `{method: "${method}", mac: "${this.mac}", commandContent: ${content}}`);
  }

  /** Like `publishCommand`, in the format for relays and inching. */
  private publishJsonCommand(topicSuffix: string, method: string, content: string) {
    this.link.publish(this.mac + topicSuffix, `{"method":"${method}","MAC":"${this.mac}","commandContent":${content}}`);
  }

  setUnit(unit: Unit) {
    const previousUnit = this.state.unit;
    this.changeShownUnit(unit);
    this.busy.caoZuoZhongEnable();
    this.busy.keepUntil(() => this.reportedUnit === unit);
    rollBackIfLost({
      send: () => this.link.sendWhenConnected(() => this.publishCommand('/settempunit', 'setTempUnit', `"${unit}"`)),
      onLost: () => this.changeShownUnit(previousUnit),
    });
  }

  sheZhiMoShi(automatic: boolean) {
    const send = () => this.publishCommand('/setrhtempmodel', 'setRhTempModel', automatic ? '"Z"' : '"S"');
    setOptimistically(this, this.state, 'isZiDong', automatic, () => this.link.sendWhenConnected(send));
  }

  /** "Switch": turns the relay on or off. This command counts the channels from 1, all others count from 0. */
  kaiGuan({ state, index }: Channel) {
    toggleOptimistically(this, state, 'kaiGuan', newValue =>
      this.busy.sendWithOverlay(this.link, () =>
        this.publishJsonCommand('/setjdqkg', 'setJdqKg', `[${index + 1},${newValue}]`),
      ),
    );
  }

  protected upShangDianStatus({ index }: Channel, code: PowerOnCode) {
    this.link.sendWhenConnected(() => this.publishCommand('/updatesdstatus', 'updatesdstatus', `[${index},${code}]`));
  }

  override changeBound({ isTemperature, range }: Channel, bound: Bound, input: string) {
    range.changeSettings({ [bound]: decimalTextFilter(input, { decimals: 1, negative: isTemperature }) });
  }

  /** Sends the range. If a field contains no number, or one outside the limits, only shows a toast. */
  override saveRange(channel: Channel) {
    const { range } = channel;
    const limitsToSend = bounds.map(bound => this.formatBound(channel, range.values[bound]));
    if (limitsToSend.includes(undefined)) {
      this.discardNonNumbers(channel);
      return this.showNotANumberToast();
    }
    const quantity = channel.isTemperature ? (this.state.unit ?? 'C') : 'humidity';
    const [min, max, errorText] = limits[quantity];
    const isOutOfRange = Object.values(range.changes).some(text => Number(text) < min || Number(text) > max);
    if (isOutOfRange) return this.toast(t(errorText));
    const content = `[${limitsToSend.join(',')}]`;
    const send = () => {
      if (channel.isTemperature) this.publishCommand('/setstartendtemp', 'setStartEndTemp', content);
      else this.publishCommand('/setstartendrh', 'setStartEndRh', content);
    };
    range.sendChanges(() => this.busy.sendWithOverlay(this.link, send));
  }

  /** Discards typed texts that aren't numbers. Their fields show the reported limit again. */
  private discardNonNumbers({ range }: Channel) {
    const typedNumbers = Object.entries(range.changes).filter(([, text]) => !Number.isNaN(parseNumber(text)));
    range.clearChanges();
    range.changeSettings(Object.fromEntries(typedNumbers));
  }

  /** Formats a limit for a command, in °C or %. `undefined` if the limit is unknown or not a number. */
  private formatBound({ isTemperature }: Channel, text: string | undefined): string | undefined {
    if (!isTemperature) return normalizeDecimal(text);
    return this.state.unit === 'F' ? convertToUnit('C', text, 6) : roundDecimal(text, 6);
  }

  protected jiaoZheng({ state, isTemperature }: Channel, offset: string) {
    state.isShowJiaoZheng = false;
    this.busy.sendWithOverlay(this.link, () => {
      if (isTemperature) this.publishCommand('/setrealtemp', 'setRealTemp', offset);
      else this.publishCommand('/setrealrh', 'setRealRh', offset);
    });
  }

  /** Queries the inching setting. */
  private getJiDianQiZiSuo({ index }: Channel) {
    this.link.sendWhenConnected(() => this.publishJsonCommand('/findselflock', 'findselflock', `"${index}"`));
  }

  override jiDianQiZiSuoUpdate({ index }: Channel) {
    this.inchings[index].save(this.link, this.busy, (mode, seconds) =>
      this.publishJsonCommand('/setselflock', 'setselflock', `["${index}","${mode}","${seconds}"]`),
    );
  }
}

function applyOffset({ offset }: Channel, text: string | undefined) {
  if (text !== undefined) offset.applyReport({ text });
}
