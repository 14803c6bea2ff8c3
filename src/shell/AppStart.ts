/** The start of the app, from the first sign of the network to the navigation tree, and what rebuilds that tree. */
import { observable, runInAction } from 'mobx';

import { phone } from '../platform/phone';
import { later, limit, never, pause } from '../platform/waiting';
import {
  AdSdkBridge,
  type BootCover,
  getGuangGaoInfo,
  handleSplashDismiss,
  ORVIK_AD_EVENTS,
  preloadSplash,
} from './ads';
import { alert } from './alerts';
import { addListener } from './events';
import { type BackEndLanguage, globals, type Language } from './globals';
import { backEndLanguage, speak, t } from './i18n';
import { mqttInit } from './links/mqtt';
import { type Endpoint, request, type Value } from './backEnd/rest';
import { text } from './backEnd/records';
import { settings } from './settings';
import { storage, userLangStorageDB } from './storage';
import { waitForNetwork } from './backEnd/waitForNetwork';

/** What stays of a sign-in. */
export interface LoginRecord {
  phone: string;
  loginToken: string;
}

const networkProbe = '/api/guanggao/guangGaoInfo';
const calls = {
  language: { path: '/api/user/setLanguage', query: ['lang'], token: false, isRepeatable: true },
  version: {
    path: '/api/appupdate/getVersion',
    query: ['lang', 'tenantId'],
    field: 'param',
    text: "{appid:'1001'}",
    token: false,
    isRepeatable: true,
  },
} satisfies Record<string, Endpoint>;

interface VersionAnswer {
  versionName: string;
  isIosOnline: string | number;
  /** Parts divided by "|". Not every update has one. */
  message?: unknown;
}

const storeId = 'com.kopr';
const anyStore = 'market://details?id=';
const storeLinks: Record<string, string> = {
  huawei: 'appmarket://details?id=',
  honor: 'appmarket://details?id=',
  xiaomi: 'mimarket://details?id=',
  redmi: 'mimarket://details?id=',
  oppo: 'oppomarket://details?id=',
  vivo: 'vivomarket://details?id=',
  realme: 'heytapmarket://details?id=',
  oneplus: anyStore,
  meizu: 'mstore://details?id=',
  samsung: 'samsungapps://ProductDetail/',
};

const splashAfterLogin = 300;
const versionRetry = 500;
/** In ms: the user need not wait longer for an answer. */
const answerTakes = 10_000;
const mostVersionTimes = 4;

/** The phone's first language decides; any Chinese is Chinese. */
export const phoneLanguage = (tags: readonly string[]): Language => (tags.join(',').startsWith('zh') ? 'zh' : 'en');

/** The stored sign-in, if it is one that can be used. */
async function readLogin(): Promise<LoginRecord | null> {
  const record = await storage.load<LoginRecord | null>({ key: 'submitLogin' }).catch((error: Error) => {
    if (error.name === 'ExpiredError') void storage.remove({ key: 'submitLogin' });
    return null;
  });
  const token = record?.loginToken;
  return token && token !== 'undefined' ? record : null;
}

export class AppStart {
  readonly state = observable({
    signedIn: 'loadding' as typeof globals.isSignedIn,
    /** Sign-ins of this process; each builds the tree anew. */
    loginEpoch: 0,
    requestFail: false,
    bootCover: true,
  });
  private versionTimes = 0;
  private retries = 0;
  private stopNetworkPoll: (() => void) | undefined;
  private ends: (() => void)[] = [];
  /** Read while the network is waited for, used when all else is settled. */
  private login: Promise<LoginRecord | null> | undefined;
  private readonly cover: BootCover = { down: () => this.set({ bootCover: false }) };

  /** `expect` hears early which screen comes first, so that its code can be on the way. */
  constructor(private readonly expect: (signedIn: boolean) => void = () => undefined) {}

  begin(): void {
    speak(phoneLanguage(phone.languages()));
    this.login = readLogin();
    void this.login.then(record => this.expect(record !== null));
    this.set({ signedIn: '999' });
    globals.isSignedIn = '999';
    this.startNetworkPoll();
    const subscriptions = [
      addListener('USER_LOGIN_SUCCESS', () => {
        this.set({ signedIn: 'true', loginEpoch: this.state.loginEpoch + 1, bootCover: false });
        later(splashAfterLogin, () => void preloadSplash(this.cover));
      }),
      addListener('USER_LOGOUT', () => this.set({ signedIn: 'false' })),
      AdSdkBridge.addListener(ORVIK_AD_EVENTS.SPLASH_DISMISS, () => handleSplashDismiss(this.cover)),
    ];
    this.ends = [
      () => this.stopNetworkPoll?.(),
      () => this.cover.stopCap?.(),
      ...subscriptions.map(s => () => s.remove()),
    ];
  }

