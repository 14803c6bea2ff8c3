/**
 * A person who puts the phone away. On Android no timer runs until the app is back in front, while messages are heard as they
 * come; on an iPhone all that fell due meanwhile runs at once, and what was said is heard after it. The clock on the wall and
 * the devices' time go on in both.
 */
import { setTimeout as pause } from 'node:timers/promises';

import type { Page, WebSocketRoute } from 'playwright-core';

import type { PhoneKind } from '../src/testing/leaveApp.ts';
import type { DeskOptions } from './desk.mts';
import { openPerson } from './person.mts';

/** In ms: a broker hangs up on a phone that no longer pings. */
const brokerTimeout = 90_000;

/** One of the app's sockets: to the broker, or to the sandbox that plays the phone's radios. */
class AppSocket {
  readonly isBrokerSocket: boolean;
  private readonly serverSide: WebSocketRoute;
  private isDead = false;
  private isAsleep = false;
  private readonly queuedEvents: (() => void)[] = [];

  constructor(
    private readonly appSide: WebSocketRoute,
    onClosed: () => void,
  ) {
    this.isBrokerSocket = appSide.url().endsWith('/mqtt');
    this.serverSide = appSide.connectToServer();
    appSide.onMessage(message => this.isDead || this.serverSide.send(message));
    appSide.onClose(() => {
      onClosed();
      void this.serverSide.close();
    });
    this.serverSide.onMessage(message => this.deliver(() => appSide.send(message)));
    this.serverSide.onClose(() => this.deliver(() => void appSide.close()));
  }

  private deliver(event: () => void): void {
    if (this.isAsleep) this.queuedEvents.push(event);
    else if (!this.isDead) event();
  }

  /** The phone goes on believing in it. */
  dropSilently(): void {
    this.isDead = true;
    void this.serverSide.close();
  }

  closeByServer(): void {
    void this.serverSide.close();
    this.deliver(() => void this.appSide.close());
  }

  suspend(): void {
    this.isAsleep = true;
  }

  resume(): void {
    this.isAsleep = false;
    for (const event of this.queuedEvents.splice(0)) this.deliver(event);
  }
}

/** A moment ahead: the clock of a busy machine has gone on by the time that it is told. */
async function pauseClock(page: Page, margin = 300): Promise<void> {
  const now = await page.evaluate(() => Date.now());
  await page.clock.pauseAt(now + margin).catch(() => pauseClock(page, margin * 2));
}

const setVisibility = (page: Page, state: DocumentVisibilityState) =>
  page.evaluate(newState => {
    Object.defineProperty(document, 'visibilityState', { value: newState, configurable: true });
    document.dispatchEvent(new Event('visibilitychange'));
    return Date.now();
  }, state);

export async function openSleeper(options: DeskOptions = {}) {
  const sockets = new Set<AppSocket>();
  const getBrokerSockets = () => [...sockets].filter(socket => socket.isBrokerSocket);
  let hasCoverage = true;
  const desk = await openPerson({
    ...options,
    async prepare(page) {
      await page.clock.install();
      await page.routeWebSocket(/\/(mqtt|phone)$/, route => {
        const socket: AppSocket = new AppSocket(route, () => sockets.delete(socket));
        sockets.add(socket);
        if (!hasCoverage && socket.isBrokerSocket) socket.dropSilently();
      });
    },
  });
  const { page } = desk;
  return {
    ...desk,
    /** Until the next return nothing gets through to the broker or back, and nobody tells the phone. */
    loseCoverage() {
      hasCoverage = false;
      for (const socket of getBrokerSockets()) socket.dropSilently();
    },
    /** `meanwhile` happens while the phone is away. */
    async away(phone: PhoneKind, ms: number, meanwhile: () => Promise<unknown> = () => pause(500)) {
      await pauseClock(page);
      const hiddenAt = await setVisibility(page, 'hidden');
      if (phone === 'iPhone') for (const socket of sockets) socket.suspend();
      await meanwhile();
      await desk.moveClock({ seconds: ms / 1000 });
      if (ms > brokerTimeout) for (const socket of getBrokerSockets()) socket.closeByServer();
      await (phone === 'Android' ? page.clock.setSystemTime(hiddenAt + ms) : page.clock.fastForward(ms));
      for (const socket of sockets) socket.resume();
      hasCoverage = true;
      await setVisibility(page, 'visible');
      await page.clock.resume();
    },
  };
}
export type Sleeper = Awaited<ReturnType<typeof openSleeper>>;
