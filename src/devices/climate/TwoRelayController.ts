/** The controller that has a topic for each value. It counts in °C whatever is shown, and a range goes out with "Save". */
import { DateUtils } from '../../shell/dates';
import { ifLost } from '../../shell/links/early';
import type { Report } from '../../shell/links/report';
import { Inching } from '../kit/entry/Inching';
import type { PowerOnCode } from '../kit/entry/PowerOnDialog';
import { bounded, decimalTextFilter } from '../kit/entry/typed';
import { flip, takeIn, turn } from '../kit/line/turn';
import { DeviceLink } from '../kit/line/DeviceLink';
import { Unconfirmed } from '../kit/line/Unconfirmed';
import { numberOf } from '../kit/readings/numberOf';
import { rounded, shifted } from '../kit/readings/decimals';
import { toCelsius, toFahrenheit } from '../kit/readings/degrees';
import { asTold, at, is, textOf } from '../kit/readings/readings';
import type { WorkState } from '../kit/readings/workStates';
import { type Bound, bounds, type Channel } from './Channel';
import { ClimateController, type Look, type Unit } from './ClimateController';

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
const queries: [verb: string, method: string, timed?: true][] = [
  ['findisonline', 'isOnline'],
  ['/findtempunit', 'findTempUnit'],
  ['/findrhtemp', 'findrhtemp', true],
  ['/findrhtempmodel', 'findRhTempModel', true],
  ['/findstartendtemp', 'findStartEndTemp'],
  ['/findstartendrh', 'findStartEndRh'],
  ['/findsdstatus', 'findsdstatus'],
];

type Relay = readonly [off: WorkState, on: WorkState];
/** By channel. A start below the end drives the reading up, one above it down. */
const works: readonly [Record<'up' | 'down', Relay>, Record<'up' | 'down', Relay>] = [
  {
    up: [
      { picture: 'heatOff', text: 'SC1000224' },
      { picture: 'heat', text: 'SC1000259', active: 'warm' },
    ],
    down: [
      { picture: 'coolOff', text: 'SC1000226' },
      { picture: 'cool', text: 'SC1000225', active: 'cool' },
    ],
  },
  {
    up: [
      { picture: 'humidifyOff', text: 'SC1000227' },
      { picture: 'humidify', text: 'SC1000260', active: 'cool' },
    ],
    down: [
      { picture: 'dehumidifyOff', text: 'SC1000229' },
      { picture: 'dehumidify', text: 'SC1000228', active: 'warm' },
    ],
  },
];

const limits = { C: [-40, 110], F: [-40, 230], humidity: [0, 100] } as const;

/** From the other unit. The first rounding takes away what binary fractions have added. */
const inUnit = (unit: Unit, degrees: unknown, decimals: number): string | undefined =>
  rounded(rounded(unit === 'F' ? toFahrenheit(numberOf(degrees)) : toCelsius(numberOf(degrees)), 9), decimals);

const powerOnOf = (code: unknown) => ([0, 1, 2] as const).find(known => is(code, known));

/** The second channel's seconds may be typed as 0 without minutes; Confirm then refuses. */
class SecondInching extends Inching {
  override setMiao(text: string): void {
    if (is(text, 0)) this.form.change({ ...this.times, baoChiShiJian: text });
    else super.setMiao(text);
  }
}

export class IndexWenShiDu01 extends ClimateController {
  readonly look: Look = {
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
    new SecondInching(this, () => this.getJiDianQiZiSuo(this.humidity)),
  ] as const;

