/** The list of the clock's alarms. The user can turn them on and off, and open them to edit them. */
import { Screen, observableState } from '../../../navigation/Screen';
import { showEntryOptimistically } from '../../../shell/links/optimisticUpdates';
import { type ClockSubpageParams, ClockLink } from '../ClockLink';
import { asOptionalList } from '../listItems';
import { type Alarm, parseAlarm, toAlarmRecord } from './alarm';

export class AlarmList extends Screen<ClockSubpageParams> {
  /**
   * An alarm is identified by its position, so an alarm that can't be parsed is `undefined` instead of being left out.
   */
  readonly state = observableState({ rows: [] as (Alarm | undefined)[] });

  readonly link: ClockLink = new ClockLink(this, this.params.params!.shebeiValue!.macAddress, {
    subscriptions: { PROWT: 1 },
    sendInitialQueries: () => this.link.sendQueries('alarmlist'),
    needsData: () => !this.state.rows.length,
    reportHandlers: {
      alarmlist: ({ param }) => {
        this.state.rows = asOptionalList(param)?.map(parseAlarm) ?? this.state.rows;
        this.link.busy.hide();
      },
    },
  });

  protected override onOpen() {
    this.link.busy.caoZuoZhongEnable();
    this.link.open();
  }

  /**
   * Changes an alarm. The command contains the whole alarm, so the list is updated at once: the next command must
   * include this change, even if the clock hasn't confirmed it yet.
   */
  changeAlarm(index: number, changes: Partial<Alarm>) {
    const alarm = { ...this.state.rows[index]!, ...changes };
    showEntryOptimistically(this.state, 'rows', index, alarm, () =>
      this.link.sendWithOverlay(() => this.link.publishListEntry('alarmset', toAlarmRecord(alarm), index)),
    );
  }

  openEditor(index: number) {
    const openedAlarm = this.state.rows[index]!;
    const save = (changes: Partial<Alarm>) => {
      // The clock may have reported a newer alarm meanwhile. It is `undefined` if it couldn't be parsed.
      const latestAlarm = this.state.rows[index] ?? openedAlarm;
      this.changeAlarm(index, { ...latestAlarm, ...changes });
    };
    const params = { macAddress: this.link.mac, data: toAlarmRecord(openedAlarm), save };
    this.navigation.navigate('SheBeiCaoZuoIndexWeatherAlarmEditScreen', params);
  }
}
