/** Replaces modules that are written in Kotlin or Swift. The mocks are in `native/`. */
const { NativeModules } = require('react-native');

const { modules, NativeModule } = globalThis.expo;

/** Mocks a module that the app gets from Expo's `requireNativeModule(name)`. */
exports.mockExpoModule = (name, members) => {
  modules[name] = Object.assign(new NativeModule(), members);
};

/** Mocks a module that the app gets from React Native's `NativeModules` or `TurboModuleRegistry`. */
exports.mockNativeModule = (name, members) => Object.defineProperty(NativeModules, name, { value: members });
