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
      const quiet = { stdio: 'ignore', env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } };
      execFileSync('apt-get', ['update'], quiet);
      execFileSync('apt-get', ['install', '-y', '--no-install-recommends', 'chromium', 'fonts-noto-cjk'], quiet);
    } catch {
      // Then somebody has to do it by hand.
    }
  return findChromium() !== undefined;
}

const count = { passed: 0, failed: 0 };

/** Runs a step and gives its output when it ends, so that steps side by side don't mix their lines. */
const run = (name, command, args) =>
  new Promise((resolve, reject) => {
    const began = Date.now();
    const child = spawn(command, args, {
      env: { ...process.env, NO_COLOR: '1' },
      stdio: ['ignore', 'pipe', 'pipe'],
      // There a tool is a command file, which only a shell can run.
      shell: process.platform === 'win32',
    });
    let text = '';
    for (const stream of [child.stdout, child.stderr]) stream.on('data', data => (text += data));
    child.on('close', code => {
      const [, failed = 0, passed = 0] = /^ *Tests:? +(?:(\d+) failed(?: \||,) )?(?:(\d+) passed)?/m.exec(text) ?? [];
      count.failed += Number(failed);
      count.passed += Number(passed);
      console.log(
        `\n── ${name}: ${code ? 'failed' : 'passed'} in ${((Date.now() - began) / 1000).toFixed(0)} s\n${text.trim()}`,
      );
      if (code) reject(new Error(name));
      else resolve();
    });
  });
const tool = (name, ...args) => [join('node_modules/.bin', name), args];

await install();
const withBrowser = hasBrowser();
const results = await Promise.allSettled([
  run('types', ...tool('tsc', '--noEmit')),
  run('lint', ...tool('oxlint', '--type-aware', '--deny-warnings')),
  run('format', ...tool('oxfmt', '--check', '.')),
  run('unit tests', ...tool('vitest', 'run')),
  build(),
]);
const failed = results.filter(({ status }) => status === 'rejected').map(({ reason }) => reason.message);
await run('phones', ...tool('jest', '--config', 'phone/jest.config.js')).catch(error => failed.push(error.message));
// After the others: browsers that wait for a busy machine fail for no fault of the app.
if (withBrowser && results.at(-1).status === 'fulfilled')
  await run('browser tests', ...tool('vitest', 'run', '--config', 'vitest.e2e.mts')).catch(error =>
    failed.push(error.message),
  );
console.log(`\n${count.passed} passed, ${count.failed} failed`);
if (failed.length) console.error(`\nfailed: ${failed.join(', ')}`);
if (!withBrowser)
  console.error('\nnot run: browser tests. They need Chrome or Chromium: install it, or name its path in CHROMIUM.');
if (failed.length || !withBrowser) process.exit(1);
