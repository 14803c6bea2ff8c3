/**
 * Commands for the upload frequency: how often the device sends its readings to the log service. An upload frequency
 * consists of a number and a unit (1 for minutes, 0 for seconds).
 */
import type { Device, CommandHandler } from '../device.mts';
import { onOff, parseNumbers, integerUpTo } from './ranges.mts';

/** Returns the upload frequency of a new device: every 5 minutes. */
const createInitialFrequency = () => [5, 1];

/**
 * Creates a command handler that writes the number and the unit into `values`, starting at `position`. An invalid
 * frequency isn't written. The handler always calls `report` at the end.
 */
export const createUploadFrequencyHandler =
  (values: unknown[], position: number, report = () => {}, { maxMinutes = 5 } = {}): CommandHandler =>
  ({ param }) => {
    const [value = 0, isInMinutes] = parseNumbers(param, integerUpTo(60), onOff) ?? [];
    const max = isInMinutes ? maxMinutes : 60;
    if (value > 0 && value <= max) values.splice(position, 2, value, isInMinutes);
    report();
  };

/**
 * Creates the handler for first-generation power supplies and the AC meter. In these devices, the Wi-Fi module stores
 * the upload frequency, so the command has the topic name "wifimodulewrite".
 */
export function createModuleUploadFrequencyHandlers({ wifiModule }: Device) {
  const frequency = createInitialFrequency();
  wifiModule.settings['ali'] = frequency;
  return { alilog: createUploadFrequencyHandler(frequency, 0, wifiModule.reportSettings) };
}

/**
 * Creates the handlers for regulators and second-generation power supplies. These devices send their upload frequency
 * first and then their status, because the app's device list treats the last report as the status.
 */
export function createDeviceUploadFrequencyHandlers(device: Device, reportStatus: () => void, topicName = 'PROWT') {
  const frequency = createInitialFrequency();
  const report = () => {
    device.reply({ method: 'alilog', param: frequency }, topicName);
    reportStatus();
  };
  return { ralilog: report, walilog: createUploadFrequencyHandler(frequency, 0, report, { maxMinutes: 60 }) };
}
