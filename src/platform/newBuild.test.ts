/*
 * Checks when `followNewBuild` reloads the page: only if the server successfully delivers a page
 * whose script differs from the one in the document. With the same script, an error status or no
 * connection, it must neither reload nor reject.
 */
import { afterEach, expect, test, vi } from 'vitest';

afterEach(() => void vi.unstubAllGlobals());

const page = (script: string) => `<html><body><script src="${script}"></script></body></html>`;

test.each([
  ['a new build', async () => new Response(page('/new.js')), 1],
  ['the same build', async () => new Response(page('/own.js')), 0],
  ['a server in trouble', async () => new Response(page('/trouble.js'), { status: 502 }), 0],
  ['a server that is away', async () => Promise.reject(new TypeError('Failed to fetch')), 0],
])('code that is missing, with %s', async (_, answer, times) => {
  // The unknown `type` keeps the test's DOM from running the script; only its `src` matters.
  document.body.innerHTML = '<script src="/own.js" type="none"></script>';
  vi.resetModules();
  const { followNewBuild } = await import('./newBuild');
  vi.stubGlobal('fetch', answer);
  const reload = vi.spyOn(location, 'reload').mockImplementation(() => undefined);
  // Spying again on a method that is already spied on can return the same spy, so calls from the
  // previous case are cleared.
  reload.mockClear();
  await followNewBuild();
  expect(reload).toHaveBeenCalledTimes(times);
});
