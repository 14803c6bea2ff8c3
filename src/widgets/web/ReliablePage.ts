/**
 * Keeps a web page usable while the app stays open for days. Decides when to show a spinner or an error, and when to
 * replace the web view by a new one. Components create it with `useReliablePage`.
 */
import { makeAutoObservable } from 'mobx';

import type { WebPageError, WebPageHandle, WebPageLocation } from '../../platform/display/WebPage';
import { startTimeout } from '../../platform/timers';

/**
 * To check whether a page still runs scripts, the app sends it `probeScript`. The page answers with a message that
 * starts with this text.
 */
const probeMarker = '__reliableWebViewAlive__';
/** The beginning of the message with which a page answers `loadedScript`. The rest is the address of the page. */
const loadedMarker = '__reliableWebViewLoaded__';
/** How long the page may take to answer `probeScript`, in ms. */
const probeTimeout = 2500;
/** After a shorter time in the background, the page isn't checked, in ms. */
const minTimeInBackground = 20_000;
/** The web view is replaced at most `recreateLimit` times within this time, in ms. Then an error is shown. */
const recreateWindow = 60_000;
const recreateLimit = 3;
/** How long the spinner is shown at most, in ms. */
const loadTimeout = 15_000;

const probeScript = `window.ReactNativeWebView && window.ReactNativeWebView.postMessage('${probeMarker}' + Date.now()); true;`;

/**
 * Asks a page whether it has loaded. When a page changes its address by script, Android reports the start of a load,
 * but never its end. So the app sends this script after each start. A page that is still loading doesn't answer,
 * because the end of its load will be reported.
 */
const loadedScript = `document.readyState === 'complete' && window.ReactNativeWebView && window.ReactNativeWebView.postMessage('${loadedMarker}' + location.href); true;`;

export interface PageOptions {
  /** Whether to check the page after a long time in the background. True by default. */
  checkOnForeground?: boolean;
  javaScriptEnabled?: boolean;
  onLoadStart?: (location: WebPageLocation) => void;
  onLoadEnd?: (location: WebPageLocation) => void;
  onError?: (error: WebPageError) => void;
  onMessage?: (message: { data?: string }) => void;
}

export class ReliablePage {
  /** The React key of the web view. Increasing it creates a new web view. */
  webViewKey = 0;
  loading = true;
  failed = false;

  webView: WebPageHandle | null = null;
  /** The address of the last page that has started to load. */
  startedUrl = '';
  options: PageOptions = {};
  /** By `Date.now()`, because `performance.now()` stops while a phone sleeps. 0 while the app is in the foreground. */
  backgroundedAt = 0;
  /** Whether the operating system has ended the page's process while the app was in the background. */
  needsRecreate = false;
  /** When the web view was replaced last, up to `recreateLimit` times, by `performance.now()`. */
  recreateTimes: number[] = [];
  /** Ends the running `probeAlive` with this result. */
  pendingProbe: ((isAlive: boolean) => void) | undefined;
  /** Stops the timeout of the running `probeAlive`. */
  stopProbe: (() => void) | undefined;
  stopLoadingWatchdog: (() => void) | undefined;
  unmounted = false;

  constructor(public appState: string) {
    makeAutoObservable(this, { webView: false, options: false }, { autoBind: true });
  }

  /** The props with which a `WebPage` reports to this object. Also set its `key` to `webViewKey`. */
  get webPageProps() {
    return {
      ref: this.setWebView,
      onLoadStart: this.handleLoadStart,
      onLoadEnd: this.handleLoadEnd,
      onError: this.handleError,
      onMessage: this.handleMessage,
      onRenderProcessGone: this.handleRenderProcessGone,
      onContentProcessDidTerminate: this.handleContentProcessDidTerminate,
    };
  }

  reload() {
    if (!this.webView) return this.recreate();
    this.startLoading();
    this.webView.reload();
  }
  goBack() {
    this.webView?.goBack();
  }
  goForward() {
    this.webView?.goForward();
  }
  /** Runs when the user taps "Retry", which is allowed any number of times. */
  retry() {
    this.recreateTimes = [];
    this.recreate();
  }

  /** Replaces the web view by a new one, or shows an error if this has happened too often. */
  recreate() {
    if (this.unmounted) return;
    const now = performance.now();
    this.recreateTimes = this.recreateTimes.filter(time => now - time < recreateWindow);
    if (this.recreateTimes.length >= recreateLimit) {
      this.loading = false;
      this.failed = true;
      return;
    }
    this.recreateTimes.push(now);
    this.cancelProbe();
    this.webViewKey++;
    this.startLoading();
  }

