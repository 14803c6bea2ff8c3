/**
 * Reloads the page if the server has a newer build of the app. The app calls this when it could not load a part of its
 * code: after an update, the files that the open page refers to no longer exist. Does nothing if the server doesn't
 * answer or still has the same build.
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
