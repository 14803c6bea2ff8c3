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
  const { atPort, deskOptions, welcome } = await import('./welcome.mjs');
  /** Reads all files anew at each call. */
  const sandboxCode = () => tsImport('../sandbox/server.mts', import.meta.url);

  const bundler = await startBundler();
  const { listen, openSandbox } = await sandboxCode();
  let open = await openSandbox(bundler, deskOptions);
  const url = await atPort('npm run dev', port => listen(port, () => open));
  console.log('Bundling the app, which takes half a minute the first time …');
  await bundler.warmUp();
  await welcome(url);

  // What an edited device does wrong may show long afterwards, and the next edit mends it.
  process.on('uncaughtException', error => console.error(error));
  onEdit('sandbox', async () => {
    const next = await (await sandboxCode()).openSandbox(bundler, deskOptions);
    const old = open;
    // The open page goes on: its user stays signed in.
    const { store } = next.sandbox.desk;
    for (const [token, { phone }] of old.sandbox.desk.store.tokens) {
      const account = store.account(phone);
      if (account) store.tokens.set(token, account);
    }
    open = next;
    await old.close();
    console.log('The sandbox began anew.');
  });
}

/** Edits that come together count once. One that fails is told, and all stays as it was. */
function onEdit(root, act) {
  let [watchers, soon, work] = [[], undefined, Promise.resolve()];
  const follow = () => {
    work = work
      .then(act)
      .catch(error => console.error(error.message))
      .then(look);
  };
  const edited = () => {
    clearTimeout(soon);
    soon = setTimeout(follow, 50);
  };
  // Folder by folder: a watch of a whole tree loses the files that an editor replaces.
  function look() {
    for (const watcher of watchers) watcher.close();
    const folders = readdirSync(root, { recursive: true, withFileTypes: true }).filter(entry => entry.isDirectory());
    watchers = [root, ...folders.map(({ parentPath, name }) => join(parentPath, name))].map(one => watch(one, edited));
  }
  look();
}
