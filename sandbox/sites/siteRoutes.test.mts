// @vitest-environment node
import { expect, test } from 'vitest';

import { settings } from '../../src/shell/settings.ts';
import { createSiteRoutes } from './siteRoutes.mts';

const site = createSiteRoutes();
/**
 * Hono passes the request straight to the routes, without a server or a port. It accepts full URLs
 * as well as bare paths such as the links in the manual.
 */
const fetchPage = (url: string) => site.request(url);

// The URLs come from the app's settings, so this also checks that the app's addresses match the
// routes. Rows without "lang" expect English because these requests send no `accept-language`
// header; for notices, the path alone decides.
test.each([
  ['notices in Chinese', `${settings.noticeSite}?p=1`, 'zh', '公告'],
  ['notices in English', `${settings.noticeSite}/col.jsp?id=110&p=1`, 'en', 'Notices'],
  ['manual in Chinese', `${settings.manualSite}?lang=zh&p=1`, 'zh', '产品说明书'],
  ['manual in English', `${settings.manualSite}?lang=en&p=1`, 'en', 'Product manual'],
  ['store page', `${settings.appStorePage}/o/simple.jsp?pkgname=com.kopr`, 'en', 'Install'],
  ['manufacturer', settings.manufacturerSite, 'en', 'Velmorax'],
  ['whole manual', settings.productManualPage, 'en', 'Thermostats'],
  ['short videos', settings.shortVideoPage, 'en', 'Official account'],
])('the page exists in the right language: %s', async (_, url, language, text) => {
  const page = await fetchPage(url);
  expect(page.status).toBe(200);
  const body = await page.text();
  expect(body).toContain(`<html lang="${language}">`);
  expect(body).toContain(text);
});

test('every link of the manual leads to a page in the same language', async () => {
  const start = await (await fetchPage(`${settings.manualSite}?lang=zh`)).text();
  // The links are read from the raw HTML. This works because they have a single query parameter,
  // and so contain no "&" that would be escaped.
  const links = [...start.matchAll(/href="([^"]+)"/g)].map(([, link]) => link!);
  // Without this check, the loop would pass even if no link was found.
  expect(links.length).toBeGreaterThan(1);
  for (const link of links) expect(await (await fetchPage(link)).text()).toContain('<html lang="zh">');
});

test('the query can make a page fail, or never finish loading', async () => {
  expect((await fetchPage(`${settings.noticeSite}?variant=fail`)).status).toBe(500);
  const reader = (await fetchPage(`${settings.noticeSite}?variant=hang`)).body!.getReader();
  // The start of the page arrives as one chunk, so a single read contains the heading.
  expect(new TextDecoder().decode((await reader.read()).value)).toContain('公告');
  const later = new Promise(done => setTimeout(done, 50, 'still loading'));
  // If the stream had ended, the second read would settle at once and win the race against the 50
  // ms timer.
  expect(await Promise.race([reader.read(), later])).toBe('still loading');
});

// Only the last response is compared. "no-openid" still gets "open.no-openid" with its tokens, and
// the empty value appears only in the user info. For "no-unionid" the key is missing, as JSON
// drops undefined values.
test.each([
  ['sandbox-code', { openid: 'open.sandbox-code', unionid: 'union.sandbox-code' }],
  ['no-refresh-token', { openid: 'open.no-refresh-token', unionid: 'union.no-refresh-token' }],
  ['no-openid', { openid: '', unionid: 'union.no-openid' }],
  ['no-unionid', { openid: 'open.no-unionid' }],
])('WeChat returns the expected user for the code "%s"', async (code, user) => {
  const callWechat = async (path: string, query: Record<string, string>) =>
    (await fetchPage(`${settings.wechat.api}/sns/${path}?${new URLSearchParams(query)}`)).json();
  const { appId: appid, appSecret: secret } = settings.wechat;
  const tokens = await callWechat('oauth2/access_token', { appid, secret, code, grant_type: 'authorization_code' });
  // Does what the app does without a refresh token: for "no-refresh-token" it sends
  // "access.no-refresh-token", from which the route can read the code just as well.
  const token = tokens.refresh_token ?? tokens.access_token;
  const renewed = await callWechat('oauth2/refresh_token', {
    appid,
    grant_type: 'refresh_token',
    refresh_token: token,
  });
  const { access_token, openid } = renewed;
  expect(await callWechat('userinfo', { access_token, openid })).toEqual(user);
});
