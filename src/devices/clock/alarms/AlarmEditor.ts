/** Changes one alarm slot. It works on a copy, and hands only its changes to the list, which goes on hearing the clock. */
import { Screen, watched } from '../../../navigation/Screen';
import { ClockLine } from '../ClockLine';
import { type Alarm, alarmOf, type AlarmRecord, recordOf } from './alarm';

export interface AlarmEditorParams {
  macAddress: string;
  data: AlarmRecord;
  save: (changes: Partial<Alarm>) => void;
  handleCustomButtonPress: () => void;
}

export class AlarmEditor extends Screen<AlarmEditorParams> {
  private readonly atOpening = alarmOf(this.params.data)!;
  readonly state = watched({ alarm: this.atOpening });
  private readonly line = new ClockLine(this, this.params.macAddress!);
  /** However often Save is tapped while the broker is away, the slot is written once, as it was saved last. */
  private toWrite?: Partial<Alarm>;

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
    const before = Object.values(this.atOpening).map(String);
    const changes = Object.entries(this.state.alarm).filter(([, value], place) => String(value) !== before[place]);
    // One phone's hour and another's minute are a time that nobody has chosen.
    const { hour, minute } = this.state.alarm;
    const time = changes.some(([name]) => name === 'hour' || name === 'minute') ? { hour, minute } : {};
    this.toWrite = changes.length ? { ...Object.fromEntries(changes), ...time, enabled: 1 } : undefined;
    if (!this.toWrite) return this.place.close();
    this.line.link.command(() => {
      if (!this.toWrite || !this.isOpen) return;
      this.params.save!(this.toWrite);
      this.toWrite = undefined;
      this.place.close();
    });
  }
}