  /** Asks the page for a message, and resolves to whether it has answered in time. */
  async probeAlive(): Promise<boolean> {
    const { webView } = this;
    if (!webView) return false;
    return new Promise(resolve => {
      this.pendingProbe = resolve;
      this.stopProbe?.();
      this.stopProbe = startTimeout(probeTimeout, () => this.resolveProbe(false));
      if (!this.runScript(probeScript)) this.resolveProbe(false);
    });
  }

  handleLoadStart(location: WebPageLocation) {
    this.startLoading();
    this.startedUrl = location.url;
    this.options.onLoadStart?.(location);
    if (this.options.javaScriptEnabled !== false) this.runScript(loadedScript);
  }

  handleLoadEnd(location: WebPageLocation) {
    this.endLoadingState();
    this.options.onLoadEnd?.(location);
  }

  handleError(error: WebPageError) {
    const { code, description = '' } = error;
    // Not a failure: a newer page load has replaced this one, or the link belongs to another app.
    if (code === -999 || /ERR_ABORTED|ERR_UNKNOWN_URL_SCHEME/.test(description)) return;
    this.endLoadingState();
    this.failed = true;
    this.options.onError?.(error);
  }

  handleMessage(message: { data?: string }) {
    const { data = '' } = message;
    if (data.startsWith(probeMarker)) this.resolveProbe(true);
    else if (data.startsWith(loadedMarker)) this.handleLoadedMessage(data.slice(loadedMarker.length));
    else this.options.onMessage?.(message);
  }
  private handleLoadedMessage(url: string) {
    // A message with another address comes from the previous page, which is still shown when an iPhone reports a start.
    if (url === this.startedUrl) this.endLoadingState();
  }

  /** Runs when the process of the page has crashed, or was ended to free memory. iPhones report this differently. */
  handleRenderProcessGone() {
    if (this.appState === 'active') this.recreate();
    else this.needsRecreate = true;
  }
  /** Does on iPhones what `handleRenderProcessGone` does elsewhere. */
  handleContentProcessDidTerminate() {
    this.handleRenderProcessGone();
  }

  handleAppStateChange(nextState: string) {
    const previousState = this.appState;
    this.appState = nextState;
    if (nextState === previousState) return;
    const isInBackground = nextState === 'inactive' || nextState === 'background';
    if (isInBackground && previousState === 'active') this.backgroundedAt = Date.now();
    if (nextState === 'active') this.handleForeground();
  }

  private handleForeground() {
    const timeInBackground = this.backgroundedAt ? Date.now() - this.backgroundedAt : 0;
    this.backgroundedAt = 0;
    if (this.needsRecreate) {
      this.needsRecreate = false;
      this.recreate();
      return;
    }
    const isCheckDue = timeInBackground >= minTimeInBackground;
    if (isCheckDue && this.options.checkOnForeground !== false) this.checkPage();
  }

  setWebView(webView: WebPageHandle | null) {
    this.webView = webView;
  }
  handleMount() {
    this.unmounted = false;
  }
  handleUnmount() {
    this.unmounted = true;
    this.stopLoadingWatchdog?.();
    this.cancelProbe();
  }

  private startLoading() {
    this.loading = true;
    this.failed = false;
    this.stopLoadingWatchdog?.();
    // A page that hasn't finished loading in time may be usable nevertheless, so this doesn't show an error.
    this.stopLoadingWatchdog = startTimeout(loadTimeout, this.endLoadingState);
  }
  private endLoadingState() {
    this.stopLoadingWatchdog?.();
    this.loading = false;
  }
  /** Returns false if the page accepts no scripts. */
  private runScript(script: string): boolean {
    try {
      this.webView?.injectJavaScript(script);
      return true;
    } catch {
      return false;
    }
  }
  /** Replaces the web view if the page has failed or doesn't respond. A page without scripts can't respond. */
  private checkPage() {
    if (this.failed) this.recreate();
    else if (!this.loading && this.options.javaScriptEnabled !== false) void this.recreateIfUnresponsive();
  }
  private async recreateIfUnresponsive() {
    const isAlive = await this.probeAlive();
    if (!isAlive) this.recreate();
  }
  /** Ends the running `probeAlive`. */
  private resolveProbe(isAlive: boolean) {
    const resolve = this.pendingProbe;
    this.cancelProbe();
    resolve?.(isAlive);
  }
  /** Ignores a later answer to the running `probeAlive`. The promise of that call never settles. */
  private cancelProbe() {
    this.stopProbe?.();
    this.pendingProbe = undefined;
  }
}
