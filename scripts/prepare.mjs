// Installs the packages, and builds the app for browsers. Most npm commands start with this.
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

import { variables } from './buildSettings.cjs';

export const webRoot = 'dist-web';
const installedLockFile = 'node_modules/.package-lock.json';
const fingerprintFile = join(webRoot, '.built-from');

process.chdir(join(import.meta.dirname, '..'));
// Build for the sandbox, even if `.env.local` has the settings of a real back end. Expo doesn't read a variable from
// that file if it is set already, even to an empty text.
for (const name of variables) process.env[name] = '';

/** Installs the packages, unless they are newer than `package-lock.json`. */
export async function installPackages() {
  const getTime = file => statSync(file).mtimeMs;
  const hasPackages = existsSync(installedLockFile);
  if (hasPackages && getTime(installedLockFile) >= getTime('package-lock.json')) return;
  console.log('Installing packages, which takes a minute …');
  const command = hasPackages ? 'install' : 'ci';
  await runSilently(`npm ${command} --include=dev --no-audit --no-fund`, 'packages are missing');
  utimesSync(installedLockFile, new Date(), new Date());
}

/** Vitest calls this before the browser tests. To test an existing build, set WEB_ROOT to its folder. */
export async function setup() {
  if (!process.env.WEB_ROOT) await buildWebApp();
}

/** Builds the app for browsers, unless nothing has changed since the last build. */
export async function buildWebApp() {
  // This creates a file in `src/` that the build would create anyway. It must exist before the fingerprint is computed.
  // Otherwise, the next fingerprint would be different.
  (await import('../chart-page/make.js')).makeChartPage();
  const currentFingerprint = computeFingerprint();
  if (existsSync(fingerprintFile) && readFileSync(fingerprintFile, 'utf8') === currentFingerprint) return;
  console.log('Building the app, which takes half a minute …');
  // Build in another folder, so that a running sandbox can serve the old build until the new one is complete.
  const newWebRoot = `${webRoot}-${process.pid}`;
  try {
    await runSilently(`npx expo export --platform web --output-dir ${newWebRoot}`, 'the app cannot be built');
    writeFileSync(join(newWebRoot, '.built-from'), currentFingerprint);
    rmSync(webRoot, { recursive: true, force: true });
    renameSync(newWebRoot, webRoot);
  } finally {
    rmSync(newWebRoot, { recursive: true, force: true });
  }
}

/** Returns a hash of all files that the build depends on. */
function computeFingerprint() {
  const filesInFolders = ['src', 'modules', 'assets', 'public']
    .filter(existsSync)
    .flatMap(folder => readdirSync(folder, { recursive: true }).map(name => join(folder, name)));
  const filesInRoot = readdirSync('.').filter(name => /\.(js|json|ts)$/.test(name));
  const isUnusedByBuild = name => /\.(test\.tsx?|md|mts)$/.test(name);
  const files = [...filesInFolders, ...filesInRoot].filter(
    name => /\.\w+$/.test(name) && !isUnusedByBuild(name) && statSync(name).isFile(),
  );
  const hash = createHash('sha256');
  for (const file of files.toSorted()) hash.update(`${file}\n`).update(readFileSync(file));
  return hash.digest('hex');
}

/**
 * Runs a command without printing its output. If the command fails, throws an error with the first line of its output
 * that looks like the cause.
 */
async function runSilently(command, failure) {
  const env = { ...process.env, CI: '1', EXPO_NO_TELEMETRY: '1' };
  await promisify(exec)(command, { env, maxBuffer: Infinity }).catch(({ stdout, stderr }) => {
    const lines = `${stderr}\n${stdout}`.split('\n').filter(line => line.trim());
    const cause = lines.find(line => /error|unable|cannot/i.test(line)) ?? lines[0] ?? '';
    throw new Error(`${failure}: ${cause.trim()}`);
  });
}
