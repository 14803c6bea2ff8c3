// `npm test`: installs the packages, checks types, lint rules and formatting, and runs all tests.
import { execFileSync, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join } from 'node:path';

import { findChromium } from '../e2e/chromium.mjs';
import { buildWebApp, installPackages } from './prepare.mjs';

/** Installs Chromium if there is no browser. Returns whether there is one now. */
function ensureBrowser() {
  if (findChromium()) return true;
  if (process.getuid?.() === 0 && existsSync('/usr/bin/apt-get'))
    try {
      console.log('installing Chromium for the browser tests');
      const execOptions = { stdio: 'ignore', env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } };
      execFileSync('apt-get', ['update'], execOptions);
      execFileSync('apt-get', ['install', '-y', '--no-install-recommends', 'chromium', 'fonts-noto-cjk'], execOptions);
    } catch {
      // The message at the end tells the user to install a browser.
    }
  return findChromium() !== undefined;
}

const totals = { passed: 0, failed: 0 };

/** Runs a command, and prints its output only at the end, so that the lines of parallel steps don't mix. */
const runStep = (name, command, args) =>
  new Promise((resolve, reject) => {
    const startTime = Date.now();
    const child = spawn(command, args, {
      env: { ...process.env, NO_COLOR: '1' },
      stdio: ['ignore', 'pipe', 'pipe'],
      // On Windows, the tools are .cmd files, which only a shell can run.
      shell: process.platform === 'win32',
    });
    let output = '';
    for (const stream of [child.stdout, child.stderr]) stream.on('data', data => (output += data));
    child.on('close', code => {
      // The test runners print a line such as "Tests  1 failed | 20 passed".
      const [summary = ''] = /^ *Tests:? .*/m.exec(output) ?? [];
      for (const result of Object.keys(totals)) {
        const [, count = 0] = new RegExp(`(\\d+) ${result}`).exec(summary) ?? [];
        totals[result] += Number(count);
      }
      const seconds = ((Date.now() - startTime) / 1000).toFixed(0);
      console.log(`\n── ${name}: ${code ? 'failed' : 'passed'} in ${seconds} s\n${output.trim()}`);
      if (code) reject(new Error(name));
      else resolve();
    });
  });
const getToolCommand = (name, ...args) => [join('node_modules/.bin', name), args];

await installPackages();
const runsBrowserTests = ensureBrowser();
const results = await Promise.allSettled([
  runStep('types', ...getToolCommand('tsc', '--noEmit')),
  runStep('lint', ...getToolCommand('oxlint', '--type-aware', '--deny-warnings')),
  runStep('format', ...getToolCommand('oxfmt', '--check', '.')),
  runStep('unit tests', ...getToolCommand('vitest', 'run')),
  buildWebApp(),
]);
const failed = results.filter(({ status }) => status === 'rejected').map(({ reason }) => reason.message);
await runStep('phone tests', ...getToolCommand('jest', '--config', 'phone/jest.config.js')).catch(error =>
  failed.push(error.message),
);
// Run the browser tests last, because they can fail if other tests keep the machine busy.
if (runsBrowserTests && results.at(-1).status === 'fulfilled')
  await runStep('browser tests', ...getToolCommand('vitest', 'run', '--config', 'vitest.e2e.mts')).catch(error =>
    failed.push(error.message),
  );
console.log(`\n${totals.passed} passed, ${totals.failed} failed`);
if (failed.length) console.error(`\nfailed: ${failed.join(', ')}`);
if (!runsBrowserTests)
  console.error(
    '\nnot run: browser tests. They need Chrome or Chromium: install one of them, or set CHROMIUM to its path.',
  );
if (failed.length || !runsBrowserTests) process.exit(1);
