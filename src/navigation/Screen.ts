/** What every screen's class stands on: it owns what it starts, and all of that ends when the screen leaves the stack. */
import { observable } from 'mobx';

import {
  runEvery,
  runAfter,
  startTimeout,
  neverResolves,
  delayCommand,
  startWithCleanup,
  stopwatch,
} from '../platform/timers';
import { alert } from '../shell/alerts';
import { addListener, type AppEvents, type EventName } from '../shell/events';
import { t } from '../shell/i18n';
import { type ApiResult, type Endpoint, request, isSignInExpired, type Value } from '../shell/backEnd/rest';
import { toast, type ToastPosition } from '../widgets/overlay/overlays';
import { type OnMissingAnswer, RetriedRequest } from './RetriedRequest';
import type { RouteName } from './routes';

/** A screen's place in the navigation tree. A test hands in a plain object. */
export interface ScreenNavigation<Params extends object = Record<string, unknown>> {
  readonly key: string;
  /** The route's parameters as they are now. */
  readonly params: Readonly<Partial<Params>>;
  /** Opens a screen above; a name that no stack holds opens nothing. */
  navigate(route: RouteName, params?: object): void;
  /** Opens a screen in this one's stead. */
  replace(route: RouteName, params?: object): void;
  setParams(params: Partial<Params>): void;
  /** Takes this screen off the stack, wherever it lies: never the one that happens to be on top. */
  close(): void;
  /** Back to the tab bar. */
  popToTop(): void;
  isFocused(): boolean;
  /**
   * It has been closed and lives on only while it slides out, or a finger draws it back and may still let it go. Either way it
   * has lost the keyboard already.
   */
  isLeaving(): boolean;
  /** Tells when another screen covers this one, and when it is in front again; never of its first showing. */
  onFocusChange(listener: (isFocused: boolean) => void): () => void;
}

/** State that views draw from: each field is watched by itself, its value taken as a whole. */
export const observableState = <T extends object>(state: T): T => observable(state, undefined, { deep: false });

export abstract class Screen<Params extends object = Record<string, unknown>> {
  private firstShownCallbacks: (() => void)[] = [];
  private cleanups: (() => void)[] = [];
  private beforeCloseCallbacks: (() => void)[] = [];
  private phase: 'new' | 'open' | 'closing' | 'closed' = 'new';
  private readonly retriedRequests = new Map<string, RetriedRequest<ApiResult>>();
  /** While the user waits for an order's end: takes the cover away. */
  readonly waitingOverlay = observableState({ hide: undefined as (() => void) | undefined });
  /** Where this screen's toasts stand, also those of its parts and of refused calls. */
  protected readonly toastPlace: ToastPosition = 'middle';

  constructor(readonly navigation: ScreenNavigation<Params>) {}

  /** Runs once, when the screen is first shown. */
  protected onOpen(): void {}
  /** Runs once, when it leaves the stack; what it started ends right after. */
  protected onClose(): void {}
  /** Lets the screens beneath read anew what this one changes: runs before `close`, and again after a late `callToChange`. */
  protected notifyScreensBelow(): void {}

  get params(): Readonly<Partial<Params>> {
    return this.navigation.params;
  }
  get isOpen(): boolean {
    return this.phase === 'open' || this.phase === 'closing';
  }
  /** What is said now is the last word: nobody looks at this page any more. */
  get isClosing(): boolean {
    return this.phase === 'closing';
  }

  /** `asScreen` calls these two: when the route is first shown, and when it has left the stack. */
  mount(): void {
    if (this.phase !== 'new') return;
    this.phase = 'open';
    for (const callback of this.firstShownCallbacks.splice(0)) callback();
    this.onOpen();
  }
  unmount(): void {
    if (this.phase !== 'open') return;
    this.phase = 'closing';
    try {
      for (const callback of this.beforeCloseCallbacks) callback();
      this.notifyScreensBelow();
      this.onClose();
    } finally {
      this.phase = 'closed';
      for (const cleanup of this.cleanups.splice(0)) cleanup();
    }
  }

