// `npm run dev`: the desk of `npm start` for somebody who edits. The open page follows what changes in `src/`, the sandbox what changes in its own folder.
import { readdirSync, watch } from 'node:fs';
import { join } from 'node:path';

import { install } from './prepare.mjs';

// However it ends, the bundler ends with it.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => process.exit());
try {
  await install();
  await serve();
} catch (error) {
  console.error(`npm run dev: ${error.message}`);
  process.exit(1);
}

async function serve() {
  await import('tsx');
  const { tsImport } = await import('tsx/esm/api');
  const { startBundler } = await import('./bundler.mjs');
  const { listenAtPort, sandboxOptions, printWelcome } = await import('./welcome.mjs');
  /** Reads all files anew at each call. */
  const importSandbox = () => tsImport('../sandbox/server.mts', import.meta.url);

  const bundler = await startBundler();
  const { listen, openSandbox } = await importSandbox();
  let currentSandbox = await openSandbox(bundler, sandboxOptions);
  const url = await listenAtPort('npm run dev', port => listen(port, () => currentSandbox));
  console.log('Bundling the app, which takes half a minute the first time …');
  await bundler.warmUp();
  await printWelcome(url);

  // What an edited device does wrong may show long afterwards, and the next edit mends it.
  process.on('uncaughtException', error => console.error(error));
  runOnEdit('sandbox', async () => {
    const newSandbox = await (await importSandbox()).openSandbox(bundler, sandboxOptions);
    const oldSandbox = currentSandbox;
    // The open page goes on: its user stays signed in.
    const { store } = newSandbox.sandbox.simulation;
    for (const [token, { phone }] of oldSandbox.sandbox.simulation.store.tokens) {
      const account = store.findAccount(phone);
      if (account) store.tokens.set(token, account);
    }
    currentSandbox = newSandbox;
    await oldSandbox.close();
    console.log('The sandbox began anew.');
  });
}

/** Edits that come together count once. One that fails is told, and all stays as it was. */
function runOnEdit(folder, run) {
  let [watchers, timer, lastRun] = [[], undefined, Promise.resolve()];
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
  // Folder by folder: a watch of a whole tree loses the files that an editor replaces.
  function watchFolders() {
    for (const watcher of watchers) watcher.close();
    const folders = readdirSync(folder, { recursive: true, withFileTypes: true }).filter(entry => entry.isDirectory());
    watchers = [folder, ...folders.map(({ parentPath, name }) => join(parentPath, name))].map(path =>
      watch(path, onFileEvent),
    );
  }
  watchFolders();
}
