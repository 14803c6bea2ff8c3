/** `npm run bench`: what must stay fast, each against something measured in the same run; medians of several. */
import { readdirSync } from 'node:fs';

import type { Measure } from './measure.mts';
import { build } from './prepare.mjs';

/** Each file there is a case; `npm run bench start list` runs those two. */
const cases = readdirSync('scripts/bench').map(file => file.replace('.mts', ''));
const wanted = process.argv.slice(2);
await build();
for (const name of cases) {
  if (wanted.length && !wanted.includes(name)) continue;
  const { default: bench } = (await import(`./bench/${name}.mts`)) as { default: () => Promise<Measure[]> };
  for (const { what, value, unit, aim, atLeast, note } of await bench()) {
    const met = atLeast ? value >= aim : value <= aim;
    const goal = `aim ${atLeast ? '≥' : '≤'} ${aim}${unit}`;
    console.log(
      `${met ? 'ok    ' : 'missed'}  ${what}: ${value.toFixed(2)}${unit} (${goal})${note ? `, ${note}` : ''}`,
    );
  }
}
process.exit();
