/**
 * Mocks the system's version, permissions, clipboard, location and display, and the libraries whose views are native.
 */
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
jest.mock('../../node_modules/expo-keep-awake/build/ExpoKeepAwake', () => globalThis.expo.modules.ExpoKeepAwake);
const display = {
  staysOn: false,
  /** False after the back key has closed the app's window on Android. The app's JavaScript continues to run then. */
  hasWindow: true,
};
const displayTags = new Set();
const requireWindow = () => {
  if (Platform.OS === 'android' && !display.hasWindow) throw new Error('The current activity is no longer available');
};
// Like the library, this changes the display only for the first tag and after the last one.
mockExpoModule('ExpoKeepAwake', {
  display,
  async activate(tag) {
    requireWindow();
    if (!displayTags.size) display.staysOn = true;
    displayTags.add(tag);
  },
  async deactivate(tag) {
    requireWindow();
    if (displayTags.delete(tag) && !displayTags.size) display.staysOn = false;
  },
});
Object.defineProperty(Platform, 'Version', { value: phoneVersion });
jest.mock('react-native-safe-area-context', () => require('react-native-safe-area-context/jest/mock').default);
// This file connects gestures to a second JavaScript runtime, which tests don't have.
jest.mock('react-native-gesture-handler/lib/module/handlers/gestures/installUIRuntimeBindings');
