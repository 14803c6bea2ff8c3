/** The start of the app, from the first sign of the network to the navigation tree, and what rebuilds that tree. */
import { observable, runInAction } from 'mobx';

import { phone } from '../platform/phone';
import { runAfter, startTimeout, neverResolves, pause } from '../platform/timers';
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
import { backEndLanguage, setLanguage, t } from './i18n';
import { mqttInit } from './links/mqtt';
import { type Endpoint, request, type Value } from './backEnd/rest';
import { asText } from './backEnd/records';
import { settings } from './settings';
import { storage, userLangStorageDB } from './storage';
import { waitForNetwork } from './backEnd/waitForNetwork';

/** What stays of a sign-in. */
export interface LoginRecord {
  phone: string;
  loginToken: string;
}

const networkProbePath = '/api/guanggao/guangGaoInfo';
const endpoints = {
  setLanguage: { path: '/api/user/setLanguage', query: ['lang'], sendsToken: false, isRepeatable: true },
  getVersion: {
    path: '/api/appupdate/getVersion',
    query: ['lang', 'tenantId'],
    field: 'param',
    text: "{appid:'1001'}",
    sendsToken: false,
    isRepeatable: true,
  },
} satisfies Record<string, Endpoint>;

interface VersionAnswer {
  versionName: string;
  isIosOnline: string | number;
  /** Parts divided by "|". Not every update has one. */
  message?: unknown;
}

const packageName = 'com.kopr';
const anyStoreLink = 'market://details?id=';
const brandStoreLinks: Record<string, string> = {
  huawei: 'appmarket://details?id=',
  honor: 'appmarket://details?id=',
  xiaomi: 'mimarket://details?id=',
  redmi: 'mimarket://details?id=',
  oppo: 'oppomarket://details?id=',
  vivo: 'vivomarket://details?id=',
  realme: 'heytapmarket://details?id=',
  oneplus: anyStoreLink,
  meizu: 'mstore://details?id=',
  samsung: 'samsungapps://ProductDetail/',
};

const splashDelayAfterLogin = 300;
const versionRetryDelay = 500;
/** In ms: the user need not wait longer for an answer. */
const answerTimeout = 10_000;
const maxVersionTimes = 4;

/** The phone's first language decides; any Chinese is Chinese. */
export const phoneLanguage = (tags: readonly string[]): Language => (tags.join(',').startsWith('zh') ? 'zh' : 'en');

