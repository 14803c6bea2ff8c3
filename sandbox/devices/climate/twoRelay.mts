/** The controller of temperature and humidity with two relays. */
import type { Family } from '../device.mts';
import { drift } from '../state.mts';

export const twoRelayClimate = (): Family => device => {
  const params = { temp: 23.4, rh: 51.2, unit: 'C' };
  const status = () => device.say('/returnnowstatus', { type: 'wenshidu', params });
  device.live(params, () => {
    params.temp = drift(device, params.temp, 22 + 3 * device.random());
    params.rh = drift(device, params.rh, 48 + 8 * device.random());
  });
  return {
    status,
    hears: {
      findnowstatus: status,
      // Its own screen asks without the "/" and listens only with it.
      findisonline() {
        device.presence('returnisonline');
        device.presence('/returnisonline');
      },
    },
  };
};
