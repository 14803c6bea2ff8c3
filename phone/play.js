/** How a file of `native/` stands in for Kotlin or Swift. */
const { NativeModules } = require('react-native');

const { modules, NativeModule } = globalThis.expo;

/** A module that is reached with Expo's `requireNativeModule(name)`. */
exports.mockExpoModule = (name, members) => (modules[name] = Object.assign(new NativeModule(), members));

/** A module that is reached through React Native's `NativeModules` or `TurboModuleRegistry`. */
exports.mockNativeModule = (name, members) => Object.defineProperty(NativeModules, name, { value: members });
