/** The heater and dehumidifier of a piano. It reports one list, converts its own units, and a field goes out when it is left. */
import { DateUtils } from '../../shell/dates';
import { t, type TextKey } from '../../shell/i18n';
import { rollBackIfLost } from '../../shell/links/optimistic';
import type { Report } from '../../shell/links/report';
import type { PowerOnCode } from '../kit/entry/PowerOnDialog';
import { PendingEdit } from '../kit/entry/PendingEdit';
import { decimalTextFilter, toWireNumber } from '../kit/entry/numberText';
import { failureText, hasFailed, wifiUpgradeCodes } from '../kit/firmware/firmware';
import type { Upgrade } from '../kit/firmware/Upgrade';
import { commandText } from '../kit/link/commandTexts';
import { toggleOptimistically, applyReport, setOptimistically } from '../kit/link/setOptimistically';
import { DeviceLink } from '../kit/link/DeviceLink';
import { numberOf } from '../kit/readings/numberOf';
import { toRawNumber, shiftAndRound, shiftDecimalPoint } from '../kit/readings/decimals';
import { statusPositions } from '../kit/readings/statusPositions';
import { isCode, isOn, textOf } from '../kit/readings/readings';
import type { WorkState } from '../kit/readings/workStates';
import { type Bound, bounds, type Channel, loadingState, type Range } from './Channel';
import { type BoundField, ClimateController, type PageLayout, type Mode, type Unit } from './ClimateController';

const pianoPositions = statusPositions.piano;

interface PianoChannel {
  /** Its places in the status. Readings, bounds and offsets come in tenths, and go out in whole units. */
  positions: Record<'relay' | 'reading' | 'end' | 'offset' | 'alarm' | 'powerOn', number> & { start?: number };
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
    // No real device has confirmed this method. One that lacks it stays silent; "fix-t" would spoil the heater's offset.
    offsetMethod: 'fix-h',
    offState: { icon: 'dehumidifyOff', text: 'GANGQIN停止除湿' },
    onState: { icon: 'dehumidify', text: 'GANGQIN除湿中', activity: 'warm' },
  },
];

type Limit = readonly [limit: number, refusal: TextKey];
/** The highest stop temperature by unit, the lowest stop humidity, and how far the start must lie above that. */
const limits: Record<Mode, Record<Unit | 'humidity', Limit> & { minGap?: Limit }> = {
  automatic: {
    C: [38, 'GANGQIN最高温度38'],
    F: [100.4, 'GANGQIN最高温度100'],
    humidity: [32, 'GANGQIN最低湿度32'],
    minGap: [10, 'GANGQIN湿度差'],
  },
  manual: { C: [40, 'GANGQIN最高温度40'], F: [104, 'GANGQIN最高温度104'], humidity: [38, 'GANGQIN最低湿度38'] },
};

