/**
 * Adds to app.json what only code can say: an iPhone's words for each permission, two parts of Android's manifest, and a line of
 * its build.
 */
const { withAndroidManifest, withProjectBuildGradle } = require('expo/config-plugins');

/** Key, English, Chinese. */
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
  [
    'NSPhotoLibraryUsageDescription',
    'Lets you choose a photo for the display of your device.',
    '用于选择要在设备屏幕上显示的照片。',
  ],
];

const english = Object.fromEntries(permissionTexts.map(([key, text]) => [key, text]));
const chinese = Object.fromEntries(permissionTexts.map(([key, , text]) => [key, text]));

/** Google's store takes each permission for a need, and hides the app from devices that lack what it guards. */
const notNeeded = ['bluetooth', 'camera', 'camera.autofocus', 'location', 'wifi'];

const withOwnManifest = config =>
  withAndroidManifest(config, android => {
    const { manifest } = android.modResults;
    manifest['uses-feature'] = notNeeded.map(name => ({
      $: { 'android:name': `android.hardware.${name}`, 'android:required': 'false' },
    }));
    // Without this word a search finds nothing until the user has allowed the exact location, and switched it on.
    const search = manifest['uses-permission'].find(
      ({ $ }) => $['android:name'] === 'android.permission.BLUETOOTH_SCAN',
    );
    search.$['android:usesPermissionFlags'] = 'neverForLocation';
    return android;
  });

/** The Bluetooth library knows the version to compile against by another name, and would take an older one than all others. */
const withOneSdk = config =>
  withProjectBuildGradle(config, gradle => {
    const { modResults } = gradle;
    modResults.contents = modResults.contents.replace(
      'apply plugin: "expo-root-project"',
      '$&\next.compileSdk = ext.compileSdkVersion',
    );
    return gradle;
  });

module.exports = ({ config }) =>
  withOneSdk(
    withOwnManifest({
      ...config,
      ios: { ...config.ios, infoPlist: { ...config.ios.infoPlist, ...english } },
      locales: { en: { ios: english }, 'zh-Hans': { ios: chinese } },
    }),
  );
