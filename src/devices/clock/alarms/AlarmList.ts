/** The clock's alarm slots, each to be switched or opened. */
import { Screen, observableState } from '../../../navigation/Screen';
import { showEntryOptimistically } from '../../../shell/links/optimistic';
import { type ClockSubpageParams, ClockLink } from '../ClockLink';
import { asOptionalList } from '../listItems';
import { type Alarm, parseAlarm, toAlarmRecord } from './alarm';

export class AlarmList extends Screen<ClockSubpageParams> {
  /** A row's place is its slot, so one that can't be read keeps its place. */
  readonly state = observableState({ rows: [] as (Alarm | undefined)[] });

  readonly link: ClockLink = new ClockLink(this, this.params.params!.shebeiValue.macAddress, {
    subscriptions: { PROWT: 1 },
    sendQueries: () => this.link.query('alarmlist'),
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

  /** The row shows it at once, or the next tap would bring the old one back. */
  change(index: number, fields: Partial<Alarm>) {
    const alarm = { ...this.state.rows[index]!, ...fields };
    showEntryOptimistically(this.state, 'rows', index, alarm, () =>
      this.link.command(() => this.link.publishEntry('alarmset', toAlarmRecord(alarm), index)),
    );
  }

  openEditor(index: number) {
    const alarm = this.state.rows[index]!;
    const save = (changes: Partial<Alarm>) => this.change(index, { ...alarm, ...this.state.rows[index], ...changes });
    const params = { macAddress: this.link.mac, data: toAlarmRecord(alarm), save };
    this.navigation.navigate('SheBeiCaoZuoIndexWeatherAlarmEditScreen', params);
  }
}
