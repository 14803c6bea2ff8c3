/** The pages of the manufacturer's website, in English or Chinese. */
import { readFileSync } from 'node:fs';

import { html, raw } from 'hono/html';

import { chapters, videos, manufacturer, notices, type Chapter, type Translations } from './texts.mts';

/**
 * Hono's result for a template: an escaped string, or a promise of one. Nested results are
 * inserted as they are, whereas a plain string gets its HTML characters escaped.
 */
type Html = ReturnType<typeof html>;
/**
 * Renders what goes inside `<main>`. It receives `translate` already bound to the language, and
 * also the language itself, which a renderer needs when it builds links to further pages.
 */
type ContentRenderer = (translate: (texts: Translations) => string, language: string) => Html;

/**
 * Read once when the module loads, so a change to the style sheet shows only after a restart. The
 * path is relative to this module, not to the working directory. Without `raw`, quotation marks
 * and ">" in the CSS would be escaped.
 */
const style = raw(readFileSync(new URL('./page.css', import.meta.url), 'utf8'));

/**
 * Wraps the content in a complete document. The "hang" variant in `siteRoutes.mts` cuts the page
 * before its first `</main>`, so whatever a hanging page should still show must stand before that
 * tag.
 */
export const renderPage = (language: string, title: Translations, renderContent: ContentRenderer) => {
  // Only exactly "zh" selects Chinese. Any other value, such as "en" or "zh-CN", gets the English
  // text at index 0.
  const translate = (texts: Translations) => texts[language === 'zh' ? 1 : 0];
  return html`<!doctype html>
    <html lang="${language}">
      <head>
        <meta charset="utf-8" />
        <meta name="viewport" content="width=device-width, initial-scale=1" />
        <title>${translate(title)}</title>
        <style>
          ${style}
        </style>
      </head>
      <body>
        <main>${renderContent(translate, language)}</main>
      </body>
    </html>`;
};

const arrowIcon = html`<svg viewBox="0 0 24 24" width="20" fill="#9aa1ac">
  <path d="M8.6 16.6 13.2 12 8.6 7.4 10 6l6 6-6 6z" />
</svg>`;
const playIcon = html`<svg viewBox="0 0 24 24" width="44" fill="#fff"><path d="M8 5v14l11-7z" /></svg>`;

/**
 * Expects texts that are already translated. The letter in the logo is fixed and doesn't follow
 * `name`.
 */
const renderSiteHeader = (name: string, subtitle: string) => html`
  <header class="row">
    <div class="logo">V</div>
    <div class="wide">
      <h1>${name}</h1>
      <p class="quiet">${subtitle}</p>
    </div>
  </header>
`;
const renderTitleAndText = (title: string, text: string) => html`
  <div class="wide">
    <h3>${title}</h3>
    <p class="quiet">${text}</p>
  </div>
`;
/**
 * Numbers the steps from 1 on each call, so the count starts again for every chapter of the whole
 * manual. Returns an array, which a template can insert directly or a caller can spread into a
 * longer list.
 */
const renderSteps = (steps: string[]) =>
  steps.map(
    (step, index) => html`
      <div class="card row">
        <span class="mark">${index + 1}</span>
        <p class="wide">${step}</p>
      </div>
    `,
  );

/** Returns the date of the day that was `days` days ago, such as "2026-03-31". */
const formatDateDaysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString().slice(0, 10);

/**
 * Dates are calculated on each request and in UTC, so the notices keep their age however long the
 * sandbox runs. The order is that of `notices`; nothing is sorted here.
 */
export const renderNotices: ContentRenderer = translate => html`
  <h1>${translate(['Notices', '公告'])}</h1>
  <p class="quiet">${translate(['What is new, and what you should know', '新功能与服务通知'])}</p>
  <h2>${translate(['Latest', '最新'])}</h2>
  ${notices.map(
    ({ daysAgo, kind, title, text }) => html`
      <article class="card">
        <div class="row quiet"><span class="tag">${translate(kind)}</span>${formatDateDaysAgo(daysAgo)}</div>
        <h3>${translate(title)}</h3>
        <p>${translate(text)}</p>
      </article>
    `,
  )}
  <h2>${translate(['Your opinion', '意见反馈'])}</h2>
  <div class="card">${translate(manufacturer.feedback)}</div>
`;

/**
 * Each link carries the language, because a chapter page takes it from its own URL. Without
 * "lang", the page would fall back to the language of the browser.
 */
