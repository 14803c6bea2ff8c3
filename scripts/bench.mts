/**
 * `npm run bench` checks whether the app is still fast enough. Each file in `bench/` measures one part of the app. To
 * run only some of them, add their names: `npm run bench start list`.
 */
import { readdirSync } from 'node:fs';

import type { Measurement } from './measurement.mts';
import { buildWebApp } from './prepare.mjs';

const cases = readdirSync('scripts/bench').map(file => file.replace('.mts', ''));
const selectedCases = process.argv.slice(2);
await buildWebApp();
for (const name of cases) {
  if (selectedCases.length && !selectedCases.includes(name)) continue;
  const { default: bench } = (await import(`./bench/${name}.mts`)) as { default: () => Promise<Measurement[]> };
  for (const { label, value, unit, target, isMinimum, note } of await bench()) {
    const isMet = isMinimum ? value >= target : value <= target;
    const result = isMet ? 'ok    ' : 'missed';
    const goal = `aim ${isMinimum ? '≥' : '≤'} ${target}${unit}`;
    const suffix = note ? `, ${note}` : '';
    console.log(`${result}  ${label}: ${value.toFixed(2)}${unit} (${goal})${suffix}`);
  }
}
process.exit();
