// @vitest-environment node
import { spawnSync } from 'node:child_process';
import { cpSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';

import { expect, onTestFinished, test } from 'vitest';

/** The path of each file, its code, and the rule that reports it. Without a rule, the code is allowed. */
const samples: [string, string, ('folder-order' | 'unsupported-on-phones' | 'unchecked-cast')?][] = [
  ['src/devices/receiver/a.ts', "import '../relay/relay';", 'folder-order'],
  ['src/devices/power/deep/down/a.ts', "void import('../../../relay/relay');", 'folder-order'],
  ['src/devices/power/deep/b.ts', "import '../relay/own'; import '../../kit/line/wire'; import '../../record';"],
  ['src/devices/kit/line/a.ts', "export type { Relay } from '../../relay/relay';", 'folder-order'],
  ['src/devices/relay/a.ts', "import '../../screens';", 'folder-order'],
  ['src/devices/relay/b.ts', "import 'expo-camera';", 'folder-order'],
  ['src/devices/relay/c.ts', "import '../../testing/mocks';", 'folder-order'],
  ['src/devices/relay/c.test.ts', "import '../../testing/mocks'; [2, 1].toSorted();"],
  ['src/shell/a.ts', "import '../widgets/theme';", 'folder-order'],
  ['src/shell/b.ts', "import '../../sandbox/Log.mts';", 'folder-order'],
  ['sandbox/devices/a.mts', "import '../../src/devices/relay/relay.ts';", 'folder-order'],
  ['sandbox/devices/b.mts', "import '../../src/shell/settings.ts'; crypto.randomUUID();"],

  ['src/shell/sorted.ts', '[2, 1].toSorted();', 'unsupported-on-phones'],
  ['src/shell/random.ts', 'crypto.randomUUID();', 'unsupported-on-phones'],
  ['src/shell/plural.ts', "void new Intl.PluralRules('en');", 'unsupported-on-phones'],
  [
    'src/shell/date.ts',
    "export const read = (day: string) => new Date(day.replace(/-/g, '/'));",
    'unsupported-on-phones',
  ],
  ['src/shell/fine.ts', 'export const read = (location: number) => [new Date(location / 2), new Intl.Collator()];'],
  ['src/platform/title.ts', "document.title = '';"],
  ['src/platform/title.native.ts', "document.title = '';", 'unsupported-on-phones'],

  [
    'src/devices/relay/cast.ts',
    'export const read = (version: unknown) => version as string | undefined;',
    'unchecked-cast',
  ],
  ['src/devices/relay/list.ts', 'export const read = (param: unknown) => param as number[];', 'unchecked-cast'],
  [
    'src/devices/relay/start.ts',
    'export const state = { name: undefined as string | undefined, all: [] as string[] };',
  ],
];

test(
  "lint rules report wrong imports, features that phones don't support, and unchecked casts",
  { timeout: 60_000 },
  () => {
    const project = mkdtempSync(join(tmpdir(), 'lint-'));
    onTestFinished(() => rmSync(project, { recursive: true }));
    for (const name of ['lint', '.oxlintrc.json']) cpSync(name, join(project, name), { recursive: true });
    for (const [file, code] of samples) {
      mkdirSync(dirname(join(project, file)), { recursive: true });
      writeFileSync(join(project, file), code);
    }
    const { stdout } = spawnSync(resolve('node_modules/.bin/oxlint'), ['--format', 'json'], { cwd: project });
    const { diagnostics } = JSON.parse(String(stdout)) as { diagnostics: { code?: string; filename: string }[] };
    const found = diagnostics
      .filter(({ code }) => code?.startsWith('house'))
      .map(({ filename, code }) => `${filename} ${code}`);
    expect(found.toSorted()).toEqual(
      samples.flatMap(([file, , rule]) => (rule ? [`${file} house(${rule})`] : [])).toSorted(),
    );
  },
);
