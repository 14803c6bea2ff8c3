/**
 * Adds to `app.json` what needs code: the build number, the permission texts for iOS, and changes to the generated
 * native projects.
 */
const { mkdirSync, writeFileSync } = require('node:fs');
const { join } = require('node:path');

const {
  AndroidConfig,
  withAndroidManifest,
  withAppDelegate,
  withDangerousMod,
  withProjectBuildGradle,
} = require('expo/config-plugins');

/** The key of each permission, and the text that explains it in English and Chinese. */
const permissionTexts = [
  [
    'NSBluetoothAlwaysUsageDescription',
    'Finds, sets up and controls your devices nearby.',
    '用于搜索、配置和控制附近的设备。',
  ],
  ['NSCameraUsageDescription', 'Reads the code on a device that you add.', '用于扫描设备上的二维码以添加设备。'],
  [
    'NSLocalNetworkUsageDescription',
    'Finds, sets up and controls your devices in this network.',
    '用于搜索、配置和控制局域网内的设备。',
  ],
  [
    'NSLocationWhenInUseUsageDescription',
    'Reads the name of your Wi-Fi when you add a device, and finds your city for the weather.',
    '用于添加设备时获取 Wi-Fi 名称，以及确定天气所在的城市。',
  ],
  ['NSPhotoLibraryAddUsageDescription', 'Saves pictures from the product manual.', '用于保存说明书中的图片。'],
  [
    'NSPhotoLibraryUsageDescription',
    'Lets you choose a photo for the display of your device.',
    '用于选择要在设备屏幕上显示的照片。',
  ],
];

const english = Object.fromEntries(permissionTexts.map(([key, text]) => [key, text]));
const chinese = Object.fromEntries(permissionTexts.map(([key, , text]) => [key, text]));

/**
 * Hardware that the app can do without. Google Play otherwise concludes from the permissions that the app needs it, and
 * hides the app from devices that don't have it.
 */
const optionalFeatures = ['bluetooth', 'camera', 'camera.autofocus', 'location', 'wifi'];

const withManifestChanges = config =>
  withAndroidManifest(config, android => {
    const { manifest } = android.modResults;
    manifest['uses-feature'] = optionalFeatures.map(name => ({
      $: { 'android:name': `android.hardware.${name}`, 'android:required': 'false' },
    }));
    // Without this flag, Bluetooth scans find nothing unless location is on and the app may use the exact position.
    const search = manifest['uses-permission'].find(
      ({ $ }) => $['android:name'] === 'android.permission.BLUETOOTH_SCAN',
    );
    search.$['android:usesPermissionFlags'] = 'neverForLocation';
    // Without this entry, the open page closes when the user changes the font size of the phone. Don't add `density`:
    // open drawings would keep their old scale.
    const activity = AndroidConfig.Manifest.getMainActivityOrThrow(android.modResults);
    activity.$['android:configChanges'] += '|fontScale';
    const application = AndroidConfig.Manifest.getMainApplicationOrThrow(android.modResults);
    application.$['android:fullBackupContent'] = '@xml/backup_rules';
    application.$['android:dataExtractionRules'] = '@xml/data_extraction_rules';
    return android;
  });

/**
 * The files that Android copies to the user's next phone: the database of `copiedKeyValue`, and its journal, which exists
 * only while the database changes. Android copies nothing else, so not the encrypted sign-in, which the next phone
 * couldn't decrypt.
 */
const copiedFiles = ['copied.db', 'copied.db-journal']
  .map(name => `<include domain="file" path="SQLite/${name}" />`)
  .join('');
const backupRules = {
  // Up to Android 11.
  'backup_rules.xml': `<full-backup-content>${copiedFiles}</full-backup-content>`,
  // From Android 12 on.
  'data_extraction_rules.xml':
    `<data-extraction-rules><cloud-backup>${copiedFiles}</cloud-backup>` +
    `<device-transfer>${copiedFiles}</device-transfer></data-extraction-rules>`,
};

const withBackupRules = config =>
  withDangerousMod(config, [
    'android',
    android => {
      const folder = join(android.modRequest.platformProjectRoot, 'app/src/main/res/xml');
      mkdirSync(folder, { recursive: true });
      for (const [name, rules] of Object.entries(backupRules)) writeFileSync(join(folder, name), rules);
      return android;
    },
  ]);

/**
 * Expo's `fetch` ignores the option `cache`. An iPhone would store the URLs and answers of requests, which may contain
 * passwords. Apart from the cache, these are Expo's own settings. `PhoneNetPackage` does the same for Android.
 */
const fetchSettings = `
    ExpoFetchCustomExtension.setCustomURLSessionConfigurationProvider { @Sendable () -> URLSessionConfiguration? in
      let configuration = URLSessionConfiguration.default
      configuration.httpShouldSetCookies = true
      configuration.httpCookieAcceptPolicy = .always
      configuration.httpCookieStorage = HTTPCookieStorage.shared
      configuration.urlCache = nil
      return configuration
    }
`;

const withUncachedFetch = config =>
  withAppDelegate(config, ios => {
    const { modResults } = ios;
    modResults.contents = modResults.contents.replace(/didFinishLaunchingWithOptions[^{]+\{/, `$&${fetchSettings}`);
    return ios;
  });

/**
 * The Bluetooth library reads the SDK version from `compileSdk` instead of `compileSdkVersion`. Without this line, it
 * would be compiled with an older SDK than the rest of the app.
 */
const withSameCompileSdk = config =>
  withProjectBuildGradle(config, gradle => {
    const { modResults } = gradle;
    modResults.contents = modResults.contents.replace(
      'apply plugin: "expo-root-project"',
      '$&\next.compileSdk = ext.compileSdkVersion',
    );
    return gradle;
  });

/** The limit of Google Play. */
const maxBuildNumber = 2_100_000_000;

/**
 * Returns the number by which the stores tell uploads apart. A new version has a higher one: 200202300 for 2.2.23, and
 * 200202400 for 2.2.24. `APP_BUILD_NUMBER` can raise it, to upload a version again.
 */
function getBuildNumber(version) {
  const [major, minor, patch = 0] = version.split('.').map(Number);
  const number = Math.max((major * 1_000_000 + minor * 1000 + patch) * 100, Number(process.env.APP_BUILD_NUMBER ?? 0));
  if (!Number.isInteger(number) || number > maxBuildNumber)
    throw new Error(
      `The build number is ${number}, but must be an integer up to ${maxBuildNumber}. ` +
        'Correct APP_BUILD_NUMBER, or the version in app.json.',
    );
  return number;
}

module.exports = ({ config }) =>
  [withManifestChanges, withBackupRules, withUncachedFetch, withSameCompileSdk].reduce(
    (changed, withChanges) => withChanges(changed),
    {
      ...config,
      android: { ...config.android, versionCode: getBuildNumber(config.version) },
      ios: {
        ...config.ios,
        buildNumber: String(getBuildNumber(config.version)),
        infoPlist: { ...config.ios.infoPlist, ...english },
      },
      locales: { en: { ios: english }, 'zh-Hans': { ios: chinese } },
    },
  );
