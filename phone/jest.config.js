/** One project for each phone: the app's own JavaScript, above a played native side. An older Android asks otherwise. */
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
    testMatch: ['<rootDir>/phone/*.walk.tsx'],
    globals: { ...preset.globals, phoneVersion: version },
    testEnvironmentOptions: { ...preset.testEnvironmentOptions, globalsCleanup: 'off' },
    resolver: 'react-native-reanimated/jest/resolver',
    // Metro turns `import()` into a `require`; here Babel has to.
    transform: {
      ...preset.transform,
      [scriptPattern]: [babel, { ...options, plugins: ['@babel/plugin-transform-dynamic-import'] }],
    },
    // MobX hands a phone its ES module.
    transformIgnorePatterns: preset.transformIgnorePatterns.map(pattern => pattern.replace('(.pnpm|', '(mobx|')),
    setupFiles: [
      ...preset.setupFiles,
      'react-native-gesture-handler/jestSetup',
      '<rootDir>/phone/oneLife.js',
      ...nativeMocks,
    ],
    ...overrides,
  };
};

module.exports = {
  projects: [
    createProject('android', 34),
    createProject('ios', '18.0'),
    createProject('android', 30, { displayName: 'Android 11', testMatch: ['<rootDir>/phone/facilities.walk.tsx'] }),
  ],
  // A worker leaves nothing open, but gives back the memory of whole apps, which takes longer than the usual half second.
  workerGracefulExitTimeout: 30_000,
  testTimeout: 300_000,
};
