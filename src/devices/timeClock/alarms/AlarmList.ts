/** A time clock's alarms. The slots are the clock's: none is added or removed here. */
import { Screen, watched } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { Busy } from '../../kit/line/Busy';
import { DeviceLink } from '../../kit/line/DeviceLink';
import { ListWait } from '../../kit/lists/ListWait';
import type { AlarmEditorParams } from './AlarmEditor';
import { type ClockAlarmRecord, dayText, readAlarms, toggled, writeAlarm } from './alarms';

export class AlarmList extends Screen<{ businessId: string; macAddress: string }> {
  readonly mac = this.params.macAddress;
  readonly state = watched({
    /** Nothing until the clock has told them. */
    alarms: undefined as ClockAlarmRecord[] | undefined,
  });
  readonly wait = new ListWait(this, () => this.link.command(() => this.find()));
  readonly busy = new Busy(this, { toast: true });

  readonly link: DeviceLink = new DeviceLink(this, {
    renewOn: ['refNaoZhongLieBiao'],
    connectQjMqtt: () => {
      this.link.subscribe(`ReturnAlarm${this.mac}`, 0);
      this.find();
    },
    reports: {
      [`ReturnAlarm${this.mac}`]: ({ method, alarm }) => {
        this.busy.answered();
        if (method !== 'find' && method !== 'add') return;
        // A clock without alarms may leave the list out; one that is known stays.
        this.state.alarms = Array.isArray(alarm) ? readAlarms(alarm) : (this.state.alarms ?? []);
        this.wait.came();
      },
    },
  });

  protected override open() {
    this.link.open();
    this.wait.begin();
  }

  private find() {
    this.link.publish(`Alarm${this.mac}`, `{method: "find",MAC:"${this.mac}"}`);
  }

  protected override close() {
    emit('refSheBeiZaiXian');
  }

  toggle(alarm: ClockAlarmRecord) {
    writeAlarm(this, toggled(alarm));
  }

  edit(value: ClockAlarmRecord) {
    const params: Partial<AlarmEditorParams> = { value, macAddress: this.mac, xingQi: dayText(value[2]) };
    this.place.navigate('SheBeiCaoZuoShouShiNaoZhongTianJiaScreen', params);
  }
}
