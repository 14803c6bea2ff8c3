// `npm start`: installs what is missing, builds the app for browsers when it changed, and serves it with the sandbox.
import { build, install, webRoot } from './prepare.mjs';

try {
  await install();
  await build();
  await serve();
} catch (error) {
  console.error(`npm start: ${error.message}`);
  process.exit(1);
}

async function serve() {
  await import('tsx');
  const { startSandbox } = await import('../sandbox/server.mts');
  const { MAIN } = await import('../sandbox/cloud/seed.mts');
  const port = Number(process.env.PORT ?? 8080);
  const { url } = await startSandbox({
    port,
    webRoot,
    load: Number(process.env.DEVICES ?? 0),
    tell: console.log,
  }).catch(error => {
    throw error.code === 'EADDRINUSE' ? new Error(`port ${port} is taken; try PORT=${port + 1} npm start`) : error;
  });
  console.log(`ready at ${url}`);
  console.log(`Each widget by itself: ${url}/gallery/`);
  // Without the country code, which has a row of its own.
  console.log(`Sign in with ${MAIN.phone.split('-')[1]}, password ${MAIN.password}`);
}
