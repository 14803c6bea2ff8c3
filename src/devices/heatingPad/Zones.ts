/** The temperatures along a heating pad's line. It only reads, on the topic that the pad's page below holds. */
import { Screen, watched } from '../../navigation/Screen';
import { DateUtils } from '../../shell/dates';
import { DeviceLink } from '../kit/line/DeviceLink';
import type { DeviceParams } from '../record';
import { statusOf } from './status';

export class Zones extends Screen<DeviceParams & { data: readonly unknown[] }> {
  readonly state = watched({ zones: statusOf(this.params.data ?? []).zones });

  protected override open() {
    const mac = this.params.shebeiValue!.macAddress;
    const link: DeviceLink = new DeviceLink(this, {
      connectQjMqtt: () => link.publish(`APPWT${mac}`, `{"method":"find","time":${DateUtils.getTimeStamp()}}`),
      reports: {
        [`PROWT${mac}`]: ({ param }) => {
          if (Array.isArray(param)) this.state.zones = statusOf(param).zones;
        },
      },
    });
    link.open();
  }
}
