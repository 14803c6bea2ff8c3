/*
 * Loads the module afresh for each case, with a page that contains "/own.js" and a stubbed server
 * answer, and counts the reloads.
 */
import { afterEach, expect, test, vi } from 'vitest';

afterEach(() => void vi.unstubAllGlobals());

const pageWithScript = (script: string) => `<html><body><script src="${script}"></script></body></html>`;

// The 502 page also names another script, so only the status check prevents a reload there.
test.each([
  ['a new build', async () => new Response(pageWithScript('/new.js')), 1],
  ['the same build', async () => new Response(pageWithScript('/own.js')), 0],
  ['a server error', async () => new Response(pageWithScript('/trouble.js'), { status: 502 }), 0],
  ['an unreachable server', async () => Promise.reject(new TypeError('Failed to fetch')), 0],
])('after a failed load, reloads the page only for a new build: %s', async (_, answer, reloadCount) => {
  document.body.innerHTML = '<script src="/own.js" type="none"></script>';
  // The module reads the page's scripts once, on import, so the body must be set before it.
  vi.resetModules();
  const { reloadIfNewBuild } = await import('./reloadIfNewBuild');
  vi.stubGlobal('fetch', answer);
  const reload = vi.spyOn(location, 'reload').mockImplementation(() => undefined);
  reload.mockClear();
  await reloadIfNewBuild();
  expect(reload).toHaveBeenCalledTimes(reloadCount);
});
