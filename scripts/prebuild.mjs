// Generates both native projects in a folder of their own, and looks at what they ask of the user: libraries add permissions by themselves.
import { execFileSync } from 'node:child_process';
import { cpSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

const root = join(import.meta.dirname, '..');
const folder = mkdtempSync(join(tmpdir(), 'prebuild-'));
process.on('exit', () => rmSync(folder, { recursive: true }));

for (const name of ['app.json', 'app.config.js', 'package.json', 'assets', 'modules'])
  cpSync(join(root, name), join(folder, name), { recursive: true });
symlinkSync(join(root, 'node_modules'), join(folder, 'node_modules'));
execFileSync(join(root, 'node_modules/.bin/expo'), ['prebuild', '--no-install'], {
  cwd: folder,
  env: { ...process.env, CI: '1', EXPO_NO_TELEMETRY: '1' },
  stdio: 'inherit',
});

const read = path => readFileSync(join(folder, path), 'utf8');
const iosFile = end => {
  const files = readdirSync(join(folder, 'ios'), { recursive: true });
  return read(join('ios', files.find(file => file.endsWith(end)) ?? end));
};

const chinese = iosFile('zh-Hans.lproj/InfoPlist.strings');
const untranslated = iosFile('/Info.plist')
  .match(/NS\w+UsageDescription(?=<)/g)
  .filter(key => !chinese.includes(key))
  .map(key => `${key}: give it a row in app.config.js, or switch it off at its plugin in app.json`);

const { permissions } = JSON.parse(read('app.json')).expo.android;
const unlisted = read('android/app/src/main/AndroidManifest.xml')
  .match(/<uses-permission [^>]+>/g)
  .filter(tag => !tag.includes('tools:node="remove"'))
  .map(tag => /android:name="([^"]+)"/.exec(tag)[1])
  .filter(name => !permissions.includes(name))
  .map(name => `${name}: list it in app.json, under "permissions" or "blockedPermissions"`);

for (const fault of [...untranslated, ...unlisted]) {
  console.error(fault);
  process.exitCode = 1;
}
