/** `npm run bench`: what must stay fast, each against something measured in the same run; medians of several. */
import { readdirSync } from 'node:fs';

import type { Measure } from './measure.mts';
import { build } from './prepare.mjs';

/** Each file there is a case; `npm run bench start list` runs those two. */
const cases = readdirSync('scripts/bench').map(file => file.replace('.mts', ''));
const selectedCases = process.argv.slice(2);
await build();
for (const name of cases) {
  if (selectedCases.length && !selectedCases.includes(name)) continue;
  const { default: bench } = (await import(`./bench/${name}.mts`)) as { default: () => Promise<Measure[]> };
  for (const { label, value, unit, target, isMinimum, note } of await bench()) {
    const isMet = isMinimum ? value >= target : value <= target;
    const goal = `aim ${isMinimum ? '≥' : '≤'} ${target}${unit}`;
    console.log(
      `${isMet ? 'ok    ' : 'missed'}  ${label}: ${value.toFixed(2)}${unit} (${goal})${note ? `, ${note}` : ''}`,
    );
  }
}
process.exit();
