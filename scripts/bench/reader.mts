/** Measures the tolerant reader on what devices send. */
import json5 from 'json5';

import { parseRelaxedJson } from '../../src/shell/links/relaxedJson.ts';
import { compare, type Measure } from '../measure.mts';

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
  const ms = compare({
    engine: () => JSON.parse(strict) as unknown,
    strict: () => parseRelaxedJson(strict),
    relaxed: () => parseRelaxedJson(relaxed),
    json5: () => json5.parse(relaxed),
  });
  return [
    { what: 'tolerant reader against JSON.parse, strict text', value: ms.strict! / ms.engine!, unit: ' times', aim: 5 },
    { what: 'tolerant reader against JSON.parse, bare keys', value: ms.relaxed! / ms.engine!, unit: ' times', aim: 5 },
    {
      what: 'tolerant reader against json5, bare keys',
      value: ms.json5! / ms.relaxed!,
      unit: ' times faster',
      aim: 10,
      atLeast: true,
    },
  ];
}