export const renderManual: ContentRenderer = (translate, language) => html`
  <h1>${translate(['Product manual', '产品说明书'])}</h1>
  <p class="quiet">${translate(['Choose your product', '请选择您的产品'])}</p>
  <nav>
    ${chapters.map(
      ({ path, title, subtitle }) => html`
        <a class="card row" href="/site/manual/${path}?lang=${language}"
          >${renderTitleAndText(translate(title), translate(subtitle))}${arrowIcon}</a
        >
      `,
    )}
  </nav>
`;

/** Opens the next chapter without loading a new page, as many documentation sites do. */
const nextChapterScript = raw(`
  const main = document.querySelector('main');
  main.onclick = async event => {
    const link = event.target.closest('a');
    if (!link) return;
    event.preventDefault();
    const chapter = await (await fetch(link.href)).text();
    history.pushState(null, '', link.href);
    main.innerHTML = new DOMParser().parseFromString(chapter, 'text/html').querySelector('main').innerHTML;
  };
  onpopstate = () => location.reload();
`);

/**
 * Binds a chapter and returns a renderer with the signature that `renderPage` expects.
 */
export const renderChapter = (chapter: Chapter): ContentRenderer => {
  const { title, subtitle, steps, hint } = chapter;
  // `chapter` must be the very object from `chapters`, since `indexOf` compares by identity. For a
  // copy it would return -1, and -1 + 1 = 0 would make the first chapter the next one. After the
  // last chapter the result is `undefined`, and the button is left out.
  const nextChapter = chapters[chapters.indexOf(chapter) + 1];
  // The script sets its click handler on `<main>` itself, which stays in place when its content is
  // replaced. This matters because browsers don't run scripts that are inserted through
  // `innerHTML`, so the script of a later chapter wouldn't start.
  return (translate, language) => html`
    <h1>${translate(title)}</h1>
    <p class="quiet">${translate(subtitle)}</p>
    <h2>${translate(['Step by step', '操作步骤'])}</h2>
    ${renderSteps(steps.map(translate))}
    <h2>${translate(['Good to know', '小提示'])}</h2>
    <div class="card">${translate(hint)}</div>
    ${nextChapter ? html`<a class="button" href="/site/manual/${nextChapter.path}?lang=${language}">${translate(nextChapter.title)}</a>` : ''}
    <script>
      ${nextChapterScript};
    </script>
  `;
};

/**
 * Each chapter gives an array of a heading and its steps; Hono flattens nested arrays.
 * `steps.map(translate)` also passes the index, so `translate` must not gain an optional second
 * parameter.
 */
export const renderWholeManual: ContentRenderer = translate => html`
  <h1>${translate(['Product manual', '产品说明书'])}</h1>
  ${chapters.map(({ title, steps }) => [html`<h2>${translate(title)}</h2>`, ...renderSteps(steps.map(translate))])}
`;

export const renderAppStorePage: ContentRenderer = translate => html`
  <div class="card">
    ${renderSiteHeader(translate(manufacturer.name), translate(manufacturer.appDescription))}
    <a class="button" href="#">${translate(['Install', '安装'])}</a>
  </div>
  <h2>${translate(['About this app', '应用介绍'])}</h2>
  <div class="card">${translate(manufacturer.about)}</div>
`;

/**
 * Skips the first chapter, which is about adding a device and isn't a product.
 */
export const renderManufacturerPage: ContentRenderer = translate => html`
  ${renderSiteHeader(translate(manufacturer.name), translate(manufacturer.slogan))}
  <div class="card">${translate(manufacturer.about)}</div>
  <h2>${translate(['Products', '产品'])}</h2>
  ${chapters.slice(1).map(({ title, subtitle }) => html`<div class="card">${renderTitleAndText(translate(title), translate(subtitle))}</div>`)}
`;

/**
 * The rest pattern collects both colours, and `join()` puts a comma between them:
 * "#c8611a,#8f3f0c" completes the gradient of the first film. The films are plain boxes without a
 * link.
 */
export const renderVideos: ContentRenderer = translate => html`
  ${renderSiteHeader(translate(manufacturer.name), translate(['Official account', '官方账号']))}
  <div class="films">
    ${videos.map(
      ([title, ...colours]) => html`
        <div class="film" style="background: linear-gradient(160deg, ${colours.join()})">
          <span></span>${playIcon}<span>${translate(title)}</span>
        </div>
      `,
    )}
  </div>
`;
