/** What every screen's class stands on: it owns what it starts, and all of that ends when the screen leaves the stack. */
import { observable } from 'mobx';

import { alert } from '../shell/alerts';
import { addListener, type AppEvents, type EventName } from '../shell/events';
import { type ApiResult, type Endpoint, request, signInAgain, type Value } from '../shell/rest';
import { toast, type ToastPlace } from '../widgets/overlay/overlays';
import type { RouteName } from './routes';

/** A screen's place in the navigation tree. A test hands in a plain object. */
export interface Place<Params extends object = Record<string, unknown>> {
  readonly key: string;
  /** The route's parameters as they are now. */
  readonly params: Readonly<Partial<Params>>;
  /** Opens a screen above; a name that no stack holds opens nothing. */
  navigate(route: RouteName, params?: object): void;
  setParams(params: Partial<Params>): void;
  /** Takes this screen off the stack, wherever it lies: never the one that happens to be on top. */
  close(): void;
  /** Back to the tab bar. */
  popToTop(): void;
  isInFront(): boolean;
}

/** State that views draw from: each field is watched by itself, its value taken as a whole. */
export const watched = <T extends object>(state: T): T => observable(state, undefined, { deep: false });

export abstract class Screen<Params extends object = Record<string, unknown>> {
  private ends: (() => void)[] = [];
  private phase: 'new' | 'open' | 'closed' = 'new';

  constructor(readonly place: Place<Params>) {}

  /** Runs once, when the screen is first shown. */
  protected open(): void {}
  /** Runs once, when it leaves the stack; what it started ends right after. */
  protected close(): void {}

  get params(): Readonly<Partial<Params>> {
    return this.place.params;
  }
  get isOpen(): boolean {
    return this.phase === 'open';
  }

  /** The view calls these two. */
  begin(): void {
    if (this.phase !== 'new') return;
    this.phase = 'open';
    this.open();
  }
  end(): void {
    if (this.phase !== 'open') return;
    try {
      this.close();
    } finally {
      this.phase = 'closed';
      for (const end of this.ends.splice(0)) end();
    }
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

  later(ms: number, act: () => void): () => void {
    const timer = setTimeout(() => {
      stop();
      act();
    }, ms);
    const stop = this.own(() => clearTimeout(timer));
    return stop;
  }
  every(ms: number, act: () => void): () => void {
    const timer = setInterval(act, ms);
    return this.own(() => clearInterval(timer));
  }
  listen<E extends EventName>(name: E, listener: (payload: AppEvents[E]) => void): () => void {
    const subscription = addListener(name, listener as never);
    return this.own(() => subscription.remove());
  }

  toast(text: string | undefined | null, ms = 1000, place: ToastPlace = 'middle'): void {
    toast(text, ms, place, this.place.key);
  }

  /**
   * The answer of one call, or nothing when none came that can be read. After the screen has closed it never comes: the
   * steps behind an `await` of it then do not run.
   */
  async ask<T = unknown>(endpoint: Endpoint, values?: Record<string, Value>): Promise<ApiResult<T> | undefined> {
    const answer = await request<ApiResult<T>>(endpoint, values).catch((error: unknown) =>
      this.failed(endpoint, error),
    );
    return this.phase === 'closed' ? new Promise(() => undefined) : answer;
  }

  /** Never the address: some carry a password. */
  private failed(endpoint: Endpoint, error: unknown): undefined {
    console.log(`no answer from ${endpoint.path}`);
    if (endpoint.code && this.phase !== 'closed') alert('', `${endpoint.code}${String(error)}`);
  }

  /** The same, with what a refusal calls for: the sign-in screen, or a toast. Gives successful answers only. */
  async call<T = unknown>(endpoint: Endpoint, values?: Record<string, Value>): Promise<ApiResult<T> | undefined> {
    const answer = await this.ask<T>(endpoint, values);
    if (answer?.success) return answer;
    if (answer) this.refused(endpoint, answer);
    return undefined;
  }

  refused(endpoint: Endpoint, answer: ApiResult): void {
    if (signInAgain(endpoint, answer)) this.place.navigate('SignedOut');
    else this.toast(answer.errorMsg?.[0]);
  }
}
