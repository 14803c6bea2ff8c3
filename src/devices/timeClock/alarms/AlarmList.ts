/** The alarms of a time clock. The user can change and disable them, but not add or delete any. */
import { Screen, observableState } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { BusyOverlay } from '../../kit/link/BusyOverlay';
import { BrokerLink } from '../../kit/link/BrokerLink';
import { ListRequest } from '../../kit/lists/ListRequest';
import type { AlarmEditorParams } from './AlarmEditor';
import { type ClockAlarmRecord, formatDayFlags, parseAlarms, createToggledAlarm, sendAlarm } from './alarms';

export class AlarmList extends Screen<{ businessId: string; macAddress: string }> {
  readonly mac = this.params.macAddress;
  readonly state = observableState({
    /** `undefined` until the clock sends them. */
    alarms: undefined as ClockAlarmRecord[] | undefined,
  });
  readonly listRequest = new ListRequest(this, () => this.link.sendWhenConnected(() => this.queryAlarms()));
  readonly busy = new BusyOverlay(this);

  readonly link: BrokerLink = new BrokerLink(this, {
    refreshOn: ['refNaoZhongLieBiao'],
    connectQjMqtt: () => {
      this.link.subscribe(`ReturnAlarm${this.mac}`, 0);
      this.queryAlarms();
    },
    reportHandlers: {
      [`ReturnAlarm${this.mac}`]: ({ method, alarm }) => {
        this.busy.hide();
        if (method !== 'find' && method !== 'add') return;
        // If the reply has no list, keep the known alarms. A clock without alarms may leave out the list.
        this.state.alarms = Array.isArray(alarm) ? parseAlarms(alarm) : (this.state.alarms ?? []);
        this.listRequest.stopWaiting();
      },
    },
  });

  protected override onOpen() {
    this.link.open();
    this.listRequest.startWaiting();
  }

  private queryAlarms() {
    this.link.publish(`Alarm${this.mac}`, `{method: "find",MAC:"${this.mac}"}`);
  }

  protected override onClose() {
    emit('refSheBeiZaiXian');
  }

  toggleAlarm(alarm: ClockAlarmRecord) {
    sendAlarm(this, createToggledAlarm(alarm));
  }

  openEditor(value: ClockAlarmRecord) {
    const params: Partial<AlarmEditorParams> = { value, macAddress: this.mac, xingQi: formatDayFlags(value[2]) };
    this.navigation.navigate('SheBeiCaoZuoShouShiNaoZhongTianJiaScreen', params);
  }
}
