/** What each channel of a multi-channel controller regulates, and which of the sensors feeds it. */
import type { Device, Reaction } from '../device.mts';
import { onOff, taken, upTo } from '../parts/ranges.mts';
import { at, type Channel } from './channel.mts';

export function sensors(device: Device, channels: Channel[]) {
  /** 0 temperature, 1 humidity. */
  const types = channels.map(({ state }) => Number(state[at.unit] === '%'));
  const probe = () => ({ type: 'T', V: ['NTC 10K', 'NTC 50K', 'PT100'], X: 0 });
  const fitted = [probe(), probe(), { type: 'TH', V: ['SHT30'], X: 0 }];
  const sources = types.map((humid, i): number => (humid ? 2 : i % 2));

  const tellChannels = (shown = types, del = 0) =>
    device.sayBare('PROWT', { method: 'ch_info', param: shown.map((type, i) => [type, sources[i]]), del });
  const tellSensors = () => device.sayBare('PROWT', { method: 'sensor_opt', param: fitted });

  const hears: Record<string, Reaction> = {
    ch_info: () => tellChannels(),
    sensor_opt: tellSensors,
    // Types cannot change under a running controller: it goes on as it is, and asks to be paired again.
    pro_type({ param }) {
      const wanted = taken(param, ...types.map(() => onOff)) ?? types;
      tellChannels(wanted, Number(String(wanted) !== String(types)));
    },
    ch_sensor({ param }) {
      const choice = taken(param, upTo(channels.length - 1), upTo(fitted.length - 1));
      if (!choice) return tellChannels();
      const [index, sensor] = choice;
      sources[index] = sensor;
      tellChannels();
      // A probe measures no humidity.
      channels[index]!.controls.sensor(!types[index] || fitted[sensor]!.type !== 'T');
    },
    sensor_type({ param }) {
      const [index = -1, option = 0] = taken(param, upTo(fitted.length - 1), upTo(Infinity)) ?? [];
      const sensor = fitted[index];
      if (sensor?.V[option]) sensor.X = option;
      tellSensors();
    },
  };
  return { hears, controls: { askToPairAgain: () => tellChannels(types, 1) } };
}
