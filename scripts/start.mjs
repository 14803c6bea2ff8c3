// `npm start`: installs what is missing, builds the app for browsers when it changed, and serves it with the sandbox.
import { build, install, webRoot } from './prepare.mjs';
import { listenAtPort, sandboxOptions, printWelcome } from './welcome.mjs';

try {
  await install();
  await build();
  await import('tsx');
  const { startSandbox } = await import('../sandbox/server.mts');
  await printWelcome(await listenAtPort('npm start', port => startSandbox({ port, webRoot, ...sandboxOptions })));
} catch (error) {
  console.error(`npm start: ${error.message}`);
  process.exit(1);
}
