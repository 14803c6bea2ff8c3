/** What every screen's class stands on: it owns what it starts, and all of that ends when the screen leaves the stack. */
import { observable } from 'mobx';

import { every, later, limit, never, orderPause, owned, stopwatch } from '../platform/waiting';
import { alert } from '../shell/alerts';
import { addListener, type AppEvents, type EventName } from '../shell/events';
import { t } from '../shell/i18n';
import { type ApiResult, type Endpoint, request, signInAgain, type Value } from '../shell/backEnd/rest';
import { toast, type ToastPlace } from '../widgets/overlay/overlays';
import { type Lost, Reading } from './Reading';
import type { RouteName } from './routes';

/** A screen's place in the navigation tree. A test hands in a plain object. */
export interface Place<Params extends object = Record<string, unknown>> {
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
  isInFront(): boolean;
  /**
   * It has been closed and lives on only while it slides out, or a finger draws it back and may still let it go. Either way it
   * has lost the keyboard already.
   */
  isLeaving(): boolean;
  /** Tells when another screen covers this one, and when it is in front again; never of its first showing. */
  onFront(listener: (inFront: boolean) => void): () => void;
}

/** State that views draw from: each field is watched by itself, its value taken as a whole. */
export const watched = <T extends object>(state: T): T => observable(state, undefined, { deep: false });

export abstract class Screen<Params extends object = Record<string, unknown>> {
  private starts: (() => void)[] = [];
  private ends: (() => void)[] = [];
  private lastWords: (() => void)[] = [];
  private phase: 'new' | 'open' | 'closing' | 'closed' = 'new';
  private readonly readings = new Map<string, Reading<ApiResult>>();
  /** While the user waits for an order's end: takes the cover away. */
  readonly awaited = watched({ lift: undefined as (() => void) | undefined });
  /** Where this screen's toasts stand, also those of its parts and of refused calls. */
  protected readonly toastPlace: ToastPlace = 'middle';

  constructor(readonly place: Place<Params>) {}

  /** Runs once, when the screen is first shown. */
  protected open(): void {}
  /** Runs once, when it leaves the stack; what it started ends right after. */
  protected close(): void {}
  /** Lets the screens beneath read anew what this one changes: runs before `close`, and again after a late `callToChange`. */
  protected tellBelow(): void {}

  get params(): Readonly<Partial<Params>> {
    return this.place.params;
  }
  get isOpen(): boolean {
    return this.phase === 'open' || this.phase === 'closing';
  }
  /** What is said now is the last word: nobody looks at this page any more. */
  get isClosing(): boolean {
    return this.phase === 'closing';
  }

  /** `asScreen` calls these two: when the route is first shown, and when it has left the stack. */
  begin(): void {
    if (this.phase !== 'new') return;
    this.phase = 'open';
    for (const start of this.starts.splice(0)) start();
    this.open();
  }
  end(): void {
    if (this.phase !== 'open') return;
    this.phase = 'closing';
    try {
      for (const say of this.lastWords) say();
      this.tellBelow();
      this.close();
    } finally {
      this.phase = 'closed';
      for (const end of this.ends.splice(0)) end();
    }
  }

  /**
   * For what a constructor makes: it may be called for a screen that is then never shown, and never ends. Runs before `open`,
   * or at once if the screen is open already.
   */
  whenShown(start: () => void): void {
    if (this.phase === 'new') this.starts.push(start);
    else if (this.phase === 'open') start();
  }

  /** Runs when the screen leaves the stack, while all that is its own still works. */
  beforeClosing(say: () => void): void {
    this.lastWords.push(say);
  }

  /** Ends with the screen. Gives a function that ends it earlier. */
  own(end: () => void): () => void {
    const once = () => {
      const at = this.ends.indexOf(once);
      if (at >= 0) this.ends.splice(at, 1);
      end();
    };
    if (this.phase === 'closed') end();
    else this.ends.push(once);
    return once;
  }

  /** For what only shows something, or may just as well happen when the user is back: a phone that is put away stops timers. */
  later(ms: number, act: () => void): () => void {
    return owned(this, later, ms, act);
  }
  /** The moment between what the user has ordered and its command. It ends when the phone is put away, at the latest. */
  orderPause(ms: number, act: () => void): () => void {
    return owned(this, orderPause, ms, act);
  }
  /** The same for a command that goes out even if the screen closes meanwhile. It must show nothing. */
  orderPauseAnyway(ms: number, act: () => void): void {
    orderPause(ms, act);
  }
  /** The moment after which somebody gives up. A line that was away has its say first. */
  limit(ms: number, giveUp: () => void): () => void {
    return owned(this, limit, ms, giveUp);
  }
  every(ms: number, act: () => void): () => void {
    return this.own(every(ms, act));
  }
  /** Shows how many seconds are left, also after a return. What happens at their end takes a `limit` beside it. */
  countDown(seconds: number, show: (left: number) => void): () => void {
    const gone = stopwatch();
    show(seconds);
    return this.every(1000, () => show(Math.max(seconds - Math.floor(gone() / 1000), 0)));
  }
  listen<E extends EventName>(name: E, listener: (payload: AppEvents[E]) => unknown): () => void {
    const subscription = addListener(name, listener as never);
    return this.own(() => subscription.remove());
  }

