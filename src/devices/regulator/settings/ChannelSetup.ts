/**
 * Sets for each channel whether it regulates temperature or humidity (its type), and which sensor it uses. After some
 * changes of a type, the device asks to be deleted and paired again. The new type only takes effect after that.
 */
import { Screen, observableState } from '../../../navigation/Screen';
import { showEntryOptimistically } from '../../../shell/links/optimisticUpdates';
import type { Report } from '../../../shell/links/report';
import { asOptionalText } from '../../../shell/backEnd/records';
import { removeDevice } from '../../kit/binding/deviceRequests';
import { formatCommand } from '../../kit/link/commandTexts';
import { BrokerLink, repeatQueriesWhenOnline } from '../../kit/link/BrokerLink';
import { PendingConfirmation } from '../../kit/link/PendingConfirmation';
import { parseNumber } from '../../kit/readings/parseNumber';
import { itemAt, equalsCode } from '../../kit/readings/readings';
import type { SettingsParams } from '../../kit/settings/params';

export interface Sensor {
  /** Whether this is a temperature probe. All other sensors measure temperature and humidity. */
  isProbe: boolean;
  options: string[];
  /** The index of the selected option. */
  selectedOption: number;
}

/** The positions in the reported entry of a channel. */
const entryPositions = { type: 0, sensor: 1 };

function parseSensor(entry: unknown): Sensor {
  const { type, V, X } = Object(entry) as Report;
  const options = Array.isArray(V) ? V.map(option => asOptionalText(option) ?? '--') : [];
  return { isProbe: type === 'T', options, selectedOption: parseNumber(X) };
}

export class ChannelSetup extends Screen<SettingsParams> {
  private readonly mac = this.params.macAddress ?? '';
  readonly state = observableState({
    /** "Channel info": for each channel, the index of its sensor. */
    tongDaoInfo: [] as number[],
    /** "Sensor list". */
    chuanGanQiList: [] as Sensor[],
    /** For each channel: 0 for temperature, 1 for humidity. */
    pro_type: [] as number[],
    /** Whether the dialog that offers to delete the device is open. */
    shanChuSheBei: false,
  });
  private readonly link: BrokerLink = new BrokerLink(this, {
    connectQjMqtt: () => this.connectQjDyMqtt(),
    needsData: () => !this.state.tongDaoInfo.length || !this.state.chuanGanQiList.length,
    reportHandlers: {
      ...repeatQueriesWhenOnline(this.mac),
      [`PROWT${this.mac}`]: {
        ch_info: ({ param, del }) => {
          const needsPairing = equalsCode(del, 1);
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

  /** Subscribes to the device's reports and queries the channels and sensors. */
  private connectQjDyMqtt() {
    this.link.subscribe(`PROWT${this.mac}`, 1);
    this.publishCommand('ch_info');
    this.publishCommand('sensor_opt');
  }

  private readonly pendingTypes = new PendingConfirmation(this, () => this.publishCommand('ch_info'));

  /**
   * Updates the sensor of each channel from a report. The types stay as the user has chosen them, because the device
   * reports the old types until it is paired again.
   */
  private applyChannels(entries: unknown[], needsPairing: boolean) {
    const { state, pendingTypes } = this;
    const { hasTimedOut } = pendingTypes;
    const reportedTypes = entries.map(entry => parseNumber(itemAt(entry, entryPositions.type)));
    // If the device has neither confirmed the new types in time nor asked to be paired again, show the reported types.
    const isCommandLost = hasTimedOut && !needsPairing;
    const keptTypes = isCommandLost ? [] : state.pro_type;
    const isConfirmed = String(reportedTypes) === String(keptTypes);
    if (hasTimedOut || needsPairing || isConfirmed) pendingTypes.markConfirmed();
    const typesOfNewChannels = reportedTypes.slice(keptTypes.length);
    state.pro_type = [...keptTypes, ...typesOfNewChannels];
    state.tongDaoInfo = entries.map(entry => parseNumber(itemAt(entry, entryPositions.sensor)));
  }

  /** Sends a command now. If the broker is disconnected, the command is lost. */
  private publishCommand(method: string, numbers?: readonly number[]) {
    this.link.publish(`APPWT${this.mac}`, formatCommand(method, numbers ? `[${numbers.join(',')}]` : '""'));
  }

  /**
   * Sets whether a channel regulates temperature (0) or humidity (1). The command contains the types of all channels,
   * so it is only sent if all of them are known.
   */
  setType(channelIndex: number, type: number): void {
    this.pendingTypes.expectConfirmation();
    showEntryOptimistically(this.state, 'pro_type', channelIndex, type, () => {
      const types = this.state.pro_type;
      if (types.every(Number.isFinite)) this.publishCommand('pro_type', types);
    });
  }

  setSensor(channelIndex: number, sensor: number): void {
    this.publishCommand('ch_sensor', [channelIndex, sensor]);
  }

  setOption(sensor: number, option: number): void {
    this.publishCommand('sensor_type', [sensor, option]);
  }

  /** Deletes the device. The dialog stays open until the screen closes. */
  async shanChuSheBei(): Promise<void> {
    await removeDevice(this, this.params.sheBeiBusinessId ?? '');
  }
}