  protected readonly link: DeviceLink = new DeviceLink(this, {
    renewOn: ['refSheBeiZaiXian'],
    connectQjMqtt: () => {
      for (const topic of topics) this.link.subscribe(topic.replace('#', this.mac), 0);
      for (const [verb, method, timed] of queries)
        this.tell(verb, method, timed ? `"", "time":${DateUtils.getTimeStamp()}` : '""');
    },
    lacks: () => {
      const told = this.channels.flatMap(({ state, range }) => [state.reading, range.told.start]);
      const { unit, isZiDong } = this.state;
      return [unit, isZiDong, this.temperature.state.shangDianStatus, ...told].includes(undefined);
    },
    reports: {
      [`${this.mac}/returnisonline`]: report => {
        this.state.zaiXian = Boolean(report['isOnLine']);
        this.versionReported(report);
      },
      [`${this.mac}/returnversion`]: report => this.versionReported(report),
      [`${this.mac}/returnrhtempmodel`]: ({ model }) =>
        model !== undefined && takeIn(this.state, { isZiDong: model === 'Z' }),
      [`${this.mac}/returntempunit`]: this.answer('unit', unit => {
        this.newUnit.told();
        this.showIn(unit === 'C' ? 'C' : 'F');
      }),
      [`${this.mac}/returnrhtemp`]: this.answer('param', param => this.readingsReported(param)),
      [`${this.mac}/returnstartendtemp`]: this.answer('param', param => this.rangeReported(this.temperature, param)),
      [`${this.mac}/returnstartendrh`]: this.answer('param', param => this.rangeReported(this.humidity, param)),
      [`${this.mac}/returnrealtemp`]: this.answer('param', param => offsetReported(this.temperature, asTold(param))),
      [`${this.mac}/returnrealrh`]: this.answer('param', param => offsetReported(this.humidity, rounded(param, 1))),
      [`${this.mac}/returnjdqkg`]: this.answer('param', param => this.relaysReported(param)),
      [`${this.mac}/returnupdate`]: this.answer('update', code => this.upgrade.result(code)),
      [`${this.mac}/returnsdstatus`]: report => this.powerOnReported(report),
      [`${this.mac}/returnselflock`]: ({ commandContent }) => this.inchingReported(commandContent),
    },
  });

  /** A reply that lowers the cover, whichever command has raised it; but not without its field. */
  private answer(field: string, take: (value: unknown) => void) {
    return (report: Report) => {
      if (report[field] === undefined || report[field] === null) return;
      take(report[field]);
      this.busy.answered();
    };
  }

  private versionReported({ version }: Report) {
    this.state.guJianVersion = textOf(version) ?? this.state.guJianVersion;
  }

  private shown({ isTemperature }: Channel, value: unknown): string | undefined {
    return isTemperature && this.state.unit === 'F' ? inUnit('F', value, 1) : rounded(value, 1);
  }

  private readingsReported(param: unknown) {
    const readings = [this.shown(this.temperature, at(param, 0)), asTold(at(param, 1))];
    for (const { state, index } of this.channels) state.reading = readings[index] ?? state.reading;
    this.relaysReported([at(param, 2), at(param, 3)]);
    this.setSheBeiGongZuoStatus();
  }

  private relaysReported(param: unknown) {
    for (const { state, index } of this.channels) {
      const relay = numberOf(at(param, index));
      if (relay === 0 || relay === 1) takeIn(state, { kaiGuan: relay === 1 });
    }
  }

  private rangeReported(channel: Channel, param: unknown) {
    const { told } = channel.range;
    const [start = told.start, end = told.end] = [0, 1].map(place => this.shown(channel, at(param, place)));
    channel.range.reported({ start, end });
    this.setSheBeiGongZuoStatus();
  }

  /** A range without a direction leaves the last word standing. */
  private setSheBeiGongZuoStatus() {
    for (const { state, range, index } of this.channels) {
      const way = numberOf(range.told.end) - numberOf(range.told.start);
      if (way && state.kaiGuan !== undefined) state.work = works[index][way > 0 ? 'up' : 'down'][state.kaiGuan ? 1 : 0];
    }
  }

  /** Some controllers send the single `state` of the relay families, which names nothing on the page. */
  private powerOnReported({ state, commandContent }: Report) {
    this.temperature.state.shangDianStatus = powerOnOf(state);
    for (const channel of this.channels) {
      const code = powerOnOf(at(commandContent, channel.index));
      if (code !== undefined) channel.powerOnReported(code);
    }
    this.busy.answered();
  }

  private inchingReported(content: unknown) {
    const [index = NaN, mode, seconds] = [0, 1, 2].map(place => numberOf(at(content, place)));
    const inching = this.inchings[index];
    if (!inching || !Number.isFinite(mode) || !Number.isFinite(seconds)) return;
    inching.reported(mode, seconds);
    this.busy.answered();
  }

