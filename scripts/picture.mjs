// Adds pictures to the app's table: node scripts/picture.mjs <name>=<icon of @mdi/js> …
import { createRequire } from 'node:module';
import { readFileSync, writeFileSync } from 'node:fs';

const icons = createRequire(import.meta.url)('@mdi/js');
const file = new URL('../src/widgets/pictures.ts', import.meta.url);
const lines = readFileSync(file, 'utf8').split('\n');
const nameIn = line => /^ {2}(\w+): \[/.exec(line)?.[1];

for (const wish of process.argv.slice(2)) {
  const [name, icon] = wish.split('=');
  if (!name || !icon || !icons[icon]) throw new Error(`no such icon: ${wish}`);
  const known = lines.findIndex(line => nameIn(line) === name);
  // A new row goes before the first that follows it in the alphabet, and all others stay where they are.
  const next = lines.findIndex(line => nameIn(line) > name || line.startsWith('}'));
  lines.splice(known < 0 ? next : known, known < 0 ? 0 : 1, `  ${name}: ['${icon}', '${icons[icon]}'],`);
}
writeFileSync(file, lines.join('\n'));
