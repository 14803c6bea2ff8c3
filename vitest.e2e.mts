import { defineConfig } from 'vitest/config';
import type { Reporter } from 'vitest/node';

/** A walk that passes at its second try would keep to itself why the first one failed. */
const firstTries: Reporter = {
  onTestCaseResult(walk) {
    const { state, errors = [] } = walk.result();
    if (state === 'passed')
      for (const { stack, diff = '' } of errors) console.log(`First try of "${walk.name}": ${stack}\n${diff}`);
  },
};

/** A person's ways through the app in a real browser, against sandboxes of their own. */
export default defineConfig({
  // A walk reads the app's own tables.
  define: { __DEV__: 'false' },
  test: {
    globalSetup: 'scripts/prepare.mjs',
    include: ['e2e/**/*.e2e.mts'],
    // Of a whole walk, beside many others on a busy machine. Each of its steps has a much shorter limit.
    testTimeout: 300_000,
    // A browser that a busy machine starves fails for no fault of the app; a fault fails twice.
    retry: 1,
    reporters: ['default', firstTries],
    hookTimeout: 60_000,
    // Eight pages at a time: with more they starve each other, and none ends sooner.
    maxWorkers: 4,
    maxConcurrency: 2,
  },
});
