/**
 * Handles the settings of a multi-channel controller for its sensors: whether each channel regulates temperature or
 * humidity, and which sensor the channel uses.
 */
import type { Device, CommandHandler } from '../device.mts';
import { onOff, parseNumbers, integerUpTo } from '../parts/ranges.mts';
import { positions, type Channel } from './channel.mts';

export function createSensorWiring(device: Device, channels: Channel[]) {
  /** For each channel: 0 if the channel regulates temperature, 1 if the channel regulates humidity. */
  const channelTypes = channels.map(({ state }) => Number(state[positions.unit] === '%'));
  const createTemperatureProbe = () => ({ type: 'T', V: ['NTC 10K', 'NTC 50K', 'PT100'], X: 0 });
  const connectedSensors = [createTemperatureProbe(), createTemperatureProbe(), { type: 'TH', V: ['SHT30'], X: 0 }];
  const sensorOfChannel = channelTypes.map((humid, i): number => (humid ? 2 : i % 2));

  const reportChannels = (shownTypes = channelTypes, del = 0) =>
    device.sendRawReport('PROWT', {
      method: 'ch_info',
      param: shownTypes.map((type, i) => [type, sensorOfChannel[i]]),
      del,
    });
  const reportSensors = () => device.sendRawReport('PROWT', { method: 'sensor_opt', param: connectedSensors });

  const handlers: Record<string, CommandHandler> = {
    ch_info: () => reportChannels(),
    sensor_opt: reportSensors,
    // The channel types don't change here. To change them, the user must delete the device in the app and add it again.
    // `del: 1` tells the app to offer this to the user.
    pro_type({ param }) {
      const wantedTypes = parseNumbers(param, ...channelTypes.map(() => onOff)) ?? channelTypes;
      reportChannels(wantedTypes, Number(String(wantedTypes) !== String(channelTypes)));
    },
    ch_sensor({ param }) {
      const choice = parseNumbers(param, integerUpTo(channels.length - 1), integerUpTo(connectedSensors.length - 1));
      if (!choice) return reportChannels();
      const [index, sensor] = choice;
      sensorOfChannel[index] = sensor;
      reportChannels();
      // A channel that regulates humidity can't use a temperature probe. It then reports a lost sensor.
      const isHumidity = channelTypes[index] === 1;
      const isTemperatureProbe = connectedSensors[sensor]!.type === 'T';
      channels[index]!.controls.sensor(!(isHumidity && isTemperatureProbe));
    },
    sensor_type({ param }) {
      const [index = -1, option = 0] =
        parseNumbers(param, integerUpTo(connectedSensors.length - 1), integerUpTo(Infinity)) ?? [];
      const sensor = connectedSensors[index];
      if (sensor?.V[option]) sensor.X = option;
      reportSensors();
    },
  };
  return { handlers, controls: { askToPairAgain: () => reportChannels(channelTypes, 1) } };
}
