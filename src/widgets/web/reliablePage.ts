/** What keeps a web page usable while the app stays open for days: when it is covered, given up and built anew. */
import { makeAutoObservable } from 'mobx';

import type { WebPageError, WebPageHandle, WebPagePlace } from '../../platform/display/WebPage';
import { limit } from '../../platform/waiting';

const probeMarker = '__reliableWebViewAlive__';
const probeTimeout = 2500;
const leastAway = 20_000;
const recreateWindow = 60_000;
const recreateLimit = 3;
const loadWatchdog = 15_000;

const probeScript = `window.ReactNativeWebView && window.ReactNativeWebView.postMessage('${probeMarker}' + Date.now()); true;`;

export interface PageOwner {
  /** False switches the check after a long absence off. */
  checkOnForeground?: boolean;
  javaScriptEnabled?: boolean;
  onLoadStart?: (place: WebPagePlace) => void;
  onLoadEnd?: (place: WebPagePlace) => void;
  onError?: (error: WebPageError) => void;
  onMessage?: (message: { data?: string }) => void;
}

export class ReliablePage {
  /** Each increase makes a new web view. */
  webViewKey = 0;
  loading = true;
  failed = false;

  webView: WebPageHandle | null = null;
  owner: PageOwner = {};
  /** By the phone's clock, since `performance.now` stands still while a phone sleeps. 0 while the app is in front. */
  backgroundedAt = 0;
  /** The page's process was lost while the app was away. */
  needsRecreate = false;
  recreateTimes: number[] = [];
  pendingProbe: ((alive: boolean) => void) | undefined;
  stopProbe: (() => void) | undefined;
  stopLoadingWatchdog: (() => void) | undefined;
  unmounted = false;

  constructor(public appState: string) {
    makeAutoObservable(this, { webView: false, owner: false }, { autoBind: true });
  }

  reload() {
    if (!this.webView) return this.recreate();
    this.begin();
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
    this.begin();
  }

  /** Whether the page's script engine still answers. */
  async probeAlive(): Promise<boolean> {
    const { webView } = this;
    if (!webView) return false;
    return new Promise(resolve => {
      this.pendingProbe = resolve;
      this.stopProbe?.();
      this.stopProbe = limit(probeTimeout, () => this.answerProbe(false));
      try {
        webView.injectJavaScript(probeScript);
      } catch {
        this.answerProbe(false);
      }
    });
  }

  handleLoadStart(place: WebPagePlace) {
    this.begin();
    this.owner.onLoadStart?.(place);
  }

  handleLoadEnd(place: WebPagePlace) {
    this.stopLoadingWatchdog?.();
    this.loading = false;
    this.owner.onLoadEnd?.(place);
  }

  handleError(error: WebPageError) {
    const { code, description = '' } = error;
    // A load that something newer overtook, or a link that belongs to another app.
    if (code === -999 || /ERR_ABORTED|ERR_UNKNOWN_URL_SCHEME/.test(description)) return;
    this.stopLoadingWatchdog?.();
    this.loading = false;
    this.failed = true;
    this.owner.onError?.(error);
  }

  handleMessage(message: { data?: string }) {
    if (message.data?.startsWith(probeMarker)) this.answerProbe(true);
    else this.owner.onMessage?.(message);
  }

  handleRenderProcessGone() {
    if (this.appState === 'active') this.recreate();
    else this.needsRecreate = true;
  }
  handleContentProcessDidTerminate() {
    this.handleRenderProcessGone();
  }

  handleAppStateChange(next: string) {
    const previous = this.appState;
    this.appState = next;
    if (next === previous) return;
    if (next === 'inactive' || next === 'background') {
      if (previous === 'active') this.backgroundedAt = Date.now();
      return;
    }
    if (next !== 'active') return;
    const away = this.backgroundedAt && Date.now() - this.backgroundedAt;
    this.backgroundedAt = 0;
    if (this.needsRecreate) {
      this.needsRecreate = false;
      this.recreate();
    } else if (this.owner.checkOnForeground === false || away < leastAway) return;
    else if (this.failed) this.recreate();
    else if (!this.loading && this.owner.javaScriptEnabled !== false)
      void this.probeAlive().then(alive => alive || this.recreate());
  }

  holdWebView(webView: WebPageHandle | null) {
    this.webView = webView;
  }
  shown() {
    this.unmounted = false;
  }
  takenDown() {
    this.unmounted = true;
    this.stopLoadingWatchdog?.();
    this.stopProbe?.();
    this.pendingProbe = undefined;
  }

  private begin() {
    this.loading = true;
    this.failed = false;
    this.stopLoadingWatchdog?.();
    this.stopLoadingWatchdog = limit(loadWatchdog, this.giveUpWaiting);
  }
  /** The page may well be usable, only its end of loading never came. */
  private giveUpWaiting() {
    this.loading = false;
  }
  private answerProbe(alive: boolean) {
    this.stopProbe?.();
    this.pendingProbe?.(alive);
    this.pendingProbe = undefined;
  }
}
