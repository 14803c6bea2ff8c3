/** The heater and dehumidifier of a piano. It reports one list, converts its own units, and a field goes out when it is left. */
import { DateUtils } from '../../shell/dates';
import { t, type TextKey } from '../../shell/i18n';
import { ifLost } from '../../shell/links/early';
import type { Report } from '../../shell/links/report';
import type { PowerOnCode } from '../kit/entry/PowerOnDialog';
import { PendingEdit } from '../kit/entry/PendingEdit';
import { decimalTextFilter, onWire } from '../kit/entry/typed';
import { failureText, hasFailed, wifiStages } from '../kit/firmware/firmware';
import type { Upgrade } from '../kit/firmware/Upgrade';
import { commandText } from '../kit/line/texts';
import { flip, takeIn, turn } from '../kit/line/turn';
import { DeviceLink } from '../kit/line/DeviceLink';
import { numberOf } from '../kit/readings/numberOf';
import { rawOf, scaled, shifted } from '../kit/readings/decimals';
import { places } from '../kit/readings/places';
import { is, isOn, textOf } from '../kit/readings/readings';
import type { WorkState } from '../kit/readings/workStates';
import { type Bound, bounds, type Channel, loading, type Range } from './Channel';
import { type BoundField, ClimateController, type Look, type Mode, type Unit } from './ClimateController';

const place = places.piano;

interface PianoChannel {
  /** Its places in the status. Readings, bounds and offsets come in tenths, and go out in whole units. */
  at: Record<'relay' | 'reading' | 'end' | 'offset' | 'alarm' | 'powerOn', number> & { start?: number };
  calibrate: string;
  off: WorkState;
  on: WorkState;
}
const rows: readonly [heater: PianoChannel, dehumidifier: PianoChannel] = [
  {
    at: place.heater,
    calibrate: 'fix-t',
    off: { picture: 'heatOff', text: 'GANGQIN恒温停止' },
    on: { picture: 'heat', text: 'GANGQIN恒温中', active: 'warm' },
  },
  {
    at: place.dehumidifier,
    // No real device has confirmed this method. One that lacks it stays silent; "fix-t" would spoil the heater's offset.
    calibrate: 'fix-h',
    off: { picture: 'dehumidifyOff', text: 'GANGQIN停止除湿' },
    on: { picture: 'dehumidify', text: 'GANGQIN除湿中', active: 'warm' },
  },
];

type Limit = readonly [limit: number, refusal: TextKey];
/** The highest stop temperature by unit, the lowest stop humidity, and how far the start must lie above that. */
const limits: Record<Mode, Record<Unit | 'humidity', Limit> & { gap?: Limit }> = {
  automatic: {
    C: [38, 'GANGQIN最高温度38'],
    F: [100.4, 'GANGQIN最高温度100'],
    humidity: [32, 'GANGQIN最低湿度32'],
    gap: [10, 'GANGQIN湿度差'],
  },
  manual: { C: [40, 'GANGQIN最高温度40'], F: [104, 'GANGQIN最高温度104'], humidity: [38, 'GANGQIN最低湿度38'] },
};

/** In tenths, for 41.3 less 31.3 is not quite 10. An emptied field counts as 0; one that never held anything passes every test. */
const tenths = (text: string | undefined): number => rawOf(text === '' ? 0 : text, 1) ?? NaN;

