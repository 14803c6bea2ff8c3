/** The base class of all screens. A closed screen has no timers or listeners, and ignores late responses. */
import { observable } from 'mobx';

import { keepDisplayOn } from '../platform/display/keepDisplayOn';
import {
  runEvery,
  runAfter,
  startTimeout,
  waitForever,
  delayCommand,
  startTimerWithCleanup,
  startStopwatch,
} from '../platform/timers';
import { alert } from '../shell/alerts';
import { addListener, type AppEvents, type EventName } from '../shell/events';
import { t } from '../shell/i18n';
import { type ApiResult, type Endpoint, request, isSignInExpired, type Value } from '../shell/backEnd/rest';
import { toast, type ToastPosition } from '../widgets/overlay/overlays';
import type { HeaderCallbackParam } from './headers';
import { type OnMissingAnswer, RetriedRequest } from './RetriedRequest';
import type { RouteName } from './routes';

/** The parameters of a route. All of them are optional. */
type RouteParams<Name extends RouteName> = Name extends keyof ReactNavigation.RootParamList
  ? ReactNavigation.RootParamList[Name]
  : object;

/** How a screen opens other screens and closes itself. Tests use a plain object. */
export interface ScreenNavigation<Params extends object = Record<string, unknown>> {
  readonly key: string;
  /** The current route parameters. */
  readonly params: Readonly<Partial<Params>>;
  /** Opens a route above this screen. If it is already on top, only its parameters change. Ignores unknown routes. */
  navigate<Name extends RouteName>(route: Name, params?: RouteParams<Name>): void;
  /** Opens a route in place of this screen. */
  replace<Name extends RouteName>(route: Name, params?: RouteParams<Name>): void;
  setParams(params: Partial<Params>): void;
  /** Closes this screen, even if there are other screens above it. They stay open. */
  close(): void;
  /** Closes all screens above the tab bar. */
  popToTop(): void;
  /**
   * Calls the handler when the user goes back from this screen, also with the back key or a swipe, and when `close` is
   * called while this screen is on top. If it returns true, the screen stays open, and `goBack` still closes it later.
   * Returns a function that removes the handler.
   */
  onGoBack(handler: (goBack: () => void) => boolean): () => void;
  isFocused(): boolean;
  /**
   * Whether the screen was closed and is sliding out, or an iPhone user is swiping back and can still change their
   * mind. In both cases, its text fields have already lost the focus.
   */
  isLeaving(): boolean;
  /**
   * Calls the listener when another screen covers this one, and when this one is on top again. Doesn't call it when the
   * screen is first shown. Returns a function that removes the listener.
   */
  onFocusChange(listener: (isFocused: boolean) => void): () => void;
}

type OnAnswer<T> = (answer: ApiResult<T>) => void;

export interface LoadOptions {
  /** Runs after each failed attempt, for example to show a retry button. */
  onMissingAnswer?: OnMissingAnswer;
}

/**
 * Makes the fields of a record observable for views, but not the content of their values. To change a list, assign a
 * new one.
 */
export const observableState = <T extends object>(state: T): T => observable(state, undefined, { deep: false });

export abstract class Screen<Params extends object = Record<string, unknown>> {
  private firstShownCallbacks: (() => void)[] = [];
  private cleanups: (() => void)[] = [];
  private beforeCloseCallbacks: (() => void)[] = [];
  private phase: 'new' | 'open' | 'closing' | 'closed' = 'new';
  private readonly retriedRequests = new Map<string, RetriedRequest<ApiResult>>();
  /** `hide` is set while the overlay of `runWithOverlay` is visible, and hides it. */
  readonly waitingOverlay = observableState({ hide: undefined as (() => void) | undefined });
  /** Where this screen's toasts are shown, unless `toast` gets another position. */
  protected readonly toastPosition: ToastPosition = 'middle';

  constructor(readonly navigation: ScreenNavigation<Params>) {}

  /** Runs once, when the screen is first shown. */
  protected onOpen(): void {}
  /** Runs once, when the screen closes. Its timers and listeners are removed afterwards. */
  protected onClose(): void {}
  /**
   * Override this to make previous screens reload what this screen can change. Runs before `onClose`, and again if a
   * request of `requestOrShowError` succeeds after that.
   */
  protected notifyScreensBelow(): void {}

  get params(): Readonly<Partial<Params>> {
    return this.navigation.params;
  }
  get isOpen(): boolean {
    return this.phase === 'open' || this.phase === 'closing';
  }
  /** Whether `onClose` and the callbacks before it are running. The user can't see this screen any more. */
  get isClosing(): boolean {
    return this.phase === 'closing';
  }

  /** `createScreen` calls this when the screen is first shown. */
  mount(): void {
    if (this.phase !== 'new') return;
    this.phase = 'open';
    for (const callback of this.firstShownCallbacks.splice(0)) callback();
    this.onOpen();
  }
  /** `createScreen` calls this when the screen has left the stack. */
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
   * Runs the callback before `onOpen`, or immediately if the screen is already open. Use it in constructors to add
   * listeners: React can construct a screen that is never shown, and `unmount` doesn't clean up such a screen.
   */
  onFirstShown(callback: () => void): void {
    if (this.phase === 'new') this.firstShownCallbacks.push(callback);
    else if (this.phase === 'open') callback();
  }

