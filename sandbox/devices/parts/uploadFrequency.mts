/** How often a device uploads to the log service: a value and its unit (1 minutes, 0 seconds), in four dialects. */
import type { Device, CommandHandler } from '../device.mts';
import { onOff, parseNumbers, upTo } from './ranges.mts';

const initialFrequency = () => [5, 1];

/** Writes the pair from that place on, if it is one. Whether or not, the device then says what holds. */
export const createFrequencyHandler =
  (record: unknown[], position: number, report = () => {}, maxMinutes = 5): CommandHandler =>
  ({ param }) => {
    const [value = 0, isInMinutes] = parseNumbers(param, upTo(60), onOff) ?? [];
    if (value && (!isInMinutes || value <= maxMinutes)) record.splice(position, 2, value, isInMinutes);
    report();
  };

/** For "wifimodulewrite": the first generation of supplies and the meter leave it to their module. */
export function moduleFrequencyHandlers({ wifiModule }: Device) {
  const frequency = initialFrequency();
  wifiModule.settings['ali'] = frequency;
  return { alilog: createFrequencyHandler(frequency, 0, wifiModule.reportSettings) };
}

/** The second generation. Its status comes last, since the device list takes whatever came last for it. */
export function ownFrequencyHandlers(device: Device, reportStatus: () => void, topicName = 'PROWT') {
  const frequency = initialFrequency();
  const report = () => {
    device.reply({ method: 'alilog', param: frequency }, topicName);
    reportStatus();
  };
  return { ralilog: report, walilog: createFrequencyHandler(frequency, 0, report, 60) };
}
