/** The settings record of a single regulator or a channel: city, time zone, unit, notices and its place on the bus. */
import type { Device, CommandHandler } from '../device.mts';
import { baudRate, busAddress, createWriteHandlers, onOff, parseNumbers, upTo } from '../parts/ranges.mts';
import { createUnitConverter } from '../parts/units.mts';
import { positions, type Channel } from './channel.mts';

const units = ['C', 'F', '%'];

export function createSettingsHandlers(
  device: Device,
  { state, topicName, updateAndReport }: Channel,
): Record<string, CommandHandler> {
  /** Model, firmware, address, baud rate. */
  const bus = [1107, 109, 1, 9600];
  const record: unknown[] = [['深圳', 'Shenzhen'], 27, 0, 0, bus];

  function reportSetting() {
    record[2] = units.indexOf(String(state[positions.unit]));
    device.reply({ method: 'setting', param: record }, topicName);
  }
  // The status comes last, since the device list takes whatever came last for it.
  function onWritten() {
    reportSetting();
    updateAndReport();
  }

  function convertTo(unit: 'C' | 'F') {
    const { temperature, difference } = createUnitConverter(unit);
    const differences = new Set([positions.offset, ...(Number(state[positions.kind]) % 2 ? [positions.second] : [])]);
    for (const position of [
      positions.reading,
      positions.first,
      positions.second,
      positions.offset,
      positions.high,
      positions.low,
    ])
      state[position] = (differences.has(position) ? difference : temperature)(Number(state[position]));
    state[positions.unit] = unit;
  }

  return {
    setting: reportSetting,
    ...createWriteHandlers(record, { utc: [1, upTo(36)], wechat: [3, onOff] }, onWritten),
    ...createWriteHandlers(bus, { SlaveAdd: [2, busAddress], rate: [3, baudRate] }, onWritten),
    city({ param }) {
      if (Array.isArray(param) && param.length === 2) record[0] = param.map(String);
      onWritten();
    },
    unit({ param }) {
      const [code] = parseNumbers(param, onOff) ?? [];
      if (code !== undefined && state[positions.unit] === units[1 - code]) convertTo(code ? 'F' : 'C');
      onWritten();
    },
  };
}
