/** Measures the tolerant reader on what devices send. */
import json5 from 'json5';

import { parseRelaxedJson } from '../../src/shell/links/parseRelaxedJson.ts';
import { measureCalls, type Measure } from '../measure.mts';

const reports = Array.from({ length: 500 }, (_, n) => ({
  MAC: `A4:C1:38:00:00:${n % 99}`,
  method: 'find',
  param: Array.from({ length: 40 }, (__, at) => (at % 7 ? n * at : 'open')),
  ERR: 0,
}));
const strict = JSON.stringify(reports);
/** The same with bare keys and single quotes, which some families send. */
const relaxed = strict.replaceAll(/"(\w+)":/g, '$1:').replaceAll('"', "'");

export default async function bench(): Promise<Measure[]> {
  const durations = measureCalls({
    engine: () => JSON.parse(strict) as unknown,
    strict: () => parseRelaxedJson(strict),
    relaxed: () => parseRelaxedJson(relaxed),
    json5: () => json5.parse(relaxed),
  });
  return [
    {
      label: 'tolerant reader against JSON.parse, strict text',
      value: durations.strict! / durations.engine!,
      unit: ' times',
      target: 5,
    },
    {
      label: 'tolerant reader against JSON.parse, bare keys',
      value: durations.relaxed! / durations.engine!,
      unit: ' times',
      target: 5,
    },
    {
      label: 'tolerant reader against json5, bare keys',
      value: durations.json5! / durations.relaxed!,
      unit: ' times faster',
      target: 10,
      isMinimum: true,
    },
  ];
}
