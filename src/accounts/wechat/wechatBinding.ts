/** Binds the user's WeChat identity to the signed-in account: WeChat's consent first, then its open API, then the back end. */
import type { Screen } from '../../navigation/Screen';
import { wechat } from '../../platform/partners/wechat';
import { startTimeout } from '../../platform/timers';
import { alert } from '../../shell/alerts';
import { errorMessage } from '../../shell/errors';
import { globals } from '../../shell/globals';
import { joinTexts, t } from '../../shell/i18n';
import { settings } from '../../shell/settings';
import { endpoints } from '../endpoints';

const { appId: appid, appSecret: secret, universalLink, api } = settings.wechat;
const requestTimeout = 10_000;

/** True once the account holds the binding. Every step tells the user of its own failures. */
export async function sendShouQuan(screen: Screen): Promise<boolean> {
  const { accountChanges } = globals;
  try {
    await wechat.registerApp(appid, universalLink);
  } catch (error) {
    alert('', joinTexts(t('WODE注册微信时发生异常'), ':', errorMessage(error)));
    return false;
  }
  const installed = await wechat.isWXAppInstalled().catch(() => undefined);
  if (installed === false) alert('', t('WODE请安装微信'));
  const code = installed ? await sendWeChatAuth() : undefined;
  if (!code) return false;
  try {
    const { openid, unionid } = await getUserInfo(await getRefreshToken(await getAccessToken(code)));
    // The user may have been in WeChat for long.
    if (accountChanges !== globals.accountChanges) return false;
    if (openid) return await updateUserOpenId(screen, openid, unionid);
    screen.toast(t('SC1000351'));
  } catch {
    // Never the failure itself: it may hold the address, and with it the secret.
    console.log('no answer from WeChat');
  }
  return false;
}

/** The authorisation code. */
async function sendWeChatAuth(): Promise<string | undefined> {
  try {
    return await wechat.authorise('snsapi_userinfo', 'test');
  } catch (error) {
    // These words are the same in both languages.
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

async function getAccessToken(code: string) {
  const answer = await requestWechat('oauth2/access_token', { appid, secret, code, grant_type: 'authorization_code' });
  return answer.refresh_token ?? answer.access_token;
}
const getRefreshToken = (token: WechatAnswer['refresh_token']) =>
  requestWechat('oauth2/refresh_token', { appid, grant_type: 'refresh_token', refresh_token: token });
const getUserInfo = ({ access_token, openid }: WechatAnswer) => requestWechat('userinfo', { access_token, openid });

const updateUserOpenId = async (screen: Screen, wxOpenId: string, wxUnionid: WechatAnswer['unionid']) =>
  (await screen.requestOrShowRefusal(endpoints.updateUserOpenId, { wxOpenId, wxUnionid: wxUnionid ?? '' })) !==
  undefined;
