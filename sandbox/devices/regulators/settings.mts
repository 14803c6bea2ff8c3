/** The settings of a regulator or a channel: city, time zone, unit, WeChat notices and bus settings. */
import type { Device, CommandHandler } from '../device.mts';
import { baudRate, busAddress, createWriteHandlers, onOff, parseNumbers, integerUpTo } from '../parts/ranges.mts';
import { createUnitConverter } from '../parts/units.mts';
import { positions, type Channel } from './channel.mts';

const units = ['C', 'F', '%'];

export function createSettingsHandlers(
  device: Device,
  { state, topicName, hasStartAndStop, updateAndReport }: Channel,
): Record<string, CommandHandler> {
  /** The elements are: model, firmware version, bus address, and baud rate. */
  const busSettings = [1107, 109, 1, 9600];
  /**
   * The elements are: city, time zone, temperature unit (as an index in `units`), whether WeChat notices are on, and
   * bus settings.
   */
  const settingsRecord: unknown[] = [['深圳', 'Shenzhen'], 27, 0, 0, busSettings];

  function reportSettings() {
    settingsRecord[2] = units.indexOf(String(state[positions.unit]));
    device.reply({ method: 'setting', param: settingsRecord }, topicName);
  }
  /** Reports the status after the settings, because the device list treats the last report as the status. */
  function reportSettingsAndStatus() {
    reportSettings();
    updateAndReport();
  }

  function convertValues(unit: 'C' | 'F') {
    const { convertTemperature, convertDifference } = createUnitConverter(unit);
    const temperatures = [positions.reading, positions.firstThreshold, positions.highAlarm, positions.lowAlarm];
    const differences = [positions.offset];
    (hasStartAndStop() ? temperatures : differences).push(positions.secondThreshold);
    for (const position of temperatures) state[position] = convertTemperature(Number(state[position]));
    for (const position of differences) state[position] = convertDifference(Number(state[position]));
    state[positions.unit] = unit;
  }

  return {
    setting: reportSettings,
    ...createWriteHandlers(settingsRecord, { utc: [1, integerUpTo(36)], wechat: [3, onOff] }, reportSettingsAndStatus),
    ...createWriteHandlers(busSettings, { SlaveAdd: [2, busAddress], rate: [3, baudRate] }, reportSettingsAndStatus),
    city({ param }) {
      if (Array.isArray(param) && param.length === 2) settingsRecord[0] = param.map(String);
      reportSettingsAndStatus();
    },
    unit({ param }) {
      const [isFahrenheit] = parseNumbers(param, onOff) ?? [];
      if (isFahrenheit === 1 && state[positions.unit] === 'C') convertValues('F');
      if (isFahrenheit === 0 && state[positions.unit] === 'F') convertValues('C');
      reportSettingsAndStatus();
    },
  };
}
