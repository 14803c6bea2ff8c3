// Adds pictures to the app's table: node scripts/picture.mjs <name>=<icon of @mdi/js> …
import { createRequire } from 'node:module';
import { readFileSync, writeFileSync } from 'node:fs';

const icons = createRequire(import.meta.url)('@mdi/js');
const file = new URL('../src/widgets/pictures.ts', import.meta.url);
const [head, ...rest] = readFileSync(file, 'utf8').split('= {\n');
const rows = new Map(
  (rest.join('= {\n').split('\n}')[0] ?? '')
    .split('\n')
    .filter(row => row.includes(': ['))
    .map(row => [/^\s*(\w+)/.exec(row)?.[1] ?? '', row]),
);
for (const wish of process.argv.slice(2)) {
  const [name, icon] = wish.split('=');
  if (!name || !icon || !icons[icon]) throw new Error(`no such icon: ${wish}`);
  rows.set(name, `  ${name}: ['${icon}', '${icons[icon]}'],`);
}
const sorted = [...rows.keys()].toSorted().map(name => rows.get(name));
writeFileSync(file, `${head}= {\n${sorted.join('\n')}\n} satisfies Record<string, readonly [string, string]>;\n`);
