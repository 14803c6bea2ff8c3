/**
 * The screen with the temperatures of a heating pad's ten zones. It doesn't subscribe to the reports, because the
 * previous screen is still open and has already done so.
 */
import { Screen, observableState } from '../../navigation/Screen';
import { DateUtils } from '../../shell/dates';
import { BrokerLink } from '../kit/link/BrokerLink';
import type { DeviceParams } from '../record';
import { parseStatus } from './status';

export class ZoneTemperatures extends Screen<DeviceParams & { data: readonly unknown[] }> {
  readonly state = observableState({ zones: parseStatus(this.params.data ?? []).zones });

  protected override onOpen() {
    const mac = this.params.shebeiValue!.macAddress;
    const link: BrokerLink = new BrokerLink(this, {
      connectQjMqtt: () => link.publish(`APPWT${mac}`, `{"method":"find","time":${DateUtils.getTimeStamp()}}`),
      reportHandlers: {
        [`returnisonline${mac}`]: ({ isOnLine }) => {
          // In an empty status, the temperatures of all zones are unknown.
          if (isOnLine === false) this.state.zones = parseStatus([]).zones;
        },
        [`PROWT${mac}`]: ({ param }) => {
          if (Array.isArray(param)) this.state.zones = parseStatus(param).zones;
        },
      },
    });
    link.open();
  }
}
