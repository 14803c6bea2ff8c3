/**
 * The screen of the climate controller for pianos, with a heater and a dehumidifier. The device reports all values in
 * one array, and temperatures in the unit that the user has chosen.
 */
import { startStopwatch } from '../../platform/timers';
import { DateUtils } from '../../shell/dates';
import { t, type TextKey } from '../../shell/i18n';
import { rollBackIfLost } from '../../shell/links/optimisticUpdates';
import type { Report } from '../../shell/links/report';
import { reactionTime } from '../../widgets/overlay/shield';
import type { PowerOnCode } from '../kit/entry/PowerOnDialog';
import { PendingEdit } from '../kit/entry/PendingEdit';
import { decimalTextFilter } from '../kit/entry/numberText';
import { upgradeFailureText, isFailureReport, wifiUpgradeCodes, upgradeSuccessCode } from '../kit/firmware/firmware';
import type { Upgrade } from '../kit/firmware/Upgrade';
import { formatCommand } from '../kit/link/commandTexts';
import { toggleOptimistically, applyReport, setOptimistically } from '../kit/link/setOptimistically';
import { BrokerLink } from '../kit/link/BrokerLink';
import { parseNumber } from '../kit/readings/parseNumber';
import { formatRawNumber, toRawNumber, normalizeDecimal } from '../kit/readings/decimals';
import { statusPositions } from '../kit/readings/statusPositions';
import { equalsCode, parseSwitch, parseShortText } from '../kit/readings/readings';
import type { WorkState } from '../kit/readings/workStates';
import { type Bound, bounds, type Channel, loadingState, type Range } from './Channel';
import { type BoundField, ClimateController, type PageLayout, type Mode, type Unit } from './ClimateController';

const pianoPositions = statusPositions.piano;

interface PianoChannel {
  /**
   * The positions in the status array. Readings, limits and offsets are reported in tenths, but sent in whole units.
   */
  positions: Record<'relay' | 'reading' | 'end' | 'offset' | 'alarm' | 'powerOnState', number> & { start?: number };
  offsetMethod: string;
  offState: WorkState;
  onState: WorkState;
}
const pianoChannels: readonly [heater: PianoChannel, dehumidifier: PianoChannel] = [
  {
    positions: pianoPositions.heater,
    offsetMethod: 'fix-t',
    offState: { icon: 'heatOff', text: 'GANGQIN恒温停止' },
    onState: { icon: 'heat', text: 'GANGQIN恒温中', activity: 'warm' },
  },
  {
    positions: pianoPositions.dehumidifier,
    // This method was never tested with a real device. A device without it won't reply. With "fix-t", the command would
    // change the offset of the heater.
    offsetMethod: 'fix-h',
    offState: { icon: 'dehumidifyOff', text: 'GANGQIN停止除湿' },
    onState: { icon: 'dehumidify', text: 'GANGQIN除湿中', activity: 'warm' },
  },
];

type Limit = readonly [limit: number, errorText: TextKey];
/**
 * The highest stop temperature for each unit, the lowest stop humidity, and the minimum difference between start and
 * stop humidity.
 */
const limits: Record<Mode, Record<Unit | 'humidity', Limit> & { minGap?: Limit }> = {
  automatic: {
    C: [38, 'GANGQIN最高温度38'],
    F: [100.4, 'GANGQIN最高温度100'],
    humidity: [32, 'GANGQIN最低湿度32'],
    minGap: [10, 'GANGQIN湿度差'],
  },
  manual: { C: [40, 'GANGQIN最高温度40'], F: [104, 'GANGQIN最高温度104'], humidity: [38, 'GANGQIN最低湿度38'] },
};

/**
 * Converts a humidity to tenths, because 41.3 - 31.3 is not exactly 10. An unknown value becomes NaN, which the checks
 * against the limits accept.
 */
const toTenths = (text: string | undefined): number => toRawNumber(text, 1) ?? NaN;

export class PianoController extends ClimateController {
  readonly layout: PageLayout = {
    section: 'GANGQIN设备状态',
    upToDateText: 'GANGQIN除湿器',
    cards: {
      automatic: [
        { caption: 'GANGQIN温度', fields: ['end'] },
        { caption: 'GANGQIN湿度', fields: bounds },
      ],
      manual: [
        { caption: 'GANGQIN温度', fields: ['end'] },
        { caption: 'GANGQIN湿度', fields: ['end'] },
      ],
    },
  };
  override readonly pendingEdit = new PendingEdit<BoundField>(this, {
    filter: (field, text) => decimalTextFilter(text, { decimals: 1, negative: field === 'otp' }),
    commit: (field, numberText) => {
      if (field === 'otp') this.setstartendtemp(numberText);
      else this.setstartendrh(field, numberText);
    },
    getUnit: field => this.getUnitSign(field === 'otp' ? this.temperature : this.humidity),
    onMissingNumber: () => this.showNotANumberToast(),
  });

