/** The system's version, its permissions, and the views that are native throughout. */
const { Platform } = require('react-native');

const { mockExpoModule, mockNativeModule } = require('../play');

mockNativeModule('RNCWebViewModule', {});
mockNativeModule('RNPermissions', {
  check: async () => 'granted',
  checkMultiple: async names => Object.fromEntries(names.map(name => [name, 'denied'])),
  request: async () => 'granted',
  shouldShowRequestRationale: async () => false,
  requestMultiple: async names => Object.fromEntries(names.map(name => [name, 'granted'])),
});
jest.mock('expo-clipboard/build/ExpoClipboard', () => globalThis.expo.modules.ExpoClipboard);
mockExpoModule('ExpoClipboard', { setStringAsync: async () => true });
jest.mock('../../node_modules/expo-location/build/ExpoLocation', () => globalThis.expo.modules.ExpoLocation);
mockExpoModule('ExpoLocation', {
  getForegroundPermissionsAsync: async () => ({ granted: true }),
  hasServicesEnabledAsync: async () => true,
});
Object.defineProperty(Platform, 'Version', { value: phoneVersion });
jest.mock('react-native-safe-area-context', () => require('react-native-safe-area-context/jest/mock').default);
// There is no second JavaScript runtime for gestures to bind to.
jest.mock('react-native-gesture-handler/lib/module/handlers/gestures/installUIRuntimeBindings');