  /**
   * For what a constructor makes: it may be called for a screen that is then never shown, and never ends. Runs before `open`,
   * or at once if the screen is open already.
   */
  onFirstShown(callback: () => void): void {
    if (this.phase === 'new') this.firstShownCallbacks.push(callback);
    else if (this.phase === 'open') callback();
  }

  /** Runs when the screen leaves the stack, while all that is its own still works. */
  beforeClose(callback: () => void): void {
    this.beforeCloseCallbacks.push(callback);
  }

  /** Ends with the screen. Gives a function that ends it earlier. */
  addCleanup(cleanup: () => void): () => void {
    const runCleanup = () => {
      const index = this.cleanups.indexOf(runCleanup);
      if (index >= 0) this.cleanups.splice(index, 1);
      cleanup();
    };
    if (this.phase === 'closed') cleanup();
    else this.cleanups.push(runCleanup);
    return runCleanup;
  }

  /** For what only shows something, or may just as well happen when the user is back: a phone that is put away stops timers. */
  runAfter(ms: number, callback: () => void): () => void {
    return startWithCleanup(this, runAfter, ms, callback);
  }
  /** The moment between what the user has ordered and its command. It ends when the phone is put away, at the latest. */
  delayCommand(ms: number, callback: () => void): () => void {
    return startWithCleanup(this, delayCommand, ms, callback);
  }
  /** The same for a command that goes out even if the screen closes meanwhile. It must show nothing. */
  delayCommandEvenIfClosed(ms: number, callback: () => void): void {
    delayCommand(ms, callback);
  }
  /** The moment after which somebody gives up. A line that was away has its say first. */
  timeout(ms: number, onTimeout: () => void): () => void {
    return startWithCleanup(this, startTimeout, ms, onTimeout);
  }
  runEvery(ms: number, callback: () => void): () => void {
    return this.addCleanup(runEvery(ms, callback));
  }
  /** Shows how many seconds are left, also after a return. What happens at their end takes a `limit` beside it. */
  countDown(seconds: number, show: (secondsLeft: number) => void): () => void {
    const elapsed = stopwatch();
    show(seconds);
    return this.runEvery(1000, () => show(Math.max(seconds - Math.floor(elapsed() / 1000), 0)));
  }
  listen<E extends EventName>(name: E, listener: (payload: AppEvents[E]) => unknown): () => void {
    const subscription = addListener(name, listener as never);
    return this.addCleanup(() => subscription.remove());
  }

  onFocusAgain(callback: () => void): () => void {
    return this.addCleanup(this.navigation.onFocusChange(isFocused => isFocused && callback()));
  }
  onBlur(callback: () => void): () => void {
    return this.addCleanup(this.navigation.onFocusChange(isFocused => isFocused || callback()));
  }

  toast(text: string | undefined | null, ms = 1000, place = this.toastPlace): void {
    toast(text, ms, place, this.navigation.key);
  }
  /** The band near the top, long enough for a sentence. */
  toastAtTop(text: string): void {
    this.toast(text, 2500, 'top');
  }

  /**
   * The answer of one call, or nothing when none came that can be read. After the screen has closed it never comes: the
   * steps behind an `await` of it then do not run, and only `afterClosing` hears it.
   */
  async sendRequest<T = unknown>(
    endpoint: Endpoint,
    values?: Record<string, Value>,
    onLateAnswer?: (answer: ApiResult<T>) => void,
  ): Promise<ApiResult<T> | undefined> {
    const answer = await request<ApiResult<T>>(endpoint, values).catch((error: unknown) =>
      this.reportNoAnswer(endpoint, error),
    );
    if (this.phase !== 'closed') return answer;
    if (answer) onLateAnswer?.(answer);
    return neverResolves();
  }

  /** Never the address: some carry a password. */
  private reportNoAnswer({ path, alertOnFailure, hasNoVisibleResult }: Endpoint, error: unknown): undefined {
    console.log(`no answer from ${path}`);
    if (this.phase === 'closed') return;
    if (hasNoVisibleResult) alert('', t('未收到答复'));
    else if (alertOnFailure) alert('', (alertOnFailure === true ? '' : alertOnFailure) + String(error));
  }