/** The stored sign-in, if it is one that can be used. */
async function loadLoginRecord(): Promise<LoginRecord | null> {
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
  private retryCount = 0;
  private stopNetworkPoll: (() => void) | undefined;
  private cleanups: (() => void)[] = [];
  /** Read while the network is waited for, used when all else is settled. */
  private loginRecord: Promise<LoginRecord | null> | undefined;
  private readonly cover: BootCover = { hide: () => this.updateState({ bootCover: false }) };

  /** `expect` hears early which screen comes first, so that its code can be on the way. */
  constructor(private readonly preloadFirstScreen: (signedIn: boolean) => void = () => undefined) {}

  start(): void {
    setLanguage(phoneLanguage(phone.languages()));
    this.loginRecord = loadLoginRecord();
    void this.loginRecord.then(record => this.preloadFirstScreen(record !== null));
    this.updateState({ signedIn: '999' });
    globals.isSignedIn = '999';
    this.startNetworkPoll();
    const subscriptions = [
      addListener('USER_LOGIN_SUCCESS', () => {
        this.updateState({ signedIn: 'true', loginEpoch: this.state.loginEpoch + 1, bootCover: false });
        runAfter(splashDelayAfterLogin, () => void preloadSplash(this.cover));
      }),
      addListener('USER_LOGOUT', () => this.updateState({ signedIn: 'false' })),
      AdSdkBridge.addListener(ORVIK_AD_EVENTS.SPLASH_DISMISS, () => handleSplashDismiss(this.cover)),
    ];
    this.cleanups = [
      () => this.stopNetworkPoll?.(),
      () => this.cover.stopTimeout?.(),
      ...subscriptions.map(subscription => () => subscription.remove()),
    ];
  }

  stop(): void {
    for (const cleanup of this.cleanups.splice(0)) cleanup();
  }

  private updateState(changes: Partial<typeof this.state>): void {
    runInAction(() => Object.assign(this.state, changes));
  }

  startNetworkPoll(): void {
    this.stopNetworkPoll ??= waitForNetwork(globals.backGroundUrl + networkProbePath, () => {
      this.stopNetworkPoll = undefined;
      void this.doInit();
    });
  }

  retry(): void {
    this.retryCount++;
    this.updateState({ requestFail: false });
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
      if (stored) setLanguage(stored);
    } catch (error) {
      if ((error as Error).name === 'ExpiredError') void userLangStorageDB.remove({ key: 'userLang' });
    }
  }

  /** Who is not answered can begin anew; unless they do, an answer that is only late goes on all the same. */
  private requestOrOfferRetry<T>(endpoint: Endpoint, values: Record<string, Value>): Promise<T> {
    const { retryCount } = this;
    const stopTimeout = startTimeout(answerTimeout, () => this.updateState({ requestFail: true }));
    return request<T>(endpoint, values).finally(() => {
      stopTimeout();
      return retryCount === this.retryCount ? undefined : neverResolves();
    });
  }

  private async setLanguage(lang: BackEndLanguage): Promise<void> {
    // Any answer will do, and its text is not read; none means that the start has failed.
    const isAnswered = await this.requestOrOfferRetry(endpoints.setLanguage, { lang }).then(
      () => true,
      (error: unknown) => error instanceof SyntaxError,
    );
    if (isAnswered) await this.getFuWuQiVersionAndroid(lang);
    else this.updateState({ requestFail: true });
  }

  private async getFuWuQiVersionAndroid(lang: BackEndLanguage): Promise<void> {
    try {
      const answer = await this.requestOrOfferRetry<VersionAnswer>(endpoints.getVersion, {
        lang,
        tenantId: globals.tenantId,
      });
      this.compareVersion(answer);
    } catch {
      if (this.versionTimes > maxVersionTimes) return this.updateState({ requestFail: true });
      this.versionTimes++;
      await pause(versionRetryDelay);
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
    const isUpdateOffered = Number(isIosOnline) === 1;
    globals.isIosOnline = '1';
    globals.needUpdate = isUpdateOffered;
    if (!isUpdateOffered) return;
    const notes = asText(message).replaceAll('|', '\n');
    alert(t('SA00001'), `${notes && `${t('SA00002')}:\n${notes}\n\n`}${t('SA00011')}`, [
      { text: t('SA00003'), onPress: () => (globals.needUpdate = false) },
      { text: t('去更新'), onPress: () => void this.goToMarket() },
    ]);
  }

  private async goToMarket(): Promise<void> {
    const storePageLinks = [brandStoreLinks[phone.brand().toLowerCase()] ?? anyStoreLink, anyStoreLink].map(
      link => link + packageName,
    );
    for (const link of [...storePageLinks, `${settings.storePage}/o/simple.jsp?pkgname=${packageName}`])
      try {
        // Not asked beforehand: Android denies knowing a store that it does open.
        return await phone.open(link);
      } catch {
        // The next way may work.
      }
  }

  private async getTokenStorage(): Promise<void> {
    const record = await (this.loginRecord ?? loadLoginRecord());
    this.loginRecord = undefined;
    if (record) {
      globals.curUserPhone = record.phone;
      globals.headerToken = record.loginToken;
      globals.isSignedIn = 'true';
      // Who has yet to sign in needs no broker at once: the reconnect check will see to it.
      mqttInit();
      this.updateState({ signedIn: 'true', requestFail: false });
    } else {
      globals.isSignedIn = 'false';
      this.updateState({ signedIn: 'false', requestFail: false, bootCover: false });
    }
  }
}
