// Generates both native projects in a folder of their own, and looks at what they ask of the user and of the phone: libraries add to it by themselves.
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

const readGenerated = path => readFileSync(join(folder, path), 'utf8');
const readIosFile = nameEnd => {
  const files = readdirSync(join(folder, 'ios'), { recursive: true });
  return readGenerated(join('ios', files.find(file => file.endsWith(nameEnd)) ?? nameEnd));
};

const manifest = readGenerated('android/app/src/main/AndroidManifest.xml');
const infoPlist = readIosFile('/Info.plist');

const chineseTexts = readIosFile('zh-Hans.lproj/InfoPlist.strings');
const untranslated = infoPlist
  .match(/NS\w+UsageDescription(?=<)/g)
  .filter(key => !chineseTexts.includes(key))
  .map(key => `${key}: give it a row in app.config.js, or switch it off at its plugin in app.json`);

const { permissions } = JSON.parse(readGenerated('app.json')).expo.android;
const unlisted = manifest
  .match(/<uses-permission [^>]+>/g)
  .filter(tag => !tag.includes('tools:node="remove"'))
  .map(tag => /android:name="([^"]+)"/.exec(tag)[1])
  .filter(name => !permissions.includes(name))
  .map(name => `${name}: list it in app.json, under "permissions" or "blockedPermissions"`);

const missingEntries = [
  [manifest, /BLUETOOTH_SCAN"[^>]+neverForLocation/, 'Android finds nothing over Bluetooth without the exact location'],
  [manifest, /hardware\.camera" android:required="false"/, 'the store hides the app from devices without a camera'],
  [
    readGenerated('android/build.gradle'),
    /^ext\.compileSdk = /m,
    'Android compiles the Bluetooth library against an old version',
  ],
  [infoPlist, /UIFileSharingEnabled<\/key>\s*<true/, 'an iPhone keeps the exports to itself'],
  [infoPlist, /LSSupportsOpeningDocumentsInPlace<\/key>\s*<true/, 'an iPhone keeps the exports to itself'],
  [
    readGenerated('android/app/src/main/res/values/colors.xml'),
    /splashscreen_background">#e98f36/,
    'Android starts without the icon',
  ],
  [
    readIosFile('SplashScreen.storyboard'),
    /"backgroundColor" name="SplashScreenBackground"/,
    'an iPhone starts without the icon',
  ],
]
  .filter(([text, pattern]) => !pattern.test(text))
  .map(([, , consequence]) => consequence);

for (const problem of [...untranslated, ...unlisted, ...missingEntries]) {
  console.error(problem);
  process.exitCode = 1;
}
