/**
 * Bundles the gallery whenever its page is asked for: it takes a moment, so a reload shows what was changed, and nothing
 * has to be built before. Metro would take half a minute, and another entry might leak into the app's own bundles.
 */
import { join } from 'node:path';

import { build } from 'esbuild';

import { makeChartPage } from '../chart-page/make.js';

const galleryFolder = import.meta.dirname;

/** The page's script. Of a source that can't be bundled it tells why. */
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
      // With the warnings that only React's larger form gives.
      jsxDev: true,
      define: {
        __DEV__: 'true',
        'process.env.NODE_ENV': '"development"',
        'process.env.EXPO_OS': '"web"',
        'process.env': '{}',
        global: 'window',
      },
      // The app's own browser form.
      alias: {
        'react-native': 'react-native-web',
        '@react-native/assets-registry/registry': 'react-native-web/dist/modules/AssetRegistry',
      },
      // Libraries in their older form may lack a name that only phones have.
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
