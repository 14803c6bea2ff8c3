// `npm start`: installs the packages, builds the app for browsers, and starts the sandbox, which serves it.
import { buildWebApp, installPackages, webRoot } from './prepare.mjs';
import { listenAtPort, sandboxOptions, printWelcome } from './welcome.mjs';

try {
  await installPackages();
  await buildWebApp();
  await import('tsx');
  const { startSandbox } = await import('../sandbox/server.mts');
  await printWelcome(await listenAtPort('npm start', port => startSandbox({ port, webRoot, ...sandboxOptions })));
} catch (error) {
  console.error(`npm start: ${error.message}`);
  process.exit(1);
}
