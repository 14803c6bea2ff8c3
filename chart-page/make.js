/**
 * Bundles `page.mts` and ECharts into the HTML page of `ChartWebView`, and writes it to
 * `src/widgets/charts/chartPage.js`. The configurations of Metro, Jest and Vitest call this function, so no separate
 * build step is needed.
 */
const { createHash } = require('node:crypto');
const { existsSync, readFileSync, renameSync, writeFileSync } = require('node:fs');
const { join } = require('node:path');

const source = join(__dirname, 'page.mts');
const target = join(__dirname, '../src/widgets/charts/chartPage.js');

const renderPage = script => `<!doctype html>
<meta charset="utf-8">
<link rel="shortcut icon" href="data:image/x-icon;," type="image/x-icon">
<meta name="viewport" content="width=device-width,initial-scale=1,maximum-scale=1">
<style>html,body,#main{width:100%;height:100%;margin:0;padding:0;overflow:hidden}</style>
<div id="main"></div>
<script>${script.replaceAll('</script', '<\\/script')}</script>`;

exports.makeChartPage = () => {
  const hash = createHash('sha256').update(require('echarts/package.json').version);
  for (const file of [source, __filename]) hash.update(readFileSync(file));
  const stamp = `// Made by chart-page/make.js from ${hash.digest('hex')}\n`;
  if (existsSync(target) && readFileSync(target, 'utf8').startsWith(stamp)) return;

  const { outputFiles } = require('esbuild').buildSync({
    entryPoints: [source],
    bundle: true,
    minify: true,
    format: 'iife',
    target: 'es2018',
    write: false,
  });
  // Write to a temporary file and rename it, so that no other process reads a half-written page.
  const temporaryFile = join(__dirname, `../node_modules/.chart-page-${process.pid}`);
  writeFileSync(
    temporaryFile,
    `${stamp}export const HtmlWeb = () => ${JSON.stringify(renderPage(outputFiles[0].text))};\n`,
  );
  renameSync(temporaryFile, target);
};