export class IndexWenShiDu02 extends ClimateController {
  readonly look: Look = {
    section: 'GANGQIN设备状态',
    upToDate: 'GANGQIN除湿器',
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
  override readonly edit = new PendingEdit<BoundField>(this, {
    filter: (field, text) => decimalTextFilter(text, { decimals: 1, negative: field === 'otp' }),
    commit: (field, text) => (field === 'otp' ? this.setstartendtemp(text) : this.setstartendrh(field, text)),
  });

  // The list has subscribed the other two topics.
  protected readonly link: DeviceLink = new DeviceLink(this, {
    renewOn: ['refSheBeiZaiXian'],
    connectQjMqtt: () => {
      this.link.subscribe(`PROWT${this.mac}`, 0);
      this.link.publish(`findisonline${this.mac}`, '{}');
      this.link.publish(`APPWT${this.mac}`, `{"method":"find", "time":${DateUtils.getTimeStamp()}}`);
    },
    lacks: () => this.state.unit === undefined,
    reports: {
      [`PROWT${this.mac}`]: ({ param }) => Array.isArray(param) && this.reported(param),
      [`returnisonline${this.mac}`]: ({ isOnLine, version }) =>
        Object.assign(this.state, { zaiXian: isOnLine === true, guJianVersion: textOf(version) ?? '' }),
      [`ClientProducerToServer${this.mac}`]: report => upgradeTold(this.upgrade, report),
    },
  });

  protected override open() {
    super.open();
    this.edit.open();
  }

  private reported(status: unknown[]) {
    takeIn(this.state, {
      isZiDong: status[place.mode] === 'A',
      ...(status[place.unit] !== undefined && { unit: status[place.unit] === 'C' ? 'C' : 'F' }),
      jiTing: is(status[place.stop], 1),
      sensorMissing: is(status[place.sensorMissing], 1),
    });
    for (const channel of this.channels) {
      const { at, on, off } = rows[channel.index];
      const value = (position: number | undefined) => scaled(status[position ?? -1], 1, 1);
      const powerOn = numberOf(status[at.powerOn]);
      const kaiGuan = isOn(status[at.relay]);
      takeIn(channel.state, {
        kaiGuan,
        work: kaiGuan === undefined ? loading : kaiGuan ? on : off,
        reading: value(at.reading),
        alarm: is(status[at.alarm], 1),
      });
      channel.offset.reported({ text: value(at.offset) ?? '' });
      channel.range.reported({ start: value(at.start), end: value(at.end) });
      channel.powerOnReported(Number.isNaN(powerOn) ? undefined : powerOn === 0 || powerOn === 1 ? powerOn : 2);
    }
    this.busy.answered();
  }

  /** The value goes out bare, also a letter. */
  private commonSingleMessage(method: string, value: string | number) {
    this.busy.commandThenCover(this.link, () => this.link.publish(`APPWT${this.mac}`, commandText(method, value)));
  }

  private commonArrayMessage(method: string, values: readonly unknown[]) {
    this.commonSingleMessage(method, `[${values.join(',')}]`);
  }

  /** Only the sign changes; the numbers come with the next status. */
  chooseUnit(unit: Unit) {
    this.busy.caoZuoZhongEnable();
    turn(this, this.state, 'unit', unit, () => this.commonSingleMessage('unit', unit));
  }

  sheZhiMoShi(automatic: boolean) {
    turn(this, this.state, 'isZiDong', automatic, () => this.commonSingleMessage('oprate', automatic ? 'A' : 'M'));
  }

  kaiGuan({ state, index }: Channel) {
    if (state.alarm) this.toast(t('GANGQIN无法操作'));
    else flip(this, state, 'kaiGuan', to => this.commonArrayMessage('relay', [index, to]));
  }

  protected upShangDianStatus({ index }: Channel, code: PowerOnCode) {
    this.commonArrayMessage('poweron', [index, code]);
  }

  /** The dialog stays open. */
  protected jiaoZheng({ index }: Channel, offset: string) {
    this.commonSingleMessage(rows[index].calibrate, offset);
  }

  override switchStop() {
    flip(this, this.state, 'jiTing', to => this.commonSingleMessage('stop', to));
  }

  private setstartendtemp(text: string) {
    const [most, refusal] = limits[this.mode][this.state.unit ?? 'C'];
    const stop = onWire(text);
    if (numberOf(text) > most) this.toast(t(refusal));
    else if (stop === undefined) this.refuseEntry();
    else this.sendTyped(this.temperature, { end: text }, () => this.commonSingleMessage('otp', stop));
  }

  private setstartendrh(bound: Bound, text: string) {
    const { humidity } = this;
    const { shown } = humidity.range;
    const range = { ...shown, [bound]: text };
    const {
      humidity: [least, tooLow],
      gap,
    } = limits[this.mode];
    if (bound === 'end' && tenths(text) < least * 10) return this.toast(t(tooLow));
    if (gap && tenths(range.start) - tenths(range.end) < gap[0] * 10) return this.toast(t(gap[1]));
    if (numberOf(text) > 100) range[bound] = shown[bound];
    const pair = bounds.map(half => shifted(range[half], 0));
    if (pair.includes(undefined)) this.refuseEntry();
    else this.sendTyped(humidity, range, () => this.commonArrayMessage('shumi', pair));
  }

  /** A range goes out whole: the next half takes along what is on its way, but nothing that was lost. */
  private sendTyped({ range }: Channel, typed: Partial<Range>, send: () => void) {
    range.change(typed);
    ifLost(
      () => range.drop(),
      () => range.send(send),
    );
  }
}

/** Takes a report on the upgrade's topic. Progress is no result. */
function upgradeTold(upgrade: Upgrade, report: Report): void {
  const { method, param, code, err } = report;
  if (param !== undefined) upgrade.result(param);
  else if (method !== 'update') return;
  else if (hasFailed(report)) upgrade.end('failed', failureText(`${textOf(code) ?? '--'}-${textOf(err) ?? '--'}`));
  else if (is(code, wifiStages.downloadFailed)) upgrade.end('failed', t('下载失败'));
  else if (is(code, wifiStages.finished)) upgrade.result(2);
}
