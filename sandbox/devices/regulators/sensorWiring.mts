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
  /** `V` lists the models of sensors that the user can choose for this input. `X` is the index of the chosen model. */
  const createTemperatureProbe = () => ({ type: 'T', V: ['NTC 10K', 'NTC 50K', 'PT100'], X: 0 });
  const createHumiditySensor = () => ({ type: 'TH', V: ['SHT30'], X: 0 });
  const connectedSensors = [createTemperatureProbe(), createTemperatureProbe(), createHumiditySensor()];
  /** For each channel, the index of its sensor in `connectedSensors`. */
  const sensorOfChannel = channelTypes.map((isHumidity, i): number => (isHumidity ? 2 : i % 2));

  /**
   * Reports the type and the sensor of each channel. With `mustPairAgain`, the app tells the user to delete the device
   * and to add it again.
   */
  const reportChannels = (types = channelTypes, mustPairAgain = false) =>
    device.sendRawReport('PROWT', {
      method: 'ch_info',
      param: types.map((type, i) => [type, sensorOfChannel[i]]),
      del: Number(mustPairAgain),
    });
  const reportSensors = () => device.sendRawReport('PROWT', { method: 'sensor_opt', param: connectedSensors });

  const handlers: Record<string, CommandHandler> = {
    ch_info: () => reportChannels(),
    sensor_opt: reportSensors,
    // The channel types don't change here. They only change when the user has deleted the device in the app and added
    // it again.
    pro_type({ param }) {
      const wantedTypes = parseNumbers(param, ...channelTypes.map(() => onOff)) ?? channelTypes;
      const hasChanges = String(wantedTypes) !== String(channelTypes);
      reportChannels(wantedTypes, hasChanges);
    },
    ch_sensor({ param }) {
      const choice = parseNumbers(param, integerUpTo(channels.length - 1), integerUpTo(connectedSensors.length - 1));
      if (!choice) return reportChannels();
      const [channel, sensor] = choice;
      sensorOfChannel[channel] = sensor;
      reportChannels();
      // A channel that regulates humidity can't use a temperature probe. It then reports a lost sensor.
      const isHumidity = channelTypes[channel] === 1;
      const isTemperatureProbe = connectedSensors[sensor]!.type === 'T';
      channels[channel]!.controls.sensor(!(isHumidity && isTemperatureProbe));
    },
    sensor_type({ param }) {
      const choice = parseNumbers(param, integerUpTo(connectedSensors.length - 1), integerUpTo(Infinity));
      if (choice) {
        const [index, model] = choice;
        const sensor = connectedSensors[index]!;
        if (sensor.V[model]) sensor.X = model;
      }
      reportSensors();
    },
  };
  return { handlers, controls: { askToPairAgain: () => reportChannels(channelTypes, true) } };
}
