/** Measures `parseRelaxedJson`, which parses the devices' messages, with 500 reports. */
import json5 from 'json5';

import { parseRelaxedJson } from '../../src/shell/links/parseRelaxedJson.ts';
import { measureCalls, type Measurement } from '../measurement.mts';

const reports = Array.from({ length: 500 }, (_, n) => ({
  MAC: `A4:C1:38:00:00:${n % 99}`,
  method: 'find',
  param: Array.from({ length: 40 }, (__, at) => (at % 7 ? n * at : 'open')),
  ERR: 0,
}));
const strict = JSON.stringify(reports);
/** The same reports with keys without quotes, and single quotes, as some device families send them. */
const relaxed = strict.replaceAll(/"(\w+)":/g, '$1:').replaceAll('"', "'");

export default async function bench(): Promise<Measurement[]> {
  const durations = measureCalls({
    engine: () => JSON.parse(strict) as unknown,
    strict: () => parseRelaxedJson(strict),
    relaxed: () => parseRelaxedJson(relaxed),
    json5: () => json5.parse(relaxed),
  });
  return [
    {
      label: 'parser against JSON.parse, strict JSON',
      value: durations.strict! / durations.engine!,
      unit: ' times',
      target: 5,
    },
    {
      label: 'parser against JSON.parse, keys without quotes',
      value: durations.relaxed! / durations.engine!,
      unit: ' times',
      target: 5,
    },
    {
      label: 'parser against json5, keys without quotes',
      value: durations.json5! / durations.relaxed!,
      unit: ' times faster',
      target: 10,
      isMinimum: true,
    },
  ];
}
