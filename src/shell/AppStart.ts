/**
 * Starts the app: waits for the network, sends the language to the back end, checks for an update and restores the
 * login. `App` renders `state`.
 */
import { observable, runInAction } from 'mobx';

import { phone } from '../platform/phone';
import { runAfter, startTimeout, waitForever, pause } from '../platform/timers';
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
import { toBackEndLanguage, setLanguage, t } from './i18n';
import { mqttInit } from './links/mqtt';
import { type Endpoint, request, type Value } from './backEnd/rest';
import { asText } from './backEnd/records';
import { settings } from './settings';
import { loadValue, storage, userLangStorageDB } from './storage';
import { waitForNetwork } from './backEnd/waitForNetwork';

/** The stored login. */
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
  /** Describes the update. Lines are separated by "|". Missing for some updates. */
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

/** Returns the links that may open the app's page in an app store, the best one first. */
function getStoreLinks(): string[] {
  const brand = phone.brand().toLowerCase();
  if (brand === 'apple') return settings.appleStorePage ? [settings.appleStorePage] : [];
  return [
    // The app store of the phone's brand, then any app store, then a web page.
    (brandStoreLinks[brand] ?? anyStoreLink) + packageName,
    anyStoreLink + packageName,
    `${settings.appStorePage}/o/simple.jsp?pkgname=${packageName}`,
  ];
}

/** The delay between signing in and loading the splash ad, in ms. */
const splashDelayAfterLogin = 300;
/** The pause after a failed request for the latest version of the app, in ms. */
const versionRetryDelay = 500;
/** How long the back end may take to respond before the app shows an error, in ms. */
const answerTimeout = 10_000;
const maxVersionRetries = 5;

/** Chinese if the phone's first language is any kind of Chinese, otherwise English. */
export const phoneLanguage = (tags: readonly string[]): Language => (tags[0]?.startsWith('zh') ? 'zh' : 'en');

/** Resolves to `null` if there is no stored login, or one without a valid token. */
async function loadLoginRecord(): Promise<LoginRecord | null> {
  const { value: record } = await loadValue<LoginRecord | null>(storage, 'submitLogin');
  const token = record?.loginToken;
  return token && token !== 'undefined' ? record : null;
}

export class AppStart {
  readonly state = observable({
    signedIn: 'loadding' as typeof globals.isSignedIn,
    /** The number of sign-ins since the app was started. `App` rebuilds the navigation tree when it changes. */
    loginEpoch: 0,
    /** Shows "network error" on the start-up screen, while the app waits for the network. */
    isNetworkMissing: false,
    /** Shows "network error, tap to retry". */
    requestFail: false,
    /** Shows the start-up screen. */
    bootCover: true,
  });
  /** How often the version check was repeated after a failure. */
  private versionTimes = 0;
  /** How often the user has tapped "retry". */
  private retryCount = 0;
  private stopNetworkPoll: (() => void) | undefined;
  private cleanups: (() => void)[] = [];
  /** Loaded while the app waits for the network, and used after the version check. */
  private loginRecord: Promise<LoginRecord | null> | undefined;
  private readonly cover: BootCover = { hide: () => this.updateState({ bootCover: false }) };

  /**
   * `preloadFirstScreen` runs as soon as it is known whether a login is stored. It can load the first screen's code.
   */
  constructor(private readonly preloadFirstScreen: (signedIn: boolean) => void = () => undefined) {}