  /** What is no number stays as it is, and an offset is never converted. Until the unit is known all are in °C. */
  private showIn(unit: Unit | undefined) {
    const isOther = (unit === 'F') !== (this.state.unit === 'F');
    this.state.unit = unit;
    if (!isOther) return;
    const { state, range } = this.temperature;
    const converted = (text: string | undefined) => inUnit(unit ?? 'C', text, 1) ?? text;
    const both = (texts: object) =>
      Object.fromEntries(Object.entries(texts).map(([bound, text]) => [bound, converted(text)]));
    state.reading = converted(state.reading);
    range.reported(both(range.told));
    range.change(both(range.changes));
  }

  private tell(verb: string, method: string, content: string) {
    this.link.publish(this.mac + verb, `{method: "${method}", mac: "${this.mac}", commandContent: ${content}}`);
  }

  /** Relays and inching have a form of their own. */
  private tellAsJson(verb: string, method: string, content: string) {
    this.link.publish(this.mac + verb, `{"method":"${method}","MAC":"${this.mac}","commandContent":${content}}`);
  }

  private readonly newUnit = new Unconfirmed(this, () => this.tell('/findtempunit', 'findTempUnit', '""'));

  chooseUnit(unit: Unit) {
    this.newUnit.changed();
    const before = this.state.unit;
    this.showIn(unit);
    this.busy.caoZuoZhongEnable();
    ifLost(
      () => this.showIn(before),
      () => this.link.command(() => this.tell('/settempunit', 'setTempUnit', `"${unit}"`)),
    );
  }

  sheZhiMoShi(automatic: boolean) {
    const send = () => this.tell('/setrhtempmodel', 'setRhTempModel', automatic ? '"Z"' : '"S"');
    turn(this, this.state, 'isZiDong', automatic, () => this.link.command(send));
  }

  /** Only this command counts the channels from 1. */
  kaiGuan({ state, index }: Channel) {
    flip(this, state, 'kaiGuan', to =>
      this.busy.commandThenCover(this.link, () => this.tellAsJson('/setjdqkg', 'setJdqKg', `[${index + 1},${to}]`)),
    );
  }

  protected upShangDianStatus({ index }: Channel, code: PowerOnCode) {
    this.link.command(() => this.tell('/updatesdstatus', 'updatesdstatus', `[${index},${code}]`));
  }

  override typeBound({ isTemperature, range }: Channel, bound: Bound, typed: string) {
    const text = decimalTextFilter(typed, { decimals: 1, negative: isTemperature });
    const [least, most] = limits[isTemperature ? (this.state.unit ?? 'C') : 'humidity'];
    range.change({ [bound]: bounded(text, least, most) });
  }

  override save(channel: Channel) {
    const range = bounds.map(bound => this.boundOnWire(channel, channel.range.shown[bound]));
    if (range.includes(undefined)) return this.refuseEntry();
    const send = () => {
      if (channel.isTemperature) this.tell('/setstartendtemp', 'setStartEndTemp', `[${range.join(',')}]`);
      else this.tell('/setstartendrh', 'setStartEndRh', `[${range.join(',')}]`);
    };
    channel.range.send(() => this.busy.commandThenCover(this.link, send));
  }

  /** A field that was emptied counts as 0; one that has never held anything does not. */
  private boundOnWire({ isTemperature }: Channel, text: string | undefined): string | undefined {
    const value = text === '' ? 0 : text;
    if (!isTemperature) return shifted(value, 0);
    return this.state.unit === 'F' ? inUnit('C', value, 6) : rounded(value, 6);
  }

  protected jiaoZheng({ state, isTemperature }: Channel, offset: string) {
    state.isShowJiaoZheng = false;
    this.busy.commandThenCover(this.link, () => {
      if (isTemperature) this.tell('/setrealtemp', 'setRealTemp', offset);
      else this.tell('/setrealrh', 'setRealRh', offset);
    });
  }

  private getJiDianQiZiSuo({ index }: Channel) {
    this.link.command(() => this.tellAsJson('/findselflock', 'findselflock', `"${index}"`));
  }

  override jiDianQiZiSuoUpdate({ index }: Channel) {
    const cover = () => this.busy.hold();
    this.inchings[index].save(this.link, cover, (mode, seconds) =>
      this.tellAsJson('/setselflock', 'setselflock', `["${index}","${mode}","${seconds}"]`),
    );
  }
}

function offsetReported({ offset }: Channel, text: string | undefined) {
  if (text !== undefined) offset.reported({ text });
}
