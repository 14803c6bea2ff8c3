/**
 * For code that can't be loaded. In a browser a new build may have taken the place of the one that the open page is from,
 * whose code is gone then: the page is loaded anew. When the server is away, or has the same build, nothing happens.
 */
export type ReloadIfNewBuild = () => Promise<void>;

const scriptUrls = (page: Document) => Array.from(page.scripts, script => script.getAttribute('src')).join();
const loadedScriptUrls = typeof document === 'undefined' ? '' : scriptUrls(document);

export const reloadIfNewBuild: ReloadIfNewBuild = async () => {
  const answer = await fetch(location.href, { cache: 'no-store', signal: AbortSignal.timeout(5000) }).catch(() => null);
  if (!answer?.ok) return;
  const page = new DOMParser().parseFromString(await answer.text(), 'text/html');
  if (page.scripts.length && scriptUrls(page) !== loadedScriptUrls) location.reload();
};
