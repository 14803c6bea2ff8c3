/** The clock's alarm slots, each to be switched or opened. */
import { Screen, watched } from '../../../navigation/Screen';
import { showEntryEarly } from '../../../shell/links/early';
import { type BelowClock, ClockLine } from '../ClockLine';
import { listOf } from '../lists';
import { type Alarm, alarmOf, recordOf } from './alarm';

export class AlarmList extends Screen<BelowClock> {
  /** A row's place is its slot, so one that can't be read keeps its place. */
  readonly state = watched({ rows: [] as (Alarm | undefined)[] });

  readonly line: ClockLine = new ClockLine(this, this.params.params!.shebeiValue.macAddress, {
    subscribes: { PROWT: 1 },
    asks: () => this.line.ask('alarmlist'),
    lacks: () => !this.state.rows.length,
    reports: {
      alarmlist: ({ param }) => {
        this.state.rows = listOf(param)?.map(alarmOf) ?? this.state.rows;
        this.line.busy.answered();
      },
    },
  });

  protected override open() {
    this.line.busy.caoZuoZhongEnable();
    this.line.open();
  }

  /** The row shows it at once, or the next tap would bring the old one back. */
  change(index: number, fields: Partial<Alarm>) {
    const alarm = { ...this.state.rows[index]!, ...fields };
    showEntryEarly(this.state, 'rows', index, alarm, () =>
      this.line.command(() => this.line.setEntry('alarmset', recordOf(alarm), index)),
    );
  }

  edit(index: number) {
    const alarm = this.state.rows[index]!;
    const save = (changes: Partial<Alarm>) => this.change(index, { ...alarm, ...this.state.rows[index], ...changes });
    const params = { macAddress: this.line.mac, data: recordOf(alarm), save };
    this.place.navigate('SheBeiCaoZuoIndexWeatherAlarmEditScreen', params);
  }
}