  end(): void {
    for (const end of this.ends.splice(0)) end();
  }

  private set(patch: Partial<typeof this.state>): void {
    runInAction(() => Object.assign(this.state, patch));
  }

  startNetworkPoll(): void {
    this.stopNetworkPoll ??= waitForNetwork(globals.backGroundUrl + networkProbe, () => {
      this.stopNetworkPoll = undefined;
      void this.doInit();
    });
  }

  retry(): void {
    this.retries++;
    this.set({ requestFail: false });
    this.startNetworkPoll();
  }

  private async doInit(): Promise<void> {
    await this.getUserLang();
    void getGuangGaoInfo(this.cover);
    await this.setLanguage(backEndLanguage(globals.curYuYan));
  }

  /** A choice made on the sign-in screen wins over the phone's language. */
  private async getUserLang(): Promise<void> {
    try {
      const stored = await userLangStorageDB.load<Language | ''>({ key: 'userLang' });
      if (stored) speak(stored);
    } catch (error) {
      if ((error as Error).name === 'ExpiredError') void userLangStorageDB.remove({ key: 'userLang' });
    }
  }

  /** Who is not answered can begin anew; unless they do, an answer that is only late goes on all the same. */
  private ask<T>(endpoint: Endpoint, values: Record<string, Value>): Promise<T> {
    const { retries } = this;
    const stop = limit(answerTakes, () => this.set({ requestFail: true }));
    return request<T>(endpoint, values).finally(() => {
      stop();
      return retries === this.retries ? undefined : never();
    });
  }

  private async setLanguage(lang: BackEndLanguage): Promise<void> {
    // Any answer will do, and its text is not read; none means that the start has failed.
    const answered = await this.ask(calls.language, { lang }).then(
      () => true,
      (error: unknown) => error instanceof SyntaxError,
    );
    if (answered) await this.getFuWuQiVersionAndroid(lang);
    else this.set({ requestFail: true });
  }

  private async getFuWuQiVersionAndroid(lang: BackEndLanguage): Promise<void> {
    try {
      const answer = await this.ask<VersionAnswer>(calls.version, { lang, tenantId: globals.tenantId });
      this.compareVersion(answer);
    } catch {
      if (this.versionTimes > mostVersionTimes) return this.set({ requestFail: true });
      this.versionTimes++;
      await pause(versionRetry);
      return this.getFuWuQiVersionAndroid(lang);
    }
    await this.getTokenStorage();
  }

  private compareVersion({ versionName, isIosOnline, message }: VersionAnswer): void {
    if (typeof versionName !== 'string') throw new TypeError('no version');
    // As texts, character by character: the back end's numbering relies on it.
    if (globals.dangqianVersion >= versionName) {
      globals.isIosOnline = isIosOnline;
      globals.needUpdate = false;
      return;
    }
    const offered = Number(isIosOnline) === 1;
    globals.isIosOnline = '1';
    globals.needUpdate = offered;
    if (!offered) return;
    const notes = text(message).replaceAll('|', '\n');
    alert(t('SA00001'), `${notes && `${t('SA00002')}:\n${notes}\n\n`}${t('SA00011')}`, [
      { text: t('SA00003'), onPress: () => (globals.needUpdate = false) },
      { text: t('去更新'), onPress: () => void this.goToMarket() },
    ]);
  }

  private async goToMarket(): Promise<void> {
    const stores = [storeLinks[phone.brand().toLowerCase()] ?? anyStore, anyStore].map(link => link + storeId);
    for (const link of [...stores, `${settings.storePage}/o/simple.jsp?pkgname=${storeId}`])
      try {
        // Not asked beforehand: Android denies knowing a store that it does open.
        return await phone.open(link);
      } catch {
        // The next way may work.
      }
  }

  private async getTokenStorage(): Promise<void> {
    const record = await (this.login ?? readLogin());
    this.login = undefined;
    if (record) {
      globals.curUserPhone = record.phone;
      globals.headerToken = record.loginToken;
      globals.isSignedIn = 'true';
      // Who has yet to sign in needs no broker at once: the reconnect check will see to it.
      mqttInit();
      this.set({ signedIn: 'true', requestFail: false });
    } else {
      globals.isSignedIn = 'false';
      this.set({ signedIn: 'false', requestFail: false, bootCover: false });
    }
  }
}
