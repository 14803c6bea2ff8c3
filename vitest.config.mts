import { createRequire } from 'node:module';
import { extname } from 'node:path';

import { transformSync, type ParserOptions } from '@babel/core';
import { defineConfig } from 'vitest/config';

import app from './package.json' with { type: 'json' };

createRequire(import.meta.url)('./chart-page/make.js').makeChartPage();

// A time zone with daylight saving time, so that the tests find mistakes with it.
process.env.TZ = 'Europe/Berlin';

const syntaxByExtension: Record<string, ParserOptions['plugins']> = {
  '.ts': ['typescript'],
  '.tsx': ['typescript', 'jsx'],
};
// Compiles worklets, which Reanimated needs, in the app and in libraries. In the app's builds, Metro's Babel preset
// does this.
const worklets = {
  name: 'worklets',
  transform(code: string, id: string) {
    const file = id.split('?')[0]!;
    if (!/\.[jt]sx?$/.test(file) || /\/(react-dom|react-native-worklets)\//.test(file)) return;
    if (!/worklet|useAnimated|useDerived|Gesture/.test(code)) return;
    const syntax = syntaxByExtension[extname(file)] ?? ['jsx'];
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
// Replaces the PNG images of the libraries by a number, like Metro.
const images = {
  name: 'images',
  resolveId: (id: string) => (id.endsWith('.png') ? '\0image' : undefined),
  load: (id: string) => (id === '\0image' ? 'export default 1' : undefined),
};
const extensions = ['.web.tsx', '.web.ts', '.web.mjs', '.web.js', '.tsx', '.ts', '.mjs', '.js', '.json'];
// Packages that unit tests don't load, because only phones or the build need them.
const unusedPackages =
  /^(react-native|react-native-(ble-manager|permissions|webview)|expo-(build-properties|keep-awake|secure-store|splash-screen)|@expo\/.*)$/;
// Vite bundles the browser versions of these packages once, into node_modules/.vite. So no native module needs a mock.
const include = [
  ...Object.keys(app.dependencies).filter(name => /react|expo|mobx/.test(name) && !unusedPackages.test(name)),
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
    // How long a test may take, in ms. Long enough for a busy machine, because no test measures speed.
    testTimeout: 60_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: 15_000 }, requireAssertions: true },
    setupFiles: ['./vitest.setup.ts'],
    include: ['src/**/*.test.ts?(x)', '{sandbox,lint,scripts}/**/*.test.mts'],
    deps: {
      optimizer: {
        client: {
          enabled: true,
          include,
          extensions,
          rolldownOptions: {
            plugins: [images, worklets],
            shimMissingExports: true,
            moduleTypes: { '.js': 'jsx' },
            resolve: { extensions },
          },
        },
      },
    },
  },
});
