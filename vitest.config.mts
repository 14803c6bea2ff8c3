import { createRequire } from 'node:module';

import { transformSync, type ParserOptions } from '@babel/core';
import { defineConfig } from 'vitest/config';

import app from './package.json' with { type: 'json' };

createRequire(import.meta.url)('./chart-page/make.js').makeChartPage();

// A zone whose clocks change: a date that is right here is right everywhere.
process.env.TZ = 'Europe/Berlin';

// Marks worklets, in our files and in the libraries, as Metro's Babel preset does it.
const worklets = {
  name: 'worklets',
  transform(code: string, id: string) {
    const file = id.split('?')[0]!;
    if (!/\.[jt]sx?$/.test(file) || /\/(react-dom|react-native-worklets)\//.test(file)) return;
    if (!/worklet|useAnimated|useDerived|Gesture/.test(code)) return;
    const syntax: ParserOptions['plugins'] = file.endsWith('.ts')
      ? ['typescript']
      : file.endsWith('.tsx')
        ? ['typescript', 'jsx']
        : ['jsx'];
    const out = transformSync(code, {
      filename: file,
      plugins: ['react-native-worklets/plugin'],
      parserOpts: { plugins: syntax },
      babelrc: false,
      configFile: false,
      sourceMaps: true,
    });
    return { code: out!.code!, map: out!.map as never };
  },
};
const pictures = {
  name: 'pictures',
  resolveId: (id: string) => (id.endsWith('.png') ? '\0picture' : undefined),
  load: (id: string) => (id === '\0picture' ? 'export default 1' : undefined),
};
const extensions = ['.web.tsx', '.web.ts', '.web.mjs', '.web.js', '.tsx', '.ts', '.mjs', '.js', '.json'];
// Bundled once into node_modules/.vite, in their browser form: no native module needs a mock.
const phoneOnly =
  /^(react-native|react-native-(ble-manager|permissions|webview)|expo-(build-properties|secure-store|splash-screen)|@expo\/.*)$/;
const include = [
  ...Object.keys(app.dependencies).filter(name => /react|expo|mobx/.test(name) && !phoneOnly.test(name)),
  'react-dom/client',
  'react/jsx-runtime',
  'react/jsx-dev-runtime',
  '@testing-library/react',
];

export default defineConfig({
  plugins: [{ ...worklets, enforce: 'pre' }],
  define: { __DEV__: 'true', 'process.env.EXPO_OS': '"web"' },
  resolve: {
    alias: [
      { find: /^react-native$/, replacement: 'react-native-web' },
      { find: '@react-native/assets-registry/registry', replacement: 'react-native-web/dist/modules/AssetRegistry' },
    ],
    extensions,
    mainFields: ['browser', 'module', 'main'],
  },
  test: {
    environment: 'happy-dom',
    pool: 'threads',
    silent: 'passed-only',
    // No test measures the machine: a busy one may take long over any of them.
    testTimeout: 60_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: 15_000 } },
    setupFiles: ['./vitest.setup.ts'],
    include: ['src/**/*.test.ts?(x)', '{sandbox,lint,scripts}/**/*.test.mts'],
    deps: {
      optimizer: {
        client: {
          enabled: true,
          include,
          extensions,
          rolldownOptions: {
            plugins: [pictures, worklets],
            shimMissingExports: true,
            moduleTypes: { '.js': 'jsx' },
            resolve: { extensions },
          },
        },
      },
    },
  },
});
