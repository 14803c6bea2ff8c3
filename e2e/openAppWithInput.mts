/**
 * Opens the app with functions for user input and expectations, so that a test reads like what a user does and sees.
 */
import { setTimeout as pause } from 'node:timers/promises';

import { connectAsync } from 'mqtt';
import type { CDPSession, Locator, Page } from 'playwright-core';
import { expect } from 'vitest';

import { type AppOptions, openApp, waitFor } from './openApp.mts';

/**
 * How long people need after a tap or a change on the screen until they tap again, in ms. The app ignores taps that
 * follow sooner, because they were meant for what the screen showed before. Without this pause, tests would fail on a
 * fast machine.
 */
const reactionTime = 650;

/** Waits until `check` throws no error, and then until a person has noticed the change. */
async function waitUntilNoticed(check: () => Promise<void> | void, ms?: number) {
  await waitFor(check, ms);
  await pause(reactionTime);
}

/** Waits until a control can be used. */
export const waitUntilEnabled = (control: Locator) =>
  waitUntilNoticed(async () => expect(await control.isEnabled()).toBe(true));

/** Waits until a switch is on, or with `false` until it is off. */
export const waitForSwitch = (control: Locator, on: boolean) =>
  waitUntilNoticed(async () => expect(await control.getAttribute('aria-checked')).toBe(String(on)));

/** Waits until a switch is on, or an option is selected. */
export const waitUntilOn = (control: Locator) => waitForSwitch(control, true);

/** Waits until a switch is off, or an option isn't selected. */
export const waitUntilOff = (control: Locator) => waitForSwitch(control, false);

/** Waits until an input contains exactly this text. */
export const waitForValueIn = (field: Locator, text: string) =>
  waitUntilNoticed(async () => expect(await field.inputValue()).toBe(text));

/** Waits until the elements contain this text. The texts of several elements are joined with spaces. */
export const waitForTextIn = (locator: Locator, text: string | RegExp, ms?: number) =>
  waitUntilNoticed(async () => {
    const texts = await locator.allTextContents();
    expect(texts.length).toBeGreaterThan(0);
    expect(texts.join(' ')).toMatch(text);
  }, ms);

/** Waits for the alert that a command could not be sent, and closes it. */
export async function closeLostCommandAlert(page: Page) {
  await page.getByText(/Failed to send command|发送命令失败/).waitFor();
  await page.getByRole('button', { name: 'OK' }).click();
}

/**
 * Drags on a slider with the mouse, by default from its middle. `from`, `to` and `across` are fractions of the slider's
 * width, and `down` is a fraction of its height. `meanwhile` runs before the mouse button is released.
 */
export async function drag(
  slider: Locator,
  to: number | readonly [across: number, down: number],
  { from = 0.5, meanwhile = async () => {} }: { from?: number; meanwhile?: () => Promise<unknown> } = {},
) {
  await slider.hover();
  const { x, y, width, height } = (await slider.boundingBox())!;
  const [across, down] = typeof to === 'number' ? [to, 0.5] : to;
  const { mouse } = slider.page();
  await mouse.move(x + from * width, y + height / 2);
  await mouse.down();
  await mouse.move(x + across * width, y + down * height, { steps: 4 });
  await meanwhile();
  await mouse.up();
}

/** How long a finger touches the screen during a tap, in ms. The screen may change during this time. */
export const tapDuration = 60;

interface Point {
  x: number;
  y: number;
}
/** The input device of a tap. */
export type Pointer = 'finger' | 'mouse';

