/** The maker's web pages, each for a reader of one language. */
import { readFileSync } from 'node:fs';

import { html, raw } from 'hono/html';

import { chapters, films, maker, notices, type Chapter, type Words } from './texts.mts';

type Html = ReturnType<typeof html>;
type Page = (translate: (words: Words) => string, language: string) => Html;

const style = raw(readFileSync(new URL('./page.css', import.meta.url), 'utf8'));

export const renderPage = (language: string, title: Words, page: Page) => {
  const translate = (words: Words) => words[language === 'zh' ? 1 : 0];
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
        <main>${page(translate, language)}</main>
      </body>
    </html>`;
};

const arrow = html`<svg viewBox="0 0 24 24" width="20" fill="#9aa1ac">
  <path d="M8.6 16.6 13.2 12 8.6 7.4 10 6l6 6-6 6z" />
</svg>`;
const playIcon = html`<svg viewBox="0 0 24 24" width="44" fill="#fff"><path d="M8 5v14l11-7z" /></svg>`;

const masthead = (name: string, subtitle: string) => html`
  <header class="row">
    <div class="logo">V</div>
    <div class="wide">
      <h1>${name}</h1>
      <p class="quiet">${subtitle}</p>
    </div>
  </header>
`;
const entry = (title: string, text: string) => html`
  <div class="wide">
    <h3>${title}</h3>
    <p class="quiet">${text}</p>
  </div>
`;
const numberedSteps = (steps: string[]) =>
  steps.map(
    (step, i) => html`
      <div class="card row">
        <span class="mark">${i + 1}</span>
        <p class="wide">${step}</p>
      </div>
    `,
  );

const dateBefore = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString().slice(0, 10);

export const noticePage: Page = say => html`
  <h1>${say(['Notices', '公告'])}</h1>
  <p class="quiet">${say(['What is new, and what you should know', '新功能与服务通知'])}</p>
  <h2>${say(['Latest', '最新'])}</h2>
  ${notices.map(
    ({ ago, kind, title, text }) => html`
      <article class="card">
        <div class="row quiet"><span class="tag">${say(kind)}</span>${dateBefore(ago)}</div>
        <h3>${say(title)}</h3>
        <p>${say(text)}</p>
      </article>
    `,
  )}
  <h2>${say(['Your opinion', '意见反馈'])}</h2>
  <div class="card">${say(maker.listens)}</div>
`;

export const manualPage: Page = (say, language) => html`
  <h1>${say(['Product manual', '产品说明书'])}</h1>
  <p class="quiet">${say(['Choose your product', '请选择您的产品'])}</p>
  <nav>
    ${chapters.map(
      ({ path, title, lead }) => html`
        <a class="card row" href="/site/manual/${path}?lang=${language}">${entry(say(title), say(lead))}${arrow}</a>
      `,
    )}
  </nav>
`;

export const chapterPage =
  ({ title, lead, steps, hint }: Chapter): Page =>
  say =>
    html`
      <h1>${say(title)}</h1>
      <p class="quiet">${say(lead)}</p>
      <h2>${say(['Step by step', '操作步骤'])}</h2>
      ${numberedSteps(steps.map(say))}
      <h2>${say(['Good to know', '小提示'])}</h2>
      <div class="card">${say(hint)}</div>
    `;

export const wholeManualPage: Page = say => html`
  <h1>${say(['Product manual', '产品说明书'])}</h1>
  ${chapters.map(({ title, steps }) => [html`<h2>${say(title)}</h2>`, ...numberedSteps(steps.map(say))])}
`;

export const storePage: Page = say => html`
  <div class="card">
    ${masthead(say(maker.name), say(maker.app))}
    <a class="button" href="#">${say(['Install', '安装'])}</a>
  </div>
  <h2>${say(['About this app', '应用介绍'])}</h2>
  <div class="card">${say(maker.about)}</div>
`;

export const makerPage: Page = say => html`
  ${masthead(say(maker.name), say(maker.line))}
  <div class="card">${say(maker.about)}</div>
  <h2>${say(['Products', '产品'])}</h2>
  ${chapters.slice(1).map(({ title, lead }) => html`<div class="card">${entry(say(title), say(lead))}</div>`)}
`;

export const filmsPage: Page = say => html`
  ${masthead(say(maker.name), say(['Official account', '官方账号']))}
  <div class="films">
    ${films.map(
      ([title, ...colours]) => html`
        <div class="film" style="background: linear-gradient(160deg, ${colours.join()})">
          <span></span>${playIcon}<span>${say(title)}</span>
        </div>
      `,
    )}
  </div>
`;