  /** The same, with what a refusal calls for: the sign-in screen, or a toast. Gives successful answers only. */
  async requestOrShowRefusal<T = unknown>(
    endpoint: Endpoint,
    values?: Record<string, Value>,
    onLateAnswer?: (answer: ApiResult<T>) => void,
  ): Promise<ApiResult<T> | undefined> {
    return this.successOrShowRefusal(
      endpoint,
      await this.sendRequest<T>(endpoint, values, lateAnswer => lateAnswer.success && onLateAnswer?.(lateAnswer)),
    );
  }

  private successOrShowRefusal<T>(endpoint: Endpoint, answer: ApiResult<T> | undefined): ApiResult<T> | undefined {
    if (answer?.success) return answer;
    if (answer) this.showRefusal(endpoint, answer);
    return undefined;
  }

  /** The same for what the screens beneath show too: they are told also when the answer comes after the closing. */
  changeOrShowRefusal<T = unknown>(
    endpoint: Endpoint,
    values?: Record<string, Value>,
  ): Promise<ApiResult<T> | undefined> {
    return this.requestOrShowRefusal<T>(endpoint, values, () => this.notifyScreensBelow());
  }

  /**
   * An order whose end the user waits for: "waiting..." covers the screen, so that nobody gives it twice, or goes on with what
   * its answer will change. Whoever takes the cover away may order anew, and the late answer still counts; but what it would
   * open by itself is no longer awaited.
   */
  runWithOverlay(operation: (isStillWaiting: () => boolean) => Promise<unknown>): Promise<void> {
    const { waitingOverlay } = this;
    if (waitingOverlay.hide) return Promise.resolve();
    return new Promise(resolve => {
      const isStillWaiting = () => waitingOverlay.hide === hideOverlay;
      const hideOverlay = () => {
        if (isStillWaiting()) waitingOverlay.hide = undefined;
        resolve();
      };
      waitingOverlay.hide = hideOverlay;
      void operation(isStillWaiting).finally(hideOverlay);
    });
  }

  /** The end of an order that closes its page: the user first reads what came of it. What was typed since keeps it open. */
  async closeAfter(ms: number, isUnchanged = () => true): Promise<void> {
    await new Promise<void>(resolve => this.runAfter(ms, resolve));
    if (isUnchanged()) this.navigation.close();
  }

  /**
   * `ask` for what a page reads: it stays asked until it is told. The newest request decides, also for those who asked before
   * it and whose own answer may come late. `lost` hears of each answer that has not come, and may show a way to ask at once.
   * Never for what a tap waits for: nobody expects it hours later.
   */
  loadAnswer<T = unknown>(
    endpoint: Endpoint,
    values?: Record<string, Value>,
    onMissingAnswer?: OnMissingAnswer,
  ): Promise<ApiResult<T>> {
    const requestKey = endpoint.path + JSON.stringify(values);
    const retriedRequest =
      this.retriedRequests.get(requestKey) ??
      new RetriedRequest(this, mayAlert =>
        this.sendRequest(
          { ...endpoint, alertOnFailure: mayAlert && endpoint.alertOnFailure, isRepeatable: true },
          values,
        ),
      );
    this.retriedRequests.set(requestKey, retriedRequest);
    return retriedRequest.load(onMissingAnswer) as Promise<ApiResult<T>>;
  }

  /** The same with what a refusal calls for, as in `call`. */
  async loadOrShowRefusal<T = unknown>(...args: Parameters<Screen['loadAnswer']>): Promise<ApiResult<T> | undefined> {
    return this.successOrShowRefusal(args[0], await this.loadAnswer<T>(...args));
  }

  showRefusal(endpoint: Endpoint, answer: ApiResult): void {
    if (isSignInExpired(endpoint, answer)) this.navigation.navigate('SignedOut');
    else this.toast(answer.errorMsg?.[0]);
  }
}
