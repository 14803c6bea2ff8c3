// Runs in the page during `npm run dev`. Shows the bundler's errors until an edit has fixed them.
{
  const panel = document.createElement('pre');
  panel.style.cssText =
    'position:fixed;inset:auto 0 0;z-index:9999;margin:0;padding:16px;max-height:60%;overflow:auto;' +
    'background:#1f2329;color:#fff;font:12px/1.5 monospace;white-space:pre-wrap';
  const showError = text => {
    panel.textContent = text.replace(/\p{Cc}\[\d+m/gu, '');
    document.documentElement.append(panel);
  };

  // After each edit, the bundler sends messages over a WebSocket, for each part of the app that the page has loaded. It
  // sends "update-done" after an error, too. Only this message contains the edit's id, so after an error, the id is
  // unknown at first.
  let failedEditId;
  window.WebSocket = class extends WebSocket {
    constructor(...args) {
      super(...args);
      if (this.url.endsWith('/hot'))
        this.addEventListener('message', ({ data }) => {
          const { type, body } = JSON.parse(data);
          if (type === 'error') {
            showError(body.message);
            failedEditId = 'unknown';
          } else if (type === 'update-done' && failedEditId === 'unknown') failedEditId = body.changeId;
          else if (type === 'update-done' && body.changeId !== failedEditId) panel.remove();
        });
    }
  };

  // The address of a bundle that the page has requested, but that has an error.
  let missingBundle;
  async function waitForBundle(url) {
    for (;;) {
      const response = await fetch(url);
      if (response.ok) break;
      showError((await response.json()).message);
      await new Promise(done => setTimeout(done, 500));
    }
    missingBundle = undefined;
    // If the app has started, it has a button to load the bundle again. Otherwise, reload the page.
    if (document.getElementById('root')?.firstChild) panel.remove();
    else location.reload();
  }
  new PerformanceObserver(list => {
    for (const { name, responseStatus } of list.getEntries()) {
      if (missingBundle || responseStatus !== 500 || !name.includes('.bundle')) continue;
      missingBundle = name;
      void waitForBundle(name);
    }
  }).observe({ type: 'resource', buffered: true });
}
