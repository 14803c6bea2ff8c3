/** What each channel regulates and which sensor feeds it. Other types need a new pairing, which the device asks for. */
import { Screen, observableState } from '../../../navigation/Screen';
import { showEntryOptimistically } from '../../../shell/links/optimistic';
import type { Report } from '../../../shell/links/report';
import { asOptionalText } from '../../../shell/backEnd/records';
import { removeDevice } from '../../kit/binding/deviceCalls';
import { commandText } from '../../kit/link/commandTexts';
import { DeviceLink, presenceHandler } from '../../kit/link/DeviceLink';
import { PendingConfirmation } from '../../kit/link/PendingConfirmation';
import { numberOf } from '../../kit/readings/numberOf';
import { itemAt, isCode } from '../../kit/readings/readings';
import type { SettingsParams } from '../../kit/settings/params';

export interface Sensor {
  /** All others measure temperature and humidity. */
  isProbe: boolean;
  options: string[];
  /** The index of the option in force. */
  selectedOption: number;
}

function parseSensor(entry: unknown): Sensor {
  const { type, V, X } = Object(entry) as Report;
  const options = Array.isArray(V) ? V.map(option => asOptionalText(option) ?? '--') : [];
  return { isProbe: type === 'T', options, selectedOption: numberOf(X) };
}

export class ChannelSetup extends Screen<SettingsParams> {
  private readonly mac = this.params.macAddress ?? '';
  readonly state = observableState({
    /** For each channel, the index of its sensor. */
    tongDaoInfo: [] as number[],
    chuanGanQiList: [] as Sensor[],
    /** 0 temperature, 1 humidity: the device's first word of each channel, then the user's. */
    pro_type: [] as number[],
    /** The question before the deletion. */
    shanChuSheBei: false,
  });
  private readonly link: DeviceLink = new DeviceLink(this, {
    connectQjMqtt: () => this.connectQjDyMqtt(),
    needsData: () => !this.state.tongDaoInfo.length || !this.state.chuanGanQiList.length,
    reportHandlers: {
      ...presenceHandler(this.mac),
      [`PROWT${this.mac}`]: {
        ch_info: ({ param, del }) => {
          const needsPairing = isCode(del, 1);
          if (Array.isArray(param)) this.applyChannels(param, needsPairing);
          if (needsPairing) this.state.shanChuSheBei = true;
        },
        sensor_opt: ({ param }) => {
          if (Array.isArray(param)) this.state.chuanGanQiList = param.map(parseSensor);
        },
      },
    },
  });

  protected override onOpen() {
    this.link.open();
  }

  private connectQjDyMqtt() {
    this.link.subscribe(`PROWT${this.mac}`, 1);
    this.publishCommand('ch_info');
    this.publishCommand('sensor_opt');
  }

  private readonly pendingTypes = new PendingConfirmation(this, () => this.publishCommand('ch_info'));

  /** Types that the device has heard of stay as they were chosen, though it goes on with the old ones until it is paired. */
  private applyChannels(entries: unknown[], needsPairing: boolean) {
    const { state, pendingTypes } = this;
    const types = entries.map(entry => numberOf(itemAt(entry, 0)));
    const shownTypes = pendingTypes.hasTimedOut && !needsPairing ? [] : state.pro_type;
    if (pendingTypes.hasTimedOut || needsPairing || String(types) === String(shownTypes)) pendingTypes.markConfirmed();
    state.pro_type = [...shownTypes, ...types.slice(shownTypes.length)];
    state.tongDaoInfo = entries.map(entry => numberOf(itemAt(entry, 1)));
  }

  /** Now or never. */
  private publishCommand(method: string, numbers?: readonly number[]) {
    this.link.publish(`APPWT${this.mac}`, commandText(method, numbers ? `[${numbers.join(',')}]` : '""'));
  }

  /** The text carries every channel's type, so it waits until all are known. */
  setType(ch: number, type: number): void {
    this.pendingTypes.markSent();
    showEntryOptimistically(this.state, 'pro_type', ch, type, () => {
      const types = this.state.pro_type;
      if (types.every(Number.isFinite)) this.publishCommand('pro_type', types);
    });
  }

  setSensor(ch: number, sensor: number): void {
    this.publishCommand('ch_sensor', [ch, sensor]);
  }

  setOption(sensor: number, option: number): void {
    this.publishCommand('sensor_type', [sensor, option]);
  }

  /** The dialog stays until the page goes. */
  async shanChuSheBei(): Promise<void> {
    await removeDevice(this, this.params.sheBeiBusinessId ?? '');
  }
}
