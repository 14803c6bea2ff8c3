// What `npm start` and `npm run dev` have in common: how their user sets the desk up, and what they tell of it.
export const sandboxOptions = { load: Number(process.env.DEVICES ?? 0), tell: console.log };

export async function listenAtPort(command, listen) {
  const port = Number(process.env.PORT ?? 8080);
  const { url } = await listen(port).catch(error => {
    throw error.code === 'EADDRINUSE' ? new Error(`port ${port} is taken; try PORT=${port + 1} ${command}`) : error;
  });
  return url;
}

/** After `tsx`, which reads the sandbox's files. */
export async function printWelcome(url) {
  const { MAIN } = await import('../sandbox/cloud/seed.mts');
  console.log(`ready at ${url}`);
  console.log(`Each widget by itself: ${url}/gallery/`);
  // Without the country code, which has a row of its own.
  console.log(`Sign in with ${MAIN.phone.split('-')[1]}, password ${MAIN.password}`);
}
