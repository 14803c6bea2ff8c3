/** A time clock's alarms. The slots are the clock's: none is added or removed here. */
import { Screen, observableState } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { BusyOverlay } from '../../kit/link/BusyOverlay';
import { DeviceLink } from '../../kit/link/DeviceLink';
import { ListRequest } from '../../kit/lists/ListRequest';
import type { AlarmEditorParams } from './AlarmEditor';
import { type ClockAlarmRecord, formatDayFlags, parseAlarms, createToggledAlarm, sendAlarm } from './alarms';

export class AlarmList extends Screen<{ businessId: string; macAddress: string }> {
  readonly mac = this.params.macAddress;
  readonly state = observableState({
    /** Nothing until the clock has told them. */
    alarms: undefined as ClockAlarmRecord[] | undefined,
  });
  readonly listRequest = new ListRequest(this, () => this.link.command(() => this.find()));
  readonly busy = new BusyOverlay(this, { toast: true });

  readonly link: DeviceLink = new DeviceLink(this, {
    reconnectOn: ['refNaoZhongLieBiao'],
    connectQjMqtt: () => {
      this.link.subscribe(`ReturnAlarm${this.mac}`, 0);
      this.find();
    },
    reportHandlers: {
      [`ReturnAlarm${this.mac}`]: ({ method, alarm }) => {
        this.busy.hide();
        if (method !== 'find' && method !== 'add') return;
        // A clock without alarms may leave the list out; one that is known stays.
        this.state.alarms = Array.isArray(alarm) ? parseAlarms(alarm) : (this.state.alarms ?? []);
        this.listRequest.finish();
      },
    },
  });

  protected override onOpen() {
    this.link.open();
    this.listRequest.start();
  }

  private find() {
    this.link.publish(`Alarm${this.mac}`, `{method: "find",MAC:"${this.mac}"}`);
  }

  protected override onClose() {
    emit('refSheBeiZaiXian');
  }

  toggle(alarm: ClockAlarmRecord) {
    sendAlarm(this, createToggledAlarm(alarm));
  }

  openEditor(value: ClockAlarmRecord) {
    const params: Partial<AlarmEditorParams> = { value, macAddress: this.mac, xingQi: formatDayFlags(value[2]) };
    this.navigation.navigate('SheBeiCaoZuoShouShiNaoZhongTianJiaScreen', params);
  }
}
