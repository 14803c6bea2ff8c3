/**
 * Bundles `page.mts` into the one text that the web chart loads. Metro, Jest and Vitest each call it from their
 * configuration, so no step has to come before them.
 */
const { createHash } = require('node:crypto');
const { existsSync, readFileSync, renameSync, writeFileSync } = require('node:fs');
const { join } = require('node:path');

const source = join(__dirname, 'page.mts');
const target = join(__dirname, '../src/widgets/charts/chartPage.js');

const page = script => `<!doctype html>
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
  // Tools that start side by side must not read half a file.
  const fresh = join(__dirname, `../node_modules/.chart-page-${process.pid}`);
  writeFileSync(fresh, `${stamp}export const HtmlWeb = () => ${JSON.stringify(page(outputFiles[0].text))};\n`);
  renameSync(fresh, target);
};
