/** Binds the user's WeChat id to the signed-in account. */
import type { Screen } from '../../navigation/Screen';
import { wechat } from '../../platform/partners/wechat';
import { startTimeout } from '../../platform/timers';
import { alert } from '../../shell/alerts';
import { errorMessage } from '../../shell/errors';
import { emit } from '../../shell/events';
import { startAccountCheck } from '../../shell/globals';
import { joinTexts, t } from '../../shell/i18n';
import { settings } from '../../shell/settings';
import { endpoints } from '../endpoints';

const { appId: appid, appSecret: secret, universalLink, api } = settings.wechat;
/** How long WeChat may take to respond, in ms. */
const requestTimeout = 10_000;

/**
 * "Send authorization": asks the user to authorize the app in WeChat, loads their WeChat id and sends it to the back
 * end. Resolves to whether the back end has saved the id.
 */
export async function sendShouQuan(screen: Screen): Promise<boolean> {
  const isSameAccount = startAccountCheck();
  try {
    await wechat.registerApp(appid, universalLink);
  } catch (error) {
    alert('', joinTexts(t('WODE注册微信时发生异常'), ':', errorMessage(error)));
    return false;
  }
  const isInstalled = await wechat.isWXAppInstalled().catch(() => undefined);
  if (isInstalled === false) alert('', t('WODE请安装微信'));
  if (isInstalled === undefined) screen.toast(t('SC1000351'));
  if (!isInstalled) return false;
  const code = await sendWeChatAuth();
  if (!code) return false;
  try {
    const refreshToken = await getAccessToken(code);
    const newTokens = await getRefreshToken(refreshToken);
    const { openid, unionid } = await getUserInfo(newTokens);
    // The signed-in account may have changed while the user was in WeChat.
    if (!isSameAccount()) return false;
    if (openid) return await updateUserOpenId(screen, openid, unionid);
  } catch {
    // Don't log the error: its text may contain the URL, and the URL contains the app's secret.
    console.log('no answer from WeChat');
  }
  screen.toast(t('SC1000351'));
  return false;
}

/**
 * Opens WeChat to ask for the user's authorization. Resolves to the authorization code, or `undefined` after an error.
 */
async function sendWeChatAuth(): Promise<string | undefined> {
  try {
    return await wechat.authorise('snsapi_userinfo', 'test');
  } catch (error) {
    // These texts are not translated.
    alert(`${t('WODE登录授权发生错误')}:`, `错误信息：${errorMessage(error) || '未知错误'}`, [{ text: t('WODE确定') }]);
    return undefined;
  }
}

type WechatAnswer = Partial<Record<'access_token' | 'refresh_token' | 'openid' | 'unionid', string | null>>;

async function requestWechat(path: string, query: Record<string, string | null | undefined>): Promise<WechatAnswer> {
  const abortController = new AbortController();
  const stopTimeout = startTimeout(requestTimeout, () => abortController.abort());
  const values = Object.entries(query).map(([name, value]) => `${name}=${encodeURIComponent(value ?? '')}`);
  try {
    const answer = await fetch(`${api}/sns/${path}?${values.join('&')}`, {
      headers: { 'Content-Type': 'application/json; charset=utf-8' },
      signal: abortController.signal,
      cache: 'no-store',
    });
    return (await answer.json()) as WechatAnswer;
  } finally {
    stopTimeout();
  }
}

/**
 * Exchanges the authorization code for tokens. Resolves to the refresh token, or to the access token if WeChat sends no
 * refresh token.
 */
async function getAccessToken(code: string) {
  const answer = await requestWechat('oauth2/access_token', { appid, secret, code, grant_type: 'authorization_code' });
  return answer.refresh_token ?? answer.access_token;
}
/** Exchanges the refresh token for new tokens. */
const getRefreshToken = (token: WechatAnswer['refresh_token']) =>
  requestWechat('oauth2/refresh_token', { appid, grant_type: 'refresh_token', refresh_token: token });
const getUserInfo = ({ access_token, openid }: WechatAnswer) => requestWechat('userinfo', { access_token, openid });

/** Sends the WeChat id to the back end. Resolves to whether it was saved. */
async function updateUserOpenId(screen: Screen, wxOpenId: string, wxUnionid: WechatAnswer['unionid']) {
  const values = { wxOpenId, wxUnionid: wxUnionid ?? '' };
  const showBinding = () => emit('accountChanged', { wxOpenId });
  const answer = await screen.requestOrShowError(endpoints.updateUserOpenId, values, {
    onSuccessAfterClose: showBinding,
  });
  if (answer) showBinding();
  return answer !== undefined;
}
