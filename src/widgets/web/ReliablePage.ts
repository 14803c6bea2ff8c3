/** What keeps a web page usable while the app stays open for days: when it is covered, given up and built anew. */
import { makeAutoObservable } from 'mobx';

import type { WebPageError, WebPageHandle, WebPageLocation } from '../../platform/display/WebPage';
import { startTimeout } from '../../platform/timers';

const probeMarker = '__reliableWebViewAlive__';
const probeTimeout = 2500;
const minTimeInBackground = 20_000;
const recreateWindow = 60_000;
const recreateLimit = 3;
const loadTimeout = 15_000;

const probeScript = `window.ReactNativeWebView && window.ReactNativeWebView.postMessage('${probeMarker}' + Date.now()); true;`;

export interface PageCallbacks {
  /** False switches the check after a long absence off. */
  checkOnForeground?: boolean;
  javaScriptEnabled?: boolean;
  onLoadStart?: (location: WebPageLocation) => void;
  onLoadEnd?: (location: WebPageLocation) => void;
  onError?: (error: WebPageError) => void;
  onMessage?: (message: { data?: string }) => void;
}

export class ReliablePage {
  /** Each increase makes a new web view. */
  webViewKey = 0;
  loading = true;
  failed = false;

  webView: WebPageHandle | null = null;
  callbacks: PageCallbacks = {};
  /** By the phone's clock, since `performance.now` stands still while a phone sleeps. 0 while the app is in front. */
  backgroundedAt = 0;
  /** The page's process was lost while the app was away. */
  needsRecreate = false;
  recreateTimes: number[] = [];
  pendingProbe: ((isAlive: boolean) => void) | undefined;
  stopProbe: (() => void) | undefined;
  stopLoadingWatchdog: (() => void) | undefined;
  unmounted = false;

  constructor(public appState: string) {
    makeAutoObservable(this, { webView: false, callbacks: false }, { autoBind: true });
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
  retry() {
    this.recreateTimes = [];
    this.recreate();
  }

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
    this.webViewKey++;
    this.startLoading();
  }

  /** Whether the page's script engine still answers. */
  async probeAlive(): Promise<boolean> {
    const { webView } = this;
    if (!webView) return false;
    return new Promise(resolve => {
      this.pendingProbe = resolve;
      this.stopProbe?.();
      this.stopProbe = startTimeout(probeTimeout, () => this.resolveProbe(false));
      try {
        webView.injectJavaScript(probeScript);
      } catch {
        this.resolveProbe(false);
      }
    });
  }

  handleLoadStart(location: WebPageLocation) {
    this.startLoading();
    this.callbacks.onLoadStart?.(location);
  }

  handleLoadEnd(location: WebPageLocation) {
    this.stopLoadingWatchdog?.();
    this.loading = false;
    this.callbacks.onLoadEnd?.(location);
  }

  handleError(error: WebPageError) {
    const { code, description = '' } = error;
    // A load that something newer overtook, or a link that belongs to another app.
    if (code === -999 || /ERR_ABORTED|ERR_UNKNOWN_URL_SCHEME/.test(description)) return;
    this.stopLoadingWatchdog?.();
    this.loading = false;
    this.failed = true;
    this.callbacks.onError?.(error);
  }

  handleMessage(message: { data?: string }) {
    if (message.data?.startsWith(probeMarker)) this.resolveProbe(true);
    else this.callbacks.onMessage?.(message);
  }

  handleRenderProcessGone() {
    if (this.appState === 'active') this.recreate();
    else this.needsRecreate = true;
  }
  handleContentProcessDidTerminate() {
    this.handleRenderProcessGone();
  }

  handleAppStateChange(nextState: string) {
    const previousState = this.appState;
    this.appState = nextState;
    if (nextState === previousState) return;
    if (nextState === 'inactive' || nextState === 'background') {
      if (previousState === 'active') this.backgroundedAt = Date.now();
      return;
    }
    if (nextState !== 'active') return;
    const timeInBackground = this.backgroundedAt && Date.now() - this.backgroundedAt;
    this.backgroundedAt = 0;
    if (this.needsRecreate) {
      this.needsRecreate = false;
      this.recreate();
    } else if (this.callbacks.checkOnForeground === false || timeInBackground < minTimeInBackground) return;
    else if (this.failed) this.recreate();
    else if (!this.loading && this.callbacks.javaScriptEnabled !== false)
      void this.probeAlive().then(isAlive => isAlive || this.recreate());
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
    this.stopProbe?.();
    this.pendingProbe = undefined;
  }

  private startLoading() {
    this.loading = true;
    this.failed = false;
    this.stopLoadingWatchdog?.();
    this.stopLoadingWatchdog = startTimeout(loadTimeout, this.hideSpinner);
  }
  /** The page may well be usable, only its end of loading never came. */
  private hideSpinner() {
    this.loading = false;
  }
  private resolveProbe(isAlive: boolean) {
    this.stopProbe?.();
    this.pendingProbe?.(isAlive);
    this.pendingProbe = undefined;
  }
}
