/**
 * A person who puts the phone away. On Android no timer runs until the app is back in front, while messages are heard as they
 * come; on an iPhone all that fell due meanwhile runs at once, and what was said is heard after it. The clock on the wall and
 * the devices' time go on in both.
 */
import { setTimeout as pause } from 'node:timers/promises';

import type { Page, WebSocketRoute } from 'playwright-core';

import type { PhoneKind } from '../src/testing/putAway.ts';
import type { DeskOptions } from './desk.mts';
import { openPerson } from './person.mts';

/** In ms: a broker hangs up on a phone that no longer pings. */
const patience = 90_000;

/** One of the app's sockets: to the broker, or to the sandbox that plays the phone's radios. */
class Line {
  readonly toBroker: boolean;
  private readonly far: WebSocketRoute;
  private isDead = false;
  private isAsleep = false;
  private readonly unheard: (() => void)[] = [];

  constructor(
    private readonly near: WebSocketRoute,
    ended: () => void,
  ) {
    this.toBroker = near.url().endsWith('/mqtt');
    this.far = near.connectToServer();
    near.onMessage(message => this.isDead || this.far.send(message));
    near.onClose(() => {
      ended();
      void this.far.close();
    });
    this.far.onMessage(message => this.tell(() => near.send(message)));
    this.far.onClose(() => this.tell(() => void near.close()));
  }

  private tell(what: () => void): void {
    if (this.isAsleep) this.unheard.push(what);
    else if (!this.isDead) what();
  }

  /** The phone goes on believing in it. */
  die(): void {
    this.isDead = true;
    void this.far.close();
  }

  hangUp(): void {
    void this.far.close();
    this.tell(() => void this.near.close());
  }

  sleep(): void {
    this.isAsleep = true;
  }

  wake(): void {
    this.isAsleep = false;
    for (const hear of this.unheard.splice(0)) this.tell(hear);
  }
}

/** A moment ahead: the clock of a busy machine has gone on by the time that it is told. */
async function stopClock(page: Page, ahead = 300): Promise<void> {
  const now = await page.evaluate(() => Date.now());
  await page.clock.pauseAt(now + ahead).catch(() => stopClock(page, ahead * 2));
}

const show = (page: Page, state: DocumentVisibilityState) =>
  page.evaluate(now => {
    Object.defineProperty(document, 'visibilityState', { value: now, configurable: true });
    document.dispatchEvent(new Event('visibilitychange'));
    return Date.now();
  }, state);

export async function openSleeper(options: DeskOptions = {}) {
  const lines = new Set<Line>();
  const toBroker = () => [...lines].filter(line => line.toBroker);
  let isCovered = true;
  const desk = await openPerson({
    ...options,
    async prepare(page) {
      await page.clock.install();
      await page.routeWebSocket(/\/(mqtt|phone)$/, socket => {
        const line: Line = new Line(socket, () => lines.delete(line));
        lines.add(line);
        if (!isCovered && line.toBroker) line.die();
      });
    },
  });
  const { page } = desk;
  return {
    ...desk,
    /** Until the next return nothing gets through to the broker or back, and nobody tells the phone. */
    loseCoverage() {
      isCovered = false;
      for (const line of toBroker()) line.die();
    },
    /** `meanwhile` happens while the phone is away. */
    async away(phone: PhoneKind, ms: number, meanwhile: () => Promise<unknown> = () => pause(500)) {
      await stopClock(page);
      const since = await show(page, 'hidden');
      if (phone === 'iPhone') for (const line of lines) line.sleep();
      await meanwhile();
      await desk.moveClock({ seconds: ms / 1000 });
      if (ms > patience) for (const line of toBroker()) line.hangUp();
      await (phone === 'Android' ? page.clock.setSystemTime(since + ms) : page.clock.fastForward(ms));
      for (const line of lines) line.wake();
      isCovered = true;
      await show(page, 'visible');
      await page.clock.resume();
    },
  };
}
export type Sleeper = Awaited<ReturnType<typeof openSleeper>>;