  /** Runs the callback when the screen closes, before its timers, listeners and connections are removed. */
  beforeClose(callback: () => void): void {
    this.beforeCloseCallbacks.push(callback);
  }

  /** Runs `cleanup` after the screen has closed. Returns a function that runs it earlier. */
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

  /**
   * Runs the callback after a delay. Phones stop timers while the app is in the background, so the callback can run
   * hours late: use `delayCommand` for commands and `startTimeout` for timeouts.
   */
  runAfter(ms: number, callback: () => void): () => void {
    return startTimerWithCleanup(this, runAfter, ms, callback);
  }
  /** Sends a command after a delay, or as soon as the user leaves the app: it must not be sent hours later. */
  delayCommand(ms: number, callback: () => void): () => void {
    return startTimerWithCleanup(this, delayCommand, ms, callback);
  }
  /** Like `delayCommand`, but also sends the command if the screen closes. The callback must not show anything. */
  delayCommandEvenIfClosed(ms: number, callback: () => void): void {
    delayCommand(ms, callback);
  }
  /**
   * Runs the callback when something takes too long. Time in the background counts, but after the user returns to the
   * app, replies get a few seconds to arrive first.
   */
  startTimeout(ms: number, onTimeout: () => void): () => void {
    return startTimerWithCleanup(this, startTimeout, ms, onTimeout);
  }
  runEvery(ms: number, callback: () => void): () => void {
    return this.addCleanup(runEvery(ms, callback));
  }
  /**
   * Calls `show` with the remaining seconds, now and every second. Time in the background counts. Use `startTimeout`
   * for what happens at the end.
   */
  countDown(seconds: number, show: (secondsLeft: number) => void): () => void {
    const elapsed = startStopwatch();
    show(seconds);
    return this.runEvery(1000, () => show(Math.max(seconds - Math.floor(elapsed() / 1000), 0)));
  }
  /**
   * Keeps the display on until the returned function is called or the screen closes. Use it for long operations: when
   * the display turns off, phones suspend the app. The operation needs a timeout.
   */
  keepDisplayOn(): () => void {
    return this.addCleanup(keepDisplayOn());
  }
  listen<E extends EventName>(name: E, listener: (payload: AppEvents[E]) => unknown): () => void {
    const subscription = addListener(name, listener as never);
    return this.addCleanup(() => subscription.remove());
  }

  /** Runs the callback whenever the screens above this one have closed. */
  onFocusAgain(callback: () => void): () => void {
    const stopListening = this.navigation.onFocusChange(isFocused => {
      if (isFocused) callback();
    });
    return this.addCleanup(stopListening);
  }
  /** Runs the callback whenever another screen covers this one. */
  onBlur(callback: () => void): () => void {
    const stopListening = this.navigation.onFocusChange(isFocused => {
      if (!isFocused) callback();
    });
    return this.addCleanup(stopListening);
  }

  /** Sets what the button in the header does. `headers` names the route parameter with the button's callback. */
  setHeaderAction(action: () => void, callbackParam: HeaderCallbackParam = 'navigateCaoZuoPress'): void {
    this.navigation.setParams({ [callbackParam]: action } as Partial<Params>);
  }

  toast(text: string | undefined | null, ms = 1000, position = this.toastPosition): void {
    toast(text, ms, position, this.navigation.key);
  }
  /** Shows a toast at the top, for long enough to read a sentence. */
  toastAtTop(text: string): void {
    this.toast(text, 2500, 'top');
  }

  /**
   * Sends a request. Resolves to `undefined` if there is no valid response. If the screen closes before the response
   * arrives, the promise never settles, so the code after an `await` doesn't run. `onAnswerAfterClose` gets the
   * response instead.
   */
  async sendRequest<T = unknown>(
    endpoint: Endpoint,
    values?: Record<string, Value>,
    { onAnswerAfterClose }: { onAnswerAfterClose?: OnAnswer<T> } = {},
  ): Promise<ApiResult<T> | undefined> {
    const answer = await request<ApiResult<T>>(endpoint, values).catch(() => this.handleMissingAnswer(endpoint));
    if (this.phase !== 'closed') return answer;
    if (answer) onAnswerAfterClose?.(answer);
    return waitForever();
  }

  /** Logs that there was no valid response, and shows an alert if the endpoint asks for one. */
  private handleMissingAnswer({ path, networkErrorAlert, alertsIfUnanswered }: Endpoint): undefined {
    // Log only the path, because some URLs contain a password.
    console.log(`no answer from ${path}`);
    if (this.phase === 'closed') return;
    if (alertsIfUnanswered) {
      alert('', t('未收到答复'));
    } else if (networkErrorAlert) {
      const errorCode = networkErrorAlert === true ? '' : `${networkErrorAlert} `;
      alert('', errorCode + t('网络错误'));
    }
  }

