/** The page of one regulator of temperature or humidity: a device of the model series, or a channel of a controller. */
import { runInAction } from 'mobx';

import { Screen, watched } from '../../../navigation/Screen';
import { DateUtils } from '../../../shell/dates';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import type { Report } from '../../../shell/links/report';
import { maybeText } from '../../../shell/backEnd/records';
import { deviceOf } from '../../kit/binding/deviceOf';
import { Schedules } from '../../kit/schedules/Schedules';
import { Keypad } from '../../kit/entry/Keypad';
import { wifiUpgradeResult } from '../../kit/firmware/firmware';
import { Busy } from '../../kit/line/Busy';
import { flip, takeIn, turn } from '../../kit/line/turn';
import { TwoWayLink } from '../../kit/line/TwoWayLink';
import { moduleAddress } from '../../kit/line/texts';
import { numberOf } from '../../kit/readings/numberOf';
import type { Count } from '../../kit/readings/counts';
import { at } from '../../kit/readings/readings';
import { aboutDevice, liveRow, type LiveRow, type ThermostatSettingsParams } from '../../kit/settings/params';
import type { DeviceParams } from '../../record';
import { Commands } from '../Commands';
import { lists } from '../panel/lists';
import { Panel } from '../panel/Panel';
import { hasStartAndStop } from '../panel/values';
import { alarmsOf, type Counts, type ListName, singleCountsOf, singleStatusOf } from '../status';
import { History } from './History';
import { Offset } from './Offset';

/**
 * What the page is opened with. Besides being handed on to the settings page, `isDuoLu` decides
 * which events closing emits.
 */
export interface RegulatorParams extends DeviceParams {
  /** The record is that of a channel. */
  isDuoLu: boolean;
}

/** Until the device has counted. */
const firstCounts: Counts = {
  sequences: { current: 0, total: 10 },
  curves: { current: 0, total: 10 },
  intervals: { current: 0, total: 10 },
  actions: { current: 10, total: 20 },
  timers: { current: 0, total: 20 },
  loops: { current: 0, total: 20 },
};

/**
 * From a field of `alarms` to the method that sets it on the device: flipping `highOn` sends
 * `sw_otp`. The keys have to stay names of fields in `alarms`, because `flip` looks them up there.
 */
const alarmSwitches = { shutdown: 'alaoff', lowOn: 'sw_ltp', highOn: 'sw_otp' };
export type AlarmSwitch = keyof typeof alarmSwitches;

/**
 * Reports come in through `link`, pass `take`, and end up in `panel` and `alarms`; what the user
 * does goes out through `commands`. The fields are initialised from top to bottom and build on
 * each other, so their order matters: `mac` needs `device`, the topics need `mac`, and `commands`
 * needs `link` and `busy`.
 */
export class IndexWenDuZDLK8 extends Screen<RegulatorParams> {
  readonly device = deviceOf(this);
  readonly mac = this.device.macAddress;
  /**
   * A channel has no online topic of its own. Its suffix is taken off, so the page of `<mac>_2`
   * listens to `returnisonline<mac>`.
   */
  private readonly onlineTopic = `returnisonline${moduleAddress(this.mac)}`;
  /**
   * `zaiXian` is undefined until the broker has spoken, which is not the same as offline.
   */
  readonly state = watched({ zaiXian: undefined as boolean | undefined, guJianVersion: '' });
  /**
   * An empty report gives the fields without values. Later reports are taken into this same
   * object, so whoever observes it keeps seeing the changes.
   */
  readonly alarms = watched(alarmsOf([]));
  /** A row for each report, for the settings page. */
  private readonly daoChuData: LiveRow[] = [];

  /**
   * A command may cover the page; a pushed status, an inching answer or an upgrade result calls
   * `answered` to uncover it.
   */
  readonly busy = new Busy(this);
  readonly keypad = new Keypad(this);
  private readonly schedules = new Schedules(this, this.device, { fenLu: 1 });
  /**
   * The callbacks reach for `panel`, `commands` and `offset`, which are initialised further down.
   * They must therefore not run before the constructor is done; `open` is what starts the link.
   */
  private readonly link: TwoWayLink = new TwoWayLink(this, {
    macAddress: this.mac,
    lan: 'zdlk8',
    // A datagram stops at `take`, so it neither lifts the cover nor touches inching and offset.
    // The action makes observers see status and alarms change together.
    overLan: report => runInAction(() => void this.take(report)),
    renewOn: ['refSheBeiZaiXian'],
    connectQjMqtt: () => this.connectQjMqtt(),
    lacks: () => !this.panel.state.isHeard,
    reports: {
      [this.onlineTopic]: ({ isOnLine, version }) => {
        this.state.guJianVersion = maybeText(version) ?? '';
        // Only a literal `true` counts as online; a missing or differently typed value means
        // offline.
        this.state.zaiXian = isOnLine === true;
      },
      [`PROWT${this.mac}`]: {
        tm_return: report => runInAction(() => this.pushed(report)),
        // When the answer can't be read as a full set of counts, the empty object leaves the
        // present ones as they are.
        rAiTotal: ({ param }) => runInAction(() => this.panel.counted(singleCountsOf(param) ?? {})),
        // Even an answer without an array ends the waiting; it just leaves the inching values
        // alone.
        rself: ({ param }) => {
          if (Array.isArray(param)) this.panel.inching.reported(numberOf(at(param, 0)), numberOf(at(param, 1)));
          this.busy.answered();
        },
        upload: ({ param }) => {
          this.busy.answered();
          this.toast(wifiUpgradeResult(param));
        },
      },
    },
  });
  private readonly commands = new Commands(this.link, this.busy, this.mac);