/** In tenths, for 41.3 less 31.3 is not quite 10. An emptied field counts as 0; one that never held anything passes every test. */
const toTenths = (text: string | undefined): number => toRawNumber(text === '' ? 0 : text, 1) ?? NaN;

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
  /** As it stands in its field when that is left. */
  override readonly pendingEdit = new PendingEdit<BoundField>(this, {
    filter: (field, text) => decimalTextFilter(text, { decimals: 1, negative: field === 'otp' }),
    commit: (field, text) => (field === 'otp' ? this.setstartendtemp(text) : this.setstartendrh(field, text)),
  });

  // The list has subscribed the other two topics.
  protected readonly link: DeviceLink = new DeviceLink(this, {
    reconnectOn: ['refSheBeiZaiXian'],
    connectQjMqtt: () => {
      this.link.subscribe(`PROWT${this.mac}`, 0);
      this.link.publish(`findisonline${this.mac}`, '{}');
      this.link.publish(`APPWT${this.mac}`, `{"method":"find", "time":${DateUtils.getTimeStamp()}}`);
    },
    needsData: () => this.state.unit === undefined,
    reportHandlers: {
      [`PROWT${this.mac}`]: ({ param }) => Array.isArray(param) && this.onReport(param),
      [`returnisonline${this.mac}`]: ({ isOnLine, version }) =>
        Object.assign(this.state, { zaiXian: isOnLine === true, guJianVersion: textOf(version) ?? '' }),
      [`ClientProducerToServer${this.mac}`]: report => onUpgradeReport(this.upgrade, report),
    },
  });

  protected override onOpen() {
    super.onOpen();
    this.pendingEdit.open();
  }

  private onReport(status: unknown[]) {
    applyReport(this.state, {
      isZiDong: status[pianoPositions.mode] === 'A',
      ...(status[pianoPositions.unit] !== undefined && { unit: status[pianoPositions.unit] === 'C' ? 'C' : 'F' }),
      jiTing: isCode(status[pianoPositions.stop], 1),
      isSensorMissing: isCode(status[pianoPositions.sensorMissing], 1),
    });
    for (const channel of this.channels) {
      const { positions, onState, offState } = pianoChannels[channel.index];
      const readTenths = (position: number | undefined) => shiftAndRound(status[position ?? -1], 1, 1);
      const powerOn = numberOf(status[positions.powerOn]);
      const kaiGuan = isOn(status[positions.relay]);
      applyReport(channel.state, {
        kaiGuan,
        workState: kaiGuan === undefined ? loadingState : kaiGuan ? onState : offState,
        reading: readTenths(positions.reading),
        hasAlarm: isCode(status[positions.alarm], 1),
      });
      channel.offset.applyReport({ text: readTenths(positions.offset) ?? '' });
      channel.range.applyReport({ start: readTenths(positions.start), end: readTenths(positions.end) });
      channel.applyPowerOn(Number.isNaN(powerOn) ? undefined : powerOn === 0 || powerOn === 1 ? powerOn : 2);
    }
    this.busy.hide();
  }

  /** The value goes out bare, also a letter. */
  private commonSingleMessage(method: string, value: string | number) {
    this.busy.commandThenShow(this.link, () => this.link.publish(`APPWT${this.mac}`, commandText(method, value)));
  }

  private commonArrayMessage(method: string, values: readonly unknown[]) {
    this.commonSingleMessage(method, `[${values.join(',')}]`);
  }

  /** Only the sign changes; the numbers come with the next status. */
  setUnit(unit: Unit) {
    this.busy.caoZuoZhongEnable();
    setOptimistically(this, this.state, 'unit', unit, () => this.commonSingleMessage('unit', unit));
  }

  sheZhiMoShi(automatic: boolean) {
    setOptimistically(this, this.state, 'isZiDong', automatic, () =>
      this.commonSingleMessage('oprate', automatic ? 'A' : 'M'),
    );
  }

  kaiGuan({ state, index }: Channel) {
    if (state.hasAlarm) this.toast(t('GANGQIN无法操作'));
    else toggleOptimistically(this, state, 'kaiGuan', newValue => this.commonArrayMessage('relay', [index, newValue]));
  }

  protected upShangDianStatus({ index }: Channel, code: PowerOnCode) {
    this.commonArrayMessage('poweron', [index, code]);
  }

  /** The dialog stays open. */
  protected jiaoZheng({ index }: Channel, offset: string) {
    this.commonSingleMessage(pianoChannels[index].offsetMethod, offset);
  }

  override toggleEmergencyStop() {
    toggleOptimistically(this, this.state, 'jiTing', newValue => this.commonSingleMessage('stop', newValue));
  }

  private setstartendtemp(text: string) {
    const [maxTemperature, errorText] = limits[this.mode][this.state.unit ?? 'C'];
    const stop = toWireNumber(text);
    if (numberOf(text) > maxTemperature) this.toast(t(errorText));
    else if (stop === undefined) this.toastNotANumber();
    else this.sendRange(this.temperature, { end: text }, () => this.commonSingleMessage('otp', stop));
  }

  private setstartendrh(bound: Bound, text: string) {
    const { humidity } = this;
    const { values } = humidity.range;
    const range = { ...values, [bound]: text };
    const {
      humidity: [minHumidity, tooLowText],
      minGap,
    } = limits[this.mode];
    if (bound === 'end' && toTenths(text) < minHumidity * 10) return this.toast(t(tooLowText));
    if (minGap && toTenths(range.start) - toTenths(range.end) < minGap[0] * 10) return this.toast(t(minGap[1]));
    if (numberOf(text) > 100) range[bound] = values[bound];
    const sentRange = bounds.map(half => shiftDecimalPoint(range[half], 0));
    if (sentRange.includes(undefined)) this.toastNotANumber();
    else this.sendRange(humidity, range, () => this.commonArrayMessage('shumi', sentRange));
  }

  /** A range goes out whole: the next half takes along what is on its way, but nothing that was lost. */
  private sendRange({ range }: Channel, changes: Partial<Range>, send: () => void) {
    range.change(changes);
    rollBackIfLost(
      () => range.clearChanges(),
      () => range.send(send),
    );
  }
}

/** Takes a report on the upgrade's topic. Progress is no result. */
function onUpgradeReport(upgrade: Upgrade, report: Report): void {
  const { method, param, code, err } = report;
  if (param !== undefined) upgrade.applyResult(param);
  else if (method !== 'update') return;
  else if (hasFailed(report)) upgrade.finish('failed', failureText(`${textOf(code) ?? '--'}-${textOf(err) ?? '--'}`));
  else if (isCode(code, wifiUpgradeCodes.downloadFailed)) upgrade.finish('failed', t('下载失败'));
  else if (isCode(code, wifiUpgradeCodes.finished)) upgrade.applyResult(2);
}
