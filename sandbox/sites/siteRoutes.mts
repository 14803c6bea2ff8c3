/** The manufacturer's websites, which the app shows or links to, and WeChat's web API. */
import { Hono, type Context } from 'hono';

import { settings } from '../../src/shell/settings.ts';
import { weatherClockRoutes } from './weatherClockRoutes.mts';
import * as pages from './pages.mts';
import { chapters, manufacturer } from './texts.mts';

const manualTitle = ['Product manual', '产品说明书'] as const;
const noticesTitle = ['Notices', '公告'] as const;

/** Returns the language from the URL. If the URL contains no language, returns the language of the browser. */
function getLanguage(c: Context) {
  const isBrowserChinese = /^zh/i.test(c.req.header('accept-language') ?? '');
  return c.req.query('lang') ?? (isBrowserChinese ? 'zh' : 'en');
}

/** Tests can add "variant=fail" to the URL of a page to get an error, or "variant=hang" so that loading never ends. */
const site = new Hono()
  .basePath('/site')
  .use(async (c, next) => {
    const variant = c.req.query('variant');
    if (variant === 'fail') return c.text('The page failed, as asked', 500);
    await next();
    if (variant === 'hang') {
      const pageStart = (await c.res.text()).split('</main>')[0]!;
      const endless = new ReadableStream({ start: stream => stream.enqueue(new TextEncoder().encode(pageStart)) });
      c.res = new Response(endless, { headers: { 'content-type': 'text/html; charset=utf-8' } });
    }
  })
  .get('/notice', c => c.html(pages.renderPage('zh', noticesTitle, pages.renderNotices)))
  // The app opens this URL unless its language is Chinese.
  .get('/notice/col.jsp', c =>
    c.req.query('id') === '110' ? c.html(pages.renderPage('en', noticesTitle, pages.renderNotices)) : c.notFound(),
  )
  .get('/manual', c => c.html(pages.renderPage(getLanguage(c), manualTitle, pages.renderManual)))
  .get('/manual/:chapter', c => {
    const chapter = chapters.find(({ path }) => path === c.req.param('chapter'));
    return chapter
      ? c.html(pages.renderPage(getLanguage(c), chapter.title, pages.renderChapter(chapter)))
      : c.notFound();
  })
  .get('/product-manual', c => c.html(pages.renderPage(getLanguage(c), manualTitle, pages.renderWholeManual)))
  .get('/store/o/simple.jsp', c =>
    c.req.query('pkgname') === 'com.kopr'
      ? c.html(pages.renderPage(getLanguage(c), manufacturer.name, pages.renderAppStorePage))
      : c.notFound(),
  )
  .get('/maker', c => c.html(pages.renderPage(getLanguage(c), manufacturer.name, pages.renderManufacturerPage)))
  .get('/short-video', c => c.html(pages.renderPage(getLanguage(c), manufacturer.name, pages.renderVideos)))
  .route('/maker', weatherClockRoutes)
  // Without this route, an unknown path would return the app, which would then open inside its own web view.
  .get('*', c => c.text('There is no such page', 404));

/**
 * The three requests that the app sends to link a WeChat account. The app sends them after the user has agreed in
 * WeChat, and WeChat has returned a code to the app. For the codes "no-refresh-token", "no-openid" and "no-unionid",
 * the response doesn't contain the value that the code names. For any other code, the responses are complete.
 */
const wechat = new Hono()
  .basePath('/wechat-api/sns')
  .get('/oauth2/access_token', c => {
    const { appid, secret, code, grant_type: grant } = c.req.query();
    if (appid !== settings.wechat.appId) return c.json({ errcode: 40013, errmsg: 'invalid appid' });
    if (secret !== settings.wechat.appSecret) return c.json({ errcode: 40125, errmsg: 'invalid appsecret' });
    if (!code || grant !== 'authorization_code') return c.json({ errcode: 40029, errmsg: 'invalid code' });
    const refreshToken = code === 'no-refresh-token' ? undefined : `refresh.${code}`;
    return c.json({ access_token: `access.${code}`, openid: `open.${code}`, refresh_token: refreshToken });
  })
  .get('/oauth2/refresh_token', c => {
    const { appid, refresh_token: token, grant_type: grant } = c.req.query();
    // If the app got no refresh token, it sends the access token instead.
    const code = /^(?:refresh|access)\.(.+)$/.exec(token ?? '')?.[1];
    if (appid !== settings.wechat.appId) return c.json({ errcode: 40013, errmsg: 'invalid appid' });
    if (!code || grant !== 'refresh_token') return c.json({ errcode: 40030, errmsg: 'invalid refresh_token' });
    return c.json({ access_token: `access.${code}`, openid: `open.${code}` });
  })
  .get('/userinfo', c => {
    const { access_token: token, openid } = c.req.query();
    const code = /^access\.(.+)$/.exec(token ?? '')?.[1];
    if (!code || openid !== `open.${code}`) return c.json({ errcode: 40003, errmsg: 'invalid openid' });
    return c.json({
      openid: code === 'no-openid' ? '' : openid,
      unionid: code === 'no-unionid' ? undefined : `union.${code}`,
    });
  });

/** Creates all routes of the manufacturer's and WeChat's servers. Their paths are complete, so mount them at "/". */
export const createSiteRoutes = () =>
  new Hono()
    // The app requests this file to check whether the phone has internet access.
    .get('/velmconfig/default.json', c => c.json({}))
    .route('/', site)
    .route('/', wechat);
