// @vitest-environment node
import { spawnSync } from 'node:child_process';
import { cpSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';

import { expect, onTestFinished, test } from 'vitest';

/** File, its code, and the rule that refuses it. */
const samples: [string, string, ('rooms' | 'hermes' | 'readers')?][] = [
  ['src/devices/receiver/a.ts', "import '../relay/relay';", 'rooms'],
  ['src/devices/power/deep/down/a.ts', "void import('../../../relay/relay');", 'rooms'],
  ['src/devices/power/deep/b.ts', "import '../relay/own'; import '../../kit/line/wire'; import '../../record';"],
  ['src/devices/kit/line/a.ts', "export type { Relay } from '../../relay/relay';", 'rooms'],
  ['src/devices/relay/a.ts', "import '../../screens';", 'rooms'],
  ['src/devices/relay/b.ts', "import 'expo-camera';", 'rooms'],
  ['src/devices/relay/c.ts', "import '../../testing/mocks';", 'rooms'],
  ['src/devices/relay/c.test.ts', "import '../../testing/mocks'; [2, 1].toSorted();"],
  ['src/shell/a.ts', "import '../widgets/theme';", 'rooms'],
  ['src/shell/b.ts', "import '../../sandbox/Log.mts';", 'rooms'],
  ['sandbox/devices/a.mts', "import '../../src/devices/relay/relay.ts';", 'rooms'],
  ['sandbox/devices/b.mts', "import '../../src/shell/settings.ts'; crypto.randomUUID();"],

  ['src/shell/sorted.ts', '[2, 1].toSorted();', 'hermes'],
  ['src/shell/random.ts', 'crypto.randomUUID();', 'hermes'],
  ['src/shell/plural.ts', "void new Intl.PluralRules('en');", 'hermes'],
  ['src/shell/date.ts', "export const read = (day: string) => new Date(day.replace(/-/g, '/'));", 'hermes'],
  ['src/shell/fine.ts', 'export const read = (location: number) => [new Date(location / 2), new Intl.Collator()];'],
  ['src/platform/title.ts', "document.title = '';"],
  ['src/platform/title.native.ts', "document.title = '';", 'hermes'],

  ['src/devices/relay/cast.ts', 'export const read = (version: unknown) => version as string | undefined;', 'readers'],
  ['src/devices/relay/list.ts', 'export const read = (param: unknown) => param as number[];', 'readers'],
  [
    'src/devices/relay/start.ts',
    'export const state = { name: undefined as string | undefined, all: [] as string[] };',
  ],
];

test(
  'the linter refuses imports from the wrong room, what phones lack, and a cast in place of a reader',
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
    const found = diagnostics.filter(({ code }) => code?.startsWith('house')).map(one => `${one.filename} ${one.code}`);
    expect(found.toSorted()).toEqual(
      samples.flatMap(([file, , rule]) => (rule ? [`${file} house(${rule})`] : [])).toSorted(),
    );
  },
);
