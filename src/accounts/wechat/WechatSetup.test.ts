import { beforeEach, expect, test, vi } from 'vitest';

import { wechat } from '../../platform/partners/wechat';
import { phone } from '../../platform/phone';
import { alerts } from '../../shell/alerts';
import { mockBackEnd, mockNavigation, takeToast, clearToasts } from '../../testing/mocks';
import { toasts } from '../../widgets/overlay/overlays';
import { WechatSetup } from './WechatSetup';

beforeEach(() => {
  vi.spyOn(wechat, 'registerApp').mockResolvedValue(null);
  vi.spyOn(wechat, 'isWXAppInstalled').mockResolvedValue(true);
  vi.spyOn(wechat, 'authorise').mockResolvedValue('code&1');
});

const api = '/wechat-api/sns/';
function openWechatSetup(answers = {}) {
  const backEnd = mockBackEnd({
    [`${api}oauth2/access_token`]: { refresh_token: 'r', access_token: 'a' },
    [`${api}oauth2/refresh_token`]: { access_token: 'a2', openid: 'o' },
    [`${api}userinfo`]: { openid: 'open"id', unionid: 'u' },
    '/api/user/updateUserOpenId': {},
    '/api/user/getCurUserInfo': { result: { wxOpenId: 'open"id' } },
    ...answers,
  });
  const navigation = mockNavigation<Record<string, unknown>>();
  return { screen: new WechatSetup(navigation), navigation, ...backEnd };
}

test('binds WeChat after the user has authorized the app', async () => {
  const { screen, requests } = openWechatSetup();
  await screen.handleBind();
  const appid = 'wx0000000000000000';
  expect(requests.map(({ query, text }) => text ?? query)).toEqual([
    { appid, secret: 'sandbox-secret', code: 'code&1', grant_type: 'authorization_code' },
    { appid, grant_type: 'refresh_token', refresh_token: 'r' },
    { access_token: 'a2', openid: 'o' },
    '{wxOpenId:"open\\"id",wxUnionid:"u"}',
    '{}',
  ]);
  expect(screen.getStepMeta()).toMatchObject({ step1Status: 'done', step2Status: 'active' });
});

test('uses the access token if there is no refresh token, and accepts a user without a union id', async () => {
  const { screen, requests } = openWechatSetup({
    [`${api}oauth2/access_token`]: { access_token: 'a' },
    [`${api}userinfo`]: { openid: 'o' },
  });
  await screen.handleBind();
  expect(requests[1]?.query.refresh_token).toBe('a');
  expect(requests[3]?.text).toBe('{wxOpenId:"o",wxUnionid:""}');
});

test('stops at each error with the matching message, and never logs secrets', async () => {
  const log = vi.spyOn(console, 'log').mockReturnValue();
  const bindAndCollectMessages = async (answers = {}) => {
    alerts.clear();
    clearToasts();
    const { screen, requests } = openWechatSetup(answers);
    await screen.handleBind();
    const { title, message } = alerts[0] ?? {};
    return [title, message, takeToast(), requests.length];
  };
  for (const answer of [undefined, { openid: '' }])
    expect(await bindAndCollectMessages({ [`${api}userinfo`]: answer })).toEqual([undefined, undefined, '操作失败', 3]);
  vi.mocked(wechat.authorise).mockRejectedValueOnce(new Error('user cancelled'));
  expect(await bindAndCollectMessages()).toEqual(['登录授权发生错误:', '错误信息：user cancelled', undefined, 0]);
  vi.mocked(wechat.authorise).mockRejectedValueOnce(new Error(''));
  expect(await bindAndCollectMessages()).toEqual(['登录授权发生错误:', '错误信息：未知错误', undefined, 0]);
  vi.mocked(wechat.isWXAppInstalled).mockResolvedValueOnce(false);
  expect(await bindAndCollectMessages()).toEqual(['', '请安装微信', undefined, 0]);
  vi.mocked(wechat.isWXAppInstalled).mockRejectedValueOnce(new Error('busy'));
  expect(await bindAndCollectMessages()).toEqual([undefined, undefined, '操作失败', 0]);
  vi.mocked(wechat.registerApp).mockRejectedValueOnce(new Error('bad id'));
  expect(await bindAndCollectMessages()).toEqual(['', '注册微信时发生异常:bad id', undefined, 0]);
  expect(JSON.stringify(log.mock.calls)).not.toMatch(/sandbox-secret|code&1/);
});

test.each([
  [{}, 'active', 'lock', '第1步'],
  [{ wxOpenId: 'x', gzhOpenId: '' }, 'done', 'active', '第1步已完成'],
  [{ wxOpenId: 'x', gzhOpenId: 'y' }, 'done', 'done', '全部设置完成'],
  [{ wxOpenId: null, gzhOpenId: 'y' }, 'active', 'done', '全部设置完成'],
])('shows the status of both steps for an account with %j', async (result, step1Status, step2Status, tip) => {
  const { screen } = openWechatSetup({ '/api/user/getCurUserInfo': { result } });
  await screen.dangQianYongHuXinXi();
  expect(screen.getStepMeta()).toMatchObject({ step1Status, step2Status });
  expect(screen.getTipText()[1]).toBe(tip);
});

test('reloads the account when the user returns to the app, and shows a toast if WeChat does not open', async () => {
  const { screen, requests } = openWechatSetup();
  const openLink = vi.spyOn(phone, 'openUrl').mockRejectedValue(new Error('none'));
  await screen.handleFollow();
  expect(openLink).not.toHaveBeenCalled();
  for (const active of [true, false, false, true, true]) screen.handleAppStateChange(active);
  await vi.waitFor(() => expect(screen.state.wxOpenId).toBeTruthy());
  expect(requests.length).toBe(1);
  await screen.handleFollow();
  expect(toasts.middle?.text).toBe('未能自动打开,请在微信中搜索关注');
});
