// Adds pictures to the app's table: node scripts/picture.mjs <name>=<icon of @mdi/js> …
import { createRequire } from 'node:module';
import { readFileSync, writeFileSync } from 'node:fs';

const icons = createRequire(import.meta.url)('@mdi/js');
const file = new URL('../src/widgets/icons.ts', import.meta.url);
const lines = readFileSync(file, 'utf8').split('\n');
const parseName = line => /^ {2}(\w+): \[/.exec(line)?.[1];

for (const argument of process.argv.slice(2)) {
  const [name, icon] = argument.split('=');
  if (!name || !icon || !icons[icon]) throw new Error(`no such icon: ${argument}`);
  const existingIndex = lines.findIndex(line => parseName(line) === name);
  // A new row goes before the first that follows it in the alphabet, and all others stay where they are.
  const nextIndex = lines.findIndex(line => parseName(line) > name || line.startsWith('}'));
  lines.splice(
    existingIndex < 0 ? nextIndex : existingIndex,
    existingIndex < 0 ? 0 : 1,
    `  ${name}: ['${icon}', '${icons[icon]}'],`,
  );
}
writeFileSync(file, lines.join('\n'));
