// Adds icons to `src/widgets/icons.ts`, or replaces them: npm run icon -- <name>=<icon's name in @mdi/js> …
import { createRequire } from 'node:module';
import { readFileSync, writeFileSync } from 'node:fs';

const icons = createRequire(import.meta.url)('@mdi/js');
const file = new URL('../src/widgets/icons.ts', import.meta.url);
const lines = readFileSync(file, 'utf8').split('\n');
const parseName = line => /^ {2}(\w+): \[/.exec(line)?.[1];

for (const argument of process.argv.slice(2)) {
  const [name, icon] = argument.split('=');
  if (!name || !icon || !icons[icon]) throw new Error(`no such icon: ${argument}`);
  const newLine = `  ${name}: ['${icon}', '${icons[icon]}'],`;
  const existingIndex = lines.findIndex(line => parseName(line) === name);
  if (existingIndex >= 0) {
    lines[existingIndex] = newLine;
    continue;
  }
  // Insert a new icon in alphabetical order, without moving the others.
  const nextIndex = lines.findIndex(line => parseName(line) > name || line.startsWith('}'));
  lines.splice(nextIndex, 0, newLine);
}
writeFileSync(file, lines.join('\n'));
