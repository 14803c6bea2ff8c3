/**
 * Bundles the gallery each time the page is loaded, so a reload shows the latest changes. With esbuild, this takes only
 * a moment. Metro would take half a minute, and a second entry point might affect the bundles of the app.
 */
import { join } from 'node:path';

import { build } from 'esbuild';

import { makeChartPage } from '../chart-page/make.js';

const galleryFolder = import.meta.dirname;

/** Returns the script of the page. If the code can't be bundled, the script shows the error message instead. */
export async function makeGallery() {
  makeChartPage();
  try {
    const { outputFiles } = await build({
      entryPoints: [join(galleryFolder, 'page.tsx')],
      bundle: true,
      write: false,
      sourcemap: 'inline',
      sourcesContent: false,
      target: 'es2022',
      jsx: 'automatic',
      // Use the development build of React, which also logs warnings.
      jsxDev: true,
      define: {
        __DEV__: 'true',
        'process.env.NODE_ENV': '"development"',
        'process.env.EXPO_OS': '"web"',
        'process.env': '{}',
        global: 'window',
      },
      // Like the app in a browser.
      alias: {
        'react-native': 'react-native-web',
        '@react-native/assets-registry/registry': 'react-native-web/dist/modules/AssetRegistry',
      },
      // Not "module": some libraries import names that only exist on phones, and esbuild rejects that in ES modules.
      mainFields: ['browser', 'main'],
      resolveExtensions: ['.web.tsx', '.web.ts', '.web.js', '.tsx', '.ts', '.mjs', '.js', '.json'],
      loader: { '.js': 'jsx', '.png': 'dataurl' },
      logLevel: 'silent',
    });
    return outputFiles[0].text;
  } catch (error) {
    return `document.body.innerText = ${JSON.stringify(error.message)}; throw new Error(document.body.innerText)`;
  }
}
