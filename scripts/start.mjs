// `npm start`: installs what is missing, builds the app for browsers when it changed, and serves it with the sandbox.
import { build, install, webRoot } from './prepare.mjs';
import { atPort, deskOptions, welcome } from './welcome.mjs';

try {
  await install();
  await build();
  await import('tsx');
  const { startSandbox } = await import('../sandbox/server.mts');
  await welcome(await atPort('npm start', port => startSandbox({ port, webRoot, ...deskOptions })));
} catch (error) {
  console.error(`npm start: ${error.message}`);
  process.exit(1);
}
