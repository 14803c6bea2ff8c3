/** `npm run bench`: what must stay fast, each against something measured in the same run; medians of several. */
import type { Measure } from './measure.mts';
import { build } from './prepare.mjs';

const cases: [string, () => Promise<{ default: () => Promise<Measure[]> }>][] = [
  ['reader', () => import('./bench-reader.mts')],
  ['temperature log', () => import('./bench-temperature-log.mts')],
  ['start', () => import('./bench-start.mts')],
  ['device list', () => import('./bench-list.mts')],
];

const wanted = process.argv.slice(2);
await build();
for (const [name, load] of cases) {
  if (wanted.length && !wanted.includes(name)) continue;
  const { default: bench } = await load();
  for (const { what, value, unit, aim, atLeast, note } of await bench()) {
    const met = atLeast ? value >= aim : value <= aim;
    const goal = `aim ${atLeast ? '≥' : '≤'} ${aim}${unit}`;
    console.log(
      `${met ? 'ok    ' : 'missed'}  ${what}: ${value.toFixed(2)}${unit} (${goal})${note ? `, ${note}` : ''}`,
    );
  }
}
process.exit();