  // The device list has already subscribed to the other two topics. It stays open behind this screen.
  protected readonly link: BrokerLink = new BrokerLink(this, {
    refreshOn: ['refSheBeiZaiXian'],
    connectQjMqtt: () => {
      this.link.subscribe(`PROWT${this.mac}`, 0);
      this.link.publish(`findisonline${this.mac}`, '{}');
      this.link.publish(`APPWT${this.mac}`, `{"method":"find", "time":${DateUtils.getTimeStamp()}}`);
    },
    needsData: () => this.state.unit === undefined,
    reportHandlers: {
      [`PROWT${this.mac}`]: ({ param }) => {
        if (Array.isArray(param)) this.applyStatus(param);
      },
      [`returnisonline${this.mac}`]: ({ isOnLine, version }) =>
        Object.assign(this.state, { zaiXian: isOnLine === true, guJianVersion: parseShortText(version) ?? '' }),
      [`ClientProducerToServer${this.mac}`]: report => applyUpgradeReport(this.upgrade, report),
    },
  });

  /** Returns the time since the first report, in ms. Returns 0 until then. */
  private timeSinceFirstReport = () => 0;
  /** Returns the time since the last tap that stopped the device without regard to its state, in ms. */
  private timeSinceForcedStop = () => Infinity;

  private applyStatus(status: unknown[]) {
    if (this.state.jiTing === undefined) this.timeSinceFirstReport = startStopwatch();
    const unit = status[pianoPositions.unit];
    applyReport(this.state, {
      isZiDong: status[pianoPositions.mode] === 'A',
      ...(unit !== undefined && { unit: unit === 'C' ? 'C' : 'F' }),
      jiTing: equalsCode(status[pianoPositions.stop], 1),
      isSensorMissing: equalsCode(status[pianoPositions.sensorMissing], 1),
    });
    for (const channel of this.channels) applyChannelStatus(channel, status);
    this.busy.hide();
  }

  /** "Common single message": sends a command with one value. The value has no quotes, even if it is a letter. */
  private commonSingleMessage(method: string, value: string | number) {
    this.busy.sendWithOverlay(this.link, () => this.link.publish(`APPWT${this.mac}`, formatCommand(method, value)));
  }

  /** Like `commonSingleMessage`, with an array of values. */
  private commonArrayMessage(method: string, values: readonly unknown[]) {
    this.commonSingleMessage(method, `[${values.join(',')}]`);
  }

  /** At first, only the unit sign changes. The converted values arrive with the next report. */
  setUnit(unit: Unit) {
    this.busy.caoZuoZhongEnable();
    setOptimistically(this, this.state, 'unit', unit, () => this.commonSingleMessage('unit', unit));
  }

  sheZhiMoShi(automatic: boolean) {
    setOptimistically(this, this.state, 'isZiDong', automatic, () =>
      this.commonSingleMessage('oprate', automatic ? 'A' : 'M'),
    );
  }

  /** "Switch": turns the relay on or off. During an alarm, it can only be turned off. */
  kaiGuan({ state, index }: Channel) {
    if (state.hasAlarm && !state.kaiGuan) this.toast(t('GANGQIN无法操作'));
    else toggleOptimistically(this, state, 'kaiGuan', newValue => this.commonArrayMessage('relay', [index, newValue]));
  }

  protected upShangDianStatus({ index }: Channel, code: PowerOnCode) {
    this.commonArrayMessage('poweron', [index, code]);
  }

  /** "Calibrate": sends the offset. Unlike `TwoRelayController`, this doesn't close the dialog. */
  protected jiaoZheng({ index }: Channel, offset: string) {
    this.commonSingleMessage(pianoChannels[index].offsetMethod, offset);
  }

