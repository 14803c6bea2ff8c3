/** The settings record of a single regulator or a channel: city, time zone, unit, notices and its place on the bus. */
import type { Device, Reaction } from '../device.mts';
import { baudRate, busAddress, checkedWrites, onOff, taken, upTo } from '../parts/ranges.mts';
import { toUnit } from '../parts/units.mts';
import { at, type Channel } from './channel.mts';

const units = ['C', 'F', '%'];

export function ownSettings(device: Device, { state, word, changed }: Channel): Record<string, Reaction> {
  /** Model, firmware, address, baud rate. */
  const bus = [1107, 109, 1, 9600];
  const record: unknown[] = [['深圳', 'Shenzhen'], 27, 0, 0, bus];

  function setting() {
    record[2] = units.indexOf(String(state[at.unit]));
    device.answer({ method: 'setting', param: record }, word);
  }
  // The status comes last, since the device list takes whatever came last for it.
  function written() {
    setting();
    changed();
  }

  function convert(unit: 'C' | 'F') {
    const { temperature, difference } = toUnit(unit);
    const differences = new Set([at.offset, ...(Number(state[at.kind]) % 2 ? [at.second] : [])]);
    for (const place of [at.reading, at.first, at.second, at.offset, at.high, at.low])
      state[place] = (differences.has(place) ? difference : temperature)(Number(state[place]));
    state[at.unit] = unit;
  }

  return {
    setting,
    ...checkedWrites(record, { utc: [1, upTo(36)], wechat: [3, onOff] }, written),
    ...checkedWrites(bus, { SlaveAdd: [2, busAddress], rate: [3, baudRate] }, written),
    city({ param }) {
      if (Array.isArray(param) && param.length === 2) record[0] = param.map(String);
      written();
    },
    unit({ param }) {
      const [code] = taken(param, onOff) ?? [];
      if (code !== undefined && state[at.unit] === units[1 - code]) convert(code ? 'F' : 'C');
      written();
    },
  };
}
