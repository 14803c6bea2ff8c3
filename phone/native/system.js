/** Mocks the system's version, permissions, clipboard and location, and the libraries whose views are native. */
const { Platform } = require('react-native');

const { mockExpoModule, mockNativeModule } = require('../mockNativeModules');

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
// This file connects gestures to a second JavaScript runtime, which tests don't have.
jest.mock('react-native-gesture-handler/lib/module/handlers/gestures/installUIRuntimeBindings');