  /**
   * Stops the device, or lets it run again. Until the user has had time to see which of the two applies, a tap always
   * stops the device, which is safe even if it has already stopped. So does a quick second tap after that.
   */
  override toggleEmergencyStop() {
    const { state } = this;
    const isStateSeen = Math.min(this.timeSinceFirstReport(), this.timeSinceForcedStop()) >= reactionTime;
    if (isStateSeen)
      return toggleOptimistically(this, state, 'jiTing', newValue => this.commonSingleMessage('stop', newValue));
    this.timeSinceForcedStop = startStopwatch();
    this.commonSingleMessage('stop', 1);
    this.busy.keepUntil(() => state.jiTing === true);
  }

  /** Checks the stop temperature and sends it. */
  private setstartendtemp(stop: string) {
    const [maxTemperature, errorText] = limits[this.mode][this.state.unit ?? 'C'];
    if (Number(stop) > maxTemperature) this.toast(t(errorText));
    else this.sendRange(this.temperature, { end: stop }, () => this.commonSingleMessage('otp', stop));
  }

  /** Checks the changed limit of the humidity, and sends both limits. */
  private setstartendrh(bound: Bound, newLimit: string) {
    const { humidity } = this;
    const range = { ...humidity.range.values, [bound]: newLimit };
    const errorText = this.findHumidityError(bound, range);
    if (errorText) return this.toast(t(errorText));
    const sentRange = [normalizeDecimal(range.start), normalizeDecimal(range.end)];
    if (sentRange.includes(undefined)) this.showNotANumberToast();
    else this.sendRange(humidity, range, () => this.commonArrayMessage('shumi', sentRange));
  }

  /** Returns the text of the first rule that the changed limit breaks. The dehumidifier starts at the higher limit. */
  private findHumidityError(changedBound: Bound, range: Range): TextKey | undefined {
    const { humidity, minGap: gapRule } = limits[this.mode];
    const [minHumidity, tooLowText] = humidity;
    if (changedBound === 'end' && toTenths(range.end) < minHumidity * 10) return tooLowText;
    if (gapRule) {
      const [minGap, tooCloseText] = gapRule;
      const gapInTenths = toTenths(range.start) - toTenths(range.end);
      if (gapInTenths < minGap * 10) return tooCloseText;
    }
    return Number(range[changedBound]) > 100 ? 'DIANJI输入数值错误' : undefined;
  }

  /**
   * Shows the changed limits and sends them. They are kept until the next report, so that a command for the other limit
   * contains them too. If the command is lost, they are discarded.
   */
  private sendRange({ range }: Channel, changes: Partial<Range>, send: () => void) {
    range.changeSettings(changes);
    rollBackIfLost({ send: () => range.sendChanges(send), onLost: () => range.clearChanges() });
  }
}

function applyChannelStatus(channel: Channel, status: unknown[]): void {
  const { positions, onState, offState } = pianoChannels[channel.index];
  const readTenths = (position: number) => formatRawNumber(status[position], 1);
  const kaiGuan = parseSwitch(status[positions.relay]);
  let workState = loadingState;
  if (kaiGuan !== undefined) workState = kaiGuan ? onState : offState;
  applyReport(channel.state, {
    kaiGuan,
    workState,
    reading: readTenths(positions.reading),
    hasAlarm: equalsCode(status[positions.alarm], 1),
  });
  channel.offset.applyReport({ text: readTenths(positions.offset) ?? '' });
  channel.range.applyReport({
    start: positions.start === undefined ? undefined : readTenths(positions.start),
    end: readTenths(positions.end),
  });
  channel.applyPowerOnState(parsePowerOnState(status[positions.powerOnState]));
}

/** `undefined` if the value isn't a number. All codes other than 0 and 1 count as 2. */
function parsePowerOnState(value: unknown): PowerOnCode | undefined {
  const code = parseNumber(value);
  if (Number.isNaN(code)) return undefined;
  return code === 0 || code === 1 ? code : 2;
}

/** Handles a report about an upgrade. Reports about its progress are ignored. */
function applyUpgradeReport(upgrade: Upgrade, report: Report): void {
  const { method, param, code, err } = report;
  if (param !== undefined) return upgrade.applyResultCode(param);
  if (method !== 'update') return;
  if (isFailureReport(report)) {
    const errorCodes = `${parseShortText(code) ?? '--'}-${parseShortText(err) ?? '--'}`;
    upgrade.finish('failed', upgradeFailureText(errorCodes));
  } else if (equalsCode(code, wifiUpgradeCodes.downloadFailed)) upgrade.finish('failed', t('下载失败'));
  else if (equalsCode(code, wifiUpgradeCodes.finished)) upgrade.applyResultCode(upgradeSuccessCode);
}