  /**
   * For changes. Like `sendRequest`, but returns only successful responses. Otherwise, says why the change has failed.
   * If the change succeeds after the screen has closed, `onSuccessAfterClose` runs, by default `notifyScreensBelow`.
   */
  async requestOrShowError<T = unknown>(
    endpoint: Endpoint,
    values?: Record<string, Value>,
    { onSuccessAfterClose = () => this.notifyScreensBelow() }: { onSuccessAfterClose?: OnAnswer<T> } = {},
  ): Promise<ApiResult<T> | undefined> {
    const onAnswerAfterClose = (answer: ApiResult<T>) => {
      if (answer.success) onSuccessAfterClose(answer);
    };
    const answer = await this.sendRequest<T>(endpoint, values, { onAnswerAfterClose });
    if (answer?.success) return answer;
    this.showFailure(endpoint, answer);
    return undefined;
  }

  /**
   * Shows "waiting..." above the screen while an operation runs, so that the user can't start it twice or edit what it
   * will change. The user can close this overlay. The operation continues then, but it must not open anything by itself
   * any more: `isStillWaiting` returns false.
   */
  runWithOverlay(operation: (isStillWaiting: () => boolean) => Promise<unknown>): Promise<void> {
    const { waitingOverlay } = this;
    if (waitingOverlay.hide) return Promise.resolve();
    return new Promise(resolve => {
      // When the user closes the overlay, the view calls `hide`. Another operation may have an overlay of its own by
      // then.
      const isStillWaiting = () => waitingOverlay.hide === hideOverlay;
      const hideOverlay = () => {
        if (isStillWaiting()) waitingOverlay.hide = undefined;
        resolve();
      };
      waitingOverlay.hide = hideOverlay;
      void operation(isStillWaiting).finally(hideOverlay);
    });
  }

  /**
   * Closes the screen after a delay, so that the user can read a message first. The screen stays open if `isUnchanged`
   * returns false, because the user has typed something since.
   */
  async closeAfter(ms: number, isUnchanged = () => true): Promise<void> {
    await new Promise<void>(resolve => this.runAfter(ms, resolve));
    if (isUnchanged()) this.navigation.close();
  }

  /**
   * Loads what the screen shows, and repeats the request until there is a response. If it is called again with the same
   * endpoint and values, all callers get the response to the latest request. Don't use this for a user's command,
   * because it could still be sent hours later.
   */
  loadWithRetries<T = unknown>(
    endpoint: Endpoint,
    values?: Record<string, Value>,
    { onMissingAnswer }: LoadOptions = {},
  ): Promise<ApiResult<T>> {
    const requestKey = endpoint.path + JSON.stringify(values);
    let retriedRequest = this.retriedRequests.get(requestKey);
    if (!retriedRequest) {
      retriedRequest = new RetriedRequest(this, mayAlert => {
        const networkErrorAlert = mayAlert && endpoint.networkErrorAlert;
        return this.sendRequest({ ...endpoint, networkErrorAlert, isRepeatable: true }, values);
      });
      this.retriedRequests.set(requestKey, retriedRequest);
    }
    return retriedRequest.load(onMissingAnswer) as Promise<ApiResult<T>>;
  }

  /** Like `loadWithRetries`, but returns only successful responses. For others, calls `showErrorOrSignIn`. */
  async loadOrShowError<T = unknown>(
    ...args: Parameters<Screen['loadWithRetries']>
  ): Promise<ApiResult<T> | undefined> {
    const [endpoint] = args;
    const answer = await this.loadWithRetries<T>(...args);
    if (answer.success) return answer;
    this.showErrorOrSignIn(endpoint, answer);
    return undefined;
  }

  /**
   * Shows the result of a change: the message of the back end, or why the change has failed. `answer` is `undefined` if
   * there was no response. Returns whether the change was successful.
   */
  showResult(endpoint: Endpoint, answer: ApiResult | undefined): answer is ApiResult & { success: true } {
    if (answer?.success) this.toast(answer.successMsg?.[0]);
    else this.showFailure(endpoint, answer);
    return answer?.success === true;
  }

  /** Says why a change has failed. `answer` is `undefined` if there was no response. */
  showFailure(endpoint: Endpoint, answer: ApiResult | undefined): void {
    if (answer) {
      const message = answer.errorMsg?.[0] || t('SC1000351');
      this.showErrorOrSignIn(endpoint, { ...answer, errorMsg: [message] });
      return;
    }
    // For these endpoints, `sendRequest` shows an alert itself.
    const hasShownAlert = endpoint.networkErrorAlert || endpoint.alertsIfUnanswered;
    if (!hasShownAlert) this.toast(t('未收到答复'));
  }

  /** Handles a rejected request: shows the message of the back end, or the sign-in screen if the login has expired. */
  showErrorOrSignIn(endpoint: Endpoint, answer: ApiResult): void {
    if (isSignInExpired(endpoint, answer)) this.navigation.navigate('SignedOut');
    else this.toast(answer.errorMsg?.[0]);
  }
}
