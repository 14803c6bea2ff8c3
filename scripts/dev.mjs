// `npm run dev`: like `npm start`, but for development. Changes in `src/` appear in the open page, and changes in
// `sandbox/` restart the sandbox.
import { readdirSync, watch } from 'node:fs';
import { join } from 'node:path';

import { installPackages } from './prepare.mjs';

// `startBundler` stops the bundler at the "exit" event, which these signals don't cause by themselves.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => process.exit());
try {
  await installPackages();
  await startDevServer();
} catch (error) {
  console.error(`npm run dev: ${error.message}`);
  process.exit(1);
}

async function startDevServer() {
  await import('tsx');
  const { tsImport } = await import('tsx/esm/api');
  const { startBundler } = await import('./bundler.mjs');
  const { listenAtPort, sandboxOptions, printWelcome } = await import('./welcome.mjs');
  /** Loads all files of the sandbox again at each call. */
  const importSandbox = () => tsImport('../sandbox/server.mts', import.meta.url);

  const bundler = await startBundler();
  const { listen, openSandbox } = await importSandbox();
  let currentSandbox = await openSandbox(bundler, sandboxOptions);
  const url = await listenAtPort('npm run dev', port => listen(port, () => currentSandbox, sandboxOptions));
  console.log('Bundling the app, which takes half a minute the first time …');
  await bundler.warmUp();
  await printWelcome(url);

  // Keep running after an error in the sandbox: the next edit may fix it.
  process.on('uncaughtException', error => console.error(error));
  runOnFileChange('sandbox', async () => {
    const newSandbox = await (await importSandbox()).openSandbox(bundler, sandboxOptions);
    const oldSandbox = currentSandbox;
    // Keep the users signed in, so that the open page still works.
    const { store } = newSandbox.sandbox.simulation;
    for (const [token, { phone }] of oldSandbox.sandbox.simulation.store.tokens) {
      const account = store.findAccount(phone);
      if (account) store.tokens.set(token, account);
    }
    currentSandbox = newSandbox;
    await oldSandbox.close();
    console.log('The sandbox has restarted.');
  });
}

/**
 * Calls `run` after files in the folder have changed. Several changes within 50 ms cause only one call. Prints the
 * error if it fails.
 */
function runOnFileChange(folder, run) {
  let watchers = [];
  let timer;
  let lastRun = Promise.resolve();
  const startRun = () => {
    lastRun = lastRun
      .then(run)
      .catch(error => console.error(error.message))
      .then(watchFolders);
  };
  const onFileEvent = () => {
    clearTimeout(timer);
    timer = setTimeout(startRun, 50);
  };
  // Watch each folder separately: a recursive watcher loses files that an editor replaces.
  function watchFolders() {
    for (const watcher of watchers) watcher.close();
    const folders = readdirSync(folder, { recursive: true, withFileTypes: true }).filter(entry => entry.isDirectory());
    watchers = [folder, ...folders.map(({ parentPath, name }) => join(parentPath, name))].map(path =>
      watch(path, onFileEvent),
    );
  }
  watchFolders();
}
