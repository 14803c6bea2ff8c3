import { defineConfig } from 'vitest/config';
import type { Reporter } from 'vitest/node';

/** Prints why the first try of a test failed if the second one passed. Vitest itself doesn't show this. */
const retryReporter: Reporter = {
  onTestCaseResult(testCase) {
    const { state, errors = [] } = testCase.result();
    if (state === 'passed')
      for (const { stack, diff = '' } of errors) console.log(`First try of "${testCase.name}": ${stack}\n${diff}`);
  },
};

/** Runs the browser tests. Each test opens the app in a real browser, with a sandbox of its own. */
export default defineConfig({
  // Some tests import files of the app, which need this constant.
  define: { __DEV__: 'false' },
  test: {
    globalSetup: 'scripts/prepare.mjs',
    include: ['e2e/**/*.e2e.mts'],
    // The timeout for a whole test on a busy machine, in ms. Each step of a test has a much shorter timeout.
    testTimeout: 300_000,
    // On a busy machine, a test can fail although the app works. A real fault makes it fail twice.
    retry: 1,
    reporters: ['default', retryReporter],
    hookTimeout: 60_000,
    // This runs eight tests at a time. More would only slow each other down.
    maxWorkers: 4,
    maxConcurrency: 2,
  },
});
