// Runs in the page while developing: shows what can't be bundled, until an edit has healed it.
{
  const panel = document.createElement('pre');
  panel.style.cssText =
    'position:fixed;inset:auto 0 0;z-index:9999;margin:0;padding:16px;max-height:60%;overflow:auto;' +
    'background:#1f2329;color:#fff;font:12px/1.5 monospace;white-space:pre-wrap';
  const show = text => {
    panel.textContent = text.replace(/\p{Cc}\[\d+m/gu, '');
    document.documentElement.append(panel);
  };

  // An edit that fails is told over the bundler's socket, once for each part of the app that the page has loaded.
  let failing;
  window.WebSocket = class extends WebSocket {
    constructor(...given) {
      super(...given);
      if (this.url.endsWith('/hot'))
        this.addEventListener('message', ({ data }) => {
          const { type, body } = JSON.parse(data);
          if (type === 'error') {
            show(body.message);
            failing = 'this edit';
          } else if (type === 'update-done' && failing === 'this edit') failing = body.changeId;
          else if (type === 'update-done' && body.changeId !== failing) panel.remove();
        });
    }
  };

  // Code that the page needs now, and that can't be had.
  let lost;
  async function waitFor(url) {
    for (;;) {
      const answer = await fetch(url);
      if (answer.ok) break;
      show((await answer.json()).message);
      await new Promise(done => setTimeout(done, 500));
    }
    lost = undefined;
    // A page that has begun offers to try again.
    if (document.getElementById('root')?.firstChild) panel.remove();
    else location.reload();
  }
  new PerformanceObserver(list => {
    for (const { name, responseStatus } of list.getEntries())
      if (!lost && responseStatus === 500 && name.includes('.bundle')) void waitFor((lost = name));
  }).observe({ type: 'resource', buffered: true });
}