/** Like `openApp`, but with additional functions for user input and expectations. */
export async function openAppWithInput(options: AppOptions = {}) {
  const app = await openApp(options);
  const { page, url } = app;
  /** Everything that was logged to the browser's console, and all URLs that the browser page has had. */
  const exposedTexts: string[] = [];
  page.on('console', message => exposedTexts.push(message.text()));
  page.on('framenavigated', frame => exposedTexts.push(frame.url()));
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  /** Functions that send the events of a tap to the browser, without waiting for their effect. */
  const dispatchTap = {
    finger: (cdp: CDPSession, point: Point, timestamp: number) => [
      cdp.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [point], timestamp }),
      cdp.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [], timestamp }),
    ],
    mouse: (cdp: CDPSession, point: Point, timestamp: number) =>
      (['mouseMoved', 'mousePressed', 'mouseReleased'] as const).map(type =>
        cdp.send('Input.dispatchMouseEvent', { type, ...point, button: 'left', clickCount: 1, timestamp }),
      ),
  };
  /** Waits until the element can be clicked, and returns where on the browser page to do that. */
  async function getTapPoint(target: Locator, position?: Point): Promise<Point> {
    await target.click({ trial: true, position });
    const { x, y, width, height } = (await target.boundingBox())!;
    return { x: x + (position?.x ?? width / 2), y: y + (position?.y ?? height / 2) };
  }
  /**
   * Taps on one point after the other, `apart` ms between two taps, without waiting for the effect of a tap. The events
   * have exact timestamps, because on a busy machine this function may send them too late.
   */
  async function tapAt(points: Point[], pointer: Pointer = 'finger', apart = 120) {
    const cdp = await page.context().newCDPSession(page);
    const startTime = Date.now();
    const pendingEvents: Promise<unknown>[] = [];
    for (const [index, point] of points.entries()) {
      if (index > 0) await pause(apart);
      const timestamp = (startTime + index * apart) / 1000;
      pendingEvents.push(...dispatchTap[pointer](cdp, point, timestamp));
    }
    await Promise.all(pendingEvents);
  }
  /** How many toasts and overlays `waitForMessage` skips, because it has already found them or a later one. */
  const matchedCounts = { toast: 0, busy: 0 };
  /**
   * Waits until a toast or busy overlay with this text has appeared, even if it has already disappeared. Each one is
   * found only once, so waiting for the same text again means a new toast or overlay.
   */
  const waitForMessage = (kind: keyof typeof matchedCounts, text: string | RegExp) =>
    waitUntilNoticed(() => {
      const newMessages = app.shownMessages[kind].slice(matchedCounts[kind]);
      const isMatch = (message: string) =>
        typeof text === 'string' ? message === text.replace(/\s+/g, ' ').trim() : text.test(message);
      const index = newMessages.findIndex(isMatch);
      expect(index, `${String(text)} among ${newMessages.join('|')}`).toBeGreaterThan(-1);
      matchedCounts[kind] += index + 1;
    });
  let lastTapAt = -Infinity;
  /** Clicks, but not so soon after the last call that the app would take both for a double tap. */
  async function tapWithPause(target: Locator) {
    await pause(Math.max(0, lastTapAt + reactionTime - performance.now()));
    await target.click();
    lastTapAt = performance.now();
  }
  const field = (label: string) => page.getByRole('textbox', { name: label, exact: true });
  return {
    ...app,
    button,
    field,
    tap: (name: string) => tapWithPause(button(name)),
    getTapPoint,
    tapAt,
    /** Taps twice on the same point, like users who are used to double clicks. */
    async tapTwice(
      target: Locator,
      { pointer, position, apart = 120 }: { pointer?: Pointer; position?: Point; apart?: number } = {},
    ) {
      const point = await getTapPoint(target, position);
      await tapAt([point, point], pointer, apart);
    },
    fill: (label: string, text: string, nth = 0) => field(label).nth(nth).fill(text),
    /** Taps on a field and types. The app itself must select the old text, so that it is replaced. */
    async typeInto(target: Locator, text: string) {
      await target.click({ delay: tapDuration });
      await page.keyboard.type(text, { delay: 40 });
    },
    /** Taps on the keys of the open keypad, and then on "Confirm". */
    async enterOnKeypad(keys: Iterable<string>) {
      for (const key of [...keys, 'Confirm']) await button(key).click();
      await pause(reactionTime);
    },
    /** Moves a finger by this many pixels, starting in the middle of an element. This can also scroll the screen. */
    async swipe(from: Locator, across: number, down: number) {
      // Waits for the end of the screen's opening animation. Until then, the app ignores touches.
      await from.click({ trial: true });
      const { x, y, width, height } = (await from.boundingBox())!;
      const cdp = await page.context().newCDPSession(page);
      const steps = 12;
      for (let step = 0; step <= steps; step++) {
        const progress = step / steps;
        const point = { x: x + width / 2 + across * progress, y: y + height / 2 + down * progress };
        const type = step === 0 ? 'touchStart' : 'touchMove';
        await cdp.send('Input.dispatchTouchEvent', { type, touchPoints: [point] });
        await page.waitForTimeout(16);
      }
      await cdp.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
      await cdp.detach();
    },
    /** Publishes a message as another phone would do it, for example a command to a device. */
    async publishAsOtherPhone(topic: string, text: string) {
      const client = await connectAsync(`${url.replace('http', 'ws')}/mqtt`);
      await client.publishAsync(topic, text, { qos: 1 });
      await client.endAsync();
    },
    /** Taps on the back arrow of the topmost screen. */
    goBack: () => tapWithPause(page.getByTestId('back').last()),
    /** Waits for a toast with this text. */
    waitForToast: (text: string | RegExp) => waitForMessage('toast', text),
    /** Waits for a busy overlay with this text. It blocks a screen while a command or an upgrade runs. */
    waitForOverlay: (text: string | RegExp) => waitForMessage('busy', text),
    /** Returns the last verification code that was sent to a phone number or e-mail address. */
    async getVerificationCode(account: string) {
      const response = await fetch(`${url}/sandbox/code/${encodeURIComponent(account)}`);
      expect(response.ok).toBe(true);
      return response.text();
    },
    /**
     * Expects that neither these secrets nor a login token appear in the console, in a URL, in the history state or,
     * unencrypted, in the browser's storage.
     */
    async expectNotExposed(...secrets: string[]) {
      exposedTexts.push(
        page.url(),
        await page.evaluate(() => JSON.stringify([localStorage, sessionStorage, history.state])),
      );
      const tokens = (await app.getLog()).flatMap(({ token }) => token || []);
      expect(tokens.length).toBeGreaterThan(0);
      for (const secret of [...secrets, ...tokens]) expect(exposedTexts.join('\n')).not.toContain(secret);
    },
  };
}
