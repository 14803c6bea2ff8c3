// Finds the browser for tests and benchmarks.
import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

const { env } = process;
const browserPaths = {
  darwin: ['/Applications', join(homedir(), 'Applications')].flatMap(folder =>
    ['Google Chrome', 'Chromium', 'Microsoft Edge'].map(name => join(folder, `${name}.app/Contents/MacOS/${name}`)),
  ),
  win32: [env.PROGRAMFILES, env['PROGRAMFILES(X86)'], env.LOCALAPPDATA].flatMap(folder =>
    ['Google/Chrome/Application/chrome.exe', 'Microsoft/Edge/Application/msedge.exe'].map(file => `${folder}/${file}`),
  ),
  linux: [
    ...['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge'].map(
      name => `/usr/bin/${name}`,
    ),
    '/opt/google/chrome/chrome',
    '/snap/bin/chromium',
  ],
};

/** Returns the path in the environment variable CHROMIUM, or else of the first installed Chrome, Chromium or Edge. */
export const findChromium = () => env.CHROMIUM || browserPaths[process.platform]?.find(path => existsSync(path));
