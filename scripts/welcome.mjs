// The options and messages that `npm start` and `npm run dev` have in common.
import { networkInterfaces } from 'node:os';

import { findSandboxProblem } from './buildSettings.cjs';

/** The addresses of this machine in local networks. Builds for phones accept no others. */
const lanAddresses = Object.values(networkInterfaces())
  .flat()
  .filter(({ family, internal }) => family === 'IPv4' && !internal)
  .map(({ address }) => address)
  .filter(address => !findSandboxProblem({ EXPO_PUBLIC_SANDBOX: `http://${address}` }));

if (process.env.LAN && !lanAddresses.length)
  console.log('LAN=1 has no effect, because this computer has no address such as 192.168.1.5.');

export const sandboxOptions = {
  load: Number(process.env.DEVICES ?? 0),
  lanAddresses: process.env.LAN ? lanAddresses : [],
  print: console.log,
};

/** Calls `listen` with the port from the environment variable PORT, or with 8080. Resolves to the sandbox's address. */
export async function listenAtPort(command, listen) {
  const port = Number(process.env.PORT ?? 8080);
  const { url } = await listen(port).catch(error => {
    if (error.code !== 'EADDRINUSE') throw error;
    throw new Error(`port ${port} is taken; try PORT=${port + 1} ${command}`);
  });
  return url;
}

/** Import `tsx` before calling this, because the sandbox is written in TypeScript. */
export async function printWelcome(url) {
  const { MAIN_ACCOUNT } = await import('../sandbox/cloud/seed.mts');
  console.log(`ready at ${url}`);
  console.log(`Gallery of all widgets: ${url}/gallery/`);
  for (const address of sandboxOptions.lanAddresses)
    console.log(
      `For phones in your network, build the app with EXPO_PUBLIC_SANDBOX=${url.replace('127.0.0.1', address)}`,
    );
  // Without the country code, which is a separate field of the sign-in screen.
  console.log(`Sign in with ${MAIN_ACCOUNT.phone.split('-')[1]}, password ${MAIN_ACCOUNT.password}`);
}
