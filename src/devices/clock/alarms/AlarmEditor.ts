/** Changes one alarm slot. It works on a copy, and hears nothing of the clock. */
import { Screen, watched } from '../../../navigation/Screen';
import { ClockLink } from '../ClockLink';
import { type Alarm, alarmOf, type AlarmRecord, recordOf } from './alarm';

export interface AlarmEditorParams {
  macAddress: string;
  data: AlarmRecord;
  index: number;
  handleCustomButtonPress: () => void;
}

export class AlarmEditor extends Screen<AlarmEditorParams> {
  private readonly atOpening = alarmOf(this.params.data)!;
  readonly state = watched({ alarm: this.atOpening });
  private readonly link = new ClockLink(this, this.params.macAddress!);
  /** However often Save is tapped while the broker is away, the slot is written once, as it was saved last. */
  private toWrite?: Alarm;
  private written = false;

  protected override open() {
    this.place.setParams({ handleCustomButtonPress: () => this.save() });
    this.listen('refAlarmChongFu', record => this.change({ ...alarmOf(record) }));
  }

  change(fields: Partial<Alarm>) {
    this.state.alarm = { ...this.state.alarm, ...fields };
  }

  pickDays() {
    this.place.navigate('SheBeiCaoZuoIndexWeatherAlarmChongFuXuanZeScreen', { data: recordOf(this.state.alarm) });
  }

  pickBell() {
    this.place.navigate('SheBeiCaoZuoIndexWeatherAlarmLingShengXuanZeScreen', { data: recordOf(this.state.alarm) });
  }

  private save() {
    const before = recordOf(this.atOpening);
    const changed = recordOf(this.state.alarm).some((value, position) => value !== before[position]);
    this.toWrite = changed ? { ...this.state.alarm, enabled: 1 } : undefined;
    if (changed) this.link.line.command(() => this.modifyAlarm());
    else this.place.close();
  }

  private modifyAlarm() {
    if (this.written || !this.toWrite) return;
    this.written = true;
    this.link.setEntry('alarmset', recordOf(this.toWrite), this.params.index!);
    this.place.close();
  }
}
