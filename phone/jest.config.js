/**
 * Phone tests run the app's JavaScript as Android and iOS run it, with a mocked native side. There is one Jest project
 * for each phone. One of them has an older Android version, which requires other permissions.
 */
const { readdirSync } = require('node:fs');
const path = require('node:path');

require('../chart-page/make').makeChartPage();

const nativeMocks = readdirSync(path.join(__dirname, 'native')).map(file => `<rootDir>/phone/native/${file}`);

const createProject = (platform, version, overrides) => {
  const { watchPlugins: _watch, passWithNoTests: _pass, ...preset } = require(`jest-expo/${platform}/jest-preset`);
  const scriptPattern = '\\.[jt]sx?$';
  const [babel, options] = preset.transform[scriptPattern];
  return {
    ...preset,
    rootDir: path.dirname(__dirname),
    roots: ['<rootDir>/phone'],
    testMatch: ['<rootDir>/phone/*.test.tsx'],
    globals: { ...preset.globals, phoneVersion: version },
    testEnvironmentOptions: { ...preset.testEnvironmentOptions, globalsCleanup: 'off' },
    resolver: 'react-native-reanimated/jest/resolver',
    // In the app's builds, Metro turns `import()` into `require`. Here, Babel has to do it.
    transform: {
      ...preset.transform,
      [scriptPattern]: [babel, { ...options, plugins: ['@babel/plugin-transform-dynamic-import'] }],
    },
    // Also compile MobX: phones load its ES module, which Jest can't run.
    transformIgnorePatterns: preset.transformIgnorePatterns.map(pattern => pattern.replace('(.pnpm|', '(mobx|')),
    setupFiles: [
      ...preset.setupFiles,
      'react-native-gesture-handler/jestSetup',
      '<rootDir>/phone/testingLibrarySetup.js',
      ...nativeMocks,
    ],
    ...overrides,
  };
};

module.exports = {
  projects: [
    createProject('android', 34),
    createProject('ios', '18.0'),
    createProject('android', 30, { displayName: 'Android 11', testMatch: ['<rootDir>/phone/platform.test.tsx'] }),
  ],
  // How long a worker may take to exit, in ms. The default is half a second, but a worker needs longer to free the
  // memory of several apps.
  workerGracefulExitTimeout: 30_000,
  testTimeout: 300_000,
};
