/** Changes one alarm slot. It works on a copy, and hands only its changes to the list, which goes on hearing the clock. */
import { Screen, observableState } from '../../../navigation/Screen';
import { ClockLink } from '../ClockLink';
import { type Alarm, parseAlarm, type AlarmRecord, toAlarmRecord } from './alarm';

export interface AlarmEditorParams {
  macAddress: string;
  data: AlarmRecord;
  save: (changes: Partial<Alarm>) => void;
  handleCustomButtonPress: () => void;
}

export class AlarmEditor extends Screen<AlarmEditorParams> {
  private readonly initialAlarm = parseAlarm(this.params.data)!;
  readonly state = observableState({ alarm: this.initialAlarm });
  private readonly link = new ClockLink(this, this.params.macAddress!);
  /** However often Save is tapped while the broker is away, the slot is written once, as it was saved last. */
  private pendingChanges?: Partial<Alarm>;

  protected override onOpen() {
    this.navigation.setParams({ handleCustomButtonPress: () => this.save() });
    this.listen('refAlarmChongFu', record => this.change({ ...parseAlarm(record) }));
  }

  change(fields: Partial<Alarm>) {
    this.state.alarm = { ...this.state.alarm, ...fields };
  }

  openDayPicker() {
    this.navigation.navigate('SheBeiCaoZuoIndexWeatherAlarmChongFuXuanZeScreen', {
      data: toAlarmRecord(this.state.alarm),
    });
  }

  openBellPicker() {
    this.navigation.navigate('SheBeiCaoZuoIndexWeatherAlarmLingShengXuanZeScreen', {
      data: toAlarmRecord(this.state.alarm),
    });
  }

  private save() {
    const initialValues = Object.values(this.initialAlarm).map(String);
    const changes = Object.entries(this.state.alarm).filter(
      ([, value], position) => String(value) !== initialValues[position],
    );
    // One phone's hour and another's minute are a time that nobody has chosen.
    const { hour, minute } = this.state.alarm;
    const time = changes.some(([name]) => name === 'hour' || name === 'minute') ? { hour, minute } : {};
    this.pendingChanges = changes.length ? { ...Object.fromEntries(changes), ...time, enabled: 1 } : undefined;
    if (!this.pendingChanges) return this.navigation.close();
    this.link.deviceLink.command(() => {
      if (!this.pendingChanges || !this.isOpen) return;
      this.params.save!(this.pendingChanges);
      this.pendingChanges = undefined;
      this.navigation.close();
    });
  }
}
