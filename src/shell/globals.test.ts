import { readFileSync } from 'node:fs';

import { expect, test } from 'vitest';

import { globals } from './globals';

test('`dangqianVersion` is the version in app.json', () => {
  // Otherwise, users with the latest version would be asked to update at every start.
  const { expo } = JSON.parse(readFileSync('app.json', 'utf8')) as { expo: { version: string } };
  expect(globals.dangqianVersion).toBe(expo.version);
});
