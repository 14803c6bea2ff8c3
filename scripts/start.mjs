// `npm start`: installs what is missing, builds the app for browsers when it changed, and serves it with the sandbox.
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

const webRoot = 'dist-web';
const installed = 'node_modules/.package-lock.json';
const stamp = join(webRoot, '.built-from');

process.chdir(join(import.meta.dirname, '..'));
try {
  await install();
  await build();
  await serve();
} catch (error) {
  console.error(`npm start: ${error.message}`);
  process.exit(1);
}

async function install() {
  if (existsSync(installed) && statSync(installed).mtimeMs >= statSync('package-lock.json').mtimeMs) return;
  console.log('Installing packages, which takes a minute …');
  await run(`npm ${existsSync(installed) ? 'install' : 'ci'} --no-audit --no-fund`, 'packages are missing');
  utimesSync(installed, new Date(), new Date());
}

async function build() {
  const source = fingerprint();
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === source) return;
  console.log('Building the app, which takes half a minute …');
  // A sandbox that still runs goes on serving the old build until the new one is whole.
  const fresh = `${webRoot}-${process.pid}`;
  try {
    await run(`npx expo export --platform web --output-dir ${fresh}`, 'the app cannot be built');
    writeFileSync(join(fresh, '.built-from'), source);
    rmSync(webRoot, { recursive: true, force: true });
    renameSync(fresh, webRoot);
  } finally {
    rmSync(fresh, { recursive: true, force: true });
  }
}

/** One text for everything that the build is made from. */
function fingerprint() {
  const hash = createHash('sha256');
  const files = ['src', 'modules', 'assets', 'public']
    .filter(existsSync)
    .flatMap(folder => readdirSync(folder, { recursive: true }).map(name => join(folder, name)))
    .concat(readdirSync('.'))
    .filter(name => /\.\w+$|^\.env/.test(name) && !/\.(test\.tsx?|md|mts)$/.test(name) && statSync(name).isFile());
  for (const file of files.toSorted()) hash.update(`${file}\n`).update(readFileSync(file));
  for (const name of Object.keys(process.env).toSorted())
    if (name.startsWith('EXPO_PUBLIC_')) hash.update(`${name}=${process.env[name]}\n`);
  return hash.digest('hex');
}

async function serve() {
  await import('tsx');
  const { startSandbox } = await import('../sandbox/server.mts');
  const { MAIN } = await import('../sandbox/seed.mts');
  const port = Number(process.env.PORT ?? 8080);
  const { url } = await startSandbox({
    port,
    webRoot,
    load: Number(process.env.DEVICES ?? 0),
    tell: console.log,
  }).catch(error => {
    throw error.code === 'EADDRINUSE' ? new Error(`port ${port} is taken; try PORT=${port + 1} npm start`) : error;
  });
  console.log(`ready at ${url}`);
  console.log(`Sign in with ${MAIN.phone.replace('-', ' ')}, password ${MAIN.password}`);
}

/** Runs a command without a sound; if it fails, the first line that tells why becomes the error. */
async function run(command, failure) {
  const env = { ...process.env, CI: '1', EXPO_NO_TELEMETRY: '1' };
  await promisify(exec)(command, { env, maxBuffer: Infinity }).catch(({ stdout, stderr }) => {
    const lines = `${stderr}\n${stdout}`.split('\n').filter(line => line.trim());
    throw new Error(`${failure}: ${(lines.find(line => /error|unable|cannot/i.test(line)) ?? lines[0] ?? '').trim()}`);
  });
}