  whenInFrontAgain(act: () => void): () => void {
    return this.own(this.place.onFront(inFront => inFront && act()));
  }
  whenCovered(act: () => void): () => void {
    return this.own(this.place.onFront(inFront => inFront || act()));
  }

  toast(text: string | undefined | null, ms = 1000, place = this.toastPlace): void {
    toast(text, ms, place, this.place.key);
  }
  /** The band near the top, long enough for a sentence. */
  toastAtTop(text: string): void {
    this.toast(text, 2500, 'top');
  }

  /**
   * The answer of one call, or nothing when none came that can be read. After the screen has closed it never comes: the
   * steps behind an `await` of it then do not run, and only `afterClosing` hears it.
   */
  async ask<T = unknown>(
    endpoint: Endpoint,
    values?: Record<string, Value>,
    afterClosing?: (answer: ApiResult<T>) => void,
  ): Promise<ApiResult<T> | undefined> {
    const answer = await request<ApiResult<T>>(endpoint, values).catch((error: unknown) =>
      this.failed(endpoint, error),
    );
    if (this.phase !== 'closed') return answer;
    if (answer) afterClosing?.(answer);
    return never();
  }

  /** Never the address: some carry a password. */
  private failed({ path, alerts, isUnseen }: Endpoint, error: unknown): undefined {
    console.log(`no answer from ${path}`);
    if (this.phase === 'closed') return;
    if (isUnseen) alert('', t('未收到答复'));
    else if (alerts) alert('', (alerts === true ? '' : alerts) + String(error));
  }

  /** The same, with what a refusal calls for: the sign-in screen, or a toast. Gives successful answers only. */
  async call<T = unknown>(
    endpoint: Endpoint,
    values?: Record<string, Value>,
    afterClosing?: (answer: ApiResult<T>) => void,
  ): Promise<ApiResult<T> | undefined> {
    return this.accepted(endpoint, await this.ask<T>(endpoint, values, late => late.success && afterClosing?.(late)));
  }

  private accepted<T>(endpoint: Endpoint, answer: ApiResult<T> | undefined): ApiResult<T> | undefined {
    if (answer?.success) return answer;
    if (answer) this.refused(endpoint, answer);
    return undefined;
  }

  /** The same for what the screens beneath show too: they are told also when the answer comes after the closing. */
  callToChange<T = unknown>(endpoint: Endpoint, values?: Record<string, Value>): Promise<ApiResult<T> | undefined> {
    return this.call<T>(endpoint, values, () => this.tellBelow());
  }

  /**
   * An order whose end the user waits for: "waiting..." covers the screen, so that nobody gives it twice, or goes on with what
   * its answer will change. Whoever takes the cover away may order anew, and the late answer still counts; but what it would
   * open by itself is no longer awaited.
   */
  order(act: (isAwaited: () => boolean) => Promise<unknown>): Promise<void> {
    const { awaited } = this;
    if (awaited.lift) return Promise.resolve();
    return new Promise(settle => {
      const isAwaited = () => awaited.lift === lift;
      const lift = () => {
        if (isAwaited()) awaited.lift = undefined;
        settle();
      };
      awaited.lift = lift;
      void act(isAwaited).finally(lift);
    });
  }

  /** The end of an order that closes its page: the user first reads what came of it. What was typed since keeps it open. */
  async closeIn(ms: number, isAsSent = () => true): Promise<void> {
    await new Promise<void>(resolve => this.later(ms, resolve));
    if (isAsSent()) this.place.close();
  }

  /**
   * `ask` for what a page reads: it stays asked until it is told. The newest request decides, also for those who asked before
   * it and whose own answer may come late. `lost` hears of each answer that has not come, and may show a way to ask at once.
   * Never for what a tap waits for: nobody expects it hours later.
   */
  askToRead<T = unknown>(endpoint: Endpoint, values?: Record<string, Value>, lost?: Lost): Promise<ApiResult<T>> {
    const question = endpoint.path + JSON.stringify(values);
    const reading =
      this.readings.get(question) ??
      new Reading(this, alerts =>
        this.ask({ ...endpoint, alerts: alerts && endpoint.alerts, isRepeatable: true }, values),
      );
    this.readings.set(question, reading);
    return reading.ask(lost) as Promise<ApiResult<T>>;
  }

  /** The same with what a refusal calls for, as in `call`. */
  async callToRead<T = unknown>(...question: Parameters<Screen['askToRead']>): Promise<ApiResult<T> | undefined> {
    return this.accepted(question[0], await this.askToRead<T>(...question));
  }

  refused(endpoint: Endpoint, answer: ApiResult): void {
    if (signInAgain(endpoint, answer)) this.place.navigate('SignedOut');
    else this.toast(answer.errorMsg?.[0]);
  }
}
