/**
 * Simulates that the app is in the background for a long time. The clock and the devices go on meanwhile. `PhoneKind`
 * says what happens to the app's timers. On Android, messages arrive as usual. On an iPhone, they arrive only when the
 * app returns, after the timers that became due.
 */
import { setTimeout as pause } from 'node:timers/promises';

import type { Page, WebSocketRoute } from 'playwright-core';

import type { PhoneKind } from '../src/testing/leaveApp.ts';
import type { AppOptions } from './openApp.mts';
import { openAppWithInput } from './openAppWithInput.mts';

/** The time without a ping after which the broker disconnects a phone, in ms. */
const brokerTimeout = 90_000;

/** A proxy for one of the app's WebSocket connections, either to the broker or to the simulated phone. */
class AppSocket {
  readonly isBrokerSocket: boolean;
  private readonly serverSide: WebSocketRoute;
  /** Whether messages are lost in both directions. */
  private isDead = false;
  /** Whether the app gets no messages because it is in the background. */
  private isSuspended = false;
  /** What the app will receive when it returns to the foreground. */
  private readonly queuedEvents: (() => void)[] = [];

  constructor(
    private readonly appSide: WebSocketRoute,
    onClosed: () => void,
  ) {
    this.isBrokerSocket = appSide.url().endsWith('/mqtt');
    this.serverSide = appSide.connectToServer();
    appSide.onMessage(message => {
      if (!this.isDead) this.serverSide.send(message);
    });
    appSide.onClose(() => {
      onClosed();
      void this.serverSide.close();
    });
    this.serverSide.onMessage(message => this.deliver(() => appSide.send(message)));
    this.serverSide.onClose(() => this.deliver(() => void appSide.close()));
  }

  /** Runs the event now, or after `resume` if the app is suspended. On a dead connection, the event is lost. */
  private deliver(event: () => void): void {
    if (this.isSuspended) this.queuedEvents.push(event);
    else if (!this.isDead) event();
  }

  /** Ends the connection to the sandbox, but the app isn't notified and still considers it open. */
  dropSilently(): void {
    this.isDead = true;
    void this.serverSide.close();
  }

  closeByServer(): void {
    void this.serverSide.close();
    this.deliver(() => void this.appSide.close());
  }

  suspend(): void {
    this.isSuspended = true;
  }

  resume(): void {
    this.isSuspended = false;
    for (const event of this.queuedEvents.splice(0)) this.deliver(event);
  }
}

/**
 * Stops the clock of the browser page. Playwright can only stop it at a time in the future. On a busy machine, this
 * time may have passed when the call arrives. Then this tries again with twice the `margin`, in ms.
 */
async function pauseClock(page: Page, margin = 300): Promise<void> {
  const now = await page.evaluate(() => Date.now());
  await page.clock.pauseAt(now + margin).catch(() => pauseClock(page, margin * 2));
}

declare global {
  interface Window {
    /** Runs before all other timers that are due at the same time. */
    beforeTimers?: () => void;
  }
}

/**
 * Starts the first timer of the page, before the app's own code runs. Timers that are due at the same time run in the
 * order of their creation, so this one runs before those of the app.
 */
const startFirstTimer = () => void setInterval(() => window.beforeTimers?.(), 1000);

/**
 * Shows or hides the app. With `beforeTimers`, this happens only when the page's clock goes on, just before the timers
 * that are due by then.
 */
const setVisibility = (page: Page, state: DocumentVisibilityState, when: 'now' | 'beforeTimers' = 'now') =>
  page.evaluate(
    ([newState, time]) => {
      window.beforeTimers = () => {
        window.beforeTimers = undefined;
        Object.defineProperty(document, 'visibilityState', { value: newState, configurable: true });
        document.dispatchEvent(new Event('visibilitychange'));
      };
      if (time === 'now') window.beforeTimers();
      return Date.now();
    },
    [state, when] as const,
  );

/** Like `openAppWithInput`, but the phone can lose its connection, and the app can be in the background. */
export async function openAppWithBackgroundSimulation(options: AppOptions = {}) {
  const sockets = new Set<AppSocket>();
  const getBrokerSockets = () => [...sockets].filter(socket => socket.isBrokerSocket);
  /** While this is false, new connections to the broker are dead too. */
  let hasCoverage = true;
  const app = await openAppWithInput({
    ...options,
    async prepare(page) {
      await page.clock.install();
      await page.addInitScript(startFirstTimer);
      await page.routeWebSocket(/\/(mqtt|phone)$/, route => {
        const socket: AppSocket = new AppSocket(route, () => sockets.delete(socket));
        sockets.add(socket);
        if (!hasCoverage && socket.isBrokerSocket) socket.dropSilently();
      });
    },
  });
  const { page } = app;
  return {
    ...app,
    /**
     * Until the end of the next `leaveAppFor`, no message reaches the broker or comes back. The app isn't notified, so
     * its connections still seem to be open.
     */
    loseCoverage() {
      hasCoverage = false;
      for (const socket of getBrokerSockets()) socket.dropSilently();
    },
    /**
     * Puts the app in the background for this many ms of simulated time, at least 1000. `meanwhile` runs before it
     * returns.
     */
    async leaveAppFor(phone: PhoneKind, ms: number, meanwhile: () => Promise<unknown> = () => pause(500)) {
      await pauseClock(page);
      const hiddenAt = await setVisibility(page, 'hidden');
      if (phone === 'iPhone') for (const socket of sockets) socket.suspend();
      await meanwhile();
      await app.moveClock({ seconds: ms / 1000 });
      if (ms > brokerTimeout) for (const socket of getBrokerSockets()) socket.closeByServer();
      if (phone === 'Android') {
        hasCoverage = true;
        await setVisibility(page, 'visible', 'beforeTimers');
        await page.clock.fastForward(ms);
      } else {
        // In deep sleep, the time passes, but no timer becomes due.
        if (phone === 'Android in deep sleep') await page.clock.setSystemTime(hiddenAt + ms);
        else await page.clock.fastForward(ms);
        for (const socket of sockets) socket.resume();
        hasCoverage = true;
        await setVisibility(page, 'visible');
      }
      await page.clock.resume();
    },
  };
}
export type AppWithBackgroundSimulation = Awaited<ReturnType<typeof openAppWithBackgroundSimulation>>;
