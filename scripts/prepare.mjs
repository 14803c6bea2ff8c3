// What `npm start` and `npm test` need before they begin: the packages, and the app built for browsers.
import { exec } from 'node:child_process';
import { createHash } from 'node:crypto';
import {
  existsSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';

import { variables } from './missingSettings.cjs';

export const webRoot = 'dist-web';
const installedLockFile = 'node_modules/.package-lock.json';
const fingerprintFile = join(webRoot, '.built-from');

process.chdir(join(import.meta.dirname, '..'));
// All here is for the sandbox, also beside a `.env.local` for phones: what is set, even to nothing, is not read from there.
for (const name of variables) process.env[name] = '';

export async function install() {
  if (existsSync(installedLockFile) && statSync(installedLockFile).mtimeMs >= statSync('package-lock.json').mtimeMs)
    return;
  console.log('Installing packages, which takes a minute …');
  await run(
    `npm ${existsSync(installedLockFile) ? 'install' : 'ci'} --include=dev --no-audit --no-fund`,
    'packages are missing',
  );
  utimesSync(installedLockFile, new Date(), new Date());
}

/** Before the walks, also one that is run by itself; WEB_ROOT names a build that exists. */
export async function setup() {
  if (!process.env.WEB_ROOT) await build();
}

/** For browsers, unless nothing that it is made from has changed. */
export async function build() {
  // Metro would write it into `src` after the fingerprint is taken.
  (await import('../chart-page/make.js')).makeChartPage();
  const currentFingerprint = computeFingerprint();
  if (existsSync(fingerprintFile) && readFileSync(fingerprintFile, 'utf8') === currentFingerprint) return;
  console.log('Building the app, which takes half a minute …');
  // A sandbox that still runs goes on serving the old build until the new one is whole.
  const newWebRoot = `${webRoot}-${process.pid}`;
  try {
    await run(`npx expo export --platform web --output-dir ${newWebRoot}`, 'the app cannot be built');
    writeFileSync(join(newWebRoot, '.built-from'), currentFingerprint);
    rmSync(webRoot, { recursive: true, force: true });
    renameSync(newWebRoot, webRoot);
  } finally {
    rmSync(newWebRoot, { recursive: true, force: true });
  }
}

/** One text for everything that the build is made from. */
function computeFingerprint() {
  const hash = createHash('sha256');
  const files = ['src', 'modules', 'assets', 'public']
    .filter(existsSync)
    .flatMap(folder => readdirSync(folder, { recursive: true }).map(name => join(folder, name)))
    .concat(readdirSync('.').filter(name => /\.(js|json|ts)$/.test(name)))
    .filter(name => /\.\w+$/.test(name) && !/\.(test\.tsx?|md|mts)$/.test(name) && statSync(name).isFile());
  for (const file of files.toSorted()) hash.update(`${file}\n`).update(readFileSync(file));
  return hash.digest('hex');
}

/** Runs a command without a sound; if it fails, the first line that tells why becomes the error. */
async function run(command, failure) {
  const env = { ...process.env, CI: '1', EXPO_NO_TELEMETRY: '1' };
  await promisify(exec)(command, { env, maxBuffer: Infinity }).catch(({ stdout, stderr }) => {
    const lines = `${stderr}\n${stdout}`.split('\n').filter(line => line.trim());
    throw new Error(`${failure}: ${(lines.find(line => /error|unable|cannot/i.test(line)) ?? lines[0] ?? '').trim()}`);
  });
}
