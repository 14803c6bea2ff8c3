/** The part of the manufacturer's website for weather clocks: font packs, and a page for editing pictures. */
import { Hono } from 'hono';
import { html, raw } from 'hono/html';

import { createFontFile, fontPacks } from './fontPacks.mts';
import { renderPage } from './pages.mts';

/**
 * The script of the picture editor. The app calls `invokeWebMethod`, and the page shows the arguments of this call. The
 * page sends texts to the app with `window.postMessage`, which the app has replaced by its own function.
 */
const editorScript = raw(`
  window.APP = {
    invokeWebMethod(name, argument) {
      document.getElementById('given').textContent = name + ' ' + JSON.stringify(argument);
    },
  };
  document.getElementById('post').onclick = () => window.postMessage(document.getElementById('text').value);
`);

const renderEditor = (language: string, origin: string) =>
  renderPage(
    language,
    ['Picture editor', '图片编辑器'],
    translate => html`
      <header><h1>${translate(['Picture editor', '图片编辑器'])}</h1></header>
      <div class="card">
        <h3>${translate(['From the app', '来自应用'])}</h3>
        <p id="given" class="quiet">${translate(['Nothing yet', '暂无'])}</p>
      </div>
      <label class="card">
        <h3>${translate(['Link for the phone to open', '让手机打开的链接'])}</h3>
        <input id="text" value="${origin}/site/manual?lang=${language}" />
      </label>
      <button id="post" class="button">${translate(['Open', '打开'])}</button>
      <script>
        ${editorScript};
      </script>
    `,
  );

export const weatherClockRoutes = new Hono()
  .get('/morvilentafont/setting.json', c => {
    const listPacks = (language: 'en' | 'zh') =>
      fontPacks.map(({ code, names }) => ({ code, name: names[language], url: new URL(`${code}/`, c.req.url).href }));
    return c.json({ en: listPacks('en'), zh: listPacks('zh') });
  })
  .get('/morvilentafont/:pack/:file', c => {
    const size = Number(/^font(\d+)\.bin$/.exec(c.req.param('file'))?.[1]);
    const file = createFontFile(c.req.param('pack'), size);
    return file
      ? c.body(file, 200, { 'content-type': 'application/octet-stream' })
      : c.text('There is no such font', 404);
  })
  .get('/mvlpic/bundle/index.html', c => {
    const language = c.req.query('lang') === 'zh' ? 'zh' : 'en';
    return c.html(renderEditor(language, new URL(c.req.url).origin));
  });