  start(): void {
    setLanguage(phoneLanguage(phone.languages()));
    this.loginRecord = loadLoginRecord();
    void this.loginRecord.then(record => this.preloadFirstScreen(record !== null));
    // `App` renders `state`, and all other code reads `globals`. Later, each sign-in or sign-out changes `globals`
    // and then emits an event, whose listener below changes `state`.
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

  /** Waits until the back end responds, then continues the start. */
  startNetworkPoll(): void {
    if (this.stopNetworkPoll) return;
    const stopTimeout = startTimeout(answerTimeout, () => void this.showMissingNetwork());
    const stopWaiting = waitForNetwork(globals.backGroundUrl + networkProbePath, () => {
      this.stopNetworkPoll?.();
      this.stopNetworkPoll = undefined;
      this.updateState({ isNetworkMissing: false });
      void this.doInit();
    });
    this.stopNetworkPoll = () => {
      stopTimeout();
      stopWaiting();
    };
  }

  /** Shows "network error" on the start-up screen, in the language that the user has chosen. */
  private async showMissingNetwork(): Promise<void> {
    await this.getUserLang();
    // `stopNetworkPoll` is `undefined` if the back end has responded meanwhile.
    if (this.stopNetworkPoll) this.updateState({ isNetworkMissing: true });
  }

  retry(): void {
    this.retryCount++;
    this.updateState({ requestFail: false });
    this.startNetworkPoll();
  }

  /** Continues the start when the back end can be reached. */
  private async doInit(): Promise<void> {
    await this.getUserLang();
    // Request the ads first, because the next line waits until the start is complete.
    void getGuangGaoInfo(this.cover);
    await this.setLanguage(toBackEndLanguage(globals.curYuYan));
  }

  /**
   * Sets the app's language to the one that the user has chosen on the sign-in screen. Without a choice, the phone's
   * language stays.
   */
  private async getUserLang(): Promise<void> {
    const { value: language } = await loadValue<Language | ''>(userLangStorageDB, 'userLang');
    if (language) setLanguage(language);
  }

  /** Sends a request, and lets the user retry if there is no response within `answerTimeout`. */
  private async requestOrOfferRetry<T>(endpoint: Endpoint, values: Record<string, Value>): Promise<T> {
    const retryCountAtStart = this.retryCount;
    const stopTimeout = startTimeout(answerTimeout, () => this.updateState({ requestFail: true }));
    try {
      return await request<T>(endpoint, values);
    } finally {
      stopTimeout();
      // A late response still continues the start, unless the user has retried. Then the start has begun again, so this
      // promise never settles.
      const hasUserRetried = this.retryCount !== retryCountAtStart;
      if (hasUserRetried) await waitForever();
    }
  }

  /** Sends the language to the back end, then continues the start. */
  private async setLanguage(lang: BackEndLanguage): Promise<void> {
    // Any response will do, even one that isn't JSON (a `SyntaxError`).
    const isAnswered = await this.requestOrOfferRetry(endpoints.setLanguage, { lang }).then(
      () => true,
      (error: unknown) => error instanceof SyntaxError,
    );
    if (isAnswered) await this.getFuWuQiVersionAndroid(lang);
    else this.updateState({ requestFail: true });
  }

  /** Gets the latest version of the app from the back end ("fu wu qi" is a server), then continues the start. */
  private async getFuWuQiVersionAndroid(lang: BackEndLanguage): Promise<void> {
    try {
      const answer = await this.requestOrOfferRetry<VersionAnswer>(endpoints.getVersion, {
        lang,
        tenantId: globals.tenantId,
      });
      this.offerUpdateIfNewer(answer);
    } catch {
      if (this.versionTimes >= maxVersionRetries) return this.updateState({ requestFail: true });
      this.versionTimes++;
      await pause(versionRetryDelay);
      return this.getFuWuQiVersionAndroid(lang);
    }
    await this.getTokenStorage();
  }

  /**
   * Offers an update if the back end has a newer version and its `isIosOnline` is 1. Also sets `needUpdate` and
   * `isIosOnline` in `globals`.
   */
  private offerUpdateIfNewer({ versionName, isIosOnline, message }: VersionAnswer): void {
    if (typeof versionName !== 'string') throw new TypeError('no version');
    // Compare the versions as texts, not as numbers: the back end's version names rely on that.
    if (globals.dangqianVersion >= versionName) {
      globals.isIosOnline = isIosOnline;
      globals.needUpdate = false;
      return;
    }
    const isUpdateOffered = Number(isIosOnline) === 1;
    // `isIosOnline` also decides whether the app shows a few extra rows, such as the consent on the sign-in screen.
    // An outdated app always shows them.
    globals.isIosOnline = '1';
    globals.needUpdate = isUpdateOffered;
    if (!isUpdateOffered) return;
    const notes = asText(message).replaceAll('|', '\n');
    const notesSection = notes && `${t('SA00002')}:\n${notes}\n\n`;
    alert(t('SA00001'), notesSection + t('SA00011'), [
      { text: t('SA00003'), onPress: () => (globals.needUpdate = false) },
      { text: t('去更新'), onPress: () => void this.goToMarket() },
    ]);
  }

  /** Opens the app's page in an app store. If this isn't possible, asks the user to look there. */
  private async goToMarket(): Promise<void> {
    for (const link of getStoreLinks())
      try {
        // Don't check first whether the phone can open the link: Android denies this for some stores that it can open.
        return await phone.openUrl(link);
      } catch {
        // Try the next link.
      }
    alert('', t('请在应用商店中搜索'));
  }

  /** Restores the stored login. This is the last step of the start. */
  private async getTokenStorage(): Promise<void> {
    const record = await (this.loginRecord ?? loadLoginRecord());
    this.loginRecord = undefined;
    if (record) {
      globals.curUserPhone = record.phone;
      globals.headerToken = record.loginToken;
      globals.isSignedIn = 'true';
      // Connect to the broker at once. Without this line, `startReconnectCheck` would do it up to a second later.
      mqttInit();
      this.updateState({ signedIn: 'true', requestFail: false });
    } else {
      globals.isSignedIn = 'false';
      this.updateState({ signedIn: 'false', requestFail: false, bootCover: false });
    }
  }
}
