// Generates the native projects for Android and iOS in a temporary folder, and checks their permissions and settings.
// Libraries add their own, so an update of a library can change them.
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
  .map(key => `${key}: add its text to app.config.js, or switch it off in the options of its plugin in app.json`);

const textsRemovedByPlugin = chineseTexts
  .match(/NS\w+UsageDescription/g)
  .filter(key => !infoPlist.includes(key))
  .map(key => `${key}: a plugin removes it, because its option for this permission is false in app.json`);

const { permissions } = JSON.parse(readGenerated('app.json')).expo.android;
const manifestPermissions = manifest.match(/<uses-permission [^>]+>/g).map(tag => ({
  name: /android:name="([^"]+)"/.exec(tag)[1],
  isBlocked: tag.includes('tools:node="remove"'),
}));
const unlisted = manifestPermissions
  .filter(({ name, isBlocked }) => !isBlocked && !permissions.includes(name))
  .map(({ name }) => `${name}: add it to app.json, under "permissions" or "blockedPermissions"`);
const requestedButBlocked = manifestPermissions
  .filter(({ name, isBlocked }) => isBlocked && permissions.includes(name))
  .map(
    ({ name }) =>
      `${name}: it is in "permissions", but "blockedPermissions" or a plugin's option in app.json blocks it`,
  );

const buildGradle = readGenerated('android/build.gradle');
const appGradle = readGenerated('android/app/build.gradle');
const colors = readGenerated('android/app/src/main/res/values/colors.xml');
const reactNativeVersions = readGenerated('node_modules/react-native/gradle/libs.versions.toml');
const appDelegate = readIosFile('/AppDelegate.swift');
const splashScreen = readIosFile('SplashScreen.storyboard');

/** What each file must contain, and what happens otherwise. */
const requiredEntries = [
  // Android
  [manifest, /BLUETOOTH_SCAN"[^>]+neverForLocation/, 'Android finds no Bluetooth devices without the precise location'],
  [manifest, /hardware\.camera" android:required="false"/, 'Google Play hides the app from devices without a camera'],
  [manifest, /supportsRtl="false"/, 'sliders run backwards on Android phones in Arabic or Hebrew'],
  [manifest, /configChanges="[^"]*fontScale/, 'the open page closes when the user changes the font size on Android'],
  [manifest, /fullBackupContent="@xml\/backup_rules"/, 'a new phone with Android 11 gets no chats and no speakers'],
  [manifest, /dataExtractionRules="@xml\/data_extraction_rules"/, 'a new Android phone gets no chats and no speakers'],
  [buildGradle, /^ext\.compileSdk = /m, 'Android compiles the Bluetooth library with an old SDK'],
  [appGradle, /versionCode \d{9,10}$/m, 'Google Play refuses the next upload, because all builds have the same number'],
  [colors, /splashscreen_background">#e98f36/, 'the splash screen is missing on Android'],
  [
    reactNativeVersions,
    /^targetSdk = "36"$/m,
    "the app's Android target is no longer 36. From 37 on, Android blocks the local network until the user grants " +
      'ACCESS_LOCAL_NETWORK: request this permission (see permissions.native.ts), then correct this check',
  ],

  // iPhones
  [infoPlist, /CFBundleVersion<\/key>\s*<string>\d{9,10}</, 'the App Store refuses to replace an upload'],
  [infoPlist, /ExpoLocalization_supportsRTL<\/key>\s*<false/, 'sliders run backwards on iPhones in Arabic or Hebrew'],
  [infoPlist, /LSSupportsOpeningDocumentsInPlace<\/key>\s*<true/, "iPhone users can't open exported files"],
  [infoPlist, /UIFileSharingEnabled<\/key>\s*<true/, "iPhone users can't open exported files"],
  [infoPlist, /NSPhotoLibraryAddUsageDescription/, 'iPhones end the app when the user saves a picture from a web page'],
  [infoPlist, /NSAllowsLocalNetworking<\/key>\s*<true/, "iPhones block the devices' and the sandbox's plain HTTP"],
  [
    appDelegate,
    /\) -> Bool \{\s+ExpoFetchCustomExtension[^}]+urlCache = nil/,
    'iPhones store answers of the back end, which may contain a password',
  ],
  [splashScreen, /"backgroundColor" name="SplashScreenBackground"/, 'the splash screen is missing on iPhones'],
];
const missingEntries = requiredEntries
  .filter(([text, pattern]) => !pattern.test(text))
  .map(([, , consequence]) => consequence);

for (const problem of [
  ...untranslated,
  ...textsRemovedByPlugin,
  ...unlisted,
  ...requestedButBlocked,
  ...missingEntries,
]) {
  console.error(problem);
  process.exitCode = 1;
}
