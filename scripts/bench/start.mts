/**
 * Measures the app's start in a browser, until the sign-in screen can be used. The reference is an empty app with the
 * same navigation libraries and one screen.
 */
import { execFileSync } from 'node:child_process';
import { cpSync, existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

import { type Browser, chromium } from 'playwright-core';

import { findChromium } from '../../e2e/chromium.mjs';
import { startSandbox } from '../../sandbox/server.mts';
import { type Measurement, median } from '../measurement.mts';

const root = fileURLToPath(new URL('../..', import.meta.url));
const roundCount = 9;

/** Builds the empty app, or uses the existing build. Delete its folder after an update of React Native. */
function buildEmptyApp(): string {
  const folder = `${root}dist-empty-app`;
  const outputFolder = `${folder}/web`;
  if (existsSync(`${outputFolder}/index.html`)) return outputFolder;
  rmSync(folder, { recursive: true, force: true });
  mkdirSync(folder);
  cpSync(`${root}babel.config.js`, `${folder}/babel.config.js`);
  writeFileSync(`${folder}/package.json`, '{"name":"empty","main":"index.js"}');
  writeFileSync(`${folder}/app.json`, '{"expo":{"name":"empty","slug":"empty","web":{"bundler":"metro"}}}');
  writeFileSync(
    `${folder}/metro.config.js`,
    `const { getDefaultConfig } = require('expo/metro-config');
const config = getDefaultConfig(__dirname);
config.watchFolders = [${JSON.stringify(`${root}node_modules`)}];
config.resolver.nodeModulesPaths = [${JSON.stringify(`${root}node_modules`)}];
module.exports = config;`,
  );
  writeFileSync(
    `${folder}/index.js`,
    `import { createBottomTabNavigator } from '@react-navigation/bottom-tabs';
import { NavigationContainer } from '@react-navigation/native';
import { createStackNavigator } from '@react-navigation/stack';
import { registerRootComponent } from 'expo';
import { Text } from 'react-native';
const Stack = createStackNavigator();
const Tab = createBottomTabNavigator();
const Only = () => <Text testID="usable">ready</Text>;
const Tabs = () => <Tab.Navigator><Tab.Screen name="Only" component={Only} /></Tab.Navigator>;
registerRootComponent(() => (
  <NavigationContainer>
    <Stack.Navigator><Stack.Screen name="Tabs" component={Tabs} /></Stack.Navigator>
  </NavigationContainer>
));`,
  );
  execFileSync(`${root}node_modules/.bin/expo`, ['export', '--platform', 'web', '--output-dir', 'web'], {
    cwd: folder,
    env: { ...process.env, CI: '1', EXPO_NO_TELEMETRY: '1' },
    stdio: 'ignore',
  });
  return outputFolder;
}

/** Measures the time until the element is rendered, in ms, and the size of all scripts loaded until then, in bytes. */
async function measureStart(browser: Browser, url: string, testId: string) {
  const context = await browser.newContext({ viewport: { width: 390, height: 844 }, locale: 'en-US' });
  const page = await context.newPage();
  await page.addInitScript(`new MutationObserver(() => {
    if (window.usable || !document.querySelector('[data-testid="${testId}"]')) return;
    requestAnimationFrame(() => (window.usable ??= performance.now()));
  }).observe(document, { childList: true, subtree: true });`);
  await page.goto(url);
  await page.waitForFunction('window.usable');
  const result = await page.evaluate<{ ms: number; bytes: number }>(`({
    ms: window.usable,
    bytes: performance.getEntries()
      .filter(entry => entry.name.endsWith('.js') && entry.responseEnd <= window.usable)
      .reduce((sum, entry) => sum + entry.decodedBodySize, 0),
  })`);
  await context.close();
  return result;
}

export default async function bench(): Promise<Measurement[]> {
  const appServer = await startSandbox({ port: 0, webRoot: `${root}dist-web` });
  const emptyAppServer = await startSandbox({ port: 0, webRoot: buildEmptyApp() });
  const browser = await chromium.launch({ executablePath: findChromium() });
  const appStarts: { ms: number; bytes: number }[] = [];
  const emptyAppStarts: typeof appStarts = [];
  for (let round = 0; round < roundCount; round++) {
    appStarts.push(await measureStart(browser, appServer.url, 'visitor'));
    emptyAppStarts.push(await measureStart(browser, emptyAppServer.url, 'usable'));
  }
  await browser.close();
  await Promise.all([appServer.stop(), emptyAppServer.stop()]);
  const ms = median(appStarts.map(start => start.ms));
  const emptyAppMs = median(emptyAppStarts.map(start => start.ms));
  return [
    {
      label: 'start until the sign-in screen can be used, against an empty app with stack and tabs',
      value: ms / emptyAppMs,
      unit: ' times',
      target: 1.6,
      note: `${ms.toFixed(0)} against ${emptyAppMs.toFixed(0)} ms`,
    },
    {
      label: 'script loaded until then',
      value: median(appStarts.map(start => start.bytes)) / 1e6,
      unit: ' MB',
      target: 1.5,
    },
  ];
}