  readonly panel: Panel = new Panel(this, {
    macAddress: this.mac,
    keypad: this.keypad,
    ranges: { delay: { least: 0, most: 9999, refusal: t('INDEXWENDU0109999之间') } },
    set: (method, value) => this.commands.wenDuSheBeiSet(method, value),
    // Unlike `set`, this sends the value wrapped in an array.
    steer: (method, value) => this.commands.commonArrayMessage(method, [value]),
    tell: (method, value) => this.commands.tell(method, value),
    // The inner quotes belong to the JSON text, so that the message reads `"param":"0"`.
    getJiDianQiZiSuo: () => this.commands.tell('rself', '"0"'),
    // Anything but a reported 0 blocks, and so does a value that is still undefined.
    faultBlocks: () => this.alarms.shutdown !== 0,
    keepsHeating: () => hasStartAndStop(this.panel.status.kind),
    restarts: 'always',
    idleTime: '--:--:--',
    countFor: list => this.countFor(list),
  });
  readonly offset = new Offset(this, value => this.commands.wenDuSheBeiSet('fix', value));
  /**
   * Handed over as a function because the unit is unknown at this point; the history polls it
   * until a report has brought one.
   */
  readonly history = new History(this, this.device, () => this.panel.status.unit);

  /**
   * The first counts go in before the link opens, so a list has numbers to show from the start and
   * a real answer can only come later.
   */
  protected override open() {
    this.panel.counted(firstCounts);
    // Puts the way to the settings page into the route's parameters, where code outside this class
    // can call it.
    this.place.setParams({ navigateCaoZuoPress: () => this.gengDuoCaoZuo() });
    this.history.danWeiQueRen();
    void this.schedules.getAllXunHuan();
    this.link.open();
    this.listen('refSheBeiXunHuan', () => void this.schedules.getAllXunHuan());
    // Looks up the unit and loads the samples again, as at the opening.
    this.listen('refWenDuParam', () => this.history.danWeiQueRen());
    // A list above may have gained or lost an entry.
    this.whenInFrontAgain(() => this.askCounts());
  }

  /**
   * The page of a channel leaves out the first event; the second goes out in both cases.
   */
  protected override close() {
    if (!this.params.isDuoLu) emit('refSheBeiFenLei');
    emit('refDuoLuGaiLanParam');
  }

  /** Nobody asks whether the device is online: the subscription brings what the broker has kept. */
  private connectQjMqtt() {
    // Subscribes first and asks afterwards, so that the answers to `find` and to the counts query
    // find a listener.
    const { link, mac } = this;
    link.subscribe(this.onlineTopic, 0);
    for (const verb of ['PROWT', 'returnport', 'ClientProducerToServer']) link.subscribe(verb + mac, 0);
    this.commands.find();
    link.publish(`findport${mac}`, link.lan.findText());
    this.askCounts();
  }

  private askCounts() {
    const text = `{"method":"rAiTotal","param":[1],"MAC":"${this.mac}","time":${DateUtils.getTimeStamp()}}`;
    this.link.publish(`APPWT${this.mac}`, text, 0);
  }

  /** What a push and a datagram have in common. Tells whether the report held a status. */
  private take(report: Report): boolean {
    // Without an array there is no status, and nothing may change: panel, alarms and collected
    // rows stay as they were. With one, a row is added whichever way the report came.
    const { param } = report;
    if (!Array.isArray(param)) return false;
    const status = singleStatusOf(report);
    this.panel.reported(status, param);
    takeIn(this.alarms, alarmsOf(param));
    this.daoChuData.push(liveRow(status.reading));
    return true;
  }

  private pushed(report: Report) {
    // A push without a status, such as a bare `tm_return`, leaves the cover up. The lines below
    // read what `take` has just stored, so they can't go before it.
    if (!this.take(report)) return;
    const { inching, keepTime } = this.panel.status;
    this.panel.inching.reported(inching, keepTime);
    this.offset.reported(this.alarms.offset);
    this.busy.answered();
  }

  /** The lists of programs count the actions, which all programs share. */
  private countFor(list: ListName): Count | undefined {
    // Loops and intervals need the id that the schedules query brings. Until then the user gets a
    // toast and the caller gets undefined, which keeps the list from opening.
    const needsLoop = list === 'loops' || list === 'intervals';
    if (needsLoop && !this.schedules.state.xunHuanBusinessId) return void this.toast(t('SC100087'));
    // Before the device has counted, curves thus give 10 of 20, the shared actions, while timers
    // give their own 0 of 20.
    return this.panel.counts[lists[list].isProgram ? 'actions' : list];
  }

  /**
   * The wanted state is given outright, so this works before the first report as well.
   */
  setPower(on: 0 | 1): void {
    turn(this, this.panel.status, 'power', on, () => this.commands.wenDuSheBeiSet('e_stop', on));
  }

  /**
   * The new value is the opposite of the reported one; while nothing is reported, nothing is sent.
   */
  flip(name: AlarmSwitch): void {
    flip(this, this.alarms, name, to => this.commands.wenDuSheBeiSet(alarmSwitches[name], to));
  }

  /**
   * Hands over a snapshot. The rows are copied, so reports that arrive later don't alter the list
   * the settings page was given.
   */
  gengDuoCaoZuo(): void {
    this.place.navigate('SheBeiCaoZuoIndexWenDuZDLK8CaoZuoScreen', {
      ...this.state,
      ...aboutDevice(this.device),
      ...this.link.lanAddress,
      isShare: this.device.share,
      isDuoLu: this.params.isDuoLu ?? false,
      wenDuParam: this.panel.wenDuParam,
      daoChuData: [...this.daoChuData],
      // The status names neither.
      chanPinGuJianVersion: null,
      chanPinXingHao: null,
    } satisfies ThermostatSettingsParams);
  }
}
