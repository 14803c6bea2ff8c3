/**
 * Commands for the upload frequency: how often the device sends its readings to the log service. It consists of a
 * number and its unit (1 for minutes, 0 for seconds).
 */
import type { Device, CommandHandler } from '../device.mts';
import { onOff, parseNumbers, integerUpTo } from './ranges.mts';

const createInitialFrequency = () => [5, 1];

/** Writes a valid frequency into `values` at this position. Then calls `report`, also if the frequency was invalid. */
export const createFrequencyHandler =
  (values: unknown[], position: number, report = () => {}, maxMinutes = 5): CommandHandler =>
  ({ param }) => {
    const [value = 0, isInMinutes] = parseNumbers(param, integerUpTo(60), onOff) ?? [];
    const max = isInMinutes ? maxMinutes : 60;
    if (value > 0 && value <= max) values.splice(position, 2, value, isInMinutes);
    report();
  };

/**
 * For first-generation supplies and the AC meter. Their Wi-Fi module stores the frequency (topic "wifimodulewrite").
 */
export function createModuleFrequencyHandlers({ wifiModule }: Device) {
  const frequency = createInitialFrequency();
  wifiModule.settings['ali'] = frequency;
  return { alilog: createFrequencyHandler(frequency, 0, wifiModule.reportSettings) };
}

/**
 * For regulators and second-generation supplies, which store the frequency themselves. They send their status last,
 * because the app's device list takes the last report for the status.
 */
export function createDeviceFrequencyHandlers(device: Device, reportStatus: () => void, topicName = 'PROWT') {
  const frequency = createInitialFrequency();
  const report = () => {
    device.reply({ method: 'alilog', param: frequency }, topicName);
    reportStatus();
  };
  return { ralilog: report, walilog: createFrequencyHandler(frequency, 0, report, 60) };
}
