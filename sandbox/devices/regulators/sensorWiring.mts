/** What each channel of a multi-channel controller regulates, and which sensor it uses. */
import type { Device, CommandHandler } from '../device.mts';
import { onOff, parseNumbers, integerUpTo } from '../parts/ranges.mts';
import { positions, type Channel } from './channel.mts';

export function createSensorWiring(device: Device, channels: Channel[]) {
  /** What each channel regulates: 0 temperature, 1 humidity. */
  const types = channels.map(({ state }) => Number(state[positions.unit] === '%'));
  const createProbe = () => ({ type: 'T', V: ['NTC 10K', 'NTC 50K', 'PT100'], X: 0 });
  const fittedSensors = [createProbe(), createProbe(), { type: 'TH', V: ['SHT30'], X: 0 }];
  const sensorOfChannel = types.map((humid, i): number => (humid ? 2 : i % 2));

  const reportChannels = (shownTypes = types, del = 0) =>
    device.sendRawReport('PROWT', {
      method: 'ch_info',
      param: shownTypes.map((type, i) => [type, sensorOfChannel[i]]),
      del,
    });
  const reportSensors = () => device.sendRawReport('PROWT', { method: 'sensor_opt', param: fittedSensors });

  const handlers: Record<string, CommandHandler> = {
    ch_info: () => reportChannels(),
    sensor_opt: reportSensors,
    // The device keeps its types until the user deletes it and adds it again. `del: 1` asks the app to offer that.
    pro_type({ param }) {
      const wantedTypes = parseNumbers(param, ...types.map(() => onOff)) ?? types;
      reportChannels(wantedTypes, Number(String(wantedTypes) !== String(types)));
    },
    ch_sensor({ param }) {
      const choice = parseNumbers(param, integerUpTo(channels.length - 1), integerUpTo(fittedSensors.length - 1));
      if (!choice) return reportChannels();
      const [index, sensor] = choice;
      sensorOfChannel[index] = sensor;
      reportChannels();
      // A humidity channel reports a lost sensor if it uses a temperature probe.
      const isHumidity = types[index] === 1;
      const isTemperatureProbe = fittedSensors[sensor]!.type === 'T';
      channels[index]!.controls.sensor(!(isHumidity && isTemperatureProbe));
    },
    sensor_type({ param }) {
      const [index = -1, option = 0] =
        parseNumbers(param, integerUpTo(fittedSensors.length - 1), integerUpTo(Infinity)) ?? [];
      const sensor = fittedSensors[index];
      if (sensor?.V[option]) sensor.X = option;
      reportSensors();
    },
  };
  return { handlers, controls: { askToPairAgain: () => reportChannels(types, 1) } };
}
