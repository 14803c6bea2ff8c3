/** What each channel regulates and which sensor feeds it. Other types need a new pairing, which the device asks for. */
import { Screen, watched } from '../../../navigation/Screen';
import { showEntryEarly } from '../../../shell/links/early';
import type { Report } from '../../../shell/links/report';
import { maybeText } from '../../../shell/backEnd/records';
import { removeDevice } from '../../kit/binding/calls';
import { commandText } from '../../kit/line/texts';
import { DeviceLink, presenceOf } from '../../kit/line/DeviceLink';
import { Unconfirmed } from '../../kit/line/Unconfirmed';
import { numberOf } from '../../kit/readings/numberOf';
import { at, is } from '../../kit/readings/readings';
import type { SettingsParams } from '../../kit/settings/params';

export interface Sensor {
  /** All others measure temperature and humidity. */
  isProbe: boolean;
  options: string[];
  /** The index of the option in force. */
  chosen: number;
}

function sensorOf(entry: unknown): Sensor {
  const { type, V, X } = Object(entry) as Report;
  const options = Array.isArray(V) ? V.map(option => maybeText(option) ?? '--') : [];
  return { isProbe: type === 'T', options, chosen: numberOf(X) };
}

export class IndexDuoLuTongDao extends Screen<SettingsParams> {
  private readonly mac = this.params.macAddress ?? '';
  readonly state = watched({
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
    lacks: () => !this.state.tongDaoInfo.length || !this.state.chuanGanQiList.length,
    reports: {
      ...presenceOf(this.mac),
      [`PROWT${this.mac}`]: {
        ch_info: ({ param, del }) => {
          const asksToPairAgain = is(del, 1);
          if (Array.isArray(param)) this.channelsReported(param, asksToPairAgain);
          if (asksToPairAgain) this.state.shanChuSheBei = true;
        },
        sensor_opt: ({ param }) => {
          if (Array.isArray(param)) this.state.chuanGanQiList = param.map(sensorOf);
        },
      },
    },
  });

  protected override open() {
    this.link.open();
  }

  private connectQjDyMqtt() {
    this.link.subscribe(`PROWT${this.mac}`, 1);
    this.tell('ch_info');
    this.tell('sensor_opt');
  }

  private readonly newTypes = new Unconfirmed(this, () => this.tell('ch_info'));

  /** Types that the device has heard of stay as they were chosen, though it goes on with the old ones until it is paired. */
  private channelsReported(entries: unknown[], asksToPairAgain: boolean) {
    const { state, newTypes } = this;
    const types = entries.map(entry => numberOf(at(entry, 0)));
    const known = newTypes.isInDoubt && !asksToPairAgain ? [] : state.pro_type;
    if (newTypes.isInDoubt || asksToPairAgain || String(types) === String(known)) newTypes.told();
    state.pro_type = [...known, ...types.slice(known.length)];
    state.tongDaoInfo = entries.map(entry => numberOf(at(entry, 1)));
  }

  /** Now or never. */
  private tell(method: string, list?: readonly number[]) {
    this.link.publish(`APPWT${this.mac}`, commandText(method, list ? `[${list.join(',')}]` : '""'));
  }

  /** The text carries every channel's type, so it waits until all are known. */
  setType(ch: number, type: number): void {
    this.newTypes.changed();
    showEntryEarly(this.state, 'pro_type', ch, type, () => {
      const types = this.state.pro_type;
      if (types.every(Number.isFinite)) this.tell('pro_type', types);
    });
  }

  setSensor(ch: number, sensor: number): void {
    this.tell('ch_sensor', [ch, sensor]);
  }

  setOption(sensor: number, option: number): void {
    this.tell('sensor_type', [sensor, option]);
  }

  /** The dialog stays until the page goes. */
  async shanChuSheBei(): Promise<void> {
    await removeDevice(this, this.params.sheBeiBusinessId ?? '');
  }
}
