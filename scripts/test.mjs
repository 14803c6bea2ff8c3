// `npm test`: installs what is missing, then types, lint, unit tests, and the walks of phones and browsers.
import { execFileSync, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join } from 'node:path';

import { findChromium } from '../e2e/chromium.mjs';
import { build, install } from './prepare.mjs';

function hasBrowser() {
  if (findChromium()) return true;
  if (process.getuid?.() === 0 && existsSync('/usr/bin/apt-get'))
    try {
      console.log('installing Chromium for the browser tests');
      const execOptions = { stdio: 'ignore', env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } };
      execFileSync('apt-get', ['update'], execOptions);
      execFileSync('apt-get', ['install', '-y', '--no-install-recommends', 'chromium', 'fonts-noto-cjk'], execOptions);
    } catch {
      // Then somebody has to do it by hand.
    }
  return findChromium() !== undefined;
}

const count = { passed: 0, failed: 0 };

/** Runs a step and gives its output when it ends, so that steps side by side don't mix their lines. */
const runStep = (name, command, args) =>
  new Promise((resolve, reject) => {
    const startTime = Date.now();
    const child = spawn(command, args, {
      env: { ...process.env, NO_COLOR: '1' },
      stdio: ['ignore', 'pipe', 'pipe'],
      // There a tool is a command file, which only a shell can run.
      shell: process.platform === 'win32',
    });
    let output = '';
    for (const stream of [child.stdout, child.stderr]) stream.on('data', data => (output += data));
    child.on('close', code => {
      const [, failed = 0, passed = 0] = /^ *Tests:? +(?:(\d+) failed(?: \||,) )?(?:(\d+) passed)?/m.exec(output) ?? [];
      count.failed += Number(failed);
      count.passed += Number(passed);
      console.log(
        `\n── ${name}: ${code ? 'failed' : 'passed'} in ${((Date.now() - startTime) / 1000).toFixed(0)} s\n${output.trim()}`,
      );
      if (code) reject(new Error(name));
      else resolve();
    });
  });
const toolCommand = (name, ...args) => [join('node_modules/.bin', name), args];

await install();
const runsBrowserTests = hasBrowser();
const results = await Promise.allSettled([
  runStep('types', ...toolCommand('tsc', '--noEmit')),
  runStep('lint', ...toolCommand('oxlint', '--type-aware', '--deny-warnings')),
  runStep('format', ...toolCommand('oxfmt', '--check', '.')),
  runStep('unit tests', ...toolCommand('vitest', 'run')),
  build(),
]);
const failed = results.filter(({ status }) => status === 'rejected').map(({ reason }) => reason.message);
await runStep('phones', ...toolCommand('jest', '--config', 'phone/jest.config.js')).catch(error =>
  failed.push(error.message),
);
// After the others: browsers that wait for a busy machine fail for no fault of the app.
if (runsBrowserTests && results.at(-1).status === 'fulfilled')
  await runStep('browser tests', ...toolCommand('vitest', 'run', '--config', 'vitest.e2e.mts')).catch(error =>
    failed.push(error.message),
  );
console.log(`\n${count.passed} passed, ${count.failed} failed`);
if (failed.length) console.error(`\nfailed: ${failed.join(', ')}`);
if (!runsBrowserTests)
  console.error('\nnot run: browser tests. They need Chrome or Chromium: install it, or name its path in CHROMIUM.');
if (failed.length || !runsBrowserTests) process.exit(1);
