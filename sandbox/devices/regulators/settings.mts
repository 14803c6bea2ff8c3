/** The settings of a regulator or a channel: city, time zone, unit, WeChat notices and bus settings. */
import type { Device, CommandHandler } from '../device.mts';
import { baudRate, busAddress, createWriteHandlers, onOff, parseNumbers, integerUpTo } from '../parts/ranges.mts';
import { createUnitConverter } from '../parts/units.mts';
import { positions, type Channel } from './channel.mts';

const units = ['C', 'F', '%'];
/** Positions in the list of settings (`settingsRecord`). `unit` is an index in `units`. */
const settingsPositions = { city: 0, timezone: 1, unit: 2, notices: 3 };
/** Positions in the list of bus settings. */
const busPositions = { address: 2, baudRate: 3 };

export function createSettingsHandlers(
  device: Device,
  { state, topicName, hasStartAndStop, updateAndReport }: Channel,
): Record<string, CommandHandler> {
  /** The model, the firmware version, the bus address and the baud rate. */
  const busSettings = [1107, 109, 1, 9600];
  const settingsRecord: unknown[] = [['深圳', 'Shenzhen'], 27, 0, 0, busSettings];

  function reportSettings() {
    settingsRecord[settingsPositions.unit] = units.indexOf(String(state[positions.unit]));
    device.reply({ method: 'setting', param: settingsRecord }, topicName);
  }
  /** Reports the status after the settings, because the device list treats the last report as the status. */
  function reportSettingsAndStatus() {
    reportSettings();
    updateAndReport();
  }

  /** Converts all temperatures in the status array to the new unit. */
  function convertValues(unit: 'C' | 'F') {
    const { convertTemperature, convertDifference } = createUnitConverter(unit);
    const temperatures = [positions.reading, positions.firstThreshold, positions.highAlarm, positions.lowAlarm];
    const differences = [positions.offset];
    // The second threshold is a temperature (stop value) or a difference (hysteresis).
    if (hasStartAndStop()) temperatures.push(positions.secondThreshold);
    else differences.push(positions.secondThreshold);
    for (const position of temperatures) state[position] = convertTemperature(Number(state[position]));
    for (const position of differences) state[position] = convertDifference(Number(state[position]));
    state[positions.unit] = unit;
  }

  return {
    setting: reportSettings,
    ...createWriteHandlers(
      settingsRecord,
      { utc: [settingsPositions.timezone, integerUpTo(36)], wechat: [settingsPositions.notices, onOff] },
      reportSettingsAndStatus,
    ),
    ...createWriteHandlers(
      busSettings,
      { SlaveAdd: [busPositions.address, busAddress], rate: [busPositions.baudRate, baudRate] },
      reportSettingsAndStatus,
    ),
    city({ param }) {
      if (Array.isArray(param) && param.length === 2) settingsRecord[settingsPositions.city] = param.map(String);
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
